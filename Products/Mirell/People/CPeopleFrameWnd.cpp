#include "Products/Mirell/People/CPeopleFrameWnd.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolbarCustomize.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/People/Commands.h"
#include "Products/Mirell/People/CPeopleFolderTreeDlg.h"
#include "Products/Mirell/People/CPeopleModePersonHeader.h"
#include "Products/Mirell/People/FaceChanges.h"
#include "Products/Mirell/People/ListPlace.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"

#include <QCloseEvent>
#include <QComboBox>
#include <QLabel>
#include <QLocale>
#include <QMenu>
#include <QStackedWidget>
#include <QToolBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

namespace {

constexpr int MenuNumber = 41492;
constexpr auto s_layout = "Layout"_L1;

class CPeoplePane : public CMirellDockingControlBar {
public:
    CPeoplePane(int id, QWidget* frame, std::function<QWidget*()> makeContent)
        : CMirellDockingControlBar(id, frame)
        , m_makeContent(std::move(makeContent))
    {
    }

private:
    void OnFirstShow() override { setWidget(m_makeContent()); }

    std::function<QWidget*()> m_makeContent;
};

QString Count(int64_t count, int one, int several)
{
    return Str(count == 1 ? one : several).arg(QLocale().toString(qlonglong(count)));
}

int64_t CountFaces(const FaceListItems& items)
{
    int64_t count = 0;
    for (const FaceListItem& item : items)
        count += item.faces.empty() ? item.count.value_or(0) : static_cast<int64_t>(item.faces.size());
    return count;
}

} // namespace

CPeopleFrameWnd::CPeopleFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options)
    : CModeFrameWnd(group, options)
{
    TakeModeCommands();
    TakeViewCommands();
    TakeFaceCommands();
}

CPeopleFrameWnd::~CPeopleFrameWnd()
{
    if (!IsActivated())
        return;
    GetSectionKey().SetBinary(s_layout, SaveLayout());
    for (auto* const place : {&m_named, &m_person, &m_unnamed, &m_suggested, &m_similar}) {
        (*place)->source.disconnect();
        delete (*place)->list; // it asks the pictures
        place->reset();
    }
    delete m_header;
    delete m_folders;
}

CDataManager* CPeopleFrameWnd::GetDataManager()
{
    return &GetGroup()->GetDataManager();
}

orv::RegKey CPeopleFrameWnd::GetSectionKey() const
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\PeopleMode"_s};
}

// ---- What it is made of

void CPeopleFrameWnd::CreateFrame()
{
    setWindowTitle(Str(1034, "MirellDesk"));
    GetModeToolBar()->SetActiveMode(AppMode::People);
    m_document
        = std::make_unique<CPeopleModeDocument>(*GetDataManager(), *GetOptions(), Service<CPeopleService>()->People());
    m_pictures = std::make_unique<CFacePictures>(*m_document, devicePixelRatioF());
    ShowSideButtons();
    CreateLists();
    CreateTopBar();
    CreateViews();
    CreatePanes();
    Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), MenuNumber);
    CMirellToolbarCustomize::RestoreKeys(GetSectionKey(), Actions(), MenuNumber);
    if (const auto layout = GetSectionKey().QueryValue(s_layout))
        LoadLayout(*layout);
    connect(m_document.get(), &CPeopleModeDocument::UnnamedViewTypeChanged, this, [this] {
        if (m_kind == PeopleViewKind::Unnamed)
            ShowUnnamedView();
    });
}

