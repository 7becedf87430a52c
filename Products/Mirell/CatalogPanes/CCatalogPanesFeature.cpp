// CCatalogPanesFeature: categories, keywords and collections in the Manage window: their panes, their keys, and the
// menus that give them to pictures or show only those.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogPanes/Commands.h"
#include "Products/Mirell/CatalogPanes/KeywordFiles.h"
#include "Products/Mirell/CatalogPanes/PictureLists.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CatalogMenus.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/Trees/CCategoryTreeBar.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/CCollectionTreeBar.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

class CCatalogPanesFeature
    : public IManageFeature
    , private orv::Observer {
public:
    explicit CCatalogPanesFeature(IManageHost& host);
    ~CCatalogPanesFeature() override { m_host.Detach(this); }

    void OnStarted() override { m_keys.Read(); }
    bool InterceptCommand(int id, CmdUI* ui) override;
    void OfferKeys(CORVKeyboardCustomize& page) override { m_keys.OfferIn(page); }

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void AddPanes();
    void TakeAssignCommands();
    void TakeMatchCommands();
    void ProvideMenus();
    void FillViewByMenu(QMenu& menu, CatalogKind kind);

    IManageHost& m_host;
    CModeFrameWnd& m_frame = *m_host.GetFrameWnd();
    CCategoryAccelUpdater m_keys{m_host};
    CCategoryTreeBar* m_catalog = new CCategoryTreeBar(m_host);
    CCollectionTreeBar* m_collections = new CCollectionTreeBar(m_host);
};

CCatalogPanesFeature::CCatalogPanesFeature(IManageHost& host)
    : m_host(host)
{
    host.Attach(this);
    AddPanes();
    TakeAssignCommands();
    TakeMatchCommands();
    ProvideMenus();
    On(Cmd::ExportKeywords, [&host] { ExportKeywords(host); });
    On(Cmd::ImportKeywords, [&host] { ImportKeywords(host); });
    On(Cmd::ImportPictureList, [&host] { ImportPictureList(host); });
}

void CCatalogPanesFeature::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (notification && notification->code == orv::Notification::CategoriesRefresh)
        m_keys.Read(); // one may have gone, or have another name
}

void CCatalogPanesFeature::AddPanes()
{
    const auto catalogContext = [this] {
        const CatalogTreeItem item = m_catalog->GetTreeCtrl()->GetTarget();
        return item.IsHeading() ? "CatalogHeading" : item.IsOwn() ? "CategoryOrKeyword" : "FixedCatalogItem";
    };
    const auto collectionsContext
        = [this] { return m_collections->GetTreeCtrl()->GetTarget().TakesPictures() ? "Collection" : "Collections"; };
    m_host.AddPane({.id = Cmd::CatalogPane,
        .goTo = Cmd::GoToCatalog,
        .place = {Qt::LeftDockWidgetArea, Cmd::FoldersPane},
        .rank = 20,
        .bar = m_catalog,
        .focus = FocusPaneId::CatalogTree,
        .target = [this] { return m_catalog->GetTreeCtrl(); },
        .taskContext = catalogContext,
        .helpTopic = Topic::Catalog});
    m_host.AddPane({.id = Cmd::CollectionsPane,
        .place = {Qt::LeftDockWidgetArea, Cmd::FoldersPane, PanePlace::Closed},
        .rank = 30,
        .bar = m_collections,
        .focus = FocusPaneId::CollectionTree,
        .target = [this] { return m_collections->GetTreeCtrl(); },
        .taskContext = collectionsContext});

    // The panes ask for the names, also while they aren't seen.
    const auto forward = [this](int command, auto* pane) {
        On(command, [command, pane] {
            pane->EnsureContent();
            pane->GetTreeCtrl()->OnCmdMsg(command, nullptr);
        });
    };
    forward(Cmd::NewTopCategory, m_catalog);
    forward(Cmd::NewKeyword, m_catalog);
    forward(Cmd::NewCollection, m_collections);
}

