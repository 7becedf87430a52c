#include "Common/Catalog/Model/CDevelopOutputController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CDevelopedMarks.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/DevelopState.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/PixelSum.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/Image.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

void FollowLink(DirEntryRefCountPtr& entry)
{
    if (DirEntryRefCountPtr target = entry->GetLinkTarget())
        entry = std::move(target);
}

auto Failure(const char* what, int code = EIO)
{
    return tl::unexpected(orv::Error{what, code});
}

void TellChanged(const DirEntryRefCountPtr& entry)
{
    entry->ClearScanTime(); // its thumbnail shows the old pixels
    if (const auto& tell = BrowseHost().OnDirEntriesChanged)
        tell(CDirRefTable({entry}));
}

// A variant knows the pixels that we gave it, and those of its picture. Nobody changes these in camera files.
void NotePixels(const QString& variant, const IDirEntry& picture)
{
    OrvMetadata values;
    values.Set(PixelSumKey, GetPixelSum(variant));
    if (!picture.IsRaw())
        values.Set(ShownPixelSumKey, GetPixelSum(picture.GetPath()));
    if (!WriteFileMetadata(variant, {.own = &values}))
        qWarning("a developed variant will count as the work of others");
}

} // namespace

QString CDevelopOutputController::GetDevelopedPathForPath(const QString& path)
{
    return GetDevelopedPathOf(path);
}

orv::Result<QString> CDevelopOutputController::SaveDevelopedImage(
    DirEntryRefCountPtr entry, const orv::CDIBPtr& pixels, Metadata metadata, const CDevelopedMarks* marks)
{
    FollowLink(entry);
    const auto image = entry->GetImage();
    if (!image || !pixels)
        return Failure("there is nothing to develop", EINVAL);

    const bool replaces = entry->CanSave();
    const QString path = replaces ? orv::CreateTempFileName(u"ORV_"_s) : GetDevelopedPathForPath(entry->GetPath());
    if (path.isEmpty())
        return Failure("there is no temporary file for a developed picture");
    if (auto made = orv::CreateFolders(orv::GetParentPath(path)); !made)
        return tl::unexpected(made.error());
    if (auto discarded = replaces ? orv::Result<>() : DiscardVariant(path); !discarded)
        return tl::unexpected(discarded.error());

    const uint32_t format = replaces ? image->GetFormatID() : orv::FormatId("JPG");
    const QByteArray options
        = orv::LoadEncoderOptions(QString::fromUtf16(orv::ApplicationKeyPath), u"SaveOptions"_s, format);
    const auto list = std::make_shared<CMetadataList>(
        metadata == Metadata::IsKept ? *orv::GetMetadataOfPixels(*image) : CMetadataList());
    if (marks) // first: those of other programs are turned upright by the shape of the picture
        marks->Move(*list);
    if (const QByteArray profile = image->GetColorProfile(); !profile.isEmpty()) // also one that is only named
        list->Add(std::make_shared<CMetadataItem>(MetadataKind::ColorProfile, profile));
    const int error = orv::SaveDIB(pixels, format, path, options, list);
    if (error == 0 && !replaces)
        NotePixels(path, *entry);
    if (error == 0 && entry->SetDevelopSettingsUsed(true))
        return path;
    if (replaces || error == 0)
        static_cast<void>(orv::DeleteFile(path)); // the failure that counts is answered
    return Failure("a developed picture couldn't be saved");
}

orv::Result<QString> CDevelopOutputController::SaveDevelopResult(DirEntryRefCountPtr entry, const orv::CDIBPtr& pixels,
    const QString& settings, Metadata metadata, const QStringList* snapshots)
{
    FollowLink(entry);
    auto path = SaveDevelopedImage(entry, pixels, metadata);
    const bool isKept = (!snapshots || entry->SetSnapshots(*snapshots))
        && entry->SaveDevelopSettings(settings, path ? DevelopedVariant::Stays : DevelopedVariant::IsDiscarded);
    TellChanged(entry);
    if (path && !isKept) {
        static_cast<void>(orv::DeleteFile(*path)); // nothing would tell how it was made
        return Failure("develop settings couldn't be saved");
    }
    return path;
}

bool CDevelopOutputController::IsAsWritten(const QString& path)
{
    const QString written = GetDevelopedSum(path);
    return !written.isEmpty() && written == GetPixelSum(path);
}

orv::Result<> CDevelopOutputController::ReplaceWithDeveloped(
    DirEntryRefCountPtr entry, const QString& temporaryPath, const QString& sumBefore)
{
    FollowLink(entry);
    const QString path = entry->GetPath();
    const auto developed = orv::OpenFile(temporaryPath);
    if (!developed)
        return tl::unexpected(developed.error());

    const QString sum = GetPixelSum(temporaryPath);
    orv::CFileReplacement file(path); // keeps the picture's permissions
    file.BeforeRename([&] {
        if (!COriginalsController::FindOriginal(*entry))
            return COriginalsController::SaveOriginal(path);
        return !sumBefore.isEmpty() && sumBefore == GetPixelSum(path) ? orv::Result<>() : KeepInTrash(path);
    });
    orv::Result<> done = file.Open();
    while (done && !(*developed)->atEnd()) {
        const QByteArray bytes = (*developed)->read(8 << 20);
        done = bytes.isEmpty() ? orv::Result<>(Failure("a developed picture couldn't be read")) : file.Write(bytes);
    }
    if (done)
        done = file.Commit();
    if (!done)
        return done;
    if (!WriteDevelopedSum(path, sum))
        qWarning("a developed picture will count as the work of others");
    entry->SetDevelopSettingsUsed(false); // they are in its pixels now
    TellChanged(entry);
    return orv::DeleteFile(temporaryPath);
}

QString CDevelopOutputController::FindDevelopedVariant(DirEntryRefCountPtr entry)
{
    FollowLink(entry);
    if (!entry->IsImage() || entry->CanSave())
        return {};
    const QString path = FindDevelopedPathOf(entry->GetPath());
    return !path.isEmpty() && entry->IsDevelopSettingsUsed(LoadMode::CatalogOrFile) ? path : QString();
}

std::shared_ptr<orv::Image> CDevelopOutputController::OpenDevelopedImage(const DirEntryRefCountPtr& entry)
{
    const QString path = FindDevelopedVariant(entry);
    return path.isEmpty() ? nullptr : orv::OpenImageShared(path);
}

orv::Result<> CDevelopOutputController::DiscardVariant(const QString& path)
{
    if (!orv::FileExists(path))
        return {};
    const auto list = ReadFileMetadata(path, 1U << orv::kXmp);
    const OrvMetadata own = list ? (*list)->GetOwn() : OrvMetadata();
    const OrvMetadataItem* const written = own.FindItem(PixelSumKey);
    const bool isOurs = written && !written->GetText().isEmpty() && written->GetText() == GetPixelSum(path);
    return isOurs ? orv::DeleteFile(path) : PutFileAside(path);
}

orv::Result<> CDevelopOutputController::DeleteDevelopedVariant(DirEntryRefCountPtr entry)
{
    FollowLink(entry);
    const QString path = GetDevelopedPathForPath(entry->GetPath());
    if (entry->CanSave() || !orv::FileExists(path))
        return {};
    if (auto discarded = DiscardVariant(path); !discarded)
        return discarded;
    m_dataManager.RemoveEntry(m_dataManager.GetEntryForPath(path), false);
    TellChanged(entry);
    return entry->SetDevelopSettingsUsed(false) ? orv::Result<>() : Failure("a sidecar couldn't be written");
}