void CPeopleFrameWnd::CreateLists()
{
    const auto make = [this](FaceListStyle style, const char* objectName, const char* menu) {
        style.getNames = [this] { return m_document->People()->Persons().GetAllPersonNames(); };
        auto place = std::make_unique<ListPlace>(*m_pictures, std::move(style), objectName, menu);
        Follow(*place);
        return place;
    };
    const QString who = Str(224040, "Who is this?");
    m_named = make({.name = Str(224041, "Named people"), .hasPictures = false}, "NamedPeopleList", "People.Named");
    m_person = make({.name = Str(224042, "Faces of the person"),
                        .hasCaption = false,
                        .removeTip = Str(224003, "This is somebody else: take the name off this face")},
        "PersonFacesList", "People.PersonFaces");
    m_unnamed = make({.name = Str(224043, "Unnamed faces"), .prompt = who}, "UnnamedFacesList", "People.Unnamed");
    m_suggested = make({.name = Str(224044, "Suggestions")}, "SuggestionsList", "People.Suggestions");
    m_similar = make({.name = Str(41784, "Similar faces"), .prompt = who}, "SimilarFacesList", "People.Unnamed");

    connect(m_named->list, &GroupingListView::Activated, this,
        [this](int row) { OpenPerson(m_named->list->GetItems()[static_cast<size_t>(row)].personID); });
    for (auto* const place : {&m_person, &m_unnamed, &m_suggested, &m_similar})
        connect((*place)->list, &GroupingListView::Activated, this, [this] { OpenPictures(AppMode::View); });
    connect(m_unnamed->list, &GroupingListView::SelectionChanged, this, &CPeopleFrameWnd::ShowChosenGroups);
}

void CPeopleFrameWnd::Follow(ListPlace& place)
{
    place.loading.setSingleShot(true);
    place.loading.setInterval(250ms);
    connect(&place.loading, &QTimer::timeout, this, [this, &place] {
        place.list->SetNotice(&place == m_suggested.get()                 ? Str(41394, "Looking for suggestions…")
                : &place == m_named.get()                                 ? Str(41397, "Loading the people…")
                : &place != m_unnamed.get()                               ? Str(41399, "Loading the faces…")
                : m_document->GetUnnamedViewType() == UnnamedView::Groups ? Str(41789, "Grouping similar faces…")
                                                                          : Str(41399, "Loading the faces…"));
    });
    connect(&place.source, &CFaceListSource::Begun, this, [&place] {
        place.list->SetItems(std::make_shared<FaceListItems>());
        place.list->SetNotice({});
        place.loading.start();
    });
    connect(&place.source, &CFaceListSource::Delivered, this, [this, &place](const SharedFaceListItems& items) {
        place.loading.stop();
        place.list->SetItems(items);
        if (&place == m_unnamed.get())
            ShowChosenGroups(); // they may have other faces now
        SelectWantedFaces();
        UpdateStatus();
    });
    connect(&place.source, &CFaceListSource::Ended, this,
        [this, &place](bool succeeded) { ShowNotices(place, succeeded); });

    connect(place.list, &GroupingListView::SelectionChanged, this, [this] {
        UpdateStatus();
        Actions().ScheduleUpdate();
    });
    connect(place.list, &CFaceListCtrl::NameTyped, this,
        [this, &place](const FaceListItem& item, const QString& name, bool isConfirmed) {
            OnNameTyped(place, item, name, isConfirmed);
        });
    connect(place.list, &CFaceListCtrl::Answered, this, [this, &place](const FaceListItem& item, bool isRight) {
        AnswerSuggestions(this, *m_document, {item}, isRight ? SuggestionAnswer::Right : SuggestionAnswer::Wrong);
        place.source.Reload();
    });
    connect(place.list, &CFaceListCtrl::RemoveWanted, this, [this, &place](const FaceListItem& item) {
        UnnameFaces(this, *m_document, {item});
        place.source.Reload();
    });
    connect(place.list, &CFaceListCtrl::MenuRequested, this, [this, &place](QPoint at) {
        place.list->setFocus();
        QMenu* const menu = Actions().MakeMenu(place.menu, this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->popup(at);
    });
}

void CPeopleFrameWnd::CreateTopBar()
{
    auto* const bar = new QToolBar(Str(224045, "People bar"), this);
    bar->setObjectName(u"PeopleBar"_s);
    bar->setMovable(false);
    m_viewToggle = new CMirellMultiToggleButton({{.text = Str(224046, "Named"), .icon = u"person-check"_s},
        {.text = Str(224047, "Unnamed"), .icon = u"person-dash"_s}});
    m_viewToggle->setObjectName(u"PeopleViews"_s);
    connect(m_viewToggle, &CMirellMultiToggleButton::Clicked, this,
        [this](int index) { index == 0 ? ShowNamedView() : ShowUnnamedView(); });

    m_unnamedView = new QComboBox;
    m_unnamedView->setObjectName(u"UnnamedView"_s);
    m_unnamedView->setAccessibleName(Str(224048, "How unnamed faces are shown"));
    m_unnamedView->addItems({Str(41758, "All faces"), Str(41757, "Grouped by person")});
    m_thumbnailToggle
        = new CMirellMultiToggleButton({{.icon = u"person-bounding-box"_s, .tip = Str(41423, "Face thumbnails")},
            {.icon = u"image"_s, .tip = Str(41422, "Picture thumbnails")}});
    const auto follow = [this] {
        m_thumbnailToggle->SetCheckedIndex(static_cast<int>(m_document->GetThumbnailType()));
        m_unnamedView->setCurrentIndex(static_cast<int>(m_document->GetUnnamedViewType()));
        Actions().ScheduleUpdate();
    };
    follow();
    connect(m_document.get(), &CPeopleModeDocument::ThumbnailTypeChanged, this, follow);
    connect(m_document.get(), &CPeopleModeDocument::UnnamedViewTypeChanged, this, follow);
    connect(m_unnamedView, &QComboBox::activated, this,
        [this](int index) { m_document->SetUnnamedViewType(static_cast<UnnamedView>(index)); });
    connect(m_thumbnailToggle, &CMirellMultiToggleButton::Selected, this,
        [this](int index) { m_document->SetThumbnailType(static_cast<PeopleThumbnail>(index)); });

    for (QWidget* const control : {static_cast<QWidget*>(m_viewToggle), static_cast<QWidget*>(m_thumbnailToggle)})
        control->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    auto* const room = new QWidget;
    room->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    bar->addWidget(m_viewToggle);
    bar->addWidget(Gap(Look::PaneMargin));
    m_unnamedViewAction = bar->addWidget(m_unnamedView);
    bar->addWidget(room);
    m_thumbnailAction = bar->addWidget(m_thumbnailToggle);
    addToolBar(bar);
}

void CPeopleFrameWnd::CreateViews()
{
    m_header = new CPeopleModePersonHeader(*m_document, *m_pictures);
    connect(m_header, &CPeopleModePersonHeader::BackWanted, this, &CPeopleFrameWnd::ShowNamedView);
    connect(m_header, &CPeopleModePersonHeader::NameTyped, this,
        [this](const QString& name) { RenamePerson(this, *m_document, m_personID, name); });
    auto* const personPage = new QWidget;
    auto* const column = new QVBoxLayout(personPage);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_header);
    column->addWidget(m_person->list, 1);

    m_views = new QStackedWidget; // in the order of PeopleViewKind
    m_views->addWidget(m_named->list);
    m_views->addWidget(m_unnamed->list);
    m_views->addWidget(personPage);
    setCentralWidget(m_views);
    connect(m_document.get(), &CPeopleModeDocument::PeopleChanged, this, [this] {
        if (m_kind == PeopleViewKind::PersonFaces && m_document->People()->Persons().IsLoaded()
            && !m_document->People()->Persons().GetPersonName(m_personID))
            ShowNamedView(); // somebody has deleted the person
    });
}