void CCatalogPanesFeature::TakeAssignCommands()
{
    const auto takesValues = [this] {
        const CSelectionProperties selection = m_host.GetSelectionProperties(EntrySource::ItemSelection);
        return selection.hasFiles && selection.TakesCatalogValues();
    };
    for (const auto kind : {CatalogKind::Category, CatalogKind::Collection})
        On(
            kind == CatalogKind::Category ? Cmd::RemoveAllCategories : Cmd::RemoveFromAllCollections,
            [this, kind] { RemoveAllAssignments(m_host, kind, m_host.GetEntries(EntrySource::ItemSelection)); },
            [=](CmdUI& ui) { ui.enabled = takesValues(); });
    On(
        Cmd::AddToTargetCollection,
        [this] {
            if (const CatalogTreeItem* target = m_collections->GetTargetCollection())
                ChangeAssignment(m_host, *target, m_host.GetEntries(EntrySource::ItemSelection), Assignment::Give);
        },
        [=, this](CmdUI& ui) {
            const CatalogTreeItem* target = m_collections->GetTargetCollection();
            ui.enabled = target && takesValues();
            if (target)
                ui.text = Str(126011, "Add to “%1”").arg(QString(target->name).replace(u'&', u"&&"_s));
        });
    const auto shownCollection = [this]() -> const CatalogTreeItem* {
        return m_host.GetViewFilter()->GetState().collections.size() == 1
            ? m_collections->FindCollection(m_host.GetViewFilter()->GetState().collections[0].id)
            : nullptr;
    };
    On(
        Cmd::RemoveFromThisCollection,
        [=, this] {
            if (const CatalogTreeItem* shown = shownCollection())
                ChangeAssignment(m_host, *shown, m_host.GetEntries(EntrySource::ItemSelection), Assignment::Take);
        },
        [=](CmdUI& ui) { ui.enabled = shownCollection() && shownCollection()->TakesPictures() && takesValues(); });
}

// While a collection is shown, deleting takes pictures out of it; their files stay.
bool CCatalogPanesFeature::InterceptCommand(int id, CmdUI* ui)
{
    const CHistoryItem& state = m_host.GetViewFilter()->GetState();
    if (id != Cmd::Delete || state.mode != ViewFilterMode::Collections)
        return false;
    if (ui) {
        ui->text = Str(121106, "Take out of the collection");
        ui->enabled = state.collections.size() == 1 && m_host.GetFileList().GetSelectedCount() > 0;
        return true;
    }
    m_frame.Workers().Start(u"Look at a collection"_s,
        [this, port = m_frame.Port(), &data = *m_host.GetDataManager(), shown = state.collections.front(),
            pictures = m_host.GetFileList().GetSelection()](auto&) {
            CDBCollectionRec record;
            if (!data.IsConnected() || !data.GetCollectionHelper()->GetCollectionInfo(shown.id, record))
                return; // it has gone, and the list is about to follow
            port.Post(
                [=, this, item = CatalogTreeItem{CatalogKind::Collection, shown.id, shown.name, 0, record.ATTRIBS}] {
                    if (item.TakesPictures())
                        ChangeAssignment(m_host, item, pictures, Assignment::Take);
                    else
                        MirellMessageBox(&m_frame,
                            (item.IsSet() ? Str(121113, "“%1” only holds other collections")
                                          : Str(121105, "“%1” finds its pictures by itself, so none"))
                                .arg(item.name));
                });
        });
    return true;
}

