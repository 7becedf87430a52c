#include "Products/Mirell/Online/Share/ShareFilesOnline.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/ShortList.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Online/Frame/COnlineFrameWnd.h"
#include "Products/Mirell/Online/Frame/COnlineModalWebDlg.h"
#include "Products/Mirell/Online/Share/COnlineSharingDlg.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Modes.h"

#include <QPointer>
#include <QTimer>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_mostFiles = 500;

bool IsShared(const IDirEntry& file) // as the dialog takes them; the upload names the films that the service refuses
{
    return file.IsVideo() || (file.IsImage() && !file.IsArchive() && !file.IsAudio());
}

// Who shares a folder means what he sees in it, not the notes of programs.
bool IsShownAndShared(const IDirEntry& file)
{
    return IsShared(file) && !file.GetName().startsWith(u'.') && !file.IsHidden();
}

void Tell(QWidget* owner, const QString& text)
{
    MirellMessageBox(owner, text, MessageButtons::Ok, MessageIcon::Warning, {.title = Str(22259, "Share files")});
}

// Folders are listed on a worker. Nothing: there are none, and the person knows it.
CDirRefTable CollectFiles(QWidget* owner, const CDirRefTable& chosen)
{
    CDirRefTable files;
    QStringList unread;
    const auto result = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(22259, "Share files"),
            .text = Str(327, "Preparing the upload…"),
            .work = [&](MP_Callbacks& progress) {
                for (const DirEntryRefCountPtr& entry : chosen) {
                    if (progress.IsCancelled())
                        return false;
                    CDirRefTable inside;
                    if (entry->IsFolder() && !entry->EnumerateChildren(inside))
                        unread << entry->GetDisplayName();
                    files.MergeNew(
                        entry->IsFolder() ? inside.Filter(&IsShownAndShared) : CDirRefTable({entry}).Filter(&IsShared));
                }
                return true;
            }});
    if (result != ORV_ProgressMarqueeResult::Succeeded)
        return {};
    if (!unread.isEmpty())
        Tell(owner, Str(269, "The folder couldn't be read.") + u"\n\n"_s + unread.join(u'\n'));
    else if (files.IsEmpty())
        Tell(owner, Str(268012, "There are no pictures here."));
    return files;
}

OnlineTransfer GetUpload(const COnlineAccountInfo& account, uint32_t id)
{
    return account.Storage() ? account.Storage()->Transfers().Get(TransferKind::Upload, id)
                             : OnlineTransfer{.state = OnlineTransferState::Cancelled};
}

// Answers those that didn't arrive. Nothing: the person gave up, and so do the transfers.
std::optional<std::vector<uint32_t>> WaitForUploads(
    QWidget* owner, COnlineAccountInfo& account, const std::vector<uint32_t>& ids)
{
    CMirellGenericProgress progress(owner, Str(326, "Upload"), 0);
    progress.SetText(Str(325, "Uploading…"));
    const auto isOver = [&](const OnlineTransfer& transfer) {
        const OnlineProblem problem = account.Client().GetConnectionProblem();
        // Nobody can sign in or trust a certificate while this window is open.
        return IsOver(transfer.state)
            && !(transfer.goesOnByItself && account.IsSignedIn() && problem != OnlineProblem::Certificate
                && problem != OnlineProblem::CertificateFile);
    };
    QTimer look;
    const auto show = [&] {
        double done = 0, speed = 0;
        for (const uint32_t id : ids) {
            const OnlineTransfer transfer = GetUpload(account, id);
            done += isOver(transfer)      ? 1
                : transfer.totalBytes > 0 ? double(transfer.doneBytes) / double(transfer.totalBytes)
                                          : 0;
            speed += transfer.state == OnlineTransferState::Transferring ? transfer.bytesPerSecond : 0;
        }
        progress.SetPos(qint64(done * 100), qint64(ids.size()) * 100);
        progress.SetText(account.IsOffline() ? Str(342, "Waiting for the connection…")
                : speed > 0                  ? Str(295201, "Uploading %1 files, %2 a second…")
                                  .arg(ids.size())
                                  .arg(orv::FormatByteSize(uint64_t(speed)))
                            : Str(325, "Uploading…"));
    };
    QObject::connect(&look, &QTimer::timeout, show);
    look.start(250ms);
    progress.WaitUntil([&] {
        return progress.IsCancelled()
            || std::ranges::all_of(ids, [&](uint32_t id) { return isOver(GetUpload(account, id)); });
    });
    if (progress.IsCancelled()) {
        if (account.Storage())
            account.Storage()->Transfers().Apply(TransferKind::Upload, ids, TransferAction::Cancel);
        return {};
    }
    std::vector<uint32_t> failed = ids;
    std::erase_if(failed, [&](uint32_t id) { return GetUpload(account, id).state == OnlineTransferState::Finished; });
    return failed;
}

