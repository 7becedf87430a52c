// People mode joins the program.
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/People/Commands.h"
#include "Products/Mirell/People/CPeopleFrameWnd.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/CViewerListing.h"
#include "Products/Mirell/SubModes/IViewerHost.h"

using orv::CPeopleModeOptions;
using orv::Str;

namespace {

// One window at a time works on the people of the catalog.
bool MayOpenPeople(CModeFrameWnd& from)
{
    for (const auto& group : Application()->GetModeRegistry().GetGroups())
        if (group->mode == AppMode::People && group != from.GetGroup()) {
            MirellMessageBox(
                &from, Str(41479, "People mode is already open in another window. Close it there, then try again."));
            return false;
        }
    return true;
}

// The catalog trees and filters of all windows hear of other names.
class CPeopleNews : public QObject {
public:
    explicit CPeopleNews(IApplication& application)
        : m_people(Service<CPeopleService>()->People())
    {
        const auto tell = [this, &application](const auto&...) {
            if (!m_isOnItsWay.exchange(true))
                m_port.Post([this, &application] {
                    m_isOnItsWay = false;
                    application.GetModeRegistry().ForEachBrowser(
                        [](IBrowser& browser) { browser.NotifyCategoriesRefresh(); });
                });
        };
        m_listener = m_people->Persons().AddListener(
            {.personsLoaded = tell, .personAdded = tell, .personDeleted = tell, .personRenamed = tell});
    }
    ~CPeopleNews() override
    {
        m_port.Close();
        m_people->Persons().RemoveListener(m_listener);
    }

private:
    const std::shared_ptr<CCatalogPeople> m_people;
    ObserverHandle m_listener;
    std::atomic<bool> m_isOnItsWay = false;
    orv::UiPort m_port{this};
};

struct CFacesInPeopleMode : CViewerFeature {
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CFacesInPeopleMode(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::FacesInPeopleMode,
            [&host] {
                const DirEntryRefCountPtr picture = host.Listing().GetCurrentFile();
                const auto group = host.GetFrameWnd()->GetGroup();
                host.SwitchTo(AppMode::People);
                if (auto* const people = group->Get<CPeopleFrameWnd>(); people && people->isVisible())
                    people->SelectFacesOf(picture);
            },
            [&host](CmdUI& ui) { ui.enabled = bool(host.Listing().GetCurrentFile()); });
    }
};

void FillPeopleMode(COptionsDlgTemplate& page)
{
    page.AddHeading(Str(224070, "Lists"));
    page.AddRadios(Str(224071, "Faces are shown as"), page.Bind(&CPeopleModeOptions::peopleModeThumbnailType),
        {{Str(224072, "Faces"), 0}, {Str(224073, "Whole pictures"), 1}});
    page.AddRadios(Str(224043, "Unnamed faces"), page.Bind(&CPeopleModeOptions::peopleModeUnnamedViewType),
        {{Str(41758, "All faces"), 0}, {Str(41757, "Grouped by person"), 1}});
    page.AddRadios(Str(29527, "Folders"), page.Bind(&CPeopleModeOptions::peopleModeFolderPaneViewType),
        {{Str(224031, "As a list"), 0}, {Str(224032, "As a tree"), 1}});
    page.AddHeading(Str(224074, "Don't ask before"));
    page.AddCheck(Str(224075, "Confirming all suggestions"), page.Bind(&CPeopleModeOptions::dontShowConfirmAllPrompt));
    page.AddCheck(Str(224076, "Rejecting all suggestions"), page.Bind(&CPeopleModeOptions::dontShowDenyAllPrompt));
    page.AddCheck(Str(224077, "Deleting faces"), page.Bind(&CPeopleModeOptions::dontShowDeletePrompt));
}

} // namespace

void JoinPeople()
{
    AddService<CPeopleNews>();
    AddMode<CPeopleFrameWnd>(AppMode::People, MayOpenPeople);
    AddViewerFeature<CFacesInPeopleMode>();
    AddOptionsPage(OptionsPage::PeopleMode, FillPeopleMode);
}
