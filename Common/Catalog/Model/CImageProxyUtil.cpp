#include "Common/Catalog/Model/CImageProxyUtil.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CCompanions.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CDevelopedMarks.h"
#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/DevelopState.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Settings/DevelopSettingsText.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/Develop/Settings/RawDefaults.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <cerrno>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

using Metadata = CDevelopOutputController::Metadata;

DirEntryRefCountPtr TargetOf(const DirEntryRefCountPtr& entry)
{
    const DirEntryRefCountPtr target = entry->GetLinkTarget();
    return target ? target : entry;
}

auto Fault(const IDirEntry& entry, const QString& sentence, int code = EIO)
{
    return Failure(sentence.arg(entry.GetDisplayName()).toStdString(), code);
}

auto SettingsFault(const IDirEntry& entry)
{
    return Fault(entry,
        Str(147001, "The develop settings of “%1” can't be stored. Its folder may be read-only, or the disk full."));
}

auto UnreadableFault(const IDirEntry& entry)
{
    return Fault(entry, Str(147005, "The develop settings for “%1” can't be read."), EINVAL);
}

auto WriteFault(const IDirEntry& entry, const Error& error)
{
    qWarning("%s: %s", qUtf8Printable(entry.GetDisplayName()), error.message.c_str());
    return Fault(entry,
        Str(147002,
            "The developed picture of “%1” can't be written. The file or its folder may be read-only, or the disk "
            "full."),
        error.code);
}

Result<DevelopSource> LoadSource(const IDirEntry& entry, const DecodeProgress& progress)
{
    if (entry.CanSave() && COriginalsController::HasOriginal(entry.GetPath()))
        static_cast<void>(COriginalsController::IsOriginalCertain(entry.GetPath())); // puts the right one in its place
    std::shared_ptr<Image> image = entry.GetOriginalImage();
    if (!image)
        image = OpenImageShared(entry.GetPath());
    if (entry.CanSave() && (image->GetPageCount() > 1 || image->IsLayeredDocument()))
        return Fault(entry,
            Str(147003,
                "“%1” has several pages or layers, which developing would lose. Save a flat copy and develop that."),
            ENOTSUP);
    auto source = LoadDevelopSource(*image, progress);
    if (!source && source.error().code == PlugInCancelled)
        source.error().code = ECANCELED;
    return source;
}

Result<CDIBPtr> Render(const IDirEntry& entry, const Development& development, const DecodeProgress& progress)
{
    if (development.developed)
        return development.developed;
    bool isStopped = false;
    const auto half = [&](int first) {
        return [&, first](int done, int total) {
            isStopped = isStopped || (progress && !progress(first + int(50LL * done / std::max(total, 1)), 100));
            return !isStopped;
        };
    };
    const auto source
        = development.source.pixels ? Result<DevelopSource>(development.source) : LoadSource(entry, half(0));
    if (!source)
        return tl::unexpected(source.error());
    const CDIBPtr pixels = ApplyDevelopProcessing(source->pixels, development.settings,
        {.raw = source->raw, .format = entry.CanSave() ? FormatNone : FormatBGR24}, 1, half(50));
    if (!pixels)
        return Fault(entry, Str(147004, "There isn't enough memory to develop “%1”."), isStopped ? ECANCELED : ENOMEM);
    return pixels;
}

// Other programs and older catalogs read the size from the text.
QString WithSize(const QString& settings, QSize size)
{
    DevelopSettingsText text(settings);
    text.SetCroppedSize(size);
    return text.GetText();
}

Result<> ReplacePicture(const DirEntryRefCountPtr& entry, const QString& settings, const CDIBPtr& pixels)
{
    CDevelopOutputController& output = entry->GetDataManager()->GetDevelopOutputController();
    const QString before = CImageProxyUtil::GetSettings(*entry), sumBefore = GetDevelopedSum(entry->GetPath());
    const bool hadEdits = CImageProxyUtil::HasEdits(*entry);
    const CDevelopedMarks marks(entry, before, settings);
    if (const auto kept = marks.KeepCutOff(); !kept)
        return WriteFault(*entry, kept.error());
    const auto temporary = output.SaveDevelopedImage(entry, pixels, Metadata::IsKept, &marks);
    if (!temporary)
        return WriteFault(*entry, temporary.error());

    const auto written = ReadFileMetadata(*temporary, 1U << kXmp);
    const bool areMoved = !marks.AreElsewhere() || (written && (*written)->HasKind(MetadataKind::Xmp));
    Result<> done;
    const bool hasSettings = entry->SaveDevelopSettings(WithSize(settings, pixels->GetSize()));
    if (hasSettings && (done = output.ReplaceWithDeveloped(entry, *temporary, sumBefore))) {
        CDatabaseAccess* const database = entry->GetDataManager()->GetDatabase();
        if (!areMoved && database && FileExists(SidecarPathFor(entry->GetPath()))) // it marks the old picture
            database->SetFaceEntriesChanged({entry->GetAssetID(LoadMode::Catalog)});
        marks.MoveFaces();
        return {};
    }

    static_cast<void>(DeleteFile(*temporary)); // the failure that counts is answered
    if (hasSettings
        && !(entry->SaveDevelopSettings(before) && WriteDevelopedSum(entry->GetPath(), sumBefore)
            && (!hadEdits || entry->SetImageEdited(true))))
        qWarning("a picture keeps settings that its pixels don't show");
    return done ? SettingsFault(*entry) : WriteFault(*entry, done.error());
}

