// The windows that command lines ask for, the program's own and those of later starts.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Programs.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/PlugIns/CodecLease.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/CMirellApp.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Shell/Switches.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/View/Viewer.h"

#include <QDir>
#include <QScopedValueRollback>
#include <QTimer>

using namespace std::chrono_literals;
using orv::Str;
using Action = StartRequest::Action;

namespace {

// One that holds all windows up; a slide show holds only its own.
QWidget* GetOpenQuestion()
{
    QWidget* const modal = QApplication::activeModalWidget();
    return modal && modal->windowModality() == Qt::ApplicationModal ? modal : nullptr;
}

bool IsKill(const StartRequest& request)
{
    return request.action == Action::Kill;
}

// By the folder in which it lies: the drive to which it may lead isn't asked.
bool IsLink(const IDirEntry& folder, const QString& name)
{
    for (orv::CFolderReader reader(folder.GetPath()); reader.Next();)
        if (reader.Name() == name)
            return reader.IsLink();
    return false;
}

// On a drive that doesn't answer. The window asks each entry on the way what it is, and would wait for that.
void TakeFor(orv::FileKind kind, DirEntryRefCountPtr entry)
{
    while (entry) {
        const DirEntryRefCountPtr above = entry->GetParent();
        const bool isAboveSilent = above && orv::IsSilent(above->GetPath()); // asked once for all files in it
        if (!isAboveSilent && !orv::IsSilent(entry->GetPath()))
            return;
        const bool isLink = above && !isAboveSilent && IsLink(*above, entry->GetName());
        static_cast<CDirEntry&>(*entry).SetFileKind(std::exchange(kind, orv::FileKind::Folder), isLink);
        entry = above;
    }
}

} // namespace

IManageHost* CMirellApp::OpenManageWindow(const DirEntryRefCountPtr& startFolder)
{
    auto* browser = m_modes.CreateGroup<CBrowser>(*m_pDataManager, GetOptionsForNewGroup(), AppMode::Manage);
    // The first preview finds its decoder running.
    browser->Workers().Start(QStringLiteral("Decoder"), [](auto&) { const orv::CodecLease ready; });
    browser->Activate();
    browser->OpenStartFolder(startFolder); // a thread lists it while the window is laid out and painted
    browser->show();
    return browser;
}

std::shared_ptr<CAssociatedModes> CMirellApp::CreateViewGroup()
{
    return CreateViewWindow()->GetGroup();
}

void CMirellApp::TakeHandedOver()
{
    const bool isWaiting = !m_handedOver.empty();
    bool isToldToEnd = false;
    for (const HandedOver& line : m_instance.TakeAll()) {
        m_handedOver.emplace_back(ParseCommandLine(line.arguments, line.currentFolder, IsSwitch), line);
        if (IsKill(m_handedOver.back().first))
            isToldToEnd = true;
        else if (QWidget* question = GetOpenQuestion())
            BringToFront(*question);
    }
    if (isToldToEnd)
        DismissDialogsThen([this] { CloseAll(); });
    if (!isWaiting) // what came along with "--kill" waits: it is run here only if a window stays
        isToldToEnd ? QTimer::singleShot(100ms, this, &CMirellApp::RunHandedOver) : RunHandedOver();
}

void CMirellApp::RunHandedOver()
{
    for (; !m_handedOver.empty(); m_handedOver.pop_front()) {
        // A question is about what is shown now, and a new window wouldn't take a key. When it is dismissed, the
        // windows are about to go.
        if (GetOpenQuestion() || AreDialogsDismissed() || m_isClosingAll)
            return QTimer::singleShot(100ms, this, &CMirellApp::RunHandedOver);
        const auto& [request, line] = m_handedOver.front();
        if (!line.activationToken.isEmpty())
            qputenv("XDG_ACTIVATION_TOKEN", line.activationToken); // the next window that comes to the front uses it
        if (request.catalog.isEmpty() || SwitchCatalogFromCommandLine(request.catalog)
            || MirellMessageBox(GetFrontFrame(),
                   Str(22823, "The catalog “%1” can't be opened while").arg(request.catalog), MessageButtons::YesNo)
                == MessageAnswer::Yes)
            RunRequest(request);
    }
}

void CMirellApp::RunRequest(const StartRequest& request)
{
    CModeFrameWnd* frame = OpenWhatIsAsked(request);
    if (!frame)
        return;
    BringToFront(*frame);
    if (!request.notUnderstood.isEmpty())
        frame->StatusBar()->ShowNotice(
            Str(1080, "MirellDesk doesn't understand this command: %1").arg(request.notUnderstood));
}

CModeFrameWnd* CMirellApp::OpenWhatIsAsked(const StartRequest& request)
{
    CDirRefTable entries;
    for (const QString& path : request.paths)
        entries.Add(m_pDataManager->GetEntryForPath(path));
    IManageHost* const browser = m_modes.FindManageWindowForCommand();
    switch (request.action) {
    case Action::OpenManageWindow:
        return (browser && !request.notUnderstood.isEmpty() ? browser : OpenManageWindow())->GetFrameWnd();
    case Action::BrowseFolder:
        TakeFor(orv::FileKind::Folder, entries.GetAt(0));
        if (!browser)
            return OpenManageWindow(entries.GetAt(0))->GetFrameWnd();
        browser->OnFoldersSelected(entries, false);
        return browser->GetFrameWnd();
    case Action::SelectImages:
        return SelectImageInManageWindow(entries.GetAt(0))->GetFrameWnd();
    case Action::ViewFiles:
    case Action::OpenViewWindow:
        for (const DirEntryRefCountPtr& entry : entries)
            if (const auto folder = entry->GetParent();
                entry == entries[0] || (folder && orv::IsSilent(folder->GetPath())))
                TakeFor(orv::FileKind::File, entry);
        return OpenViewWindow(entries, request.viewer);
    case Action::OfFeature:
        return Switches().at(request.featureSwitch)(entries, request.featureValue);
    case Action::StayHidden:
    case Action::Kill:
        break;
    }
    return nullptr;
}

