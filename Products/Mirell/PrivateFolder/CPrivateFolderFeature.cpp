// CPrivateFolderFeature: opens and closes the private folder, and moves things into it and out of it.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/OldSettings.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/PrivateFolder/Commands.h"
#include "Products/Mirell/PrivateFolder/CPrivateFolderTreeBar.h"
#include "Products/Mirell/PrivateFolder/PrivateFolderDialogs.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

class CPrivateFolderFeature final : public IManageFeature {
public:
    explicit CPrivateFolderFeature(IManageHost& host);
    ~CPrivateFolderFeature() override;

    bool MayClose() override;

private:
    [[nodiscard]] CPrivateFolderRoot& Root() const { return *CPrivateFolderRoot::Get(*m_host.GetDataManager()); }
    [[nodiscard]] DirEntryRefCountPtr RootEntry() const
    {
        return m_host.GetDataManager()->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    }
    void RunWaiting(const std::function<void()>& work) const;
    bool Open();
    bool Create();
    void Close();
    void Show();
    static void TellAll();

    [[nodiscard]] CDirRefTable GetChosen() const;
    void MoveIn();
    void Restore();
    void WipeTraces();

    IManageHost& m_host;
    CPrivateFolderTreeBar* m_pane;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};

std::vector<CPrivateFolderFeature*> s_all; // one for each Manage window

constexpr auto s_traces = "PrivateTraces"_L1; // the catalog may still know something of what was moved

orv::RegKey TracesKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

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
            if (Open())
                Show();
        },
        isClosed);
    On(
        Cmd::NewPrivateFolder,
        [this] {
            if (Create())
                Show();
        },
        isClosed);
    On(
        Cmd::ClosePrivateFolder, [this] { Close(); }, isOpen);
    On(
        Cmd::MoveToPrivateFolder, [this] { MoveIn(); },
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
    // What is private now may have been chosen or shown before, and the settings tell where one was.
    if (s_all.empty() && orv::FileExists(CPrivateFolderRoot::GetDataFolder()))
        orv::WipeOldSettings();
}

// Deleted records are only marked as such, and small pictures stay where they were, until the catalog is made anew.
// Remembered in the settings: a killed program does it the next time.
void CPrivateFolderFeature::WipeTraces()
{
    const orv::RegKey key = TracesKey();
    CDatabaseAccess* const database = m_host.GetDataManager()->GetDatabase();
    if (!database || key.GetDWORD(s_traces, 0) == 0)
        return;
    Services().SetPaused(true);
    const auto goOn = qScopeGuard([] { Services().SetPaused(false); });
    m_host.RunPaused([&] {
        const auto wipe = [&](MP_Callbacks& progress) {
            using Request = CDatabaseRequestManager;
            const Request::Report report = [&](const QString&, int percent) {
                progress.SetPos(percent, 100);
                return !progress.IsCancelled();
            };
            if (database->Do(Request::OptimizeWordTable, report)
                && database->Do(Request::OptimizeDB, OptimizeFlag::Pack | OptimizeFlag::Compact, report))
                key.SetDWORD(s_traces, 0);
            return true;
        };
        CMirellMarqueeProgressDialog::Run(m_host.GetFrameWnd(),
            {.title = Str(227201, "Private folder"),
                .text = Str(227218, "The catalog forgets what is private now…"),
                .work = wipe});
    });
}

bool CPrivateFolderFeature::MayClose()
{
    if (s_all.size() == 1)
        WipeTraces();
    return true;
}

void CPrivateFolderFeature::RunWaiting(const std::function<void()>& work) const
{
    CMirellMarqueeProgressDialog::Run(m_host.GetFrameWnd(),
        {.title = Str(227201, "Private folder"),
            .text = Str(227201, "Private folder"),
            .work =
                [&](MP_Callbacks&) {
                    work();
                    return true;
                },
            .canCancel = false});
}

void CPrivateFolderFeature::TellAll()
{
    for (CPrivateFolderFeature* const feature : s_all)
        feature->m_pane->ShowWhatIsOpen();
}

