#include "Products/Mirell/GeoTag/CGeoTagController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/Parallel.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Embedding/ForEachFile.h"
#include "Products/Mirell/GeoTag/CGeoTagScript.h"
#include "Products/Mirell/GeoTag/GpsPosition.h"
#include "Products/Mirell/GeoTag/PlaceLookup.h"
#include "Products/Mirell/Properties/CMetadataWriter.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QApplication>
#include <QPointer>
#include <QScopedValueRollback>

#include <unordered_set>

using namespace std::chrono_literals;
using orv::Str;

namespace {

// Of these, those that the catalog has a position of, in the same order.
std::vector<GeoEntity> FindPositions(CDataManager& data, const CDirRefTable& entries, const std::stop_token& stop)
{
    LoadGpsPositions(data, entries, stop);
    std::vector<std::optional<GeoPosition>> positions(static_cast<size_t>(entries.GetCount()));
    (void)orv::ParallelRows(entries.GetCount(), 500, [&](int first, int end) {
        for (int i = first; i < end && !stop.stop_requested(); ++i)
            positions[static_cast<size_t>(i)] = ReadGpsPosition(*entries[i], LoadMode::Loaded);
    });
    std::vector<GeoEntity> found;
    for (int i = 0; i < entries.GetCount(); ++i)
        if (const auto& position = positions[static_cast<size_t>(i)])
            found.push_back({entries[i], *position, ToMapPoint(*position)});
    return found;
}

enum class Whereabouts { Here, Away, Deleted };

// Of the picture that had this record when it was moved. Another drive may be at the place of its own, with pictures of
// the same names: each time the disks themselves are asked.
Whereabouts FindPicture(CDataManager& data, const IDirEntry& entry, int64_t assetID)
{
    CFolderRoots* const roots = data.GetFolderRoots();
    const int64_t rootID = roots ? roots->FindRootOf(assetID) : 0;
    if (rootID == 0)
        return IsLost(entry) ? Whereabouts::Deleted : Whereabouts::Away;
    roots->Forget();
    const auto place = roots->FindPlace(orv::GetParentPath(entry.GetPath()), false);
    if (!place || place->rootID != rootID)
        return Whereabouts::Away;
    if (entry.Exists(true))
        return entry.GetAssetID(LoadMode::Catalog) == assetID ? Whereabouts::Here : Whereabouts::Away;
    return IsLost(entry) ? Whereabouts::Deleted : Whereabouts::Away;
}

} // namespace

CGeoTagController::CGeoTagController(IBrowser& browser, CGeoTagScript& script)
    : m_browser(browser)
    , m_script(script)
{
    m_arranges.setSingleShot(true);
    m_arranges.setInterval(30ms);
    connect(&m_arranges, &QTimer::timeout, this, &CGeoTagController::Arrange);
    connect(&script, &CGeoTagScript::ZoomChanged, this, &CGeoTagController::Arrange);
    RescueWithoutDisplay([controller = QPointer(this)] {
        if (controller)
            controller->SaveUnasked();
    });
}

CGeoTagController::~CGeoTagController()
{
    m_port.Close();
    SaveUnasked();
}

