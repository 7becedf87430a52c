#include "Products/Mirell/People/CPeopleFrameWnd.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CLazyPane.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/People/Commands.h"
#include "Products/Mirell/People/CPeopleFolderTreeDlg.h"
#include "Products/Mirell/People/CPeopleModePersonHeader.h"
#include "Products/Mirell/People/FaceChanges.h"
#include "Products/Mirell/People/ListPlace.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"

#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QStackedWidget>
#include <QToolBar>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

namespace {

constexpr int MenuNumber = 41492;
constexpr auto s_layout = "Layout"_L1, s_closedPanes = "ClosedPanes"_L1;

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
    NoteClosedPanes();
    QStringList closed;
    for (const auto& [id, state] : m_panesOfViews)
        if (state.isClosed)
            closed << QString::number(id);
    GetSectionKey().SetMultiString(s_closedPanes, closed);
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
    setWindowTitle(Str(224004, "People - MirellDesk"));
    m_document
        = std::make_unique<CPeopleModeDocument>(*GetDataManager(), *GetOptions(), Service<CPeopleService>()->People());
    m_pictures = std::make_unique<CFacePictures>(*m_document, devicePixelRatioF());
    ShowSideButtons();
    CreateLists();
    CreateTopBar();
    CreateViews();
    CreatePanes();
    FillMenuBar(MenuNumber, GetSectionKey());
    m_usualLayout = SaveLayout();
    if (const auto layout = GetSectionKey().QueryValue(s_layout))
        LoadLayout(*layout);
    QStringList closed;
    static_cast<void>(GetSectionKey().GetMultiString(s_closedPanes, closed)); // none yet
    for (const QString& id : closed)
        m_panesOfViews[id.toInt()].isClosed = true;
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
        Actions().ScheduleUpdate();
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
        if (m_kind != PeopleViewKind::PersonFaces || !m_document->People()->Persons().IsLoaded())
            return;
        if (m_document->People()->Persons().GetPersonName(m_personID))
            NameSuggestions();
        else
            ShowNamedView(); // somebody has deleted the person
    });
}

void CPeopleFrameWnd::CreatePanes()
{
    auto* const folders = new CLazyPane(Cmd::PeopleFoldersPane, this, [this] {
        m_folders = new CPeopleFolderTreeDlg(*m_document);
        return m_folders;
    });
    for (const int command : {Cmd::AllPeopleFolders, Cmd::PeopleFoldersAsTree})
        folders->AddCaptionCommand(Actions().Get(command));
    AddPane(folders, Qt::LeftDockWidgetArea);
    AddPane(new CLazyPane(Cmd::SuggestionsPane, this, [this] { return MakeSuggestionsPane(); }),
        PanePlace{Qt::RightDockWidgetArea});
    AddPane(new CLazyPane(Cmd::SimilarFacesPane, this, [this] { return m_similar->list; }),
        PanePlace{Qt::RightDockWidgetArea});
    resizeDocks({Pane(Cmd::PeopleFoldersPane)}, {Look::ForText(250)}, Qt::Horizontal);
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
        QAction* const action = Actions().Get(areRight ? Cmd::ConfirmAllSuggestions : Cmd::DenyAllSuggestions);
        connect(action, &QAction::enabledChanged, button, &QPushButton::setEnabled);
        button->setEnabled(action->isEnabled());
        buttons->addWidget(button);
    };
    add(Str(224050, "None of them"), Str(41416, "Reject all suggestions"), ButtonKind::Normal, false);
    buttons->addStretch();
    add(Str(224051, "Yes, all"), Str(41415, "Confirm all suggestions"), ButtonKind::Default, true);
    column->addWidget(Divider());
    column->addLayout(buttons);
    return pane;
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
