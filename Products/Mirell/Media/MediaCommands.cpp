// The commands of the Media window.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/FileList/Groupings.h"
#include "Products/Mirell/FileOperations/AskForVolume.h"
#include "Products/Mirell/FileOperations/CRotateCommand.h"
#include "Products/Mirell/Indexing/Commands.h"
#include "Products/Mirell/Indexing/Wizard/CScanWizard.h"
#include "Products/Mirell/Media/CMediaFrameWnd.h"
#include "Products/Mirell/Media/CMediaModeListCtrl.h"
#include "Products/Mirell/Media/CMediaModeTopToolbar.h"
#include "Products/Mirell/Media/Commands.h"
#include "Products/Mirell/Media/CPhotosWelcomeScreenDlg.h"
#include "Products/Mirell/OpenWith/COpenWithCommands.h"
#include "Products/Mirell/Options/Commands.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Print/Commands.h"
#include "Products/Mirell/Print/PrintJobInfo.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Startup/Commands.h"
#include "Products/Mirell/Startup/CWelcomeWizard.h"

using orv::CMediaModeOptions;
using orv::Str;
using orv::TextId;

namespace {

bool CanBeWorkedOn(const IDirEntry& entry, AppMode mode)
{
    return mode == AppMode::View ? entry.IsImage() || entry.IsMedia() : IsStillPicture(entry) && entry.IsImage();
}

// Nothing that is selected can be opened there.
QString DescribeUnfitSelection(AppMode mode, int count)
{
    if (count == 0)
        return mode == AppMode::Develop ? Str(41704, "Select the pictures that you want to develop.")
            : mode == AppMode::Edit     ? Str(293, "There are no files to open.")
                                        : Str(1060, "There is nothing to view.");
    return count == 1 ? Str(285, "This file can't be opened here.")
                      : Str(284, "None of the selected files can be opened in");
}

} // namespace

// ---- Modes

