// The menu commands that work on the file list: views, selection, sorting and grouping, ratings and labels.
#include "Common/Metadata/Fields.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/FileList/Groupings.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"

#include <QDeadlineTimer>

namespace {

constexpr std::pair<int, ::ViewBy> s_viewByCommands[] = {
    {Cmd::ShowAll, ::ViewBy::Everything},
    {Cmd::OnlyRated, ::ViewBy::Rated},
    {Cmd::OnlyRated1, ::ViewBy(1)},
    {Cmd::OnlyRated2, ::ViewBy(2)},
    {Cmd::OnlyRated3, ::ViewBy(3)},
    {Cmd::OnlyRated4, ::ViewBy(4)},
    {Cmd::OnlyRated5, ::ViewBy(5)},
    {Cmd::OnlyUnrated, ::ViewBy::NotRated},
    {Cmd::OnlyTagged, ::ViewBy::Tagged},
    {Cmd::OnlyUntagged, ::ViewBy::NotTagged},
    {Cmd::OnlyUncategorized, ::ViewBy::Uncategorized},
    {Cmd::OnlyLabelled, ::ViewBy::AnyLabel},
    {Cmd::OnlyRed, ::ViewBy(12)},
    {Cmd::OnlyYellow, ::ViewBy(13)},
    {Cmd::OnlyGreen, ::ViewBy(14)},
    {Cmd::OnlyBlue, ::ViewBy(15)},
    {Cmd::OnlyPurple, ::ViewBy(16)},
    {Cmd::OnlyUnlabelled, ::ViewBy::NoLabel},
    {Cmd::OnlyWithoutKeywords, ::ViewBy::NoKeywords},
};

} // namespace

void CFileListController::TakeViewCommands()
{
    constexpr struct {
        int command;
        FileListStyle style;
        bool filmstrip;
    } styles[] = {
        {Cmd::ShowThumbnails, FileListStyle::Thumbnails, false},
        {Cmd::ShowIcons, FileListStyle::Icons, false},
        {Cmd::ShowList, FileListStyle::List, false},
        {Cmd::ShowDetails, FileListStyle::Details, false},
        {Cmd::ShowTiles, FileListStyle::Tiles, false},
        {Cmd::ShowFilmStrip, FileListStyle::Thumbnails, true},
        {Cmd::ShowThumbnailDetails, FileListStyle::ThumbnailDetails, false},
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
        Cmd::ExpandGroups, [this] { GetListCtrl()->SetAllExpanded(true); }, groupsThat(false));
    On(
        Cmd::CollapseGroups, [this] { GetListCtrl()->SetAllExpanded(false); }, groupsThat(true));
}

