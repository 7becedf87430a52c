#include "Products/Mirell/Edit/CAutoLevelsCommand.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/CKeptVersions.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/Edit/EditSource.h"
#include "Products/Mirell/Shell/Broadcasts.h"

#include <thread>

using namespace orv;

int RewriteWithAutoLevels(const QString& path, IOriginalsController* originals, const Progress& progress)
{
    Image image(path);
    if (image.ReadAllPageInfo() != PlugInOk)
        return image.GetLastError();
    const SaveAsParams usual;
    ImageSaver saver;
    saver.SetOptions(LoadEncoderOptions(usual.optionsKey, usual.optionsPrefix, image.GetFormatID()));
    saver.SetOriginalsController(originals);
    if (const int error = saver.Open(image.GetFormatID(), path))
        return error;
    for (int number = 0, count = image.GetPageCount(); number < count; ++number) {
        const auto goesOn = [&](int, int) { return !progress || progress(number, count > 1 ? count : 0); };
        if (image.SetCurrentPage(number) != PlugInOk || !image.DecodeForSaving(goesOn))
            return image.GetLastError();
        PageToSave page = PageToSave::Of(image);
        page.pixels = IP_AutoLevels(page.pixels, {.darkPercent = 0, .brightPercent = 0.5}, goesOn);
        if (!goesOn(0, 0))
            return PlugInCancelled;
        if (const int error = page.pixels ? saver.WritePage(page) : PlugInNoMemory)
            return error;
        image.ClearPage();
    }
    return saver.Close();
}

CAutoLevelsCommand::CAutoLevelsCommand(IManageHost& host)
    : m_host(host)
{
    const auto chosen = [this] { return FollowLink(m_host.GetEntries(EntrySource::ItemSelection).GetAt(0)); };
    On(
        Cmd::AutoLevels, [this, chosen] { Run(chosen()); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = m_host.GetSelectionProperties(EntrySource::ItemSelection);
            ui.enabled = selection.count == 1 && selection.allImages && selection.hasEncodable;
        });
}

void CAutoLevelsCommand::Run(const DirEntryRefCountPtr& entry)
{
    QWidget* const frame = m_host.GetFrameWnd();
    const QString title = Str(129000, "Auto levels");
    if (!entry
        || MirellMessageBox(frame,
               Str(129001, "Replace “%1”? Its tones then reach from black to white.").arg(entry->GetDisplayName()),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(129014, "Replace"), .title = title, .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    int error = PlugInCancelled;
    CKeptVersions originals(m_host.GetDataManager()->GetOriginalsController());
    const auto work = [&](MP_Callbacks& progress) {
        while (CPendingWrites::Get().Has(entry) && !progress.IsCancelled()) // what was typed comes along
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        if (progress.IsCancelled())
            return true;
        const CPictureTurn turn(entry);
        FollowOthers(CDirRefTable({entry}));
        const CEditedMarks marks(entry);
        error = RewriteWithAutoLevels(entry->GetPath(), &originals, progress.GetProgressCallback());
        if (error == PlugInOk)
            marks.Move({1, 1}, {1, 1}, {}); // all is in its place, but the pixels are others
        return true;
    };
    CMirellMarqueeProgressDialog::Run(
        frame, {.title = title, .text = entry->GetDisplayName(), .work = work, .letsType = true});
    if (error == PlugInOk)
        BroadcastDirEntriesReplaced(CDirRefTable({entry}));
    else if (error != PlugInCancelled)
        MirellMessageBox(frame,
            Str(123416, "“%1” wasn't saved.").arg(entry->GetDisplayName()) + u' ' + Str(TextOfPlugInError(error)),
            MessageButtons::Ok, MessageIcon::Error);
}
