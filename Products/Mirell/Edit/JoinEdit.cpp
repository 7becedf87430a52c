// How Edit joins the program: its features, and the ways into it from Manage, View and the command line.
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CSessionFolder.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CanStartEditing.h"
#include "Products/Mirell/Edit/CAutoLevelsCommand.h"
#include "Products/Mirell/Edit/CEditCommands.h"
#include "Products/Mirell/Edit/CEditDisplay.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Edit/CEditMode.h"
#include "Products/Mirell/Edit/CEditSaving.h"
#include "Products/Mirell/Edit/CGuideCommands.h"
#include "Products/Mirell/Edit/CLayerCommands.h"
#include "Products/Mirell/Edit/Commands.h"
#include "Products/Mirell/Edit/EditOptionsPage.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Modes.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Shell/Switches.h"

#include <thread>

using namespace Qt::StringLiterals;
using namespace orv;

bool CanStartEditing(CModeFrameWnd& from)
{
    std::optional<QString> edited; // its name, unless it is new
    if (Application())
        Application()->GetModeRegistry().ForEachModeFrame([&](IModeInterface& frame) {
            auto* const viewer = dynamic_cast<IViewerHost*>(&frame);
            if (viewer && frame.GetFrameWnd() != &from
                && (viewer->GetSubMode() == AppMode::Edit || viewer->GetSubMode() == AppMode::Develop)) {
                const DirEntryRefCountPtr entry = viewer->GetFocusedEntry();
                edited = entry ? u"\n\n"_s + entry->GetDisplayName() : QString();
            }
        });
    if (edited)
        MirellMessageBox(&from, Str(298, "A picture is still being edited or developed.") + *edited, MessageButtons::Ok,
            MessageIcon::Warning, {.title = Str(297, "Picture being edited")});
    return !edited;
}

namespace {

class CEditFromManage final : public IManageFeature {
public:
    explicit CEditFromManage(IManageHost& host)
        : m_host(host)
    {
        On(
            Cmd::OpenInEdit, [this] { m_host.SwitchTo(AppMode::Edit); },
            [this](CmdUI& ui) { ui.enabled = m_host.GetSelectionProperties(EntrySource::ItemSelection).hasPictures; });
        On(
            Cmd::OpenAsLayers, [this] { OpenAsLayers(); },
            [this](CmdUI& ui) {
                const CSelectionProperties selection = m_host.GetSelectionProperties(EntrySource::ItemSelection);
                ui.enabled = selection.hasPictures && selection.count > 1;
            });
    }

private:
    void OpenAsLayers()
    {
        CModeFrameWnd& frame = *m_host.GetFrameWnd();
        const CDirRefTable pictures = m_host.GetEntries(EntrySource::ItemSelection).Filter(IsEditable);
        if (pictures.IsEmpty())
            return void(MirellMessageBox(&frame, Str(22144, "None of the selected files can be opened")));
        if (!CanStartEditing(frame))
            return;
        auto* viewer = dynamic_cast<IViewerHost*>(SwitchMode(frame.GetGroup(), AppMode::Edit, {pictures, pictures[0]}));
        if (viewer && viewer->GetSubMode() == AppMode::Edit)
            viewer->Get<CEditMode>().AddListingAsLayers();
    }

    IManageHost& m_host;
};

class CEditFromView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CEditFromView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::OpenInEdit, [this] { m_host.SwitchTo(AppMode::Edit); },
            [this](CmdUI& ui) { ui.enabled = Listing().GetCurrentFile() && IsEditable(*Listing().GetCurrent()); });
    }
};

// What a crashed run left of its undo files can be gigabytes, and Edit may not be entered for weeks.
class CSessionFolderCleaner {
public:
    explicit CSessionFolderCleaner(IApplication&) { }

private:
    std::jthread m_thread{CSessionFolder::RemoveAbandoned};
};

} // namespace

void JoinEdit()
{
    AddViewerFeature<CEditMode>();
    AddViewerFeature<CEditHost>();
    AddViewerFeature<CEditSaving>();
    AddViewerFeature<CEditDisplay>();
    AddViewerFeature<CEditCommands>();
    AddViewerFeature<CLayerCommands>();
    AddViewerFeature<CGuideCommands>();
    AddMode({.mode = AppMode::Edit, .mayOpen = CanStartEditing, .canOpen = CEditMode::CanEdit});

    AddManageFeature<CEditFromManage>();
    AddViewerFeature<CEditFromView>();
    AddSwitch("edit", [](const CDirRefTable& files, auto&) { return Application()->ShowFiles(files, AppMode::Edit); });
    AddService<CSessionFolderCleaner>();
    AddManageFeature<CAutoLevelsCommand>();
    AddOptionsPage(OptionsPage::EditMode, FillEditOptionsPage);
    AddOptionsPage(OptionsPage::Guidelines, FillGuidelineOptionsPage);
}