void CPeopleFrameWnd::CreatePanes()
{
    AddPane(new CPeoplePane(Cmd::PeopleFoldersPane, this,
                [this] {
                    m_folders = new CPeopleFolderTreeDlg(*m_document);
                    return m_folders;
                }),
        Qt::LeftDockWidgetArea);
    AddPane(new CPeoplePane(Cmd::SuggestionsPane, this, [this] { return MakeSuggestionsPane(); }),
        PanePlace{Qt::RightDockWidgetArea});
    AddPane(new CPeoplePane(Cmd::SimilarFacesPane, this, [this] { return m_similar->list; }),
        PanePlace{Qt::RightDockWidgetArea});
    resizeDocks({Pane(Cmd::PeopleFoldersPane)}, {250}, Qt::Horizontal);
    resizeDocks({Pane(Cmd::SuggestionsPane), Pane(Cmd::SimilarFacesPane)}, {350, 350}, Qt::Horizontal);
}

QWidget* CPeopleFrameWnd::MakeSuggestionsPane()
{
    auto* const pane = new QWidget;
    auto* const column = new QVBoxLayout(pane);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_suggested->list, 1);
    auto* const buttons = new QHBoxLayout;
    buttons->setContentsMargins(Look::PaneMargin, Look::PaneMargin, Look::PaneMargin, Look::PaneMargin);
    const auto add = [&](const QString& text, const QString& tip, ButtonKind kind, bool areRight) {
        QPushButton* const button = PushButton(text, kind);
        button->setToolTip(tip);
        connect(button, &QPushButton::clicked, this, [this, areRight] { AnswerAll(areRight); });
        connect(&m_suggested->source, &CFaceListSource::Delivered, button,
            [button](const SharedFaceListItems& items) { button->setEnabled(!items->empty()); });
        button->setEnabled(!m_suggested->list->GetItems().empty());
        buttons->addWidget(button);
    };
    add(Str(224050, "None of them"), Str(41416, "Reject all suggestions"), ButtonKind::Normal, false);
    buttons->addStretch();
    add(Str(224051, "Yes, all"), Str(41415, "Confirm all suggestions"), ButtonKind::Default, true);
    column->addWidget(Divider());
    column->addLayout(buttons);
    return pane;
}