void CFileListController::TakeArrangeCommands()
{
    // Sorting: the command tells the field.
    On(
        Cmd::FirstSort, Cmd::LastSort,
        [this](int id) {
            const ListingSort sort = GetSort();
            const int field = id - Cmd::FirstSort;
            GetBrowser().GetViewFilter()->SortBy(field, sort.field == field && sort.descending);
        },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = GetSort().manual == ListingSort::Manual::None && GetSort().field == ui.id - Cmd::FirstSort;
        });
    for (const bool descending : {false, true})
        On(
            descending ? Cmd::SortDescending : Cmd::SortAscending,
            [this, descending] {
                const int field = FileListOptions()->sortFieldTag; // one's own order, which may be shown, has none
                GetBrowser().GetViewFilter()->SortBy(
                    field > CViewFilter::CustomOrder ? field : int(MDSF_FILE_NAME), descending);
            },
            [this, descending](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = GetSort().descending == descending;
            });

    On(
        Cmd::SortByHand, [this] { GetBrowser().GetViewFilter()->SortBy(CViewFilter::CustomOrder, false); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = GetBrowser().GetViewFilter()->HasCustomOrder();
            ui.enabled = GetBrowser().GetViewFilter()->CanUseCustomOrder();
        });

    for (const Grouping& grouping : Groupings)
        On(
            grouping.command,
            [this, &grouping] {
                if (CmdUI ui{grouping.command}; OnCmdMsg(grouping.command, &ui) && ui.checked)
                    return; // closed groups stay closed
                GetBrowser().GetViewFilter()->GroupBy(grouping.field, grouping.level, FileListOptions()->groupReverse);
            },
            [this, &grouping](CmdUI& ui) {
                const auto options = FileListOptions().Lock();
                ui.checkable = true;
                ui.checked
                    = options->groupingFieldTag == grouping.field && options->groupByID == grouping.GetLevelNumber();
                ui.enabled = grouping.field == -1 || (GetStyle() != FileListStyle::List && !options->filmStripMode);
            });
    for (const bool descending : {false, true})
        On(
            descending ? Cmd::GroupsDescending : Cmd::GroupsAscending,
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
        Cmd::Back, [this] { GetBrowser().GetViewFilter()->GoBack(); },
        [this](CmdUI& ui) { ui.enabled = GetBrowser().GetViewFilter()->CanGoBack(); });
    On(
        Cmd::Forward, [this] { GetBrowser().GetViewFilter()->GoForward(); },
        [this](CmdUI& ui) { ui.enabled = GetBrowser().GetViewFilter()->CanGoForward(); });
    On(
        Cmd::Up, [this] { GetBrowser().GetViewFilter()->GoUp(); },
        [this](CmdUI& ui) { ui.enabled = GetBrowser().GetViewFilter()->CanGoUp(); });
    On(Cmd::Refresh, [this, gate = std::make_shared<QDeadlineTimer>()] {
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
        if (GetMeantFacts().hasFolders && value > 0)
            ChangeAssignment(GetBrowser(), {kind, value, label}, GetSelection(), Assignment::Give);
        else
            kind == CatalogKind::Rating ? SetRating(value) : SetLabel(label);
        AdvanceAfter(kind == CatalogKind::Rating ? &orv::CAutoAdvanceOptions::ratingEnabled
                                                 : &orv::CAutoAdvanceOptions::labelEnabled);
    };
    const auto takes = [this](CmdUI& ui, int value) {
        const CSelectionProperties selection = GetMeantFacts();
        ui.enabled = selection.TakesCatalogValues() && (value > 0 || selection.hasFiles);
    };
    On(
        Cmd::RateNone, Cmd::Rate5, [give](int id) { give(CatalogKind::Rating, id - Cmd::RateNone); },
        [takes](CmdUI& ui) { takes(ui, ui.id - Cmd::RateNone); });
    On(
        Cmd::LabelNone, Cmd::LabelPurple,
        [give](int id) {
            give(CatalogKind::Label, id - Cmd::LabelNone, CColorLabelMapper::GetLabelName(id - Cmd::LabelNone));
        },
        [takes](CmdUI& ui) {
            takes(ui, ui.id - Cmd::LabelNone);
            if (ui.id > Cmd::LabelNone)
                ui.text = CColorLabelMapper::GetLabelName(ui.id - Cmd::LabelNone);
        });
    On(
        Cmd::Tag,
        [this] {
            ToggleTag();
            AdvanceAfter(&orv::CAutoAdvanceOptions::tagEnabled);
        },
        [takes](CmdUI& ui) { takes(ui, 0); });
    On(Cmd::TagGiven, [this] { AdvanceAfter(&orv::CAutoAdvanceOptions::tagEnabled); });
    On(Cmd::RatingGiven, [this] { AdvanceAfter(&orv::CAutoAdvanceOptions::ratingEnabled); });
    On(Cmd::LabelGiven, [this] { AdvanceAfter(&orv::CAutoAdvanceOptions::labelEnabled); });
    On(Cmd::CategoryGiven, [this] { AdvanceAfter(&orv::CAutoAdvanceOptions::categoryEnabled); });
    On(Cmd::KeywordGiven, [this] { AdvanceAfter(&orv::CAutoAdvanceOptions::keywordEnabled); });
    const auto advance = GetBrowser().GetOptions()->Get<orv::CAutoAdvanceOptions>();
    On(
        Cmd::NextAfterMarking, [advance] { advance->enabledManage = !advance->enabledManage; },
        [advance](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = advance->enabledManage;
        });
}

// Several that got the same are still to be seen together.
void CFileListController::AdvanceAfter(orv::Option<bool> orv::CAutoAdvanceOptions::*change)
{
    const auto options = GetBrowser().GetOptions()->Get<orv::CAutoAdvanceOptions>();
    if (const bool isWanted = (*options.Lock()).*change;
        isWanted && options->enabledManage && GetSelectedCount() == 1 && !IsBasketMeant())
        SelectAdjacentItem(1);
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
    OnFilterChosen();
    GetBrowser().GetViewFilter()->FilterAgain();
    Q_EMIT ViewChanged();
}

QString CFileListController::GetViewByCaption() const
{
    const QString shown = DescribeViewBy(static_cast<::ViewBy>(static_cast<int>(FileListOptions()->viewByRating)));
    return m_viewByName.isEmpty() ? shown : m_viewByName;
}

void CFileListController::ChooseColumns(QWidget* owner)
{
    const std::vector<FileListColumn> before = GetColumns();
    std::vector<METADATA_TAG> fields, usual;
    for (const FileListColumn& column : before)
        fields.push_back(column.field);
    for (const FileListColumn& column : UsualColumns)
        usual.push_back(column.field);
    CGenericPropertyPickerDialog picker(
        owner ? owner : GetListCtrl()->window(), orv::Str(122080, "Columns"),
        [](const FieldInfo& field) { return field.tag != MDSF_FILE_NAME; }, fields, usual);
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
