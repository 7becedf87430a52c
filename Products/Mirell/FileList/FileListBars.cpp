// The commands for what belongs around the file list and into its cells: bars, table of contents, columns, marks.
#include "Common/Metadata/Fields.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileList/CWrapperWnd.h"
#include "Products/Mirell/FileList/InfoLines.h"
#include "Products/Mirell/FileList/ThumbnailMarks.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

void CFileListController::TakeListCommands()
{
    using Options = orv::CFileListOptions;
    for (const auto& [command, bar] : {std::pair{Cmd::BarAboveList, &Options::showFilelistToolbar},
             {Cmd::BarBelowList, &Options::showFilelistBottomToolbar}})
        On(
            command,
            [this, bar = bar] {
                const bool isShown = (*FileListOptions().Lock()).*bar;
                (*FileListOptions().Lock()).*bar = !isShown;
                m_wrapper->RecalcPanes();
            },
            [this, bar = bar](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = (*FileListOptions().Lock()).*bar;
            });
    On(
        Cmd::TableOfContents, [this] { m_wrapper->ShowTableOfContents(!m_wrapper->ShowsTableOfContents()); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = m_wrapper && m_wrapper->ShowsTableOfContents();
        });

    const auto hasColumns = [this] { return HasColumns(); };
    On(
        Cmd::ChooseColumns, [this, hasColumns] { hasColumns() ? ChooseColumns() : ChooseInfoLines(); },
        [this, hasColumns](CmdUI& ui) {
            ui.enabled = hasColumns() || (HasThumbnails() && !IsFilmstrip());
            ui.text = hasColumns() ? QString() : orv::Str(122133, "Choose lines…");
        });
    On(
        Cmd::FitColumns, [this] { GetListCtrl()->AutoSizeAllColumns(); },
        [hasColumns](CmdUI& ui) { ui.enabled = hasColumns(); });

    // Mode forward and back, preset forward and back.
    On(
        Cmd::NextMarkColours, Cmd::HighlightPreviousMark,
        [this](int id) {
            const auto options = ThumbnailOptions().Lock();
            (id < Cmd::HighlightNextMark ? CycleOverlayMode : CycleOverlayPreset)(*options, id % 2 == 0 ? 1 : -1);
            GetBrowser().GetFrameWnd()->StatusBar()->ShowNotice(DescribeHighlightedMarks(*options));
            GetListCtrl()->viewport()->update();
        },
        [this](CmdUI& ui) { ui.enabled = HasThumbnails(); });

    for (const int direction : {1, -1})
        On(
            direction > 0 ? Cmd::NextPicture : Cmd::PreviousPicture,
            [this, direction] { SelectAdjacentItem(direction); },
            [this, direction](CmdUI& ui) { ui.enabled = GetListCtrl() && FindAdjacentItem(direction) >= 0; });
}

bool CFileListController::HasColumns() const
{
    return GetStyle() == FileListStyle::Details || GetStyle() == FileListStyle::ThumbnailDetails;
}

void CFileListController::ChooseInfoLines()
{
    const auto view = GetStyle() == FileListStyle::Tiles ? orv::ItemView::Tiles : orv::ItemView::Thumbs;
    const auto lines = AskForInfoItems(GetListCtrl()->window(), view, GetInfoLines());
    if (!lines)
        return;
    FileListOptions()->SetItems(view, *lines);
    GetListCtrl()->ApplyViewMode();
    GetBrowser().GetViewFilter()->RegroupListing(); // which also reads what the new lines show
}
