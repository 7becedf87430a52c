#include "Products/Mirell/Online/Browser/COnlineCommandHandler.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

namespace {

constexpr std::pair<int, int> s_onlyHere[] = {
    {Cmd::RateNone, Cmd::Rate5},
    {Cmd::LabelNone, Cmd::LabelPurple},
    {Cmd::Tag, Cmd::Tag},
    {Cmd::TurnRight, Cmd::TurnLeft},
    {Cmd::SlideShow, Cmd::SlideShow},
    {Cmd::SelectTagged, Cmd::SelectTagged},
    {Cmd::SelectRated1, Cmd::SelectUnrated},
    {Cmd::SelectRed, Cmd::SelectUnlabelled},
    {Cmd::ShowAll, Cmd::OnlyUncategorized},
    {Cmd::OnlyLabelled, Cmd::OnlyUnlabelled},
    {Cmd::OnlyWithoutKeywords, Cmd::OnlyWithoutKeywords},
    {Cmd::SortByHand, Cmd::SortByHand},
};

} // namespace

COnlineCommandHandler::COnlineCommandHandler(CFolderTreeCtrl& tree, CFileListController& list, CViewFilter& filter)
    : m_tree(tree)
    , m_list(list)
{
    const auto isAtTop = [&filter] {
        const COnlineModel* const model = COnlineModel::Get();
        return !model || filter.GetSingleFolder() == model->GetRoot();
    };
    for (const int up : {Cmd::Up, Cmd::UpFromList})
        On(
            up, [&filter] { filter.GoUp(); }, [=, &filter](CmdUI& ui) { ui.enabled = filter.CanGoUp() && !isAtTop(); });
    On(
        Cmd::GoToPictures,
        [&list] {
            if (const COnlineModel* const model = COnlineModel::Get())
                list.GetBrowser().OnFoldersSelected(CDirRefTable({model->GetRoot()}));
        },
        [=](CmdUI& ui) {
            ui.text = orv::Str(295600, "First online &folder");
            ui.enabled = !isAtTop();
        });
}

bool COnlineCommandHandler::OnCmdMsg(int id, CmdUI* ui)
{
    if (std::ranges::any_of(s_onlyHere, [id](const auto& range) { return id >= range.first && id <= range.second; })) {
        if (ui)
            ui->enabled = false;
        return true;
    }
    return CommandTarget::OnCmdMsg(id, ui) || (m_tree.hasFocus() && m_tree.OnCmdMsg(id, ui)) || m_list.OnCmdMsg(id, ui);
}
