// What the People window shows: its three views, the notices in place of an empty list, and the facts of the status
// bar.
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/People/Commands.h"
#include "Products/Mirell/People/CPeopleFrameWnd.h"
#include "Products/Mirell/People/CPeopleModePersonHeader.h"
#include "Products/Mirell/People/ListPlace.h"
#include "Products/Mirell/Shell/IApplication.h"

#include <QAction>
#include <QCloseEvent>
#include <QLocale>
#include <QStackedWidget>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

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

// ---- Coming and going

void CPeopleFrameWnd::TakeOver(const ModeHandOver& handOver)
{
    m_pictures->ForgetWhatMayHaveChanged(); // in View and Edit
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

void CPeopleFrameWnd::NoteClosedPanes()
{
    for (auto& [id, state] : m_panesOfViews)
        if (state.isWanted)
            state.isClosed = !Pane(id)->IsOpen() && !IsHiddenWithItsSide(*Pane(id));
}

void CPeopleFrameWnd::ShowView(PeopleViewKind kind)
{
    NoteClosedPanes();
    m_kind = kind;
    const bool isUnnamed = kind == PeopleViewKind::Unnamed;
    m_views->setCurrentIndex(static_cast<int>(kind));
    m_viewToggle->SetCheckedIndex(isUnnamed ? 1 : 0);
    m_unnamedViewAction->setVisible(isUnnamed);
    m_thumbnailAction->setVisible(kind != PeopleViewKind::Named);
    const auto showPane = [this](int id, bool isWanted) {
        CMirellDockingControlBar* const pane = Pane(id);
        PaneOfView& state = m_panesOfViews[id];
        state.isWanted = isWanted;
        if (!isWanted)
            pane->SetAutoHide(false);
        if (!pane->IsAutoHide() && !IsHiddenWithItsSide(*pane))
            pane->setVisible(isWanted && (pane->IsOpen() || !state.isClosed));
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
    if (m_kind != PeopleViewKind::PersonFaces) { // the pane may be open all the same
        m_suggested->loading.stop();
        Pane(Cmd::SuggestionsPane)->setWindowTitle(Str(224044, "Suggestions"));
        m_suggested->list->SetItems(std::make_shared<FaceListItems>());
        m_suggested->list->SetNotice(Str(224084, "Open a person to see who else may be that person."));
    }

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
        return NameSuggestions();
    }
}

void CPeopleFrameWnd::NameSuggestions()
{
    const QString name = m_document->People()->Persons().GetPersonName(m_personID).value_or(QString());
    Pane(Cmd::SuggestionsPane)->setWindowTitle(Str(41743, "Suggestions for %1").arg(name));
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
            : place.list->SetNotice(
                Str(41457, "There are no named people yet. Choose “Unnamed”, and name some faces."));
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
