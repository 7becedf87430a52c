#include "Products/Mirell/FileOperations/TurnPicture.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/CNoNewOriginals.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/Utils/ResourceLibrary.h"

using orv::Str;
using orv::TextId;

namespace {

// Notes that the person wouldn't go on without the original.
struct WatchedOriginals final : orv::IOriginalsController {
    explicit WatchedOriginals(COriginalsController& originals)
        : originals(originals)
    {
    }
    orv::Result<> KeepOriginal(const QString& path) override
    {
        const orv::Result<> kept = originals.KeepOriginal(path);
        isRefused = !kept;
        return kept;
    }
    void OnReplaced(const QString& path) override { originals.OnReplaced(path); }

    COriginalsController& originals;
    bool isRefused = false;
};

void TurnFaces(IDirEntry& picture, int degrees)
{
    if (const auto faces = picture.GetDataManager()->GetFaceWork())
        faces->OnPictureTurned(DirEntryRefCountPtr(&picture), degrees);
}

std::optional<CImageProcessingErrorLog::Entry> TurnFile(
    IDirEntry& picture, int degrees, WatchedOriginals& originals, const std::stop_token& quit)
{
    const auto fault = [&](int problem, int outcome = TextId(22093, "The file wasn't rotated")) {
        return CImageProcessingErrorLog::Entry{picture.GetDisplayName(), Str(problem), Str(outcome)};
    };
    const auto path = orv::GetRealPath(picture.GetPath()); // a link stays one
    const auto file = orv::GetFileInfo(picture.GetPath());
    if (!path || !file) {
        CFolderRoots* const roots = picture.GetDataManager()->GetFolderRoots();
        const bool isAway = picture.IsOnUnmountedVolume() || (roots && roots->HasLostDriveOf(picture.GetPath()));
        return fault(
            isAway ? TextId(228023, "Its drive doesn't answer.") : TextId(1363, "The file doesn't exist any more."),
            TextId(22021, "The file was skipped"));
    }
    if (file->isReadOnly && picture.CanSave()) // the others aren't written
        return fault(TextId(22094, "The file is read-only"));
    orv::Image image(*path);
    if (!image.CanOpen())
        return fault(TextId(22108, "The file can't be read as a picture"));
    if (CImageProxyUtil::TurnsBySettings(picture)) {
        if (degrees == 0) // developed, it is upright
            return picture.CanSave() ? std::nullopt
                                     : std::optional(fault(TextId(120013, "Pictures of this format can't be saved")));
        const auto turned = CImageProxyUtil::Turn(
            DirEntryRefCountPtr(&picture), degrees, [&](int, int) { return !quit.stop_requested(); });
        if (turned || turned.error().code == ECANCELED)
            return {};
        return CImageProcessingErrorLog::Entry{picture.GetDisplayName(), QString::fromStdString(turned.error().message),
            Str(22093, "The file wasn't rotated")};
    }

    // Turning these back restores them. Of the others, which are written anew, the original is kept.
    using orv::FormatId;
    const uint32_t format = image.GetFormatID();
    const bool isLossless = format == FormatId("JPG") || format == FormatId("PNG") || format == FormatId("TIFF");
    CNoNewOriginals none;
    const CEditedMarks marks{DirEntryRefCountPtr(&picture)};
    const int result
        = orv::RotateImageFile(*path, degrees, isLossless ? static_cast<orv::IOriginalsController*>(&none) : &originals,
            [&](int, int) { return !quit.stop_requested(); });
    picture.ClearScanTime();
    if (result == orv::PlugInOk) {
        picture.GetWidth(LoadMode::FileAndStore); // reads all of it again: no folder may be watched
        marks.NoteTurn(degrees);
        TurnFaces(picture, degrees);
    }
    if (result == orv::PlugInOk || result == orv::PlugInCancelled)
        return {};
    if (originals.isRefused)
        return fault(
            TextId(120159, "The original can't be kept"), TextId(120160, "Neither this file nor those after it were"));
    if (result == orv::PlugInNoFormat)
        return fault(TextId(120013, "Pictures of this format can't be saved"));
    if (result == orv::PlugInUnsupported)
        return fault(TextId(121121, "It can't be turned without loss"));
    const bool isOfWriting = result == orv::PlugInCantWrite || result <= orv::PlugInDiskFull;
    return fault(isOfWriting ? orv::TextOfPlugInError(result) : TextId(22108, "The file can't be read as a picture"));
}

} // namespace

TurnOutcome TurnPicture(IDirEntry& listed, int degrees, const std::stop_token& quit)
{
    const DirEntryRefCountPtr target = listed.GetLinkTarget(); // its settings, originals and faces are there
    IDirEntry& picture = target ? *target : listed;
    // Who renames it or says something about it waits, and so does another window that turns it.
    const CPictureTurn turn{DirEntryRefCountPtr(&picture)};
    FollowOthers(CDirRefTable({DirEntryRefCountPtr(&picture)}));
    WatchedOriginals originals(picture.GetDataManager()->GetOriginalsController());
    auto fault = TurnFile(picture, degrees, originals, quit);
    return {std::move(fault), originals.isRefused};
}