void CMediaFrameWnd::TakeModeCommands()
{
    for (const AppMode mode : AllModes)
        On(
            ModeCommand(mode), [this, mode] { SwitchTo(mode); },
            [mode](CmdUI& ui) {
                ui.isShown = HasMode(FrameModeOf(mode));
                ui.checkable = ui.checked = mode == AppMode::Media;
            });
    On(
        Cmd::ShowInManage, [this] { ShowSelectionInManage(); },
        [this](CmdUI& ui) { ui.enabled = GetSelectedCount(EntrySource::Selection) > 0; });
    On(
        Cmd::CatalogFolder, [this] { RunScanWizard(*this, *GetDataManager()); },
        [this](CmdUI& ui) { ui.enabled = GetDataManager()->IsConnected(); });
    On(Cmd::CloseWindow, [this] { close(); });
    On(Cmd::Quit, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    On(Cmd::Help, [] { ShowHelp(Topic::Contents); });
    On(Cmd::HelpOnMedia, [] { ShowHelp(Topic::MediaMode); });
    On(Cmd::Welcome, [this] { ShowStartupWizard(*this); });
    On(Cmd::MediaWelcome, [this] { ShowWelcome(); });
    On(Cmd::Options, [this] { ShowOptions(*this, OptionsPage::MediaMode); });
    On(Cmd::ResetLayout, [this] { LoadLayout(m_usualLayout); });
}

void CMediaFrameWnd::SwitchTo(AppMode mode)
{
    if (mode == AppMode::Media)
        return m_list->FocusList();
    if (!GetGroup() || !MayOpenMode(mode, *this))
        return;
    if (FrameModeOf(mode) == AppMode::View)
        OpenPictures(mode);
    else if (mode == AppMode::Manage && GetOptions()->Get<CMediaModeOptions>()->connectToManageMode)
        ShowSelectionInManage();
    else
        SwitchMode(GetGroup(), mode);
}

void CMediaFrameWnd::ShowSelectionInManage()
{
    const CDirRefTable& chosen = m_list->GetSelection();
    const DirEntryRefCountPtr first
        = chosen.Find(m_list->GetFocusedItem()) >= 0 ? m_list->GetFocusedItem() : chosen.GetAt(0);
    SwitchMode(GetGroup(), AppMode::Manage,
        {.current = first, .folder = first ? first->GetParent() : first, .chosen = chosen});
}

// The first selected picture that fits, with the others. One alone brings the whole list along.
void CMediaFrameWnd::OpenPictures(AppMode mode)
{
    const CDirRefTable selection = m_list->GetSelection();
    const auto first = std::ranges::find_if(selection, [&](const auto& entry) { return CanBeWorkedOn(*entry, mode); });
    if (first == selection.end()) {
        MirellMessageBox(this, DescribeUnfitSelection(mode, selection.GetCount()));
        return;
    }
    const DirEntryRefCountPtr there = AskForVolume(this, *first);
    if (!there)
        return;
    if (there != *first) { // its drive is back; the others are found when this list is read again
        SwitchMode(GetGroup(), mode, {CDirRefTable({there}), there});
        return;
    }
    if ((*first)->IsOrphan() || IsAway(**first)) {
        MirellMessageBox(this, Str(1433, "The file can't be opened."), MessageButtons::Ok, MessageIcon::Error);
        return;
    }
    const bool bringsAll = selection.GetCount() == 1 && GetOptions()->Get<orv::CViewerOptions>()->viewAll;
    SwitchMode(GetGroup(), mode, {bringsAll ? m_list->GetGroups()->GetViewableEntries() : selection, *first});
}

void CMediaFrameWnd::ShowWelcome()
{
    if (isVisible())
        CPhotosWelcomeScreenDlg(*this).exec();
}

// ---- The list

void CMediaFrameWnd::TakeListCommands()
{
    const auto options = [this] { return GetOptions()->Get<CMediaModeOptions>(); };
    On(
        Cmd::Refresh,
        [this] {
            Refresh();
            LookForLostFolders();
        },
        [this](CmdUI& ui) { ui.enabled = m_filter && !m_filter->IsBusy(); });
    OnToggle(
        Cmd::ShowMissingFiles, [options]() -> bool { return options()->showOrphan; },
        [this, options](bool on) {
            options()->showOrphan = on;
            Refresh(); // the folders follow, too
        });
    for (const int command : {Cmd::RatedAtLeast, Cmd::RatedAtMost, Cmd::RatedExactly}) {
        const auto comparison = static_cast<CMediaModeOptions::RatingFilter>(command - Cmd::RatedAtLeast);
        On(
            command,
            [this, options, comparison] {
                options()->ratingFilter = comparison;
                m_bar->Follow();
                if (options()->ratingFilterValue > 0)
                    Refresh();
            },
            [options, comparison](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = options()->ratingFilter == comparison;
            });
    }
    On(
        Cmd::EnlargePicture, [this] { m_list->GetList()->ToggleOnePicture(); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = m_list && m_list->ShowsOnePicture();
            ui.enabled = m_list && m_list->GetFocusedItem();
        });

    const auto select = [this](int command, void (GroupingListView::*change)()) {
        On(
            command, [this, change] { (m_list->GetList()->*change)(); },
            [this](CmdUI& ui) { ui.enabled = m_list && m_list->GetItemCount() > 0; });
    };
    select(Cmd::SelectAll, &GroupingListView::SelectAll);
    select(Cmd::SelectNothing, &GroupingListView::DeselectAll);
    select(Cmd::InvertSelection, &GroupingListView::InvertSelection);
}

void CMediaFrameWnd::TakeArrangeCommands()
{
    const auto options = [this] { return GetOptions()->Get<CMediaModeOptions>(); };
    const auto arrange = [this] {
        m_bar->Follow();
        m_filter->Arrange();
        Actions().ScheduleUpdate();
    };
    for (const Grouping& grouping : Groupings)
        On(
            grouping.command,
            [options, arrange, &grouping] {
                options()->groupByID = grouping.GetLevelNumber();
                options()->groupingFieldTag = grouping.field;
                arrange();
            },
            [options, &grouping](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = options()->groupingFieldTag == grouping.field
                    && options()->groupByID == grouping.GetLevelNumber();
            });
    On(
        Cmd::FirstSort, Cmd::LastSort,
        [options, arrange](int id) {
            options()->sortFieldTag = id - Cmd::FirstSort;
            arrange();
        },
        [options](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = options()->sortFieldTag == ui.id - Cmd::FirstSort;
        });
    const auto direction = [&](int ascending, int descending, orv::Option<bool> CMediaModeOptions::*isReverse) {
        for (const bool reverse : {false, true})
            On(
                reverse ? descending : ascending,
                [options, arrange, isReverse, reverse] {
                    (*options().Lock()).*isReverse = reverse;
                    arrange();
                },
                [options, isReverse, reverse](CmdUI& ui) {
                    ui.checkable = true;
                    ui.checked = (*options().Lock()).*isReverse == reverse;
                });
    };
    direction(Cmd::GroupsAscending, Cmd::GroupsDescending, &CMediaModeOptions::groupReverse);
    direction(Cmd::SortAscending, Cmd::SortDescending, &CMediaModeOptions::sortReverse);
}

// ---- Pictures

void CMediaFrameWnd::TakePictureCommands()
{
    const auto canBeTurned
        = [this](CmdUI& ui) { ui.enabled = GetSelectionProperties(EntrySource::Selection).CanBeTurned(); };
    On(
        Cmd::TurnRight, [this] { CRotateCommand::Rotate(*this, m_list->GetSelection(), 90); }, canBeTurned);
    On(
        Cmd::TurnLeft, [this] { CRotateCommand::Rotate(*this, m_list->GetSelection(), 270); }, canBeTurned);
    On(
        Cmd::Print, [this] { PrintJobInfo{.owner = this}.PrintFiles(m_list->GetSelection()); },
        [this](CmdUI& ui) { ui.enabled = GetSelectionProperties(EntrySource::Selection).hasPictures; });
    m_openWith = std::make_unique<COpenWithCommands>(
        *this, [this] { return GetEntries(EntrySource::Selection, Which::Selected); });
    Include(*m_openWith);
    Include(m_secondMonitor);
}