Result<> WriteVariant(const DirEntryRefCountPtr& entry, const CDIBPtr& pixels)
{
    const auto written
        = entry->GetDataManager()->GetDevelopOutputController().SaveDevelopedImage(entry, pixels, Metadata::IsKept);
    return written ? Result<>() : WriteFault(*entry, written.error());
}

Result<> TakeBack(const DirEntryRefCountPtr& entry)
{
    if (CImageProxyUtil::HasLostOriginal(*entry))
        return Fault(*entry, Str(147007, "“%1” stays as it is: its original isn't there any more."), ENOENT);
    if (CImageProxyUtil::GetSettings(*entry).isEmpty())
        return {};
    if (entry->CanSave())
        if (const auto restored = entry->GetDataManager()->GetOriginalsController().RestoreOriginal(entry); !restored)
            return WriteFault(*entry, restored.error());
    return entry->SaveDevelopSettings({}, DevelopedVariant::IsDiscarded) ? Result<>() : SettingsFault(*entry);
}

Result<> StoreForLater(const DirEntryRefCountPtr& entry, const QString& settings)
{
    Image image(entry->GetPath());
    image.SetDevelopSettings(settings);
    if (!image.CanOpen() || image.GetPageInfoFlags() & ORV_P_PREVIEW_ONLY)
        if (const auto source = LoadSource(*entry, {}); !source) // which says why
            return tl::unexpected(source.error());
    const QString text = WithSize(settings, {image.GetNativeWidth(), image.GetNativeHeight()});
    return entry->SaveDevelopSettings(text, DevelopedVariant::IsDiscarded) ? Result<>() : SettingsFault(*entry);
}

Result<> StoreSettings(const DirEntryRefCountPtr& entry, const Development& development, const DecodeProgress& progress)
{
    const QString& settings = development.settings;
    if (settings.isEmpty())
        return TakeBack(entry);
    if (CDevelopParams params; !DeserializeDevelopParams(settings, params))
        return UnreadableFault(*entry);
    if (!entry->CanSave() && development.variant == Development::Variant::Later)
        return StoreForLater(entry, settings);

    const auto pixels = Render(*entry, development, progress);
    if (!pixels)
        return tl::unexpected(pixels.error());
    if (entry->CanSave())
        return ReplacePicture(entry, settings, *pixels);
    if (!entry->SaveDevelopSettings(WithSize(settings, (*pixels)->GetSize()), DevelopedVariant::IsDiscarded))
        return SettingsFault(*entry);
    return WriteVariant(entry, *pixels);
}

// a.CR2 and a.dng mostly have one sidecar, and so the same settings.
QStringList FindTwins(const IDirEntry& entry)
{
    const QString path = entry.GetPath();
    QStringList twins = entry.CanSave() ? QStringList() : FindPicturesOf(SidecarPathFor(path));
    twins.removeIf([&](const QString& twin) { return twin == path || IsOtherSpelling(twin, path); });
    return twins;
}

void DiscardVariantsOfTwins(const IDirEntry& entry)
{
    for (const QString& twin : FileExists(SidecarPathFor(entry.GetPath())) ? FindTwins(entry) : QStringList())
        if (const QString variant = GetDevelopedPathOf(twin);
            FileExists(variant) && !CDevelopOutputController::DiscardVariant(variant))
            qWarning("a developed variant stays that shows old settings");
}

void Renew(const DirEntryRefCountPtr& entry, bool isAnnounced = true)
{
    entry->Exists(true);
    entry->ClearScanTime();
    entry->GetWidth(LoadMode::FileAndStore); // reads all of it again: no folder may be watched
    if (const auto& tell = BrowseHost().OnDirEntriesChanged; tell && isAnnounced)
        tell(CDirRefTable({entry}));
}

} // namespace