void CGeoTagController::ShowEntries(Fit fit)
{
    if (fit == Fit::No && m_isLoading) { // a scan tells of new pictures all the time
        m_loadsAgain = true;
        return;
    }
    m_isLoading = true;
    m_loadsAgain = false;
    m_isOther |= fit == Fit::Yes;
    m_fitsWhenLoaded |= fit == Fit::Yes;
    std::vector<uint32_t> saved; // the files say so now
    for (const auto& [id, move] : m_moves)
        if (move.isSaved)
            saved.push_back(id);
    m_loader.Run([=, this, port = m_port, data = m_browser.GetDataManager(), unsaved = GetMoves({}),
                     listing = m_browser.GetEntries(EntrySource::Listing)](const std::stop_token& stop) {
        auto positions = std::make_shared<std::vector<GeoEntity>>(FindPositions(*data, listing, stop));
        std::map<uint32_t, Whereabouts> whereabouts;
        CDirRefTable left; // moved pictures that are there, but aren't listed any more
        for (const auto& [id, move] : unsaved)
            if ((whereabouts[id] = FindPicture(*data, *move.entry, move.assetID)) == Whereabouts::Here)
                left.Add(move.entry);
        if (!left.IsEmpty()) {
            std::unordered_set<uint32_t> listed;
            for (const DirEntryRefCountPtr& entry : listing)
                listed.insert(entry->GetUniqueID());
            left.RemoveIf([&](const auto& entry) { return listed.contains(entry->GetUniqueID()); });
        }
        const bool hasPictures = std::ranges::any_of(listing, [](const auto& entry) { return entry->IsImage(); });
        std::vector<GeoPosition> places;
        for (const GeoEntity& entity : *positions)
            places.push_back(entity.position);
        port.Post([=, this, bounds = GetBoundsOf(places)] {
            if (stop.stop_requested())
                return;
            m_isLoading = false;
            m_hasPictures = hasPictures;
            for (const auto& [id, place] : whereabouts)
                if (place == Whereabouts::Deleted)
                    m_moves.erase(id);
                else if (const auto move = m_moves.find(id); move != m_moves.end())
                    move->second.isAway = place == Whereabouts::Away;
            if (std::exchange(m_fitsWhenLoaded, false) && bounds && unsaved.empty())
                m_script.SetMapBounds(*bounds);
            OnLoaded(positions, saved);
            if (m_loadsAgain)
                ShowEntries(Fit::No);
            if (std::exchange(m_isOther, false) && !left.IsEmpty()) // a refresh asks nothing
                AskForLeftMoves(left);
        });
    });
}

void CGeoTagController::OnLoaded(const Positions& positions, const std::vector<uint32_t>& saved)
{
    orv::ReleaseLater(std::const_pointer_cast<std::vector<GeoEntity>>(std::exchange(m_positions, positions)));
    for (const uint32_t id : saved)
        if (const auto move = m_moves.find(id); move != m_moves.end() && move->second.isSaved)
            m_moves.erase(move);
    Arrange();
}

bool CGeoTagController::HasOnlyUnplaced() const
{
    return m_hasPictures && m_store && m_store->GetEntities().empty();
}

// Another listing is shown now.
void CGeoTagController::AskForLeftMoves(const CDirRefTable& left)
{
    if (m_isAsking)
        return;
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget()) {
        QTimer::singleShot(500ms, this, [this, left] { AskForLeftMoves(left); });
        return;
    }
    if (!GetMoves(left).empty() && ConfirmUnsavedMoves() == Unsaved::Refused)
        DiscardMoves(left);
}

void CGeoTagController::Arrange()
{
    m_arranger.Run(
        [=, this, port = m_port, positions = m_positions, moves = m_moves, zoom = m_script.GetMapZoom(),
            selection = m_browser.GetEntries(EntrySource::ItemSelection)](const std::stop_token& stop) mutable {
            std::vector<GeoEntity> entities = *positions;
            std::erase_if(moves, [](const auto& move) { return move.second.isAway; });
            const auto place = [](GeoEntity& entity, const Move& move) {
                entity.position = move.position;
                entity.at = ToMapPoint(move.position);
                entity.isMoved = !move.isSaved;
            };
            if (!moves.empty())
                for (GeoEntity& entity : entities)
                    if (const auto move = moves.find(entity.entry->GetUniqueID()); move != moves.end()) {
                        place(entity, move->second);
                        moves.erase(move);
                    }
            for (const auto& [id, move] : moves) // had no place before
                place(entities.emplace_back(GeoEntity{move.entry, {}, {}}), move);
            if (stop.stop_requested())
                return;
            const auto store = std::make_shared<CGeoEntityStore>(std::move(entities), zoom);
            store->MarkSelected(selection);
            port.Post([=, this] {
                if (stop.stop_requested())
                    return;
                orv::ReleaseLater(std::const_pointer_cast<CGeoEntityStore>(std::exchange(m_store, store)));
                Q_EMIT Changed();
            });
        });
}

void CGeoTagController::FitMapToEntries(const CDirRefTable& entries)
{
    m_fitsWhenLoaded = false; // this is wanted more
    m_fitter.Run([=, this, port = m_port, data = m_browser.GetDataManager()](const std::stop_token& stop) {
        std::vector<GeoPosition> places;
        for (const GeoEntity& entity : FindPositions(*data, entries, stop))
            places.push_back(entity.position);
        if (const auto bounds = GetBoundsOf(places))
            port.Post([=, this] { m_script.SetMapBounds(*bounds); });
    });
}

