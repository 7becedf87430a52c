#include "Products/Mirell/Online/Browser/COnlineFileBrowserView.h"

#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Online/Browser/COnlineBrowser.h"
#include "Products/Mirell/Online/Browser/COnlineSyncManageDlg.h"
#include "Products/Mirell/Online/Browser/SyncCommands.h"
#include "Products/Mirell/Online/Commands.h"
#include "Products/Mirell/Online/Frame/CLocalHeaderBar.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Shell/IManagePart.h"
#include "Products/Mirell/Shell/ManagePane.h"

#include <QMenuBar>
#include <QSplitter>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_split = "OnlineAndLocal"_L1, s_isFolded = "LocalFolded"_L1;

CModeFrameWnd* MakeLocalBrowser(const CModeFrameWnd& frame)
{
    CModeFrameWnd* const local = MakeFrame(AppMode::Manage, frame.GetGroup());
    dynamic_cast<IManagePart&>(*local).BecomePart(u"OnlineBrowser"_s);
    local->Activate();
    return local;
}

} // namespace

COnlineFileBrowserView::COnlineFileBrowserView(CModeFrameWnd& frame, COnlineAccountInfo& account)
    : m_account(account)
    , m_localFrame(MakeLocalBrowser(frame))
    , m_local(dynamic_cast<IManageHost&>(*m_localFrame))
    , m_online(new COnlineBrowser(m_local, account))
    , m_splitter(new QSplitter(Qt::Vertical))
    , m_header(new CLocalHeaderBar(frame.Actions(), *m_splitter, *m_localFrame))
{
    auto* const above = new QWidget;
    auto* const column = new QVBoxLayout(above);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_online, 1);
    column->addWidget(m_header);
    m_splitter->setChildrenCollapsible(false);
    m_splitter->addWidget(above);
    m_splitter->addWidget(m_localFrame);
    auto* const all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(m_splitter);
    setFocusProxy(m_online);

    const orv::RegKey settings = m_online->GetSectionKey();
    m_splitter->setSizes({500, 500});
    if (const auto split = settings.QueryValue(s_split))
        m_splitter->restoreState(*split);
    m_header->SetExpanded(settings.GetDWORD(s_isFolded, 0) == 0);

    auto& part = dynamic_cast<IManagePart&>(*m_localFrame);
    part.SetNeighbour(*m_online,
        {.id = 0,
            .focus = FocusPaneId::OnlineFileList,
            .source = EntrySource::Selection,
            .entries = [this](IBrowser::Which which) { return m_online->GetMeantEntries(which); },
            .target = [this]() -> CommandTarget* { return &m_online->Commands(); },
            .helpTopic = Topic::OnlineMode});
    connect(m_online, &COnlineBrowser::MeantEntriesChanged, this, [&part, &frame] {
        part.NeighbourEntriesChanged();
        frame.Actions().ScheduleUpdate();
    });
    connect(&m_localFrame->Actions(), &CommandActions::Updated, &frame.Actions(), &CommandActions::ScheduleUpdate);
    TakeCommands();
}

COnlineFileBrowserView::~COnlineFileBrowserView()
{
    const orv::RegKey settings = m_online->GetSectionKey();
    settings.SetDWORD(s_isFolded, !m_header->IsExpanded());
    if (m_header->IsExpanded())
        settings.SetBinary(s_split, m_splitter->saveState());
    delete m_online; // it asks the other half
    delete m_localFrame;
}

QList<QAction*> COnlineFileBrowserView::GetMenus()
{
    return m_localFrame->GetMenuCaptionBar()->Menu()->actions();
}

std::vector<IBrowser*> COnlineFileBrowserView::GetBrowsers()
{
    return {&m_local, m_online};
}

void COnlineFileBrowserView::TakeOver(const ModeHandOver& handOver)
{
    ModeHandOver taken = handOver;
    taken.isNew = !std::exchange(m_hasStarted, true);
    if (taken.isNew) {
        m_online->Open();
        if (auto* const manage = m_localFrame->GetGroup()->Get<IManageHost>(); manage && !taken.folder)
            taken.folder = manage->GetSingleFolder();
    }
    QWidget* const last = focusWidget();
    dynamic_cast<IModeFrame&>(*m_localFrame).TakeOver(taken);
    (taken.isNew || !last ? m_online : last)->setFocus();
}

void COnlineFileBrowserView::SwitchTo(AppMode mode)
{
    m_local.SwitchTo(mode);
}

// ---- The buttons above and between the halves

void COnlineFileBrowserView::TakeCommands()
{
    for (const int command :
        {Cmd::Back, Cmd::Forward, Cmd::Up, Cmd::Refresh, Cmd::DownloadSelection}) // of the online half
        On(
            command, [this, command] { m_online->Commands().OnCmdMsg(command, nullptr); },
            [this](CmdUI& ui) { m_online->Commands().OnCmdMsg(ui.id, &ui); });
    On(
        Cmd::OnlineHome, [this] { m_online->Commands().OnCmdMsg(Cmd::GoToPictures, nullptr); },
        [this](CmdUI& ui) {
            CmdUI top{Cmd::GoToPictures};
            m_online->Commands().OnCmdMsg(top.id, &top);
            ui.enabled = top.enabled;
            ui.text = top.text;
        });
    On(
        Cmd::UploadSelection, [this] { Upload(); },
        [this](
            CmdUI& ui) { ui.enabled = m_online->GetSingleFolder() && m_local.GetFileList().GetSelectedCount() > 0; });
    const auto whenSignedIn = [this](CmdUI& ui) { ui.enabled = m_account.IsSignedIn() && COnlineModel::Get(); };
    On(
        Cmd::SyncedFolders, [this] { COnlineSyncManageDlg(window(), *COnlineModel::Get()).exec(); }, whenSignedIn);
    On(
        Cmd::SyncAllFolders, [this] { SynchronizeAllPairs(window(), *COnlineModel::Get()); }, whenSignedIn);
}

void COnlineFileBrowserView::Upload()
{
    if (COnlineModel* const model = COnlineModel::Get())
        model->UploadEntries(window(), CDirRefTable(m_local.GetFileList().GetSelection()), m_online->GetSingleFolder());
}
