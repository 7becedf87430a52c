// The pixels of a directory entry, and its audio note.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/RelatedFiles.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Trash.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/WriteMetadata.h"
#include "Common/Utils/PathUtils.h"

using namespace Qt::StringLiterals;

bool CDirEntry::GetCatalogThumbnail(orv::CDIBPtr& pixels) const
{
    const int64_t assetID = GetAssetID(LoadMode::Catalog);
    CDBThumbnailRec thumbnail;
    if (assetID == 0
        || !m_pDataManager->GetDatabase()->Do(CDatabaseRequestManager::GetThumbnailInfo, 1, assetID, thumbnail))
        return false;
    const QImage image = QImage::fromData(thumbnail.THUMBNAIL);
    if (!image.isNull())
        pixels = orv::FromQImage(image);
    return !image.isNull();
}

std::shared_ptr<orv::Image> CDirEntry::GetImage() const
{
    return OfTarget<std::shared_ptr<orv::Image>>([](const CDirEntry& entry) -> std::shared_ptr<orv::Image> {
        if (entry.IsFolder() || IsAway(entry))
            return {};
        auto image = orv::OpenImageShared(entry.GetPath());
        if (entry.IsImage() && !entry.CanSave()) // the others have them in their pixels
            image->SetDevelopSettings(entry.GetDevelopSettings(LoadMode::CatalogOrFile));
        return image;
    });
}

std::shared_ptr<orv::Image> CDirEntry::GetOriginalImage() const
{
    return OfTarget<std::shared_ptr<orv::Image>>([](const CDirEntry& entry) {
        const QString path = entry.GetPath();
        return entry.CanSave() && COriginalsController::HasOriginal(path)
            ? orv::OpenImageShared(COriginalsController::GetOriginalPath(path))
            : nullptr;
    });
}

QSize CDirEntry::GetImageDimensions() const
{
    return {GetWidth(LoadMode::CatalogOrFile).value_or(0), GetHeight(LoadMode::CatalogOrFile).value_or(0)};
}

// ---- audio note

namespace {

QByteArray ReadEmbeddedNote(const QString& path)
{
    const auto list = ReadFileMetadata(path, 1U << orv::kAudio);
    const auto item = list ? (*list)->FindItem(MetadataKind::Audio) : nullptr;
    return item ? item->Bytes() : QByteArray();
}

// Beside the picture, and nobody's note: "a_8.wav" might belong to "a_8.jpg".
QString GetNameAside(const QString& picture)
{
    return orv::MakeUniqueFileName(picture + u".wav"_s);
}

// The picture gets this note, or none. What was inside it has a file of its own by then, which goes into the trash, or
// stays where there is no trash.
bool ReplaceEmbeddedNote(const QString& picture, const QByteArray& former, const CMetadataList::Item& note)
{
    const QString aside = GetNameAside(picture);
    if (!former.isEmpty() && !orv::ReplaceFile(aside, former))
        return false;
    const bool isDone = orv::WriteMetadataItem(picture, note) == orv::MetadataWriteResult::Written;
    if (!former.isEmpty())
        (void)(isDone ? orv::MoveToTrashAs(aside, orv::ReplaceFileExtension(picture, u"wav"_s))
                      : orv::DeleteFile(aside));
    return isDone;
}

} // namespace

bool CDirEntry::HasAudio(LoadMode mode) const
{
    if (mode == LoadMode::CatalogOrFile || mode >= LoadMode::FileAndStore) // it comes and goes without the picture
        return !FindAudioNote().isEmpty() || OfTarget<bool>([](const CDirEntry& entry) {
            return entry.IsImage() && !ReadEmbeddedNote(entry.GetPath()).isEmpty();
        });
    return HasFlag(AssetField::HASASAUDIO, &CDBAssetRec::HASASAUDIO, mode);
}

QString CDirEntry::FindAudioNote() const
{
    return OfTarget<QString>(
        [](const CDirEntry& entry) { return entry.IsImage() ? FindAudioNoteBeside(entry.GetPath()) : QString(); });
}

bool CDirEntry::CopyAudioNote(const QString& target) const
{
    if (const auto image = GetImage(); image && image->HasAudio())
        return image->SaveAudio(target);
    const QString note = FindAudioNote();
    return !note.isEmpty() && orv::CopyFile(note, target, orv::IfThere::Replace);
}

void CDirEntry::NoteAudio(bool hasAudio) const
{
    RefreshFileInfo();
    NoteInRecord(AssetField::HASASAUDIO, [=](CDBAssetRec& record) { record.HASASAUDIO = ToTriState(hasAudio); });
}

AudioNoteSaved CDirEntry::SaveAudioNote(const QString& sound)
{
    return OfTarget<AudioNoteSaved>([&](const CDirEntry& entry) {
        const QString path = entry.GetPath();
        const QByteArray former = ReadEmbeddedNote(path);
        const QString beside = entry.FindAudioNote();
        const auto support = orv::QueryMetadataSupport(path);
        const bool canHold = support && support->Writes(MetadataKind::Audio);
        if (canHold
            && ReplaceEmbeddedNote(path, former, std::make_shared<CFileMetadataItem>(MetadataKind::Audio, sound))) {
            if (!beside.isEmpty() && !BelongsToAnotherPicture(beside, path))
                (void)orv::MoveToTrash(beside);
            entry.NoteAudio(true);
            return AudioNoteSaved::InPicture;
        }
        if (!former.isEmpty()) // it would be heard in place of the new one
            return AudioNoteSaved::No;
        const QString target = beside.isEmpty() ? orv::ReplaceFileExtension(path, u"wav"_s) : beside;
        const auto putAside = [&]() -> orv::Result<> {
            const auto trashed = beside.isEmpty() ? orv::Result<>() : orv::MoveToTrash(beside);
            return trashed || trashed.error().code != ENOTSUP ? trashed : orv::RenameFile(beside, GetNameAside(path));
        };
        const auto copied = orv::CopyFile(sound, target, orv::IfThere::Replace, {}, putAside);
        if (!copied)
            return AudioNoteSaved::No;
        entry.NoteAudio(true);
        return canHold ? AudioNoteSaved::BesideInstead : AudioNoteSaved::Beside;
    });
}

bool CDirEntry::RemoveAudioAnnotation()
{
    return OfTarget<bool>([](const CDirEntry& entry) {
        const QString path = entry.GetPath(), note = entry.FindAudioNote();
        if (const QByteArray embedded = ReadEmbeddedNote(path); !embedded.isEmpty()) {
            const auto nothing = std::make_shared<CMetadataItem>(MetadataKind::Audio, QByteArray());
            if (!ReplaceEmbeddedNote(path, embedded, nothing))
                return false;
            entry.NoteAudio(!note.isEmpty());
            return true;
        }
        if (note.isEmpty() || !orv::MoveToTrash(note))
            return false;
        entry.m_pDataManager->RemoveEntry(entry.m_pDataManager->GetEntryForPath(note), true);
        entry.NoteAudio(false);
        return true;
    });
}