// Whether pictures must have all of the chosen categories or keywords, or one of them.
void CCatalogPanesFeature::TakeMatchCommands()
{
    using orv::CCategoryTreeOptions;
    constexpr struct {
        int command;
        orv::Option<bool> CCategoryTreeOptions::*setting;
        bool all;
    } matches[] = {
        {Cmd::MatchAllCategories, &CCategoryTreeOptions::categoryTreeMatchAll, true},
        {Cmd::MatchAnyCategory, &CCategoryTreeOptions::categoryTreeMatchAll, false},
        {Cmd::MatchAllKeywords, &CCategoryTreeOptions::keywordTreeMatchAll, true},
        {Cmd::MatchAnyKeyword, &CCategoryTreeOptions::keywordTreeMatchAll, false},
        {Cmd::MatchAllPeople, &CCategoryTreeOptions::peopleMatchAll, true},
        {Cmd::MatchAnyPerson, &CCategoryTreeOptions::peopleMatchAll, false},
    };
    const auto filterAgain = [this] {
        if (const CHistoryItem& state = m_host.GetViewFilter()->GetState(); state.Counts(ViewFilterMode::Catalog))
            m_host.GetViewFilter()->SetCatalogSelection(CatalogSelection(state.catalog));
        else if (state.collections.size() > 1) // they match as categories do
            m_host.GetViewFilter()->SetCollections(std::vector(state.collections));
    };
    const auto change = [this, filterAgain](orv::Option<bool> CCategoryTreeOptions::*setting, bool value) {
        (*m_host.GetOptions()->Get<CCategoryTreeOptions>().Lock()).*setting = value;
        filterAgain();
    };
    for (const int command : {Cmd::PeopleByName, Cmd::PeopleBySuggestion, Cmd::PeopleByBoth})
        On(
            command,
            [this, filterAgain, command] {
                m_host.GetOptions()->Get<orv::CFaceDetectionSearchOptions>()->faceSearchByNameType
                    = command - Cmd::PeopleByName;
                filterAgain();
            },
            [this, command](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = m_host.GetOptions()->Get<orv::CFaceDetectionSearchOptions>()->faceSearchByNameType
                    == command - Cmd::PeopleByName;
            });
    for (const auto& [command, setting, all] : matches)
        On(
            command, [change, setting = setting, all = all] { change(setting, all); },
            [this, setting = setting, all = all](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = (*m_host.GetOptions()->Get<CCategoryTreeOptions>().Lock()).*setting == all;
            });
    const auto target = [this] {
        const CCategoryTreeCtrl* tree = m_catalog->GetTreeCtrl();
        return tree ? tree->GetTarget() : CatalogTreeItem();
    };
    On(
        Cmd::CatalogItemKeys, [this, target] { m_keys.AskForKeys(target()); },
        [target](CmdUI& ui) { ui.enabled = target().IsOwn(); });

    const auto withBelow = [this]() -> bool {
        return m_host.GetOptions()->Get<CCategoryTreeOptions>()->categoryTreeIncludeSubCategories;
    };
    On(
        Cmd::IncludeSubcategories,
        [change, withBelow] { change(&CCategoryTreeOptions::categoryTreeIncludeSubCategories, !withBelow()); },
        [withBelow](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = withBelow();
        });
}

void CCatalogPanesFeature::ProvideMenus()
{
    constexpr std::pair<QLatin1StringView, CatalogKind> giving[] = {{"GiveCategory"_L1, CatalogKind::Category},
        {"GiveKeyword"_L1, CatalogKind::Keyword}, {"AddToCollection"_L1, CatalogKind::Collection}};
    for (const auto& [provider, kind] : giving)
        m_frame.Actions().Provide(provider, [this, kind = kind](QMenu& menu) {
            const bool takesValues = m_host.GetSelectionProperties(EntrySource::ItemSelection).TakesCatalogValues();
            FillAssignmentMenu(
                menu, m_host, kind, takesValues ? m_host.GetEntries(EntrySource::ItemSelection) : CDirRefTable());
        });
    m_frame.Actions().Provide(
        u"ViewByCategory"_s, [this](QMenu& menu) { FillViewByMenu(menu, CatalogKind::Category); });
    m_frame.Actions().Provide(
        u"ViewByCollection"_s, [this](QMenu& menu) { FillViewByMenu(menu, CatalogKind::Collection); });
}

void CCatalogPanesFeature::FillViewByMenu(QMenu& menu, CatalogKind kind)
{
    const bool byCategory = kind == CatalogKind::Category;
    FillCatalogMenu(
        menu, m_host, kind,
        [this, byCategory](const CatalogTreeItem& item) {
            m_host.GetFileList().ViewBy(byCategory ? ViewBy::Category : ViewBy::Collection, {item.id, item.name});
        },
        [this, byCategory](QAction& action, const CatalogTreeItem& item) {
            const auto options = m_host.GetOptions()->Get<orv::CFileListOptions>().Lock();
            action.setCheckable(true);
            action.setChecked(
                item.id == (byCategory ? options->viewByCategoryID.Get() : options->viewByCollectionID.Get()));
            action.setEnabled(!item.IsSet());
        });
}

} // namespace

void JoinCatalogPanes()
{
    AddManageFeature<CCatalogPanesFeature>();
}
