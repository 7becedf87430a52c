#include "Products/Mirell/GeoTag/CMapCommands.h"

#include "Common/Platform/SilentDisks.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/GeoTag/CGeoTagMapBar.h"
#include "Products/Mirell/GeoTag/CMapSettingsDialog.h"
#include "Products/Mirell/GeoTag/Commands.h"
#include "Products/Mirell/GeoTag/GpsPosition.h"
#include "Products/Mirell/GeoTag/PlaceLookup.h"
#include "Products/Mirell/Shell/IBrowser.h"

using namespace std::chrono_literals;

CMapCommands::CMapCommands(IBrowser& browser, int paneId)
    : m_browser(browser)
    , m_paneId(paneId)
{
    const auto selected
        = [this] { return m_browser.GetEntries(EntrySource::ItemSelection).Filter(&IDirEntry::IsFile); };
    const auto whenPlaced = [this](CmdUI& ui) { ui.enabled = m_areAllPlaced; };
    // Files are taken when the command is given: once the pane is there, something else may be selected.
    // Also while a worker still looks: the menu that opens with the click that selects has only what can be done.
    On(
        Cmd::ShowOnMap, [=, this] { ShowOnMap(selected()); },
        [this](CmdUI& ui) { ui.enabled = m_areAllPlaced || m_isLooking; });
    On(
        Cmd::PlaceAtMapCentre,
        [=, this] {
            const CDirRefTable files = selected();
            CGeoTagMap& map = OpenPane().Map();
            map.Controller().PlaceFiles(files, map.Script().GetMapCenter());
        },
        [this](CmdUI& ui) { ui.enabled = m_canPlaceAll; });
    On(
        Cmd::RemoveFromMap,
        [=, this] {
            const CDirRefTable files = selected();
            if (AskToRemoveLocations(m_browser.GetFrameWnd()))
                OpenPane().Map().Controller().RemoveLocations(files);
        },
        whenPlaced);
    On(
        Cmd::NameThisPlace, [this] { OpenPane().Map().Controller().OnReverseGeocodeClicked(); }, whenPlaced);
    On(
        Cmd::FillInPlaceNames,
        [=, this] {
            const CDirRefTable files = selected();
            if (!m_bar || m_bar->Map().Controller().ConfirmUnsavedMoves() != CGeoTagController::Unsaved::Kept)
                FillInPlaceNames(m_browser, files);
        },
        [this](CmdUI& ui) { ui.enabled = m_browser.GetSelectionProperties(EntrySource::ItemSelection).allImages; });

    const auto whenMoved = [this](CmdUI& ui) { ui.enabled = m_bar && m_bar->Map().Controller().CountMoved() > 0; };
    On(
        Cmd::SaveMapMoves, [this] { OpenPane().Map().Controller().CommitLocations(); }, whenMoved);
    On(
        Cmd::DiscardMapMoves, [this] { OpenPane().Map().Controller().DiscardMoves(); }, whenMoved);
    for (const auto& [command, type] :
        {std::pair(Cmd::StreetMap, MapType::Streets), {Cmd::BuiltInMap, MapType::BuiltIn}})
        On(
            command,
            [this, type = type] {
                OpenPane().Map().Script().SetMapType(type);
                MapViewState view = MapViewState::Load(); // whether the network is asked is no matter of one view
                view.type = type;
                view.Save();
            },
            [this, type = type](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = m_bar && m_bar->Map().Script().GetMapType() == type;
            });
    On(Cmd::MapSettings, [this] {
        if (CMapSettingsDialog(m_browser.GetFrameWnd()).exec() == QDialog::Accepted && m_bar)
            m_bar->Map().ApplyServices();
    });
    On(
        Cmd::KeepMapView, [this] { OpenPane().Map().Script().GetState().Save(); },
        [this](CmdUI& ui) { ui.enabled = m_bar && m_bar->isVisible(); });

    m_settles.setSingleShot(true);
    connect(&m_settles, &QTimer::timeout, this, &CMapCommands::LookAtSelection);
    m_browser.Attach(this);
}

CMapCommands::~CMapCommands()
{
    m_browser.Detach(this);
    m_port.Close();
}

QWidget* CMapCommands::MakeContent()
{
    return m_bar = new CGeoTagMapBar(m_browser);
}

CGeoTagMapBar& CMapCommands::OpenPane()
{
    CMirellDockingControlBar* const pane = m_browser.GetFrameWnd()->Pane(m_paneId);
    pane->EnsureContent(); // it may hide at the edge of the window
    pane->ShowAndActivate();
    return *m_bar;
}

void CMapCommands::ShowOnMap(const CDirRefTable& files)
{
    OpenPane().Map().Controller().FitMapToEntries(files);
}

void CMapCommands::OnSelectionChanged()
{
    m_areAllPlaced = m_canPlaceAll = false;
    m_isLooking = true;
    m_settles.start(100ms);
    if (m_bar && m_bar->isVisible())
        m_bar->Map().Controller().OnFileSelectionChanged();
}

// What is selected may have got a place, or lost it.
void CMapCommands::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (notification && notification->code == orv::Notification::DirEntriesChanged && !m_settles.isActive())
        m_settles.start(500ms); // not anew each time: a scan never pauses
}

void CMapCommands::LookAtSelection()
{
    const CDirRefTable selection = m_browser.GetEntries(EntrySource::ItemSelection);
    m_runner.Run([=, this, port = m_port, data = m_browser.GetDataManager()](const std::stop_token& stop) {
        if (!selection.IsEmpty() && !orv::WaitForDisk(selection[0]->GetPath(), stop))
            return;
        LoadGpsPositions(*data, selection, stop);
        bool areAllPlaced = !selection.IsEmpty(), canPlaceAll = areAllPlaced;
        for (const DirEntryRefCountPtr& entry : selection) {
            const bool hasPlace = entry->IsFile() && ReadGpsPosition(*entry, LoadMode::Loaded);
            areAllPlaced &= hasPlace;
            canPlaceAll &= !hasPlace && CanTakeLocation(*entry);
            if (stop.stop_requested() || (!areAllPlaced && !canPlaceAll))
                break;
        }
        port.Post([=, this] {
            if (stop.stop_requested())
                return;
            m_isLooking = false;
            m_areAllPlaced = areAllPlaced;
            m_canPlaceAll = canPlaceAll;
            m_browser.GetFrameWnd()->Actions().ScheduleUpdate();
        });
    });
}