IManageHost* CMirellApp::SelectImageInManageWindow(const DirEntryRefCountPtr& entry)
{
    IManageHost* browser = m_modes.FindManageWindowForCommand();
    if (!browser)
        browser = OpenManageWindow(entry ? entry->GetParent() : entry);
    if (entry)
        browser->BrowseAndSelectEntry(entry);
    return browser;
}

Viewer* CMirellApp::CreateViewWindow()
{
    return m_modes.CreateGroup<Viewer>(*m_pDataManager, GetOptionsForNewGroup(), AppMode::View);
}

// A further window begins as the others look now, and goes its own way from there.
std::shared_ptr<orv::COptions> CMirellApp::GetOptionsForNewGroup()
{
    if (m_modes.GetGroups().empty())
        return m_options;
    m_modes.GetGroups().back()->GetOptions().SaveAll();
    return std::make_shared<orv::COptions>();
}

Viewer* CMirellApp::OpenViewWindow(const CDirRefTable& files, const ViewerStartOptions& how, AppMode subMode)
{
    Viewer *viewer = nullptr, *editing = nullptr;
    for (const auto& group : m_modes.GetGroups())
        if (auto* open = group->Get<Viewer>(); open && TakesRequests(*open)) {
            // Looking at a picture disturbs nobody's editing, and only one window edits.
            if (open->GetSubMode() == AppMode::View)
                viewer = open;
            else if (subMode != AppMode::View)
                editing = open;
        }
    if (editing)
        viewer = editing;
    else if (!viewer || !viewer->GetOptions()->Get<orv::CViewerOptions>()->startupMode)
        viewer = CreateViewWindow();
    viewer->OpenFiles(files, how, subMode);
    return viewer;
}

CModeFrameWnd* CMirellApp::ShowFiles(const CDirRefTable& files, AppMode subMode)
{
    return OpenViewWindow(files, {}, subMode);
}

void CMirellApp::CloseAll()
{
    {
        const QScopedValueRollback closing(m_isClosingAll, true);
        m_modes.CloseAllModeFrames();
    }
    m_isToldToEnd = m_modes.GetGroups().empty();
    if (m_isToldToEnd)
        quit(); // kept alive by its icon
}

void CMirellApp::Restart()
{
    CloseAll();
    m_restarts = m_modes.GetGroups().empty();
    if (m_restarts)
        quit(); // also one that would stay in the tray
}

// When it restarts, and for what later starts have asked for while a dialog was open, or since "--kill".
void CMirellApp::StartWhatIsWanted()
{
    const auto lastKill = std::ranges::find_if(
        m_handedOver.rbegin(), m_handedOver.rend(), [](const auto& each) { return IsKill(each.first); });
    m_handedOver.erase(m_handedOver.begin(), lastKill.base()); // what came earlier went with the windows
    if (m_restarts && m_handedOver.empty())
        m_handedOver.emplace_back();
    for (const auto& [request, line] : m_handedOver) {
        QStringList arguments;
        for (const QByteArray& argument : line.arguments)
            arguments << orv::FromFileBytes(argument.toStdString());
        QDir::setCurrent(line.currentFolder);
        if (!orv::StartProgram(QStringLiteral("MirellDesk"), arguments))
            qWarning("the program can't start itself again");
    }
}

// Settings are written when their window goes, so the next start looks like the window that was closed last.
void CMirellApp::OnGroupClosed()
{
    m_globalOptions->Save();
    if (!m_modes.GetGroups().empty())
        m_options = m_modes.GetGroups().front()->ShareOptions();
    else if (!m_globalOptions->runInTray)
        // When the frames are gone: Qt would go on for ever to close panes that float together.
        QMetaObject::invokeMethod(this, &CMirellApp::EndWithoutWindows, Qt::QueuedConnection);
}

void CMirellApp::EndWithoutWindows()
{
    if (!m_modes.GetGroups().empty())
        return;
    if (m_isToldToEnd || (m_handedOver.empty() && !GetOpenQuestion() && thread()->loopLevel() == 1))
        return quit();
    // Somebody opened something while the last window asked whether to save: RunHandedOver is about to show it. What is
    // only printed has no window, but its dialog, or a loop that waits for the printer. It is posted, so it goes first.
    QTimer::singleShot(100ms, this, [this] { m_port.Post([this] { EndWithoutWindows(); }); });
}

CModeFrameWnd* CMirellApp::GetFrontFrame() const
{
    CModeFrameWnd* front = nullptr;
    m_modes.ForEachModeFrame([&](IModeInterface& frame) {
        if (CModeFrameWnd* window = frame.GetFrameWnd(); window->isVisible() && (!front || window->isActiveWindow()))
            front = window;
    });
    return front;
}