// ---- Moves

void CGeoTagController::PlaceFiles(const CDirRefTable& files, const GeoPosition& position)
{
    for (const DirEntryRefCountPtr& file : files)
        m_moves[file->GetUniqueID()] = {file, position, file->GetAssetID(LoadMode::Loaded)};
    Arrange();
    Q_EMIT Changed();
}

CGeoTagController::Moves CGeoTagController::GetMoves(const CDirRefTable& files) const
{
    Moves moves = m_moves;
    std::erase_if(moves, [&](const auto& move) {
        return move.second.isSaved || (!files.IsEmpty() && files.Find(move.second.entry) < 0);
    });
    return moves;
}

int CGeoTagController::CountMoved() const
{
    return static_cast<int>(std::ranges::count_if(m_moves, [](const auto& move) { return !move.second.isSaved; }));
}

bool CGeoTagController::CommitLocations(const CDirRefTable& files)
{
    const Moves moves = GetMoves(files);
    CDirRefTable moved;
    for (const auto& [id, move] : moves)
        moved.Add(move.entry);
    const auto data = m_browser.GetDataManager();
    std::mutex lock; // guards the list
    std::vector<uint32_t> written;
    const CDirRefTable reached = ForEachFile(Owner(),
        {.title = Str(22183, "Saving the places…"),
            .failure = Str(168303, "It waits on the map to be saved"),
            .files = moved,
            .change = [&](const DirEntryRefCountPtr& file, int /*index*/) -> orv::Result<> {
                const uint32_t id = file->GetUniqueID();
                const Move& move = moves.at(id);
                if (const auto place = FindPicture(*data, *file, move.assetID); place != Whereabouts::Here)
                    return orv::Failure(
                        ExplainWriteError({{}, place == Whereabouts::Away ? ENODEV : ENOENT}).toStdString());
                if (!IsAsCataloged(*file)) // perhaps the next card's, which the catalog hasn't told apart yet
                    return orv::Failure(Str(59104, "Another program changed the file meanwhile.").toStdString());
                if (auto done = WriteGpsPosition(file, move.position); !done)
                    return done;
                const std::lock_guard guard(lock);
                written.push_back(id);
                return {};
            },
            .explain = ExplainByMessage,
            .isNoted = true});
    for (const uint32_t id : written)
        if (const auto move = m_moves.find(id); move != m_moves.end()) // its file may have been deleted meanwhile
            move->second.isSaved = true;
    ShowEntries(Fit::No);
    Q_EMIT Changed();
    if (const auto& tellAllWindows = BrowseHost().OnDirEntriesChanged; tellAllWindows && !reached.IsEmpty())
        tellAllWindows(reached);
    return written.size() == moves.size();
}

void CGeoTagController::DiscardMoves(const CDirRefTable& files)
{
    for (const auto& move : GetMoves(files))
        m_moves.erase(move.first);
    Arrange();
    Q_EMIT Changed();
}

QWidget* CGeoTagController::Owner() const
{
    QWidget* const frame = m_browser.GetFrameWnd();
    return frame->isVisible() ? frame : QApplication::activeWindow(); // another one of its group may be closed
}

CGeoTagController::Unsaved CGeoTagController::ConfirmUnsavedMoves()
{
    if (CountMoved() == 0)
        return Unsaved::None;
    const QScopedValueRollback asking(m_isAsking, true);
    const MessageAnswer answer = MirellMessageBox(Owner(),
        Str(22182, "Some pictures have been moved on the map. Save their"), MessageButtons::YesNoCancel,
        MessageIcon::Question, {.action = Str(168304, "Save"), .refusal = Str(168305, "Don't save")});
    if (answer == MessageAnswer::No)
        return Unsaved::Refused;
    return answer == MessageAnswer::Yes && CommitLocations() ? Unsaved::None : Unsaved::Kept;
}

