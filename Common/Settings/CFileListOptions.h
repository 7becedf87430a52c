// CFileListOptions: how the file list looks and behaves, what it shows, its columns and the rows of its tiles.
//
// The Manage file list has one; the develop mode's film strip another below "RawProcess", the burn basket a third.
#pragma once

#include "Common/Settings/ITilesPickerOptions.h"

#include <optional>

namespace orv {

// A column of the details view: a property by its number within its group.
struct ColumnInfo {
    int tag = -1;
    int group = -1;

    bool operator==(const ColumnInfo&) const = default;
};

class CFileListOptions
    : public COptionsTemplate
    , public ITilesPickerOptions {
public:
    explicit CFileListOptions(const QString& keyPath)
        : COptionsTemplate(keyPath)
        , ITilesPickerOptions(this, "")
    {
    }

    // Look and behaviour
    Option<bool> useAnimations{this, "UseAnimations", true};
    Option<bool> showInfoTips{this, "ShowInfoTips", false};
    Option<bool> showPopupsWithShift{this, "ShowPopupsWithShift", false}; // info tips only while Shift is held
    Option<bool> autoHideInfoTips{this, "AutoHideInfoTips", false};
    Option<bool> showTipThumbs{this, "ShowTipThumbs", false}; // a thumbnail in the info tip
    Option<bool> showTextInfoTips{this, "ShowTextInfoTips", false};
    Option<bool> showGrid{this, "ShowGrid", false};
    Option<bool> fullRowSelect{this, "FullRowSelect", true};
    Option<bool> clickToRename{this, "ClickToRename", true};
    Option<bool> groupArchives{this, "GroupArchives", false};
    Option<bool> autoSelectNewFiles{this, "AutoSelectNewFiles", true};
    Option<bool> autoRefresh{this, "AutoRefresh", true};
    Option<int> flStyle{this, "FLStyle", 0, OnReset::Keep}; // view style, numbered by the file list
    Option<bool> highlightSortColumn{this, "HighlightSortColumn", true};
    Option<int> highlightStyle{this, "HighlightStyle", 0}; // off: the pictures are the only colour
    Option<bool> rememberFolderSort{this, "RememberFolderSort", true};
    Option<bool> filmStripMode{this, "FilmStripMode", false, OnReset::Keep};
    Option<bool> useEmbeddedThumbnails{this, "UseEmbeddedThumbnails", true};
    Option<bool> generateHighQualityThumb{this, "GenerateHighQualityThumb", true};
    Option<bool> useSmartCompare{this, "UseSmartCompare", true}; // img2 before img10
    Option<bool> showFilelistToolbar{this, "ShowFilelistToolbar", false, OnReset::Keep};
    Option<bool> showFilelistBottomToolbar{this, "ShowFilelistBottomToolbar", false, OnReset::Keep};

    // What was last chosen to view by
    Option<int> viewByRating{this, "ViewByRating", -1, OnReset::Keep}; // -1: none
    Option<int64_t> viewByCategoryID{this, "ViewByCategoryID", 0, OnReset::Keep};
    Option<int> viewByCollectionID{this, "ViewByCollectionID", -1, OnReset::Keep};

    // What is shown
    Option<bool> showAllFiles{this, "ShowAllFiles", true};
    Option<bool> showImageFiles{this, "ShowImageFiles", true};
    Option<bool> showDocumentFiles{this, "ShowDocumentFiles", true};
    Option<bool> showPdfFiles{this, "ShowPdfFiles", true};
    Option<bool> showMediaFiles{this, "ShowMediaFiles", true};
    Option<bool> showArchiveFiles{this, "ShowArchiveFiles", true};
    Option<bool> showFolders{this, "ShowFolders", true};
    Option<bool> showHiddenFiles{this, "ShowHiddenFiles", false};
    Option<bool> showThmFiles{this, "ShowThmFiles", false}; // small pictures that cameras put beside videos
    Option<bool> showXmpFiles{this, "ShowXmpFiles", false};
    Option<bool> showOrphanFiles{this, "ShowOrphanFiles", true}; // catalogued, but the file is missing

    // Sorting and grouping
    Option<bool> sortReverse{this, "SortReverse", false, OnReset::Keep};
    Option<int> groupByID{this, "GroupByID", 0, OnReset::Keep};
    Option<bool> groupReverse{this, "GroupReverse", false, OnReset::Keep};
    Option<int> groupingFieldTag{this, "GroupingFieldTag", -1, OnReset::Keep};

    // Cataloguing
    Option<bool> importExifMetadata{this, "ImportExifMetadata", true};
    Option<bool> alwaysExcludeRemovableDrives{this, "AlwaysExcludeRemovableDrives", true};
    Option<bool> alwaysExcludeCDDrives{this, "AlwaysExcludeCDDrives", true};
    Option<int> dbDateMode{this, "DBDateMode", 1}; // which date the catalog's views use
    Option<bool> embedPendingForTagged{this, "EmbedPendingForTagged", false};

    Option<bool> columnAutoWidth{this, "ColumnAutoWidth", false};

    // Columns of the details view; the lists beside them have one entry for each.
    [[nodiscard]] const std::vector<ColumnInfo>& GetColumns() const { return m_columns; }
    void SetColumns(const std::vector<ColumnInfo>& columns); // in this order, 100 pixels wide
    void SetColumnOrder(const std::vector<int>& order);
    std::vector<int> columnOrder; // the position of each column
    std::vector<int> columnWidths;
    std::vector<int> tileColumnWidths; // used while flStyle is 5

    int sortFieldTag = -1;               // the property that the list is sorted by
    std::optional<int> userSortFieldTag; // by the user's own choice
    bool suppressSort = false;           // for now; never stored
    [[nodiscard]] std::optional<int> GetSortColumnIndex() const;

    void Load() override;
    void Save() override;

private:
    std::vector<ColumnInfo> m_columns;
    OwnValues m_columnValues{this, m_columns, columnOrder, columnWidths, tileColumnWidths};
    OwnValues m_sortValues{this, sortFieldTag, userSortFieldTag};
};

} // namespace orv
