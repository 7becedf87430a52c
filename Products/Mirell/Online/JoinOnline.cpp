// The online storage joins the program.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/WebView/CWebViewerCtrl.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Online/Browser/COnlineFileBrowserView.h"
#include "Products/Mirell/Online/Browser/COnlineFolderTreeBar.h"
#include "Products/Mirell/Online/Browser/COnlineItemCommands.h"
#include "Products/Mirell/Online/Commands.h"
#include "Products/Mirell/Online/Frame/AccountButton.h"
#include "Products/Mirell/Online/Frame/CNimbrelProgressBar.h"
#include "Products/Mirell/Online/Frame/COnlineFrameWnd.h"
#include "Products/Mirell/Online/Frame/COnlineTransferStatusWnd.h"
#include "Products/Mirell/Online/Frame/OnlineOptionsPage.h"
#include "Products/Mirell/Online/Model/COnlineFolder.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Online/Share/SendToSharingProgram.h"
#include "Products/Mirell/Online/Share/ShareFilesOnline.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/CViewerListing.h"
#include "Products/Mirell/SubModes/IViewerHost.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

#include <QApplication>

namespace {

struct COnlineInManage : IManageFeature {
    explicit COnlineInManage(IManageHost& host)
        : m_host(host)
    {
        On(
            Cmd::ShareOnline, [&host] { ShareFilesOnline(host, host.GetEntries(EntrySource::Selection)); },
            [&host](CmdUI& ui) {
                const CSelectionProperties selection = host.GetSelectionProperties();
                ui.isShown = bool(s_makeOnlineStorage);
                ui.enabled = selection.hasFiles || selection.hasFolders;
            });
        On(
            Cmd::SendToSharingProgram,
            [&host] { SendToSharingProgram(host.GetFrameWnd(), host.GetEntries(EntrySource::Selection)); },
            [&host](CmdUI& ui) {
                ui.isShown = HasSharingProgram();
                ui.enabled = ui.isShown && CanSendToSharingProgram(host.GetEntries(EntrySource::Selection));
            });
        On(
            Cmd::OnlineTransfers, [&host] { ShowTransfers(*host.GetFrameWnd()); }, ShowTransfersState);
        Include(m_itemCommands);
        auto* const pane = new COnlineFolderTreeBar(host);
        host.AddPane({.id = Cmd::OnlinePane,
            .place = {Qt::LeftDockWidgetArea, Cmd::FoldersPane, PanePlace::Closed},
            .rank = 46,
            .bar = pane,
            .focus = FocusPaneId::OnlineFolderTree,
            .source = EntrySource::TreeFolder,
            .entries =
                [pane](IBrowser::Which) {
                    return CDirRefTable({pane->GetTreeCtrl() ? pane->GetTreeCtrl()->GetTargetFolder() : nullptr});
                },
            .target = [pane] { return pane->GetTreeCtrl(); }});
    }
    void OnStarted() override { new CNimbrelProgressBar(*m_host.GetFrameWnd()); }

    IManageHost& m_host;
    COnlineItemCommands m_itemCommands{m_host};
};

struct CShareCommandInView : CViewerFeature {
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CShareCommandInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::ShareOnline, [&host] { ShareFilesOnline(host, CDirRefTable({host.Listing().GetCurrentFile()})); },
            [&host](CmdUI& ui) {
                ui.isShown = bool(s_makeOnlineStorage);
                ui.enabled = bool(host.Listing().GetCurrentFile());
            });
        const auto getFile = [&host] { return CDirRefTable({host.Listing().GetCurrentFile()}); };
        On(
            Cmd::SendToSharingProgram, [=, &host] { SendToSharingProgram(host.GetFrameWnd(), getFile()); },
            [=](CmdUI& ui) {
                ui.isShown = HasSharingProgram();
                ui.enabled = ui.isShown && CanSendToSharingProgram(getFile());
            });
    }
};

// All lists, also those within the Online window.
void ShowPicturesAgain(const CDirRefTable& files)
{
    for (QWidget* const widget : QApplication::allWidgets()) {
        auto* const browser = dynamic_cast<IBrowser*>(widget);
        if (IFileList* const list = browser ? browser->GetFileListController() : nullptr) {
            list->RedrawEntries(files, IFileList::Picture::Better);
            DirEntryRefCountPtr last;
            for (const DirEntryRefCountPtr& file : files)
                if (const DirEntryRefCountPtr folder = file->GetParent(); folder != std::exchange(last, folder))
                    list->RedrawFolderOf(file);
        }
    }
}

