// Observable, Observer, UpdateType: who tells whom that something changed.
//
// A frame, a filter or a cache is an Observable; panes attach to it and get every notification at once, in the
// order in which they attached, on the thread that notifies: always the user-interface thread. Results of workers
// are posted there first.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

namespace orv {

class Observable;

// Codes and, in brackets, the class that carries more than the code; the class stands beside its sender.
enum class Notification : int {
    None = 0,
    TreeFirst = 1,            // [TreeUT] 1 to 10: events of the folder and entry trees
    BrowseFinishedInTree = 5, // [BrowseFinishedTreeUT]
    TreeLast = 10,
    FolderChanged = 11,          // [FolderChangedUT] plain after a mode switch
    FolderChangedByFrame = 12,   // [FolderChangedUT]
    DirEntriesAdded = 13,        // [DirEntriesAddedUT]
    DirEntriesDeleted = 14,      // [DirEntriesDeletedUT]
    DirEntriesChanged = 15,      // [DirEntriesChangedUT]
    DirEntrySwapped = 16,        // [DirEntrySwappedUT]
    DirEntriesChangedAgain = 17, // [DirEntriesChangedUT]
    DirEntriesReplaced = 18,     // [DirEntriesReplacedUT]
    FoldersUpdated = 19,         // [FoldersUpdatedUT] the view filter's folders were set
    FoldersRefresh = 20,         // [FoldersRefreshUT]
    BrowseCompleted = 21,
    HistoryInvoked = 22,                // [HistoryInvokedUT]
    CalendarYearCountsSet = 23,         // [CalendarDateCountSetUT] three granularities
    CalendarMonthCountsSet = 24,        // [CalendarDateCountSetUT]
    CalendarDayCountsSet = 25,          // [CalendarDateCountSetUT]
    CalendarDateRangeChosen = 26,       // [CalendarDateRangeUT] in the calendar
    CalendarRangesUpdatedByFilter = 27, // [CalendarSelDateRangesUpdatedUT]
    CalendarRangesUpdatedByFrame = 28,  // [CalendarSelDateRangesUpdatedUT]
    CalendarEventRangeChosen = 29,      // [CalendarDateRangeUT] in the events list
    SearchUpdated = 30,                 // [SearchUpdatedUT] the view filter runs the search
    SimpleSearch = 31,                  // [SimpleSearchUT]
    SearchResults = 32,                 // [SearchResultsUT]
    SearchEnded = 33,
    SearchResultsAgain = 34,   // [SearchResultsUT]
    DatabaseAssetUpdated = 36, // [DatabaseAssetUpdatedUT] sent by workers
    OptionsUpdated = 37,       // [OptionsUpdatedUT] travels between frames
    CalendarRebuild = 40,
    NewListing = 41, // the file list clears itself
    NewListingAgain = 42,
    CategoriesUpdated = 43,      // [CategoriesUpdatedUT]
    FilterSelectionChanged = 44, // the file list clears itself
    CategoriesRefresh = 45,      // [CategoriesRefreshUT]
    CategoriesMerged = 46,       // [CategoriesMergedUT]
    CategoriesAssigned = 47,
    KeywordsMerged = 48,          // [KeywordsMergedUT]
    CollectionsUpdated = 49,      // [CollectionsUpdatedUT]
    CollectionsUpdatedAgain = 50, // [CollectionsUpdatedUT]
    CollectionsRefresh = 51,      // [CollectionsRefreshUT]
    CollectionsMerged = 52,       // [CollectionsMergedUT]
    CollectionsAssigned = 53,
    AfterModeHandOver = 54,
    BeforeModeHandOver = 55,
    SavedSearch = 56, // [SavedSearchUT]
    GroupingChanged = 57,
    OnlineFirst = 58, // [COnlineChangeParms] 58 to 75: one for each parameter of the online mode
    OnlineLast = 75,
    FileListSync = 76,            // [FileListSyncUT] travels between frames
    CalendarDescriptionSync = 77, // [CalendarDescriptionSyncUT] travels between frames
    FolderTreeExpansionSync = 78, // [FolderTreeExpansionSyncUT] travels between frames
    FrameActivated = 79,          // the file list goes on with its thumbnails
    LabelsRefresh = 83,           // [LabelsRefreshUT]
    BatchPreviewReady = 87,       // [BPThumbnailUT]
};

// Made on the sender's stack: an observer that needs it later copies what it carries.
struct UpdateType {
    explicit UpdateType(Notification code)
        : code(code)
    {
    }
    virtual ~UpdateType() = default;

    Notification code;
};

// The notifications that travel between the mode frames of one window group.
struct CrossModeUpdate : UpdateType {
    using UpdateType::UpdateType;
    [[nodiscard]] virtual std::unique_ptr<CrossModeUpdate> Clone() const = 0;

    bool forwarded = false; // a frame passes on only what was not passed on before
};

class Observer {
public:
    virtual void Update(Observable* subject, const UpdateType* notification) = 0; // null: only "look again"

protected:
    ~Observer() = default;
};

class Observable {
public:
    Observable() = default;
    Observable(const Observable&) = delete;
    Observable& operator=(const Observable&) = delete;

    void Attach(Observer* observer); // twice attached, twice told
    bool Detach(Observer* observer); // false when it wasn't attached
    void DetachAll();

    // Observers may attach and detach while they are told: who is gone isn't called any more, who comes hears
    // the next notification.
    void Notify(const UpdateType* notification);
    void Notify(Notification code);

private:
    std::recursive_mutex m_lock;        // guards the list; held while observers are called
    std::vector<Observer*> m_observers; // null: left during a notification
    int m_notifying = 0;
};

} // namespace orv
