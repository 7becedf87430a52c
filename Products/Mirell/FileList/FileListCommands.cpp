// The menu commands that work on the file list: views, selection, sorting and grouping, ratings and labels.
#include "Common/Metadata/Fields.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"

#include <QDeadlineTimer>

namespace {

constexpr std::pair<int, ::ViewBy> s_viewByCommands[] = {
    {31097, ::ViewBy::Everything},
    {31098, ::ViewBy::Rated},
    {31099, ::ViewBy(1)},
    {31100, ::ViewBy(2)},
    {31101, ::ViewBy(3)},
    {31102, ::ViewBy(4)},
    {31103, ::ViewBy(5)},
    {31104, ::ViewBy::NotRated},
    {31105, ::ViewBy::Tagged},
    {31106, ::ViewBy::NotTagged},
    {31107, ::ViewBy::Uncategorized},
    {22335, ::ViewBy::AnyLabel},
    {22336, ::ViewBy(12)},
    {22337, ::ViewBy(13)},
    {22338, ::ViewBy(14)},
    {22339, ::ViewBy(15)},
    {22340, ::ViewBy(16)},
    {22341, ::ViewBy::NoLabel},
    {22810, ::ViewBy::NoKeywords},
};

} // namespace

void CFileListController::TakeViewCommands()
{
    constexpr struct {
        int command;
        FileListStyle style;
        bool filmstrip;
    } styles[] = {
        {2009, FileListStyle::Thumbnails, false},
        {2010, FileListStyle::Icons, false},
        {2011, FileListStyle::List, false},
        {2012, FileListStyle::Details, false},
        {2013, FileListStyle::Tiles, false},
        {2014, FileListStyle::Thumbnails, true},
        {2015, FileListStyle::ThumbnailDetails, false},
    };
    for (const auto& [command, style, filmstrip] : styles)
        On(
            command,
            [this, style = style, filmstrip = filmstrip] {
                FileListOptions()->filmStripMode = filmstrip;
                SetStyle(style);
                if (FileListOptions()->groupingFieldTag != -1)
                    GetBrowser().GetViewFilter()->RegroupListing();
            },
            [this, style = style, filmstrip = filmstrip](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = GetStyle() == style && IsFilmstrip() == filmstrip;
            });

    const auto groupsThat = [this](bool expanded) {
        return [this, expanded](CmdUI& ui) {
            const ListLayout& layout = GetListCtrl()->Layout();
            ui.enabled = false;
            for (int group = 0; group < layout.GroupCount() && !ui.enabled; ++group)
                ui.enabled = layout.IsExpanded(group) == expanded;
        };
    };
    On(
        12261, [this] { GetListCtrl()->SetAllExpanded(true); }, groupsThat(false));
    On(
        12260, [this] { GetListCtrl()->SetAllExpanded(false); }, groupsThat(true));
}

void CFileListController::TakeSelectionCommands()
{
    // The keyboard goes to the list, so that the next command means what was selected.
    const auto onSelect = [this](int command, auto select, QString (*text)(int) = nullptr) {
        On(
            command,
            [this, select] {
                select();
                FocusList();
            },
            [this, text](CmdUI& ui) {
                ui.enabled = GetItemCount() > 0;
                if (text)
                    ui.text = text(ui.id);
            });
    };
    onSelect(2037, [this] { GetListCtrl()->SelectAll(); });
    onSelect(2038, [this] { SelectAllFiles(); });
    onSelect(2039, [this] { SelectAllImages(); });
    onSelect(2494, [this] { GetListCtrl()->InvertSelection(); });
    onSelect(10657, [this] { SelectTagged(); });
    onSelect(2081, [this] { SelectByRating(0); });
    onSelect(22334, [this] { SelectByLabel({}); });
    for (int number = 1; number <= 5; ++number) {
        onSelect(2075 + number, [this, number] { SelectByRating(number); });
        onSelect(
            22328 + number, [this, number] { SelectByLabel(CColorLabelMapper::GetLabelName(number)); },
            [](int id) { return CColorLabelMapper::GetLabelName(id - 22328); });
    }
    On(
        2040, [this] { GetListCtrl()->DeselectAll(); }, [this](CmdUI& ui) { ui.enabled = GetSelectedCount() > 0; });
}