void CGeoTagController::RemoveLocations(const CDirRefTable& files)
{
    if (files.IsEmpty())
        return;
    DiscardMoves(files);
    const CDirRefTable reached = ForEachFile(Owner(),
        {.title = Str(22186, "Removing the places…"),
            .failure = Str(168306, "It keeps its place"),
            .files = files,
            .change = [](const DirEntryRefCountPtr& file, int /*index*/) -> orv::Result<> {
                const CPictureTurn turn(file);
                return ReadGpsPosition(*file) ? RemoveGpsPosition(file) : orv::Result<>();
            },
            .explain = ExplainByMessage});
    ShowEntries(Fit::No);
    if (const auto& tellAllWindows = BrowseHost().OnDirEntriesChanged; tellAllWindows && !reached.IsEmpty())
        tellAllWindows(reached);
}

// The program has to end, and nobody can be asked any more.
void CGeoTagController::SaveUnasked()
{
    const auto data = m_browser.GetDataManager();
    CFolderRoots* const roots = data->GetFolderRoots();
    if (!roots)
        return;
    struct Jobs {
        MetadataJob now, later;
        std::vector<int64_t> laterIDs;
    };
    std::map<std::tuple<double, double, int64_t>, Jobs> jobs; // by place and drive
    for (const auto& [id, move] : GetMoves({})) {
        const DirEntryRefCountPtr& file = move.entry;
        const Whereabouts whereabouts
            = orv::StaysSilent(file->GetPath()) ? Whereabouts::Away : FindPicture(*data, *file, move.assetID);
        if (whereabouts == Whereabouts::Deleted)
            continue;
        const auto& [latitude, longitude] = move.position;
        Jobs& there = jobs[{latitude.GetDegrees(), longitude.GetDegrees(), roots->FindRootOf(move.assetID)}];
        const bool isHere = whereabouts == Whereabouts::Here && IsAsCataloged(*file);
        MetadataJob& job = isHere ? there.now : there.later;
        job.entries.Add(file);
        job.edits = PreparePosition(file, move.position);
        if (!isHere)
            there.laterIDs.push_back(move.assetID);
    }
    if (jobs.empty())
        return;
    CMetadataWriter writer(*data);
    for (const auto& [place, there] : jobs) {
        writer.Write(there.now);
        if (!there.laterIDs.empty())
            CWriteNote().KeepForRecords(there.later, there.laterIDs);
    }
    writer.FinishSoon();
}

// ---- The selection of the window

void CGeoTagController::SelectEntityFiles(const CDirRefTable& files)
{
    m_browser.SelectEntries(files);
    m_browser.GetFileListController()->FocusList();
}

CDirRefTable CGeoTagController::GetSelectedOnMap() const
{
    CDirRefTable selected = m_browser.GetEntries(EntrySource::ItemSelection);
    selected.RemoveIf([this](const DirEntryRefCountPtr& entry) { return !m_store || !m_store->Find(entry); });
    return selected;
}

void CGeoTagController::OnReverseGeocodeClicked()
{
    CDirRefTable selected = GetSelectedOnMap();
    if (selected.IsEmpty()) {
        MirellMessageBox(Owner(), Str(168307, "Select pictures that stand on the map first."), MessageButtons::Ok,
            MessageIcon::Information);
        return;
    }
    if (ConfirmUnsavedMoves() != Unsaved::None)
        return;
    selected.RemoveIf([this](const auto& entry) { return !m_store->Find(entry); }); // some may have gone while it asked
    if (selected.IsEmpty())
        return;
    const GeoPosition position = m_store->Find(selected[0])->position;
    const bool isOnePlace = std::ranges::all_of(selected, [&](const DirEntryRefCountPtr& entry) {
        const MapPoint at = m_store->Find(entry)->at, first = ToMapPoint(position);
        return at.x == first.x && at.y == first.y;
    });
    if (!isOnePlace
        && MirellMessageBox(Owner(), Str(22769, "The selected pictures stand at different places."),
               MessageButtons::OkCancel, MessageIcon::Warning,
               {.action = Str(168308, "Continue"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return;
    ShowPlaceNames(m_browser, selected, position);
}

bool AskToRemoveLocations(QWidget* owner)
{
    return MirellMessageBox(owner, Str(22265, "Remove the places of the selected pictures?"), MessageButtons::OkCancel,
               MessageIcon::Question, {.action = Str(168327, "Remove"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}
