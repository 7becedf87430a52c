// CPrivateFolderFeature: opens and closes the private folder, and moves things into it and out of it. View moves its
// picture there.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/PrivateFolder/Commands.h"
#include "Products/Mirell/PrivateFolder/CPrivateFolderDoor.h"
#include "Products/Mirell/PrivateFolder/CPrivateFolderTreeBar.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

class CPrivateFolderFeature final : public IManageFeature {
public:
    explicit CPrivateFolderFeature(IManageHost& host);
    ~CPrivateFolderFeature() override;

    void OnStarted() override;
    bool MayClose() override;
    static void TellAll();

private:
    [[nodiscard]] CPrivateFolderRoot& Root() const { return m_door.Root(); }
    void Close();
    void Show();

    [[nodiscard]] CDirRefTable GetChosen() const;
    void Restore();
    void WipeTraces();

    IManageHost& m_host;
    CPrivateFolderDoor m_door{m_host, &CPrivateFolderFeature::TellAll};
    CPrivateFolderTreeBar* m_pane;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};

std::vector<CPrivateFolderFeature*> s_all; // one for each Manage window

bool IsPrivate(const DirEntryRefCountPtr& entry)
{
    return CPrivateFolderRoot::IsPrivate(*entry);
}

CPrivateFolderFeature::CPrivateFolderFeature(IManageHost& host)
    : m_host(host)
    , m_pane(new CPrivateFolderTreeBar(host))
{
    s_all.push_back(this);
    host.AddPane({.id = Cmd::PrivateFolderPane,
        .goTo = Cmd::GoToPrivateFolder,
        .place = {Qt::LeftDockWidgetArea, Cmd::FoldersPane, PanePlace::Closed},
        .rank = 45,
        .bar = m_pane,
        .focus = FocusPaneId::PrivateFolders,
        .source = EntrySource::TreeFolder,
        .entries =
            [this](IBrowser::Which) {
                return CDirRefTable({m_pane->GetTreeCtrl() ? m_pane->GetTreeCtrl()->GetTargetFolder() : nullptr});
            },
        .target = [this] { return m_pane->GetTreeCtrl(); },
        .taskContext = [] { return "PrivateFolder"; }});

    const auto isClosed = [this](CmdUI& ui) { ui.enabled = !Root().IsUnlocked(); };
    const auto isOpen = [this](CmdUI& ui) { ui.enabled = Root().IsUnlocked(); };
    On(
        Cmd::OpenPrivateFolder,
        [this] {
            if (m_door.Open())
                Show();
        },
        isClosed);
    On(
        Cmd::NewPrivateFolder,
        [this] {
            if (m_door.Create())
                Show();
        },
        isClosed);
    On(
        Cmd::ClosePrivateFolder, [this] { Close(); }, isOpen);
    On(
        Cmd::MoveToPrivateFolder, [this] { m_door.MoveIn(m_host.GetEntries(EntrySource::Selection)); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = m_host.GetSelectionProperties();
            const DirEntryRefCountPtr first = m_host.GetFocusedEntry();
            ui.enabled = selection.count > 0 && selection.allExist && !selection.hasRoots && selection.can.canCopy
                && !(first && IsPrivate(first));
        });
    On(
        Cmd::RestoreFromPrivateFolder, [this] { Restore(); },
        [this](CmdUI& ui) { ui.enabled = Root().IsUnlocked() && !GetChosen().IsEmpty(); });
}

CPrivateFolderFeature::~CPrivateFolderFeature()
{
    m_port.Close();
    std::erase(s_all, this);
}

void CPrivateFolderFeature::WipeTraces()
{
    if (m_door.LeavesTraces())
        m_host.RunPaused([this] { m_door.WipeTraces(); });
}

// The last session may have ended with the program open: no window was asked whether it may close.
void CPrivateFolderFeature::OnStarted()
{
    if (s_all.size() == 1 && CPrivateFolderRoot::HasTraces())
        m_threads.Start(u"Old traces"_s, [this, port = m_port, &data = *m_host.GetDataManager()](auto&) {
            if (data.GetDatabase()) // which may still be opened
                port.Post([this] { WipeTraces(); });
        });
}

bool CPrivateFolderFeature::MayClose()
{
    if (s_all.size() == 1)
        WipeTraces();
    return true;
}

void CPrivateFolderFeature::TellAll()
{
    for (CPrivateFolderFeature* const feature : s_all)
        feature->m_pane->ShowWhatIsOpen();
}

void CPrivateFolderFeature::Show()
{
    m_pane->ShowAndActivate();
    m_host.OnFoldersSelected(CDirRefTable({m_door.RootEntry()}));
}

// Nothing of it stays in any window.
void CPrivateFolderFeature::Close()
{
    if (!m_door.AwaitOperations()) // they would end half-way
        return;
    const CDirRefTable shown = m_host.GetDataManager()->GetEntryFactory().FindEntriesBelow(m_door.RootEntry());
    for (CPrivateFolderFeature* const feature : s_all)
        feature->m_host.GetViewFilter()->RemovePrivateFolders();
    Root().ClearPassword();
    for (const DirEntryRefCountPtr& entry : shown)
        m_host.GetDataManager()->RemoveEntry(entry, false);
    if (const auto& tell = BrowseHost().OnDirEntriesDeleted; tell && !shown.IsEmpty())
        tell(shown);
    TellAll();
    WipeTraces();
}

CDirRefTable CPrivateFolderFeature::GetChosen() const
{
    CDirRefTable chosen = m_host.GetEntries(EntrySource::Selection);
    chosen.RemoveIf([](const auto& entry) {
        return !entry || !IsPrivate(entry) || entry->GetKind() == EntryKind::PrivateFolderRoot;
    });
    return chosen;
}

void CPrivateFolderFeature::Restore()
{
    const CDirRefTable entries = GetChosen();
    if (entries.IsEmpty())
        return;
    m_threads.Start(u"Where it came from"_s, [this, port = m_port, entries](auto&) {
        const QString origin = orv::GetParentPath(Root().GetRestorePath(*entries[0]));
        port.Post([=, this] { CFileOperation::TransferTo(m_host, entries, FileTransfer::Move, origin); });
    });
}

class CPrivateFolderInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CPrivateFolderInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::MoveToPrivateFolder,
            [this] {
                const auto staying = Listing().Stay(); // while it asks
                m_door.MoveIn(CDirRefTable({Listing().GetCurrentFile()}));
            },
            [this](CmdUI& ui) {
                const DirEntryRefCountPtr file = Listing().GetCurrentFile();
                ui.enabled = file && file->GetCapabilities().canCopy && !IsPrivate(file);
            });
        Frame().installEventFilter(this);
    }

protected:
    bool eventFilter(QObject* /*frame*/, QEvent* event) override
    {
        if (event->type() == QEvent::Close && s_all.empty()) // no Manage window will do it
            m_door.WipeTraces();
        return false;
    }

private:
    CPrivateFolderDoor m_door{m_host, &CPrivateFolderFeature::TellAll};
};

} // namespace

void JoinPrivateFolder()
{
    if (!CPrivateFolderRoot::IsAllowed())
        return;
    AddManageFeature<CPrivateFolderFeature>();
    AddViewerFeature<CPrivateFolderInView>();
}
