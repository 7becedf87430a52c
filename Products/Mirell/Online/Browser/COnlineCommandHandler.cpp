#include "Products/Mirell/Online/Browser/COnlineCommandHandler.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Baskets/Commands.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Online/Browser/COnlineBrowser.h"
#include "Products/Mirell/Online/Commands.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/OpenWith/Commands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

using namespace Qt::StringLiterals;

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
    {Cmd::AddToFavorites, Cmd::AddToFavorites},
    {Cmd::AddToBasket, Cmd::AddToBasket},
    {Cmd::OpenInOtherEditor, Cmd::OpenInOtherEditor},
    {Cmd::ShowInFileManager, Cmd::ShowInFileManager},
};

} // namespace

COnlineCommandHandler::COnlineCommandHandler(COnlineBrowser& browser, CFolderTreeCtrl& tree, CFileListController& list)
    : m_browser(browser)
    , m_tree(tree)
    , m_list(list)
{
    TakeWays();
    TakeDownload();
    On(Cmd::Refresh, [this] { m_browser.Refresh(); }); // what is known isn't enough
    On(
        Cmd::OpenOnline, [&list] { list.ActivateSelection(); },
        [&list](CmdUI& ui) { ui.enabled = list.GetSelectedCount() == 1; });
}

void COnlineCommandHandler::TakeWays()
{
    const auto isAtTop = [this] {
        const COnlineModel* const model = COnlineModel::Get();
        return !model || m_browser.GetSingleFolder() == model->GetRoot();
    };
    for (const int up : {Cmd::Up, Cmd::UpFromList})
        On(
            up, [this] { m_browser.GetViewFilter()->GoUp(); },
            [=, this](CmdUI& ui) { ui.enabled = m_browser.GetViewFilter()->CanGoUp() && !isAtTop(); });
    On(
        Cmd::GoToPictures,
        [this] {
            if (const COnlineModel* const model = COnlineModel::Get())
                m_browser.OnFoldersSelected(CDirRefTable({model->GetRoot()}), false);
        },
        [=](CmdUI& ui) {
            ui.text = orv::Str(295600, "First online &folder");
            ui.enabled = !isAtTop();
        });
}

void COnlineCommandHandler::TakeDownload()
{
    const auto meant = [this] { return m_browser.GetMeantEntries(IBrowser::Which::Selected); };
    const auto target = [this] { return m_browser.GetLocal().GetSingleFolder(); };
    On(
        Cmd::DownloadSelection,
        [=, this] {
            if (COnlineModel* const model = COnlineModel::Get())
                model->DownloadEntries(m_browser.window(), meant(), target());
        },
        [=](CmdUI& ui) {
            const DirEntryRefCountPtr folder = target();
            ui.enabled = folder && !meant().IsEmpty() && !COnlineModel::IsOnline(*folder);
            if (ui.enabled)
                ui.text = orv::Str(295607, "&Download to “%1”").arg(folder->GetDisplayName().replace(u'&', u"&&"_s));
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
