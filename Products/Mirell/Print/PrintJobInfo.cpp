#include "Products/Mirell/Print/PrintJobInfo.h"

#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Dialog/CPrintDlg.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/IApplication.h"

#include <QWidget>

using orv::Str;

namespace {

// On a worker: links and files that are gone ask the disk.
CPrintImages Gather(const CDirRefTable& entries, const MP_Callbacks& progress)
{
    CPrintImages images;
    for (const DirEntryRefCountPtr& listed : entries) {
        if (progress.IsCancelled())
            return {};
        const DirEntryRefCountPtr entry = listed && listed->IsLink() ? listed->GetLinkTarget() : listed;
        if (entry && IsStillPicture(*entry))
            images.push_back(std::make_shared<CPrintImage>(entry));
    }
    return images;
}

bool ShowDialog(const PrintJobInfo& job, CPrintImages images)
{
    if (images.empty()) {
        MirellMessageBox(job.owner, Str(167118, "There is no picture among these files that can be printed."),
            MessageButtons::Ok, MessageIcon::Information, {.title = Str(13354, "Print")});
        return false;
    }
    const std::shared_ptr<orv::COptions> options
        = Application() ? Application()->GetOptions() : std::make_shared<orv::COptions>();
    CPrintDlg dialog(job, std::move(images), options->Get<orv::CColorMgtOptions>());
    if (!job.showsDialog)
        return dialog.PrintSilently();
    const bool isPrinted = dialog.exec() == QDialog::Accepted;
    if (job.owner) // the progress window went a moment before, and took the keyboard along
        job.owner->window()->activateWindow();
    return isPrinted;
}

} // namespace

bool PrintJobInfo::PrintFiles(CDirRefTable entries) const
{
    CPrintImages images;
    const auto gather = [&](MP_Callbacks& progress) {
        images = Gather(entries, progress);
        return true;
    };
    const auto gathered = CMirellMarqueeProgressDialog::Run(
        owner, {.title = Str(13354, "Print"), .text = Str(13391, "Preparing the pictures…"), .work = gather});
    return gathered == ORV_ProgressMarqueeResult::Succeeded && ShowDialog(*this, std::move(images));
}

bool PrintJobInfo::PrintImages(const std::vector<PictureToPrint>& pictures) const
{
    CPrintImages images;
    for (const PictureToPrint& picture : pictures)
        if (picture.pixels)
            images.push_back(std::make_shared<CPrintImage>(picture));
    return ShowDialog(*this, std::move(images));
}
