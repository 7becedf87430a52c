// The pixels of a directory entry, and its audio note.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/RelatedFiles.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"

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
        if (entry.IsFolder() || entry.IsOnUnmountedVolume())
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
        const QString original = COriginalsController::GetOriginalPath(entry.GetPath());
        return entry.CanSave() && orv::FileExists(original) ? orv::OpenImageShared(original) : nullptr;
    });
}

QSize CDirEntry::GetImageDimensions() const
{
    return {GetWidth(LoadMode::CatalogOrFile).value_or(0), GetHeight(LoadMode::CatalogOrFile).value_or(0)};
}

// ---- audio note

bool CDirEntry::HasAudio(LoadMode mode) const
{
    if (mode == LoadMode::CatalogOrFile || mode >= LoadMode::FileAndStore) // it comes and goes without the picture
        return !FindAudioNote().isEmpty();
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

bool CDirEntry::RemoveAudioAnnotation()
{
    return OfTarget<bool>([](const CDirEntry& entry) {
        if (const auto image = entry.GetImage(); image && image->HasAudio()) {
            const auto withoutAudio = [](const CMetadataList& list, const NativeMetadata&) {
                auto rest = std::make_shared<CMetadataList>(list);
                rest->RemoveKind(MetadataKind::Audio);
                return list.HasKind(MetadataKind::Audio) ? rest : nullptr;
            };
            return RewriteFileMetadata(entry.GetPath(), withoutAudio) && entry.RefreshFileInfo()
                && !entry.GetImage()->HasAudio();
        }
        const QString note = entry.FindAudioNote();
        if (note.isEmpty() || !orv::MoveToTrash(note))
            return false;
        entry.m_pDataManager->RemoveEntry(entry.m_pDataManager->GetEntryForPath(note), true);
        entry.NoteInRecord(AssetField::HASASAUDIO, [](CDBAssetRec& record) { record.HASASAUDIO = TriState::No; });
        return true;
    });
}
