#include "Products/Mirell/SubModes/SavedPictures.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/SubModes/CViewerListing.h"
#include "Products/Mirell/SubModes/IViewerHost.h"

#include <thread>

using namespace orv;
using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

// A turn of its own would hold the window for as long as a disk is away or a question open.
bool WaitForOthers(QWidget& owner, const DirEntryRefCountPtr& picture)
{
    const auto isAnyAtIt = [&] { // first the disk: the others may ask it
        return IsSilent(picture->GetPath()) || CPendingWrites::Get().Has(picture) || !CPictureTurn::IsFree(picture);
    };
    const auto wait = [&](MP_Callbacks& progress) {
        while (isAnyAtIt() && !progress.IsCancelled())
            std::this_thread::sleep_for(10ms);
        return true;
    };
    const auto run = [&] {
        return CMirellMarqueeProgressDialog::Run(&owner,
            {.title = Str(3415, "Saving %1").arg(picture->GetDisplayName()),
                .text = Str(129011, "Waiting for the disk…"),
                .work = wait,
                .letsType = true});
    };
    return !isAnyAtIt() || run() == ORV_ProgressMarqueeResult::Succeeded;
}

DirEntryRefCountPtr SavePicture(IViewerHost& host, SaveAsParams& params, const DirEntryRefCountPtr& source)
{
    const auto staying = host.Listing().Stay();
    return SavePicture(static_cast<IBrowser&>(host), params, source);
}

DirEntryRefCountPtr SavePicture(IBrowser& browser, SaveAsParams& params, const DirEntryRefCountPtr& source)
{
    const auto options = browser.GetOptions()->Get<CFileOperationOptions>();
    const bool asks = params.mode == SaveAsMode::Ask;
    params.owner = browser.GetFrameWnd();
    if (asks) {
        params.embedProfile = options->saveAsEmbedColorProfile;
        params.keepMetadata = options->saveAsPreserveMetadata;
        params.keepCatalogData = options->saveAsPreserveDBInfo;
    }
    const auto follow = [&] { // others may have renamed it
        const bool isItself = params.targetPath == params.sourcePath;
        params.sourcePath = source->GetPath();
        if (isItself)
            params.targetPath = params.sourcePath;
        return isItself;
    };
    if (source && (IsSilent(source->GetPath()) || !CPictureTurn::IsFree(source))
        && !WaitForOthers(*params.owner, source)) {
        params.error = PlugInCancelled;
        return {};
    }
    if (source)
        follow();
    DirEntryRefCountPtr saved;
    const auto own = params.aroundWriting;
    params.aroundWriting = [&](const std::function<int()>& write) {
        const auto turn = source ? std::make_unique<CPictureTurn>(source) : nullptr;
        const bool isItself = source && follow();
        if (source)
            FollowOthers(CDirRefTable({source}));
        const auto marks = isItself ? std::make_unique<const CEditedMarks>(source) : nullptr;
        std::function<void()> moveFaces;
        params.onMoved = [&](QSize before, QSize now, const QTransform& points) {
            moveFaces = [=, &marks] { marks->Move(before, now, points); };
        };
        const int error = own ? own(write) : write();
        params.onMoved = {};
        if (error == 0 && marks && moveFaces)
            moveFaces();
        if (error == 0) // now: a moment later it may have another name
            saved = isItself ? source : browser.GetDataManager()->GetEntryForPath(params.targetPath);
        return error;
    };
    const bool isSaved = SaveImageAs(params);
    params.aroundWriting = own;
    if (!isSaved)
        return {};
    if (asks) {
        options->saveAsEmbedColorProfile = params.embedProfile;
        options->saveAsPreserveMetadata = params.keepMetadata;
        options->saveAsPreserveDBInfo = params.keepCatalogData;
    }
    options->openFolder = GetParentPath(params.targetPath);
    return saved;
}

void AnnounceSavedPicture(
    IViewerHost& host, const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& saved, bool keepsCatalogData)
{
    AnnounceSavedPicture(static_cast<IBrowser&>(host), source, saved, keepsCatalogData);
    if (host.Listing().GetEntries().Find(saved) >= 0)
        host.Listing().OnFilesChanged(CDirRefTable({saved}));
}

void AnnounceSavedPicture(
    IBrowser& browser, const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& saved, bool keepsCatalogData)
{
    BroadcastDirEntriesReplaced(CDirRefTable({saved}));
    CModeFrameWnd& frame = *browser.GetFrameWnd();
    frame.Workers().Start(u"Catalog a saved file"_s, [=, &browser, port = frame.Port()](auto&) {
        saved->ClearScanTime();
        bool isDone = true;
        if (saved == source && !keepsCatalogData)
            isDone = CMetadataUtility::ClearCatalogMetadata(saved);
        else if (saved != source && keepsCatalogData && CMetadataUtility::TakesCatalogMetadata(source)
            && CMetadataUtility::TakesCatalogMetadata(saved))
            isDone = CMetadataUtility::CopyCatalogMetadata(source, saved);
        port.Post([&browser, saved, isDone] {
            browser.OnDirEntriesChanged(CDirRefTable({saved}));
            if (!isDone)
                MirellMessageBox(browser.GetFrameWnd(), Str(122819, "The picture is saved, but the catalog didn't"));
        });
    });
}