void CFileListController::TakeArrangeCommands()
{
    // Sorting: the command tells the field.
    constexpr int firstSort = 56501;
    On(
        firstSort, 57200,
        [this](int id) {
            const ListingSort sort = GetSort();
            const int field = id - firstSort;
            GetBrowser().GetViewFilter()->SortBy(field, sort.field == field && sort.descending);
        },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = GetSort().manual == ListingSort::Manual::None && GetSort().field == ui.id - firstSort;
        });
    for (const bool descending : {false, true})
        On(
            descending ? 2402 : 2401,
            [this, descending] { GetBrowser().GetViewFilter()->SortBy(GetSort().field, descending); },
            [this, descending](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = GetSort().descending == descending;
            });

    On(
        2182, [this] { GetBrowser().GetViewFilter()->SortBy(CViewFilter::CustomOrder, false); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = GetBrowser().GetViewFilter()->HasCustomOrder();
            ui.enabled = GetBrowser().GetViewFilter()->CanUseCustomOrder();
        });

    constexpr struct {
        int command;
        int field;
        DateGrouping level = DateGrouping::None;
    } groupings[] = {
        {12150, MDSF_DB_KEYWORDS},
        {12151, MDSF_FILE_NAME},
        {12152, MDSF_DB_RATING},
        {12153, MDSF_DB_AUTHOR},
        {12154, 62}, // camera model
        {12155, MDSF_EXIF_DATETIMEORIGINAL, DateGrouping::Day},
        {12156, MDSF_EXIF_DATETIMEORIGINAL, DateGrouping::Month},
        {12157, MDSF_EXIF_DATETIMEORIGINAL, DateGrouping::Year},
        {12158, MDSF_FILE_TYPE},
        {12159, MDSF_FILE_SIZE},
        {12160, MDSF_FILE_LOCATION},
        {12161, MDSF_IMAGE_PROPERTIES},
        {12162, 24},  // tagged
        {12163, 28},  // edited or developed
        {12164, 509}, // country
        {12165, 507}, // and state
        {12166, 505}, // and city
        {12167, -1},
        {22342, MDSF_DB_LABEL},
    };
    for (const auto& [command, field, level] : groupings)
        On(
            command,
            [this, command = command, field = field, level = level] {
                if (CmdUI ui{command}; OnCmdMsg(command, &ui) && ui.checked)
                    return; // closed groups stay closed
                GetBrowser().GetViewFilter()->GroupBy(field, level, FileListOptions()->groupReverse);
            },
            [this, field = field, level = level](CmdUI& ui) {
                const auto options = FileListOptions().Lock();
                const int levelNumber = level == DateGrouping::None ? 0 : static_cast<int>(level);
                ui.checkable = true;
                ui.checked = options->groupingFieldTag == field && options->groupByID == levelNumber;
                ui.enabled = field == -1 || (GetStyle() != FileListStyle::List && !options->filmStripMode);
            });
    for (const bool descending : {false, true})
        On(
            descending ? 12172 : 12171,
            [this, descending] {
                int field = -1, level = 0;
                {
                    const auto options = FileListOptions().Lock();
                    field = options->groupingFieldTag;
                    level = options->groupByID;
                }
                GetBrowser().GetViewFilter()->GroupBy(
                    field, level == 0 ? DateGrouping::None : static_cast<DateGrouping>(level), descending);
            },
            [this, descending](CmdUI& ui) {
                const auto options = FileListOptions().Lock();
                ui.checkable = true;
                ui.checked = options->groupReverse == descending;
                ui.enabled = options->groupingFieldTag != -1;
            });

    // Only pictures with this rating, label or tag.
    for (const auto& [command, viewBy] : s_viewByCommands)
        On(
            command, [this, viewBy = viewBy] { ViewBy(viewBy); },
            [this, viewBy = viewBy](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = FileListOptions()->viewByRating == static_cast<int>(viewBy);
                if (viewBy >= ::ViewBy::FirstLabel && viewBy < ::ViewBy::AnyLabel)
                    ui.text = DescribeViewBy(viewBy);
            });

    On(
        2172, [this] { GetBrowser().GetViewFilter()->GoBack(); },
        [this](CmdUI& ui) { ui.enabled = GetBrowser().GetViewFilter()->CanGoBack(); });
    On(
        2021, [this] { GetBrowser().GetViewFilter()->GoForward(); },
        [this](CmdUI& ui) { ui.enabled = GetBrowser().GetViewFilter()->CanGoForward(); });
    On(
        2022, [this] { GetBrowser().GetViewFilter()->GoUp(); },
        [this](CmdUI& ui) { ui.enabled = GetBrowser().GetViewFilter()->CanGoUp(); });
    On(2143, [this, gate = std::make_shared<QDeadlineTimer>()] {
        if (!gate->hasExpired())
            return; // a held key would begin again and again, and never show anything
        gate->setRemainingTime(500);
        Refresh();
    });
}

