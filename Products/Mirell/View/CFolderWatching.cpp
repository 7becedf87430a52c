#include "Products/Mirell/View/CFolderWatching.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileUse.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SubModes/FolderPictures.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CWatchFolderDlg.h"

using namespace orv;
using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

CFolderWatching::CFolderWatching(IViewerHost& host)
    : CViewerFeature(host)
{
    OnToggle(
        Cmd::WatchAFolder, [this] { return !m_folder.IsEmpty(); }, [this](bool on) { on ? AskAndStart() : Stop(); });
    connect(&Listing(), &CViewerListing::Replaced, this, [this] {
        m_port.Post([this] {
            StopIfOthersAreShown();
            if (m_rested)
                Look();
        });
    });
    m_lookAgain.setSingleShot(true);
    m_lookAgain.callOnTimeout(this, &CFolderWatching::Look);
}

CFolderWatching::~CFolderWatching()
{
    m_port.Close();
}

void CFolderWatching::AskAndStart()
{
    const DirEntryRefCountPtr current = Listing().GetCurrent();
    const DirEntryRefCountPtr folder = current ? current->GetParent() : DirEntryRefCountPtr();
    CWatchFolderDlg dialog(
        &Frame(), m_host.GetOptions()->Get<CViewerOptions>(), folder ? folder->GetPath() : QString());
    if (dialog.exec() == QDialog::Accepted)
        Start(dialog.GetFolder());
}

void CFolderWatching::Start(const QString& folder)
{
    Stop();
    m_folder = m_host.GetDataManager()->GetEntryForPath(folder);
    if (!m_folder)
        return;
    m_isFirst = true;
    m_watch
        = std::make_unique<CFolderWatch>(*m_host.GetDataManager(), [this, port = m_port](const FolderChanges& changes) {
              port.Post([this, isGone = changes.isGone] {
                  if (!isGone)
                      return Look();
                  Frame().StatusBar()->ShowNotice(Str(229330, "The watched folder has gone."));
                  Stop();
              });
          });
    m_watch->WatchSoon(CDirRefTable({m_folder}));
    Look();
    Frame().Actions().ScheduleUpdate();
}

void CFolderWatching::Stop()
{
    m_threads.QuitAll(false);
    m_lookAgain.stop();
    m_watch.reset();
    m_folder = {};
    m_known.clear();
    m_rested = false;
    Frame().Actions().ScheduleUpdate();
}

void CFolderWatching::StopIfOthersAreShown()
{
    const CDirRefTable& shown = Listing().GetEntries();
    if (m_folder && !m_isFirst && !shown.IsEmpty()
        && std::ranges::none_of(shown, [this](const auto& entry) { return entry->GetParent() == m_folder; }))
        Stop();
}

void CFolderWatching::Look()
{
    if (!m_folder)
        return;
    const bool ignoresOpen = m_host.GetOptions()->Get<CViewerOptions>()->syncIgnoreOpen;
    m_threads.QuitAll(false);
    m_threads.Start(u"Watched folder"_s,
        [=, this, port = m_port, data = m_host.GetDataManager(), folder = m_folder, known = m_known](
            CThreadStore::CQuitThread& quit) {
            const std::stop_token stop = quit.GetStopToken();
            CDirRefTable pictures = ListFolderPictures(*data, folder->GetPath(), stop);
            const int all = pictures.GetCount();
            if (ignoresOpen)
                pictures.RemoveIf([&](const DirEntryRefCountPtr& entry) {
                    return !known.contains(entry->GetUniqueID()) && IsBeingWritten(entry->GetPath()).value_or(false);
                });
            port.Post([=, this] {
                if (stop.stop_requested())
                    return;
                if (pictures.GetCount() < all)
                    m_lookAgain.start(500ms);
                Take(pictures);
            });
        });
}

void CFolderWatching::Take(const CDirRefTable& pictures)
{
    if (!m_isFirst && !Frame().isVisible()) { // they are news when the window is seen again
        m_rested = true;
        return;
    }
    CDirRefTable arrived;
    const std::unordered_set<uint32_t> before = std::exchange(m_known, {}); // what went may come again
    for (const DirEntryRefCountPtr& entry : pictures) {
        m_known.insert(entry->GetUniqueID());
        if (!before.contains(entry->GetUniqueID()))
            arrived.Add(entry);
    }
    const bool isFirst = std::exchange(m_isFirst, false), rested = std::exchange(m_rested, false);
    const DirEntryRefCountPtr current = Listing().GetCurrent();
    if (isFirst && (!current || current->GetParent() != m_folder))
        return Listing().Open(pictures, 0);
    if (arrived.IsEmpty() || !Frame().isVisible())
        return;
    if (!current)
        return Listing().Open(arrived, 0);

    const auto options = m_host.GetOptions()->Get<CViewerOptions>();
    CDirRefTable all = options->syncSort ? pictures : Listing().GetEntries();
    all.MergeNew(options->syncSort ? Listing().GetEntries() : arrived);
    Listing().Rearrange(all);
    if (!isFirst && !rested && options->syncShowNewImmed && m_host.GetSubMode() == AppMode::View)
        Listing().GoTo(Listing().GetEntries().Find(arrived[0]));
}