std::unique_ptr<IOnlineStorage> MakeStorage(COnlineAccountInfo& account)
{
    auto model = std::make_unique<COnlineModel>(account, Application()->GetDataManager());
    QObject::connect(model.get(), &COnlineModel::TreeReplaced, [] { CFolderTree::RefreshEverywhere({}); });
    QObject::connect(model.get(), &COnlineModel::FoldersChanged, &CFolderTree::RefreshInAll);
    QObject::connect(model.get(), &COnlineModel::PicturesMissed, &ShowPicturesAgain);
    QObject::connect(
        model.get(), &COnlineModel::Failed, model.get(),
        [](const QString& why) {
            MirellMessageBox(QApplication::activeWindow(), why, MessageButtons::Ok, MessageIcon::Warning,
                {.title = orv::Str(240, "Online storage")});
        },
        Qt::QueuedConnection);
    return model;
}

// Also to who signs in to share something, and has no Online window.
void TellWhenPasswordIsNotKept(COnlineAccountInfo& account)
{
    QObject::connect(
        &account, &COnlineAccountInfo::PasswordNotKept, &account,
        [] {
            MirellMessageBox(QApplication::activeWindow(),
                orv::Str(295136,
                    "Your password can't be kept, because this desktop has no keyring. Sign in again at the next"),
                MessageButtons::Ok, MessageIcon::Information, {.title = orv::Str(333, "Sign in")});
        },
        Qt::QueuedConnection);
}

// The last window that closes, of whatever mode, takes the transfers along.
class CLastWindowWatch final : public QObject {
    using QObject::QObject;
    bool eventFilter(QObject* window, QEvent* event) override
    {
        if (event->type() != QEvent::Close || event == m_answered)
            return false;
        auto* const frame = qobject_cast<CModeFrameWnd*>(window);
        COnlineAccountInfo* const account = COnlineAccountInfo::GetOpen();
        if (!account || !frame || !frame->isWindow() || !dynamic_cast<IModeFrame*>(frame)
            || Application()->GetModeRegistry().GetGroups().size() > 1)
            return false;
        if (account->MayEnd(OnlineLeave::Close, frame)) {
            m_answered = event;
            QMetaObject::invokeMethod(
                this, [this] { m_answered = nullptr; }, Qt::QueuedConnection);
            return false;
        }
        event->ignore();
        return true;
    }

    // Qt calls this twice for one event when the question has put another filter before it.
    const QEvent* m_answered = nullptr;
};

// Folders and files of the storage are seen and used in all windows.
void JoinStorage()
{
    s_makeOnlineStorage = &MakeStorage;
    COnlineFolder::Join();
    CFolderTree::s_listMoreRoots = [](CDataManager& dataManager) {
        const QString root = COnlineDataTree::Get().GetRoot();
        return root.isEmpty()
            ? std::vector<FolderItem>()
            : std::vector<FolderItem>{{dataManager.GetEntryForPath(root), {}, QStringLiteral("cloud")}};
    };
    CFileOperation::s_transferOnline
        = [](QWidget* owner, const CDirRefTable& entries, const DirEntryRefCountPtr& folder, FileTransfer transfer,
              const std::function<void()>& began) {
              COnlineModel* const model = COnlineModel::Get();
              return model && model->Transfer(owner, entries, folder, transfer == FileTransfer::Move, began);
          };
}

} // namespace

void JoinOnline()
{
    JoinStorage();
    AddManageFeature<COnlineInManage>();
    AddViewerFeature<CShareCommandInView>();
    AddMode<COnlineFrameWnd>(AppMode::Online);
    CModeFrameWnd::s_additions.emplace_back(&AddAccountButton);
    s_makeOnlineBrowseView = [](CModeFrameWnd& frame, COnlineAccountInfo& account) {
        return std::make_unique<COnlineFileBrowserView>(frame, account);
    };
    JoinOnlineOptions();
    AddService<COnlineAccountInfo>(ServiceStart::OnDemand);
    COnlineAccountInfo::s_onOpened = [] {
        CNimbrelProgressBar::StartAll();
        TellWhenPasswordIsNotKept(*COnlineAccountInfo::GetOpen());
        qApp->installEventFilter(new CLastWindowWatch(COnlineAccountInfo::GetOpen()));
    };
    OnOptionsSaved([](const OptionsChange& change) {
        if (change.mask & OptionsChanged::Online)
            UpdateAccountButtons();
        COnlineAccountInfo* const account = COnlineAccountInfo::GetOpen();
        if (account && (change.mask & OptionsChanged::Online) && account->TakeSettings()) {
            CWebViewerCtrl::ForgetCookies();
            COnlineTransferStatusWnd::Forget();
        }
    });
}