void CPrivateFolderFeature::Show()
{
    m_pane->ShowAndActivate();
    m_host.OnFoldersSelected(CDirRefTable({RootEntry()}));
}

bool CPrivateFolderFeature::Open()
{
    while (!Root().IsUnlocked()) {
        CPrivateFolderPasswordDlg dialog(m_host.GetFrameWnd());
        if (dialog.exec() != QDialog::Accepted)
            return false;
        if (dialog.WantsNewOne())
            return Create();
        bool isFound = false;
        RunWaiting([&, password = dialog.GetPassword()] { isFound = Root().FindStorageFolder(password); });
        if (!isFound
            && MirellMessageBox(m_host.GetFrameWnd(), Str(18295, "No private folder has this password. Try again?"),
                   MessageButtons::YesNo, MessageIcon::Warning, {.title = Str(18296, "Private folder")})
                != MessageAnswer::Yes)
            return false;
    }
    TellAll();
    return true;
}

bool CPrivateFolderFeature::Create()
{
    for (;;) {
        CCreatePrivateFolderDlg dialog(m_host.GetFrameWnd());
        if (dialog.exec() != QDialog::Accepted)
            return false;
        orv::Result<> made;
        RunWaiting([&, password = dialog.GetPassword()] { made = Root().CreateStorageFolder(password); });
        if (made)
            break;
        const orv::Error& error = made.error();
        MirellMessageBox(m_host.GetFrameWnd(),
            error.code == EEXIST ? Str(18290, "There is already a private folder with this")
                                 : Str(227215, "The private folder can't be made. The system")
                                       .arg(error.code > 0 ? QString::fromLocal8Bit(std::strerror(error.code))
                                                           : QString::fromStdString(error.message)),
            MessageButtons::Ok, MessageIcon::Warning, {.title = Str(18291, "Private folder")});
        if (error.code != EEXIST)
            return false;
    }
    TellAll();
    return true;
}

// Nothing of it stays in any window.
void CPrivateFolderFeature::Close()
{
    const CDirRefTable shown = m_host.GetDataManager()->GetEntryFactory().FindEntriesBelow(RootEntry());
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

void CPrivateFolderFeature::MoveIn()
{
    const CDirRefTable entries = m_host.GetEntries(EntrySource::Selection);
    if (entries.IsEmpty() || !CPrivateFolderRoot::IsAllowed())
        return;
    {
        const auto options = m_host.GetOptions()->Get<orv::CFileOperationOptions>();
        MessageAnswer remembered = MessageAnswer::None;
        if (options->showMoveToPrivateFolderWarning
            && MirellMessageBox(m_host.GetFrameWnd(), Str(12240, "Files in the private folder can only be seen with"),
                   MessageButtons::OkCancel, MessageIcon::Warning,
                   {.action = Str(227216, "Move"),
                       .title = Str(12242, "Private folder"),
                       .checkText = Str(165, "Don't ask again"),
                       .remembered = &remembered})
                != MessageAnswer::Ok)
            return;
        if (remembered != MessageAnswer::None)
            options.Lock()->showMoveToPrivateFolderWarning = false;
    }
    if (!Open())
        return;
    TracesKey().SetDWORD(s_traces, 1);
    // The pictures on a card or disc aren't ours to delete.
    m_threads.Start(u"Look for cards"_s, [this, port = m_port, entries](auto&) {
        QStringList paths;
        bool isOnCard = false;
        for (const DirEntryRefCountPtr& entry : entries) {
            const auto volume = orv::FindVolume(entry->GetPath());
            const orv::VolumeType type = volume ? volume->type : orv::VolumeType::Local;
            isOnCard |= type == orv::VolumeType::Removable || type == orv::VolumeType::Optical;
            paths.append(entry->GetPath());
        }
        port.Post([=, this] {
            CFileOperation::Transfer(m_host, paths, RootEntry(), isOnCard ? FileTransfer::Copy : FileTransfer::Move);
        });
    });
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

} // namespace

void JoinPrivateFolder()
{
    if (CPrivateFolderRoot::IsAllowed())
        AddManageFeature<CPrivateFolderFeature>();
}