bool FinishUploads(QWidget* owner, COnlineAccountInfo& account, const std::vector<uint32_t>& ids)
{
    const auto getSession
        = [&] { return account.IsSignedIn() ? account.Client().GetLogin().GetSession().sessionId : 0; };
    const uint32_t session = getSession();
    for (std::vector<uint32_t> left = ids; !left.empty();) {
        const auto failed = WaitForUploads(owner, account, left);
        if (!failed)
            return false;
        if (!failed->empty() && getSession() != session) { // other transfers go on with them now, or will
            Tell(owner, Str(295205, "You were signed out during the upload, so nothing was shared."));
            return false;
        }
        if (!failed->empty()) {
            QStringList reasons;
            for (const uint32_t id : *failed) {
                const OnlineTransfer transfer = GetUpload(account, id);
                const bool saysWhy = !transfer.message.isEmpty(); // unless the person has taken it from the list
                reasons << (transfer.message.contains(transfer.name) ? transfer.message
                        : saysWhy                                    ? transfer.name + u": "_s + transfer.message
                                                                     : transfer.name);
            }
            if (MirellMessageBox(owner,
                    Str(343, "Some files couldn't be uploaded. Try again?") + u"\n\n"_s + orv::ShortList(reasons),
                    MessageButtons::RetryCancel, MessageIcon::Warning, {.title = Str(22259, "Share files")})
                != MessageAnswer::Retry)
                return false;
            account.Storage()->Transfers().Apply(TransferKind::Upload, *failed, TransferAction::Retry);
        }
        left = *failed;
    }
    return true;
}

void UploadAndShare(QWidget* owner, COnlineAccountInfo& account, const COnlineSharingDlg& choice)
{
    const OnlineFolder parent = choice.GetParentFolder();
    const QString folder = parent.path.isEmpty() ? choice.GetFolderName() : parent.path + u'/' + choice.GetFolderName();
    account.Storage()->Upload(choice.GetFiles(), folder, choice.GetUploadType(),
        [owner = QPointer(owner), account = QPointer(&account), parent, folder, recipients = choice.GetAddresses()](
            const std::vector<uint32_t>& ids) {
            if (!owner || !account || ids.empty() || !FinishUploads(owner, *account, ids))
                return;
            account->Storage()->ListFolders(parent.path, [=](const orv::Result<std::vector<OnlineFolder>>& folders) {
                if (!owner)
                    return;
                for (const OnlineFolder& each : folders.value_or(std::vector<OnlineFolder>()))
                    if (each.path == folder)
                        return ShowSharePage(owner, each.id, recipients);
                const QString why = folders ? QString() : u"\n\n"_s + QString::fromStdString(folders.error().message);
                Tell(owner, Str(295203, "The files were uploaded, but they aren't shared yet.") + why);
            });
        });
}

} // namespace

void ShowSharePage(QWidget* owner, uint32_t folderId, const QStringList& recipients)
{
    const COnlineAccountInfo* const account = COnlineAccountInfo::Open();
    if (!account)
        return;
    const CServicePages pages(account->Client().GetService());
    COnlineModalWebDlg(owner, Str(295202, "Share"), {640, 480}).RunPage(pages, pages.Share(folderId, recipients));
}

void ShareFilesOnline(IBrowser& browser, const CDirRefTable& chosen)
{
    CModeFrameWnd* const owner = browser.GetFrameWnd();
    COnlineAccountInfo* const account = COnlineAccountInfo::Open();
    if (!account) {
        SwitchMode(owner->GetGroup(), AppMode::Online);
        return;
    }
    const CDirRefTable files = CollectFiles(owner, chosen);
    if (files.IsEmpty())
        return;
    if (files.GetCount() > s_mostFiles)
        return Tell(owner,
            Str(22260, "You have selected %1 files. You can share up to").arg(files.GetCount()).arg(s_mostFiles));
    COnlineFrameWnd::SignIn(*owner);
    if (!account->IsSignedIn() || !account->Storage())
        return;
    COnlineSharingDlg dialog(browser, *account->Storage(), files);
    if (dialog.exec() == QDialog::Accepted)
        UploadAndShare(owner, *account, dialog);
}