void CPeopleFrameWnd::CustomizeKeys()
{
    CMirellDialog dialog(this, Str(224082, "Keys"), 640);
    auto* const page = new CORVKeyboardCustomize(Actions(), MenuNumber);
    dialog.Body()->addWidget(page);
    dialog.SetAction(Str(224083, "Save"));
    if (dialog.exec() != QDialog::Accepted)
        return;
    page->Apply();
    CMirellToolbarCustomize::KeepKeys(GetSectionKey(), Actions(), MenuNumber);
}

// ---- Coming and going

void CPeopleFrameWnd::TakeOver(const ModeHandOver& handOver)
{
    ShowView(m_kind);
    show();
    LoadView(handOver.isNew ? Content::Other : Content::AsBefore);
    ShownPlace().list->setFocus();
    if (const QString problem = m_document->People()->Faces().GetModelProblem(); !problem.isEmpty())
        StatusBar()->ShowNotice(problem);
}
void CPeopleFrameWnd::SelectFacesOf(const DirEntryRefCountPtr& picture)
{
    if (m_kind == PeopleViewKind::Named)
        ShowUnnamedView();
    Workers().Start(u"Find faces"_s, [this, port = Port(), picture](auto&) {
        port.Post([this, assetID = picture->GetAssetID(LoadMode::Catalog)] {
            m_wantedAsset = assetID;
            SelectWantedFaces();
        });
    });
}

void CPeopleFrameWnd::SelectWantedFaces()
{
    if (m_wantedAsset == 0 || ShownPlace().list->GetItems().empty())
        return;
    ShownPlace().list->SelectItems([asset = std::exchange(m_wantedAsset, 0)](const FaceListItem& item) {
        return std::ranges::any_of(item.faces, [&](const ListedFace& face) { return face.assetID == asset; });
    });
}

void CPeopleFrameWnd::hideEvent(QHideEvent* event)
{
    CModeFrameWnd::hideEvent(event);
    if (!m_document || event->spontaneous())
        return;
    for (auto* const place : {&m_named, &m_person, &m_unnamed, &m_suggested})
        (*place)->source.Stop();
    m_regrouping.stop();
    m_document->People()->Groups().StopClustering();
}

void CPeopleFrameWnd::closeEvent(QCloseEvent* event)
{
    SaveWindowPlacement(saveGeometry());
    event->accept();
    if (Application())
        Application()->GetModeRegistry().CloseGroup(this);
}

// ---- Views

void CPeopleFrameWnd::ShowNamedView()
{
    ShowView(PeopleViewKind::Named);
    LoadView();
}

void CPeopleFrameWnd::ShowUnnamedView()
{
    ShowView(PeopleViewKind::Unnamed);
    LoadView();
}

void CPeopleFrameWnd::OpenPerson(PersonID personID)
{
    m_personID = personID;
    m_header->ShowHeaderPerson(personID);
    ShowView(PeopleViewKind::PersonFaces);
    LoadView();
}

