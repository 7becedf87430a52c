// How Develop joins the program: its features, its options, and the ways into it.
#include "Common/Settings/CEditModeOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/DevelopMode/CDevelopDisplay.h"
#include "Products/Mirell/DevelopMode/CDevelopMode.h"
#include "Products/Mirell/DevelopMode/CDevelopSaving.h"
#include "Products/Mirell/DevelopMode/Commands.h"
#include "Products/Mirell/Edit/CanStartEditing.h"
#include "Products/Mirell/Edit/EditSource.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Modes.h"
#include "Products/Mirell/Shell/Switches.h"

using namespace orv;

namespace {

class CDevelopFromManage final : public IManageFeature {
public:
    explicit CDevelopFromManage(IManageHost& host)
    {
        On(
            Cmd::OpenInDevelop, [&host] { host.SwitchTo(AppMode::Develop); },
            [&host](CmdUI& ui) { ui.enabled = host.GetSelectionProperties(EntrySource::ItemSelection).hasPictures; });
    }
};

class CDevelopFromView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View, AppMode::Edit};

    explicit CDevelopFromView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::OpenInDevelop, [this] { m_host.SwitchTo(AppMode::Develop); },
            [this](CmdUI& ui) { ui.enabled = Listing().GetCurrentFile() && IsEditable(*Listing().GetCurrent()); });
    }
};

void FillOptionsPage(COptionsDlgTemplate& page)
{
    page.AddCheck(Str(129036, "Save changes without asking"), page.Bind(&CDevelopModeOptions::autoSaveDevelopSettings));
    page.AddCheck(Str(150214, "Make a RAW file's full preview when it is saved"),
        page.Bind(&CDevelopModeOptions::alwaysGenerateRIPs));
    page.AddCheck(
        Str(150215, "Show the buttons for undo and redo"), page.Bind(&CDevelopModeOptions::enableUndoRedoButtons));
}

} // namespace

void JoinDevelopMode()
{
    AddViewerFeature<CDevelopMode>();
    AddViewerFeature<CDevelopSaving>();
    AddViewerFeature<CDevelopDisplay>();
    AddMode({.mode = AppMode::Develop,
        .mayOpen = CanStartEditing,
        .canOpen = [](const DirEntryRefCountPtr& entry) { return IsEditable(*entry); },
        .explain = CDevelopMode::ExplainRefusal});

    AddManageFeature<CDevelopFromManage>();
    AddViewerFeature<CDevelopFromView>();
    AddSwitch(
        "develop", [](const CDirRefTable& files, auto&) { return Application()->ShowFiles(files, AppMode::Develop); });
    AddOptionsPage(OptionsPage::DevelopMode, FillOptionsPage);
}