QString CImageProxyUtil::GetSettings(const IDirEntry& picture)
{
    // Settings in a saved picture's own metadata are those that it was once made with.
    if (picture.CanSave() && (!HasDevelopState(picture.GetPath()) || HasLostOriginal(picture)))
        return {};
    return picture.GetDevelopSettings(LoadMode::File);
}

bool CImageProxyUtil::HasLostOriginal(const IDirEntry& picture)
{
    const QString path = picture.GetPath();
    return picture.CanSave() && !FileExists(COriginalsController::GetOriginalPath(path))
        && !GetDevelopedSum(path).isEmpty() && !COriginalsController::FindOriginal(picture);
}

bool CImageProxyUtil::HasEdits(const IDirEntry& picture)
{
    const QString path = picture.GetPath();
    return picture.CanSave() && COriginalsController::HasOriginal(path)
        && (picture.IsImageEdited(LoadMode::File)
            || (!GetDevelopedSum(path).isEmpty() && !CDevelopOutputController::IsAsWritten(path)));
}

Result<PictureToDevelop> CImageProxyUtil::Load(const DirEntryRefCountPtr& entry, const DecodeProgress& progress)
{
    const DirEntryRefCountPtr picture = TargetOf(entry);
    auto source = LoadSource(*picture, progress);
    if (!source)
        return tl::unexpected(source.error());
    return PictureToDevelop{
        std::move(*source), GetSettings(*picture), picture->GetSnapshots(LoadMode::File), HasEdits(*picture)};
}

Result<> CImageProxyUtil::Store(
    const DirEntryRefCountPtr& entry, const Development& development, const DecodeProgress& progress)
{
    const DirEntryRefCountPtr picture = TargetOf(entry);
    if (!picture->Exists(true))
        return Fault(*picture, Str(147006, "“%1” doesn't exist any more."), ENOENT);
    if (development.snapshots && *development.snapshots != picture->GetSnapshots(LoadMode::File)
        && !picture->SetSnapshots(*development.snapshots))
        return SettingsFault(*picture);
    std::vector<std::pair<DirEntryRefCountPtr, QString>> cameraFiles; // with their settings until now
    if (!picture->CanSave())
        cameraFiles.emplace_back(picture, GetSettings(*picture));
    for (const QString& path : FindTwins(*picture)) {
        const DirEntryRefCountPtr twin = picture->GetDataManager()->GetEntryForPath(path);
        cameraFiles.emplace_back(twin, GetSettings(*twin));
    }
    auto stored = StoreSettings(picture, development, progress);
    for (const auto& [file, before] : cameraFiles) // also when only its variant couldn't be written
        CDevelopedMarks(file, before, GetSettings(*file)).MoveFaces();
    DiscardVariantsOfTwins(*picture);
    Renew(picture, development.isAnnounced);
    return stored;
}

bool CImageProxyUtil::ShowsSettings(const IDirEntry& picture)
{
    return !HasEdits(picture)
        && (!picture.CanSave() || GetSettings(picture).isEmpty()
            || CDevelopOutputController::IsAsWritten(picture.GetPath()));
}

bool CImageProxyUtil::TurnsBySettings(const IDirEntry& entry)
{
    const DirEntryRefCountPtr target = entry.GetLinkTarget();
    const IDirEntry& picture = target ? *target : entry;
    return !picture.CanSave() || (!GetSettings(picture).isEmpty() && !HasEdits(picture));
}

Result<> CImageProxyUtil::Turn(const DirEntryRefCountPtr& entry, int degrees, const DecodeProgress& progress)
{
    const DirEntryRefCountPtr picture = TargetOf(entry);
    CDevelopParams turn = GetDevelopDefaults(picture->IsRaw());
    turn.Rotation.Active = true;
    turn.Rotation.Rotate90 = ((degrees / 90 + 1) & 3) - 1;
    const auto turned = RotateDevelopSettings(GetSettings(*picture), turn);
    if (!turned)
        return UnreadableFault(*picture);
    return Store(picture, {*turned}, progress);
}

Result<> CImageProxyUtil::CreateProxy(const DirEntryRefCountPtr& entry, const DecodeProgress& progress)
{
    const DirEntryRefCountPtr picture = TargetOf(entry);
    const Development development{GetSettings(*picture)};
    if (development.settings.isEmpty() || HasEdits(*picture))
        return {};
    if (picture->CanSave())
        return Store(picture, development, progress);

    const auto pixels = Render(*picture, development, progress);
    if (!pixels)
        return tl::unexpected(pixels.error());
    if (GetSettings(*picture) != development.settings)
        return {}; // whoever stored others meanwhile sees to their variant
    auto written = WriteVariant(picture, *pixels);
    Renew(picture);
    return written;
}