void CPeopleFrameWnd::ShowView(PeopleViewKind kind)
{
    m_kind = kind;
    const bool isUnnamed = kind == PeopleViewKind::Unnamed;
    m_views->setCurrentIndex(static_cast<int>(kind));
    m_viewToggle->SetCheckedIndex(isUnnamed ? 1 : 0);
    m_unnamedViewAction->setVisible(isUnnamed);
    m_thumbnailAction->setVisible(kind != PeopleViewKind::Named);
    const auto showPane = [this](int id, bool isWanted) {
        CMirellDockingControlBar* const pane = Pane(id);
        if (!isWanted)
            pane->SetAutoHide(false);
        if (!pane->IsAutoHide() && !IsHiddenWithItsSide(*pane))
            pane->setVisible(isWanted);
    };
    showPane(Cmd::SuggestionsPane, kind == PeopleViewKind::PersonFaces);
    showPane(Cmd::SimilarFacesPane, isUnnamed && m_document->GetUnnamedViewType() == UnnamedView::Groups);
    ShownPlace().list->setFocus();
    Actions().ScheduleUpdate();
}

void CPeopleFrameWnd::LoadView(Content content)
{
    const auto show = [content](ListPlace& place, CFaceListSource::Query query) {
        content == Content::Other ? place.source.Show(std::move(query)) : place.source.Resume(std::move(query));
    };
    for (auto* const place : {&m_named, &m_person, &m_unnamed, &m_suggested})
        (*place)->source.Stop();
    const bool showsGroups
        = m_kind == PeopleViewKind::Unnamed && m_document->GetUnnamedViewType() == UnnamedView::Groups;
    if (showsGroups)
        m_document->People()->Groups().RequestClustering();
    else
        m_document->People()->Groups().StopClustering();
    m_regrouping.stop();
    if (showsGroups)
        m_regrouping.start(1000, this);

    switch (m_kind) {
    case PeopleViewKind::Named:
        m_named->list->SetHeading(Str(224041, "Named people"));
        return show(*m_named, ListNamedPeople);
    case PeopleViewKind::Unnamed:
        m_unnamed->list->SetHeading(showsGroups ? Str(224049, "Groups that look alike") : Str(224043, "Unnamed faces"));
        return show(*m_unnamed, showsGroups ? ListUnnamedGroups : ListUnnamedFaces);
    case PeopleViewKind::PersonFaces:
        for (const auto& [place, which] :
            {std::pair(&m_person, PersonFaces::Named), std::pair(&m_suggested, PersonFaces::Suggested)})
            show(**place, [personID = m_personID, which = which](const FaceQuery& query) {
                return ListPersonFaces(query, personID, which);
            });
        const QString name = m_document->People()->Persons().GetPersonName(m_personID).value_or(QString());
        Pane(Cmd::SuggestionsPane)->setWindowTitle(Str(41743, "Suggestions for %1").arg(name));
        return;
    }
}

// Faces that come while the groups are seen stand alone at first. They are grouped when the search is over, and now and
// then while it goes on.
void CPeopleFrameWnd::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_regrouping.timerId())
        return CModeFrameWnd::timerEvent(event);
    constexpr int s_mostSeconds = 300;
    const bool isSearching = m_document->People()->GetProgress().waiting > 0;
    m_secondsOfSearch += isSearching ? 1 : 0;
    if (m_secondsOfSearch == 0 || (isSearching && m_secondsOfSearch < s_mostSeconds))
        return;
    m_secondsOfSearch = 0;
    m_document->People()->Groups().RequestClustering();
}

void CPeopleFrameWnd::ShowChosenGroups()
{
    auto faces = std::make_shared<FaceListItems>();
    if (m_kind == PeopleViewKind::Unnamed && m_document->GetUnnamedViewType() == UnnamedView::Groups)
        for (const FaceListItem& group : m_unnamed->list->GetSelectedItems())
            for (const ListedFace& face : group.faces)
                faces->push_back({.id = face.faceID.value, .faces = {face}});
    m_similar->list->SetNotice(Str(224052, "Select a group to see its faces here."));
    m_similar->list->SetItems(faces);
}

