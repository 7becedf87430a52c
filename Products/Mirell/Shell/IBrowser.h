// IBrowser: how panes, controllers, dialogs and other frames talk to a window that browses.
//
// It is put together from small roles: ask for the one you need, and a test fakes only that one. Each operation
// has a neutral answer here. IBrowser itself is the subject that tells its observers what happened (see
// Common/Utils/Observable.h). User-interface thread only, except where it says otherwise.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Utils/Observable.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/EntrySource.h"
#include "Products/Mirell/Shell/OverlayKind.h"

#include <QPoint>

class CBrowseAndScanManager;
class CDataManager;
class CHistoryItem;
class CModeFrameWnd;
class CViewFilter;
class IFileList;
class QWidget;
struct CalendarDateRange;
struct CatalogItem;
struct CatalogQuery;
struct CatalogSelection;

namespace orv {
class COptions;
struct Volume;
} // namespace orv

// What the window shows, chosen by trees, calendar, search and history.
class IBrowserFilter {
public:
    virtual void OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders = false)
    {
        static_cast<void>(folders), static_cast<void>(withSubfolders);
    }
    virtual void OnCategoriesSelected(const CatalogSelection&) { } // also keywords, ratings, labels, special items
    virtual void OnCollectionsSelected(const std::vector<CatalogItem>&) { }
    virtual void OnCalendarRangesSelected(const std::vector<CalendarDateRange>&) { }
    virtual void OnSearchSelected(const CatalogQuery&, const QString& /*text*/) { }
    virtual void OnHistoryInvoked(const CHistoryItem&) { }
    virtual void OnBrowseCancelled() { }
    virtual void ShowSearchText(const QString&) { }

    virtual CDirRefTable GetBrowsedFolders() const { return {}; }      // empty unless folders are browsed
    virtual DirEntryRefCountPtr GetSingleFolder() const { return {}; } // when exactly one is browsed
    virtual DirEntryRefCountPtr GetCurrentFolder() const { return {}; }
    virtual void SetCurrentFolder(const DirEntryRefCountPtr&) { }

protected:
    ~IBrowserFilter() = default;
};

// The entries that a command works on.
class IBrowserEntries {
public:
    enum class Which { All, Selected };
    virtual CDirRefTable GetEntries(EntrySource, Which = Which::Selected) const { return {}; }
    virtual int GetSelectedCount(EntrySource) const { return 0; }
    virtual DirEntryRefCountPtr GetFocusedEntry(EntrySource = EntrySource::Selection) const { return {}; }
    virtual EntrySource ResolveEntrySource(EntrySource source) const { return source; }
    virtual CSelectionProperties GetSelectionProperties(EntrySource = EntrySource::Selection) const { return {}; }
    virtual FocusPaneId GetActivePane() const { return FocusPaneId::None; }
    virtual void SelectEntries(const CDirRefTable&) { }

protected:
    ~IBrowserEntries() = default;
};

// News about files and the catalog, for this window and its panes.
class IBrowserNews {
public:
    virtual void OnDirEntriesAdded(const CDirRefTable&) { } // any thread
    virtual void OnFilesAppeared(const CDirRefTable&) { }   // in a folder that is shown, before they are listed
    virtual void OnDirEntriesDeleted(const CDirRefTable&) { }
    virtual void OnDirEntriesChanged(const CDirRefTable&) { }
    virtual void OnDirEntriesReplaced(const CDirRefTable& entries) { OnDirEntriesChanged(entries); } // new pixels
    virtual void OnDirEntryRenamed(const DirEntryRefCountPtr&) { }
    virtual void OnDirEntrySwapped(const DirEntryRefCountPtr& /*old*/, const DirEntryRefCountPtr& /*by*/) { }
    virtual void OnVolumeChanged(const orv::Volume&, bool /*isThere*/) { }
    virtual void NotifyCategoriesRefresh() { }
    virtual void NotifyCollectionsRefresh() { }
    virtual void NotifyLabelsRefresh() { }
    virtual void OnOptionsUpdated(uint64_t /*changes*/, bool /*rescan*/) { }

protected:
    ~IBrowserNews() = default;
};

// What a pane may have the window do.
class IBrowserActions {
public:
    virtual void Refresh() { }                        // reads everything again
    virtual void StartScan() { }                      // compares what is listed with the catalog
    virtual void ScanEntries(const CDirRefTable&) { } // the same for files with new pixels, whose thumbnails go
    // Opens these in the View mode, beginning with the one at the index.
    virtual void OpenSelectionInViewer(const CDirRefTable&, int /*index*/) { }
    // A click on a sign of a thumbnail; on a selected one all that are selected are meant. False: it does nothing.
    virtual bool OnOverlayIconClicked(
        const DirEntryRefCountPtr&, QPoint /*globalPosition*/, OverlayKind, bool /*isSelected*/)
    {
        return false;
    }
    virtual bool ShowEntryContextMenu(const DirEntryRefCountPtr&, QPoint /*globalPosition*/) { return false; }
    virtual void UpdateStatusBar() { }

protected:
    ~IBrowserActions() = default;
};

// The objects that all parts of the window share.
class IBrowserServices {
public:
    virtual CModeFrameWnd* GetFrameWnd() = 0;
    virtual orv::COptions* GetOptions() = 0;
    virtual CDataManager* GetDataManager() { return nullptr; }
    virtual CBrowseAndScanManager* GetBrowseAndScanManager() { return nullptr; }
    virtual CViewFilter* GetViewFilter() { return nullptr; }
    virtual IFileList* GetFileListController() { return nullptr; }
    virtual orv::RegKey GetSectionKey() const { return {}; } // where this kind of window keeps what is its own

protected:
    ~IBrowserServices() = default;
};

class IBrowser
    : public orv::Observable
    , public IBrowserFilter
    , public IBrowserEntries
    , public IBrowserNews
    , public IBrowserActions
    , public IBrowserServices {
protected:
    ~IBrowser() = default;
};