void CFileListController::TakeAssignCommands()
{
    // With folders among them, people are asked whether the files in those are meant too.
    const auto give = [this](CatalogKind kind, int value, const QString& label = {}) {
        if (GetSelectionFacts().hasFolders && value > 0)
            ChangeAssignment(GetBrowser(), {kind, value, label}, GetSelection(), Assignment::Give);
        else
            kind == CatalogKind::Rating ? SetRating(value) : SetLabel(label);
    };
    const auto takes = [this](CmdUI& ui, int value) {
        const CSelectionProperties& selection = GetSelectionFacts();
        ui.enabled = selection.TakesCatalogValues() && (value > 0 || selection.hasFiles);
    };
    On(
        2114, 2119, [give](int id) { give(CatalogKind::Rating, id - 2114); },
        [takes](CmdUI& ui) { takes(ui, ui.id - 2114); });
    On(
        22323, 22328,
        [give](int id) { give(CatalogKind::Label, id - 22323, CColorLabelMapper::GetLabelName(id - 22323)); },
        [takes](CmdUI& ui) {
            takes(ui, ui.id - 22323);
            if (ui.id > 22323)
                ui.text = CColorLabelMapper::GetLabelName(ui.id - 22323);
        });
    On(
        12021, [this] { ToggleTag(); }, [takes](CmdUI& ui) { takes(ui, 0); });
}

void CFileListController::ViewBy(::ViewBy viewBy, const CatalogItem& item)
{
    {
        const auto options = FileListOptions().Lock();
        options->viewByRating = static_cast<int>(viewBy);
        options->viewByCategoryID = viewBy == ::ViewBy::Category ? item.id : 0;
        options->viewByCollectionID = viewBy == ::ViewBy::Collection ? static_cast<int>(item.id) : -1;
    }
    m_viewByName = item.name;
    GetBrowser().GetViewFilter()->FilterAgain();
    Q_EMIT ViewChanged();
}

QString CFileListController::GetViewByCaption() const
{
    const QString shown = DescribeViewBy(static_cast<::ViewBy>(static_cast<int>(FileListOptions()->viewByRating)));
    return m_viewByName.isEmpty() ? shown : m_viewByName;
}

void CFileListController::ChooseColumns()
{
    const std::vector<FileListColumn> before = GetColumns();
    std::vector<METADATA_TAG> fields;
    for (const FileListColumn& column : before)
        fields.push_back(column.field);
    CGenericPropertyPickerDialog picker(
        GetListCtrl()->window(), orv::Str(122080, "Columns"),
        [](const FieldInfo& field) { return field.tag != MDSF_FILE_NAME; }, fields);
    if (picker.exec() != QDialog::Accepted)
        return;

    // The name always stays, at its place; the others that stay keep their width.
    const auto namePlace = std::ranges::find(fields, MDSF_FILE_NAME) - fields.begin();
    fields = picker.GetOrderedFields();
    fields.insert(fields.begin() + std::min(namePlace, std::ssize(fields)), MDSF_FILE_NAME);
    std::vector<FileListColumn> columns;
    for (const METADATA_TAG field : fields) {
        const auto known = std::ranges::find(before, field, &FileListColumn::field);
        columns.push_back(known != before.end() ? *known : FileListColumn{field, 110});
    }
    SetColumns(columns);
    GetListCtrl()->RebuildColumns();
    GetBrowser().GetViewFilter()->RegroupListing(); // which also reads what the new columns show
}
