#include "Products/Mirell/Online/Browser/COnlineItemCommands.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Online/Browser/DeSyncStatus.h"
#include "Products/Mirell/Online/Browser/SyncCommands.h"
#include "Products/Mirell/Online/Commands.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Online/Share/ShareFilesOnline.h"
#include "Products/Mirell/Shell/IManageHost.h"

#include <QClipboard>
#include <QGuiApplication>

using namespace Qt::StringLiterals;
using orv::Str;

COnlineItemCommands::COnlineItemCommands(IManageHost& host)
    : m_host(host)
{
    On(
        Cmd::FolderAccess,
        [this] {
            const DirEntryRefCountPtr folder = GetOnlineFolder();
            if (COnlineModel* const model = folder ? COnlineModel::Get() : nullptr)
                model->SetPublic(folder, !model->GetItem(folder).isPublic);
        },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr folder = GetOnlineFolder();
            ui.isShown = bool(folder);
            if (!folder)
                return;
            const OnlineItem item = COnlineModel::Get()->GetItem(folder);
            ui.enabled = folder != COnlineModel::Get()->GetRoot() && item.work != OnlineWork::OnItself;
            ui.text = item.isPublic ? Str(22010, "Make &private") : Str(22011, "Make &public");
        });
    On(
        Cmd::CopyPublicLink, [this] { CopyLink(); },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr folder = GetOnlineFolder();
            ui.isShown = bool(folder);
            ui.enabled = folder && COnlineModel::Get()->GetItem(folder).isPublic
                && !COnlineModel::Get()->GetPublicLink(folder).isEmpty();
        });
    On(
        Cmd::ShareFolder, [this] { Share(); },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr folder = GetOnlineFolder();
            ui.isShown = bool(folder);
            // Without its number, the page would be about all that is online.
            ui.enabled = folder && COnlineModel::Get()->GetItem(folder).folderId > 0;
        });
    TakeUpload();
    TakeSyncCommands();
}

CDirRefTable COnlineItemCommands::GetUploads() const
{
    CDirRefTable files = m_host.GetEntries(EntrySource::Selection, IBrowser::Which::Selected);
    return !files.IsEmpty() && files[0] && !COnlineModel::IsOnline(*files[0]) ? files : CDirRefTable();
}

void COnlineItemCommands::TakeUpload()
{
    On(
        Cmd::UploadSelection,
        [this] {
            if (COnlineModel* const model = COnlineModel::Get())
                model->UploadEntries(m_host.GetFrameWnd()->window(), GetUploads(), model->GetShownFolder());
        },
        [this](CmdUI& ui) {
            const COnlineModel* const model = COnlineModel::Get();
            ui.isShown = ui.enabled = model && !GetUploads().IsEmpty();
            if (ui.isShown)
                ui.text = Str(295606, "&Upload to “%1”")
                              .arg(model->GetShownFolder()->GetDisplayName().replace(u'&', u"&&"_s));
        });
}

DirEntryRefCountPtr COnlineItemCommands::GetFolder() const
{
    if (!COnlineModel::Get())
        return {};
    const CDirRefTable selected = m_host.GetEntries(EntrySource::Selection, IBrowser::Which::Selected);
    return selected.GetCount() == 1 && selected[0] && selected[0]->IsFolder() ? selected[0] : DirEntryRefCountPtr();
}

DirEntryRefCountPtr COnlineItemCommands::GetOnlineFolder() const
{
    const DirEntryRefCountPtr folder = GetFolder();
    return folder && COnlineModel::IsOnline(*folder) ? folder : DirEntryRefCountPtr();
}

void COnlineItemCommands::CopyLink()
{
    const DirEntryRefCountPtr folder = GetOnlineFolder();
    const QString link = folder ? COnlineModel::Get()->GetPublicLink(folder) : QString();
    if (link.isEmpty())
        return;
    QGuiApplication::clipboard()->setText(link);
    m_host.GetFrameWnd()->StatusBar()->ShowNotice(
        Str(295605, "The link to “%1” is in the clipboard.").arg(folder->GetDisplayName()));
}

void COnlineItemCommands::Share()
{
    if (const DirEntryRefCountPtr folder = GetOnlineFolder())
        ShowSharePage(m_host.GetFrameWnd()->window(), uint32_t(COnlineModel::Get()->GetItem(folder).folderId), {});
}

void COnlineItemCommands::TakeSyncCommands()
{
    const auto belowRoot = [](const DirEntryRefCountPtr& folder) {
        return folder->GetPath().mid(COnlineModel::Get()->GetRoot()->GetPath().size() + 1);
    };
    On(
        Cmd::SyncFolder,
        [=, this] {
            const DirEntryRefCountPtr folder = GetFolder();
            if (!folder)
                return;
            COnlineModel& model = *COnlineModel::Get();
            COnlineModel::IsOnline(*folder) ? SyncOnlineFolder(m_host.GetFrameWnd()->window(), model, belowRoot(folder))
                                            : SyncLocalFolder(m_host.GetFrameWnd()->window(), model, folder->GetPath());
        },
        [this](CmdUI& ui) {
            const DirEntryRefCountPtr folder = GetFolder();
            const DeSyncStatus status = GetDeSyncStatus(folder);
            ui.isShown = bool(folder);
            ui.enabled = folder && folder != COnlineModel::Get()->GetRoot()
                && (status == DeSyncStatus::No || status == DeSyncStatus::Itself);
            if (status == DeSyncStatus::Itself)
                ui.text = Str(22216, "S&ynchronisation settings…");
        });
    On(
        Cmd::StopSyncing,
        [=, this] {
            const DirEntryRefCountPtr folder = GetFolder();
            if (!folder)
                return;
            COnlineModel& model = *COnlineModel::Get();
            const int pair = COnlineModel::IsOnline(*folder) ? model.GetSyncList().FindByOnlinePath(belowRoot(folder))
                                                             : model.GetSyncList().FindByLocalPath(folder->GetPath());
            RemoveSyncPair(m_host.GetFrameWnd()->window(), model, pair);
        },
        [this](CmdUI& ui) { ui.isShown = ui.enabled = GetDeSyncStatus(GetFolder()) == DeSyncStatus::Itself; });
}