// What stands in the place of an empty list
void CPeopleFrameWnd::ShowNotices(ListPlace& place, bool succeeded)
{
    if (!succeeded) {
        place.loading.stop();
        return place.list->SetNotice(Str(224053, "The catalog can't be read."),
            Str(224054, "It may be in use by another program. Press F5 to try again."));
    }
    const bool isFiltered = !m_document->GetFolderFilter().empty();
    const QString otherFolders = Str(41776, "Select other folders, or show all folders.");
    const QString name = m_document->People()->Persons().GetPersonName(m_personID).value_or(QString());
    if (&place == m_named.get())
        return isFiltered
            ? place.list->SetNotice(Str(41775, "There are no named people in the selected folders."), otherFolders)
            : place.list->SetNotice(Str(41457, "There are no named people yet. Name some faces to see them here."));
    if (&place == m_person.get())
        return isFiltered ? place.list->SetNotice(
                   Str(41777, "There are no faces of %1 in the selected folders.").arg(name), otherFolders)
                          : place.list->SetNotice(Str(41461, "There are no faces of %1.").arg(name));
    if (&place == m_suggested.get())
        return isFiltered ? place.list->SetNotice(
                   Str(41785, "There are no suggestions for %1 in the selected folders.").arg(name), otherFolders)
                          : place.list->SetNotice(Str(41458, "There are no suggestions for %1.").arg(name));

    const bool showsGroups = m_document->GetUnnamedViewType() == UnnamedView::Groups;
    if (showsGroups && m_document->People()->Groups().IsBusy())
        return; // the list comes with the news of their end
    place.loading.stop();
    const QString problem = m_document->People()->Faces().GetModelProblem();
    if (isFiltered)
        place.list->SetNotice(Str(41779, "There are no unnamed faces in the selected folders."), otherFolders);
    else if (!problem.isEmpty())
        place.list->SetNotice(Str(41459, "There are no unnamed faces."), problem);
    else if (showsGroups)
        place.list->SetNotice(Str(41799, "No similar faces were found. Choose “All faces” to see every unnamed face."));
    else
        place.list->SetNotice(Str(41459, "There are no unnamed faces."));
}

void CPeopleFrameWnd::UpdateStatus()
{
    const FaceListItems& items = ShownPlace().list->GetItems();
    const int selected = ShownPlace().list->GetSelectedCount();
    QStringList facts;
    const auto faces
        = [](int64_t count) { return Count(count, orv::TextId(41473, "%1 face"), orv::TextId(41769, "%1 faces")); };
    switch (m_kind) {
    case PeopleViewKind::Named:
        facts << Count(
            static_cast<int64_t>(items.size()), orv::TextId(41474, "%1 person"), orv::TextId(41771, "%1 people"));
        if (std::ranges::all_of(items, [](const FaceListItem& item) { return item.count.has_value(); }))
            facts << faces(CountFaces(items));
        break;
    case PeopleViewKind::Unnamed:
        if (m_document->GetUnnamedViewType() == UnnamedView::Faces) {
            facts << faces(static_cast<int64_t>(items.size()));
            break;
        }
        facts << Count(
            static_cast<int64_t>(items.size()), orv::TextId(41476, "%1 group"), orv::TextId(41773, "%1 groups"));
        if (selected > 0)
            facts << Str(41477, "Selected groups: %1").arg(selected);
        break;
    case PeopleViewKind::PersonFaces:
        facts << faces(static_cast<int64_t>(items.size()))
              << Count(static_cast<int64_t>(m_suggested->list->GetItems().size()), orv::TextId(41475, "%1 suggestion"),
                     orv::TextId(41772, "%1 suggestions"));
        break;
    }
    StatusBar()->SetFacts(facts);
}

// ---- News

void CPeopleFrameWnd::OnDirEntriesDeleted(const CDirRefTable&)
{
    if (m_document)
        m_document->AnnounceChange();
}

void CPeopleFrameWnd::OnDirEntriesReplaced(const CDirRefTable&)
{
    if (m_document)
        m_document->AnnounceChange();
}

void CPeopleFrameWnd::OnOptionsUpdated(uint64_t changes, bool /*rescan*/)
{
    if (!m_document || !(changes & OptionsChanged::PeopleMode))
        return;
    Q_EMIT m_document->ThumbnailTypeChanged();
    Q_EMIT m_document->UnnamedViewTypeChanged();
    Q_EMIT m_document->FolderViewTypeChanged();
}
