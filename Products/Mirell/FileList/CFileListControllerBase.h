// CFileListControllerBase: the mind behind a list of files. It stands between the listing and the control that shows
// it.
//
// It owns the entries, answers what the control and its thumbnails ask, keeps the view settings, fetches thumbnails on
// workers, and selects by rule. The Manage window's list is CFileListController; import, baskets and dialogs derive
// their own. User-interface thread only, except where it says otherwise.
#pragma once

#include "Common/Catalog/Browse/CImageCache.h"
#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/Utils/LockedRefPtr.h"
#include "Products/Mirell/FileList/CThumbnailInfoTips.h"
#include "Products/Mirell/FileList/IThumbnailInterface.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/IFileList.h"

#include <QBasicTimer>

#include <memory>
#include <mutex>
#include <unordered_set>

class CAdvancedFileListCtrl;
class CDatabaseAccess;
class CDBIDVector;
class IBrowser;
class QMimeData;
class QWidget;
struct CalendarDateRange;
struct FileListColumn;

namespace orv {
class CFileListOptions;
class CThumbnailOptions;
struct CTilesInfo;
} // namespace orv

class CFileListControllerBase
    : public IFileList
    , public IThumbnailInterface
    , protected orv::MessageTarget {
    Q_OBJECT

public:
    // A list whose view people change apart from that of the Manage window names a sub-key for its options. One that
    // always looks the same overrides GetStyle and its neighbours. Without thumbnailBytes, thumbnails get a share of
    // the memory.
    explicit CFileListControllerBase(IBrowser& browser, QString optionsKey = {}, size_t thumbnailBytes = 0);
    ~CFileListControllerBase() override;

    // Makes the control; the controller is in use from then on.
    CAdvancedFileListCtrl* CreateListCtrl(QWidget* parent);
    [[nodiscard]] CAdvancedFileListCtrl* GetListCtrl() const { return m_list; }
    [[nodiscard]] IBrowser& GetBrowser() const { return m_browser; }

    // The listing. Whoever changes the table calls ListingChanged.
    void SetListing(std::shared_ptr<CGroupTable> groups, Keep keep = Keep::Nothing);
    void ListingChanged() { SetListing(m_groups, Keep::Selection); }
    [[nodiscard]] const std::shared_ptr<CGroupTable>& GetGroups() const override { return m_groups; }
    [[nodiscard]] int GetItemCount() const { return m_entries.GetCount(); }
    [[nodiscard]] bool HasFiles() const;

    // Entries of the list; empty for headers and outside.
    [[nodiscard]] DirEntryRefCountPtr GetEntry(ListLayout::Position item) const;
    [[nodiscard]] DirEntryRefCountPtr GetEntry(int row) const;
    using IdSet = std::unordered_set<uint32_t>;
    [[nodiscard]] std::vector<int> FindRows(const CDirRefTable& entries) const; // ascending; at least one for each
    // Several groups may have it: the nearest to that row; -1 when it isn't listed.
    [[nodiscard]] int FindRow(const DirEntryRefCountPtr& entry, int near = 0) const;
    [[nodiscard]] CDirRefTable GetEntries() const override;
    [[nodiscard]] std::function<CDirRefTable()> VisibleEntries() const override;
    [[nodiscard]] QImage FindThumbnail(const DirEntryRefCountPtr& entry) const override;
    [[nodiscard]] bool IsLoading() const override { return m_isLoading; }

    // Selection.
    [[nodiscard]] const CDirRefTable& GetSelection() const override;
    // What commands ask of it whenever a menu is brought up to date.
    [[nodiscard]] const CSelectionProperties& GetSelectionFacts() const;
    [[nodiscard]] int GetSelectedCount() const;
    [[nodiscard]] DirEntryRefCountPtr GetFocusedItem() const override;
    [[nodiscard]] uint64_t GetChoice() const override;
    void NoteCommand() { ++m_commands; } // the person works with what is selected
    // The selected one, and of several the focused one: Ctrl+click leaves the focus on what it takes out of the
    // selection.
    [[nodiscard]] int GetMeantRow() const;
    void SelectEntries(const CDirRefTable& entries); // the first one gets the focus and comes into view
    void SelectIf(const std::function<bool(const IDirEntry&)>& matches);
    void SelectAllFiles();
    void SelectAllImages();
    void SelectByRating(int rating);
    void SelectByLabel(const QString& label);
    void SelectTagged();
    void SelectSameType(const IDirEntry& entry);
    void SelectItemsInFolder(const DirEntryRefCountPtr& folder);
    void SelectByProperty(int field, const QString& text);  // as it is shown, or one of a list of texts
    void SelectByDateRange(const CalendarDateRange& range); // by the date that the calendar uses
    // These two ask the catalog: the selection follows a moment later, and stays as it is without an answer.
    enum class Match { Any, All };
    void SelectByCategories(const std::vector<int64_t>& ids, Match match);
    void SelectByKeywords(const std::vector<int64_t>& ids, Match match);
    void SelectByPersons(const std::vector<int64_t>& ids, Match match);
    void SelectAdjacentItem(int direction);                  // +1 the next, -1 the previous
    [[nodiscard]] int FindAdjacentItem(int direction) const; // its row; -1 at the end

    // View settings, kept in CFileListOptions and CThumbnailOptions.
    [[nodiscard]] virtual FileListStyle GetStyle() const;
    void SetStyle(FileListStyle style);
    [[nodiscard]] bool HasThumbnails() const;
    [[nodiscard]] virtual bool IsFilmstrip() const;
    [[nodiscard]] bool ShowGrid() const;
    [[nodiscard]] bool HighlightsSortColumn() const;
    [[nodiscard]] bool SelectsFullRow() const;
    [[nodiscard]] bool RenamesOnClick() const;
    [[nodiscard]] bool FitsColumns() const;                       // by itself, to what they hold
    [[nodiscard]] QColor GetGround(const IDirEntry& entry) const; // behind it, as the options say; invalid: none
    static constexpr int SmallestThumbnail = 75;
    [[nodiscard]] virtual int GetLargestThumbnail() const;
    [[nodiscard]] virtual int GetThumbnailWidth() const;
    void SetThumbnailWidth(int width);
    [[nodiscard]] std::vector<FileListColumn> GetColumns() const;
    void SetColumns(const std::vector<FileListColumn>& columns);
    [[nodiscard]] ListingSort GetSort() const;

    void RedrawEntries(const CDirRefTable& entries, Picture picture = Picture::Same) override;
    void ForgetThumbnailsBelow(const QString& folder) { m_thumbnails.RemoveBelow(folder); }
    void RedrawFolderOf(const DirEntryRefCountPtr& file) override;

    // IThumbnailInterface
    [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const override;
    [[nodiscard]] QImage GetThumbnail(ListLayout::Position item) const override;
    [[nodiscard]] QSize GetThumbnailSize() const override;
    [[nodiscard]] bool ShowLabels() const override;
    [[nodiscard]] int GetInfoRowCount() const override;
    [[nodiscard]] ThumbnailLook GetThumbnailLook() const override;

    [[nodiscard]] static QString GetItemFieldText(const IDirEntry& entry, int field); // any thread
    [[nodiscard]] InfoTip GetInfoTip(int row) const; // of an item or a folded group, as the options want it

    // What the control reports; derived controllers act on it.
    virtual void OnSelectionChanged() { }
    virtual void OnFocusChanged(const DirEntryRefCountPtr&) { }
    virtual void ActivateSelection() { } // double click or Enter
    enum class MenuPlace { Items, ColumnHeader, GroupHeader };
    virtual void OnContextMenu(QPoint /*globalPosition*/, MenuPlace) { }
    virtual void BeginDrag() { }
    [[nodiscard]] virtual bool IsCut(int /*row*/) const { return false; } // waits in the clipboard to be moved
    [[nodiscard]] virtual bool CanRename(const IDirEntry&) const { return false; }
    virtual bool RenameEntry(const DirEntryRefCountPtr&, const QString& /*name*/) { return false; }
    // A click on a mark of a thumbnail. False: it is a click on the item like any other.
    virtual bool OnOverlayClick(int /*row*/, OverlayKind, int /*star*/, QPoint /*globalPosition*/) { return false; }
    virtual bool OnOverlayContextMenu(int /*row*/, OverlayKind, QPoint /*globalPosition*/) { return false; }
    virtual void OnHotItemChanged(const DirEntryRefCountPtr&) { } // under the pointer while Ctrl is held

    // What lands on the list: on an item, or on the folder that is shown (row -1).
    [[nodiscard]] virtual Qt::DropAction ChooseDropAction(
        const QMimeData&, int /*row*/, Qt::DropActions, Qt::KeyboardModifiers) const
    {
        return Qt::IgnoreAction;
    }
    [[nodiscard]] virtual bool TakesDrop(const QMimeData&, int /*row*/) const { return false; } // the item itself
    virtual void Drop(const QMimeData&, int /*row*/, Qt::DropAction) { }
    // Files from elsewhere go between the items: Drop then gets the row before which they come.
    [[nodiscard]] virtual bool InsertsDrops() const { return false; }

    // Items that are dragged within the list, to another place in it.
    [[nodiscard]] virtual bool CanReorder() const { return false; }
    virtual void MoveSelectionTo(int /*row*/) { } // before this one; beyond the last: to the end

Q_SIGNALS:
    void ViewChanged(); // another style or thumbnail size

protected:
    [[nodiscard]] orv::LockedRefPtr<orv::CFileListOptions> FileListOptions() const;
    [[nodiscard]] orv::LockedRefPtr<orv::CThumbnailOptions> ThumbnailOptions() const;

    void timerEvent(QTimerEvent* event) override;

    [[nodiscard]] virtual CAdvancedFileListCtrl* MakeListCtrl(QWidget* parent);
    virtual void StoreThumbnailWidth(int width);
    [[nodiscard]] virtual QSize GetThumbnailBox() const; // that pictures are made for, in device pixels
    [[nodiscard]] virtual TipChoice GetTipChoice() const;
    void ForgetThumbnails() { m_thumbnails.Clear(); }

    // A category or the like from a tree: on a selected picture, all selected ones get it.
    [[nodiscard]] bool TakesCatalogItem(const QMimeData& data, int row) const;
    void GiveCatalogItem(const QMimeData& data, int row);

    // Returns when they were dropped. The thumbnail goes with the pointer.
    void DragSelection(std::unique_ptr<QMimeData> data, Qt::DropActions possible, Qt::DropAction usual);

    orv::UiPort m_port{this};
    void SetExcludedFolders(const IdSet& folders); // kept out of the catalog: drawing can't wait for its answer
    [[nodiscard]] bool IsExcluded(const IDirEntry& entry) const;
    [[nodiscard]] std::vector<orv::CTilesInfo> GetInfoLines() const; // below the name

private:
    friend class CAdvancedFileListCtrl;
    [[nodiscard]] QPixmap MakeDragPicture(int count) const;
    void RequestVisibleThumbnails();
    void OnThumbnailsReady();
    void CheckLoaded();
    void LoadVisibleTexts();
    void UpdateVisible(const CDirRefTable& entries);
    [[nodiscard]] int GetPictureWidthIn(int field) const; // what a thumbnail takes of this column
    [[nodiscard]] InfoTip MakeItemTip(const DirEntryRefCountPtr& entry, const TipChoice& choice) const;
    [[nodiscard]] InfoTip MakeGroupTip(int group) const;

    template<typename Visit>
    void ForEachItem(Visit visit) const;
    [[nodiscard]] std::vector<int> FindTwinRows() const;
    struct SavedSelection {
        CDirRefTable entries, selected;
        DirEntryRefCountPtr focused, seen, anchor;
        DirEntryRefCountPtr after, before; // the nearest ones to the focus that aren't selected
        QString focusedGroup;              // when its header has the focus
        int focusRow = -1, seenRow = -1, anchorRow = -1;
        int nextRow = 0; // where they are near when what is selected has gone: they may stand in several groups
        QPoint seenPlace;
        bool isAtStart = true; // and stays there, whatever comes before what was seen
    };
    [[nodiscard]] SavedSelection SaveSelection() const;
    void RestoreSelection(const SavedSelection& saved, Keep keep);
    [[nodiscard]] int FindRowAfterSeen(const SavedSelection& saved) const;
    void SelectRows(const std::vector<int>& rows);
    using CatalogQuestion
        = std::function<bool(CDatabaseAccess&, const CDBIDVector& assets, std::vector<bool>& answers)>;
    void SelectByCatalog(const CatalogQuestion& ask);

    IBrowser& m_browser;
    const QString m_optionsKey;
    CAdvancedFileListCtrl* m_list = nullptr; // its parent's
    std::shared_ptr<CGroupTable> m_groups = std::make_shared<CGroupTable>();
    CDirRefTable m_entries;     // group after group: what the rows show
    DirEntryRefCountPtr m_seen; // what stayed in its place when they last changed
    IdSet m_excluded;

    struct Selection {
        uint64_t revision = 0; // of the list's, from which the others were made
        CDirRefTable entries;
        std::optional<CSelectionProperties> facts; // when somebody has asked
    };
    mutable Selection m_selection;
    uint64_t m_commands = 0;
    uint64_t m_changesByListing = 0; // of the selection
    orv::CThreadStore m_selectThreads;

    CImageCache m_thumbnails;
    orv::CMultiMonitorColorManager m_colours;
    std::unordered_set<DirEntryRefCountPtr> m_picturedFolders; // of this listing: the next one looks into them again
    bool m_isLoading = false;
    int m_topRow = 0; // when thumbnails were last asked for
    QBasicTimer m_resizing;
    QBasicTimer m_textsDue;
    orv::CThreadStore m_textThreads;

    struct Visible {
        std::mutex lock; // guards the other
        CDirRefTable entries;
    };
    const std::shared_ptr<Visible> m_visible = std::make_shared<Visible>();
};
