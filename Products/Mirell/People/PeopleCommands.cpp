// The commands of the People window.
#include "Common/Faces/FaceEntries.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Options/Commands.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/People/Commands.h"
#include "Products/Mirell/People/CPeopleFolderTreeDlg.h"
#include "Products/Mirell/People/CPeopleFrameWnd.h"
#include "Products/Mirell/People/FaceChanges.h"
#include "Products/Mirell/People/ListPlace.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Startup/Commands.h"
#include "Products/Mirell/Startup/CWelcomeWizard.h"

#include <QApplication>

using namespace Qt::StringLiterals;
using orv::CPeopleModeOptions;
using orv::Str;

namespace {

struct Question {
    QString text, title, action;
    MessageAnswer defaultAnswer = MessageAnswer::None;
};

// Asked until somebody doesn't want to be asked any more.
bool Ask(QWidget* owner, orv::COptions& options, orv::Option<bool> CPeopleModeOptions::*never, const Question& question)
{
    if ((*options.Get<CPeopleModeOptions>().Lock()).*never)
        return true;
    MessageAnswer remembered = MessageAnswer::None;
    if (MirellMessageBox(owner, question.text, MessageButtons::OkCancel, MessageIcon::Question,
            {.action = question.action,
                .title = question.title,
                .checkText = Str(28002, "Don't ask again"),
                .remembered = &remembered,
                .checkDisablesCancel = true,
                .defaultAnswer = question.defaultAnswer})
        != MessageAnswer::Ok)
        return false;
    if (remembered == MessageAnswer::Ok) {
        const auto group = options.Get<CPeopleModeOptions>().Lock();
        (*group).*never = true;
        group->Save();
    }
    return true;
}

bool AskAboutDeletingFaces(QWidget* owner, orv::COptions& options)
{
    return Ask(owner, options, &CPeopleModeOptions::dontShowDeletePrompt,
        {Str(41787, "Delete the selected faces? The pictures aren't changed."), Str(41788, "Delete faces"),
            Str(224060, "Delete"), MessageAnswer::Cancel});
}

} // namespace

// ---- Modes and views

void CPeopleFrameWnd::TakeModeCommands()
{
    for (const AppMode mode : AllModes)
        On(
            ModeCommand(mode),
            [this, mode] {
                if (FrameModeOf(mode) == AppMode::View)
                    OpenPictures(mode);
                else if (mode != AppMode::People && GetGroup() && MayOpenMode(mode, *this))
                    SwitchMode(GetGroup(), mode);
            },
            [mode](CmdUI& ui) {
                ui.isShown = HasMode(FrameModeOf(mode));
                ui.checkable = ui.checked = mode == AppMode::People;
            });
    On(Cmd::CloseWindow, [this] { close(); });
    On(Cmd::Quit, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    On(Cmd::Help, [] { ShowHelp(Topic::Contents); });
    On(Cmd::HelpOnPeople, [] { ShowHelp(Topic::PeopleMode); });
    On(Cmd::Welcome, [this] { ShowStartupWizard(*this); });
    On(Cmd::Options, [this] { ShowOptions(*this, OptionsPage::PeopleMode); });
}

void CPeopleFrameWnd::TakeViewCommands()
{
    const auto view = [this](int command, PeopleViewKind kind, auto show) {
        On(
            command, [this, show] { (this->*show)(); },
            [this, kind](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = m_kind == kind;
            });
    };
    view(Cmd::NamedPeople, PeopleViewKind::Named, &CPeopleFrameWnd::ShowNamedView);
    view(Cmd::UnnamedFaces, PeopleViewKind::Unnamed, &CPeopleFrameWnd::ShowUnnamedView);
    On(
        Cmd::BackToPeople, [this] { ShowNamedView(); },
        [this](CmdUI& ui) { ui.enabled = m_kind == PeopleViewKind::PersonFaces; });
    On(Cmd::RefreshPeople, [this] { ReloadAll(); });
    On(Cmd::ResetLayout, [this] {
        LoadLayout(m_usualLayout);
        m_panesOfViews.clear(); // what people have closed comes back
        ShowView(m_kind);       // which has panes of its own
    });

    OnToggle(
        Cmd::WholePictures, [this] { return m_document && m_document->GetThumbnailType() == PeopleThumbnail::Picture; },
        [this](bool on) { m_document->SetThumbnailType(on ? PeopleThumbnail::Picture : PeopleThumbnail::Face); });
    OnToggle(
        Cmd::GroupUnnamedFaces,
        [this] { return m_document && m_document->GetUnnamedViewType() == UnnamedView::Groups; },
        [this](bool on) { m_document->SetUnnamedViewType(on ? UnnamedView::Groups : UnnamedView::Faces); });
    OnToggle(
        Cmd::PeopleFoldersAsTree,
        [this] { return m_document && m_document->GetFolderViewType() == PeopleFolderView::Tree; },
        [this](bool on) { m_document->SetFolderViewType(on ? PeopleFolderView::Tree : PeopleFolderView::List); });
    On(
        Cmd::AllPeopleFolders, [this] { m_folders->ClearChosenFolders(); },
        [this](CmdUI& ui) { ui.enabled = m_folders && !m_document->GetFolderFilter().empty(); });

    const auto select = [this](int command, void (GroupingListView::*change)()) {
        On(
            command, [this, change] { (ActivePlace().list->*change)(); },
            [this](CmdUI& ui) { ui.enabled = m_document && !ActivePlace().list->GetItems().empty(); });
    };
    select(Cmd::SelectAll, &GroupingListView::SelectAll);
    select(Cmd::SelectNothing, &GroupingListView::DeselectAll);
    select(Cmd::InvertSelection, &GroupingListView::InvertSelection);
}

void CPeopleFrameWnd::ReloadAll()
{
    if (m_kind == PeopleViewKind::Unnamed)
        m_document->People()->Groups().ForceFullReclustering();
    m_pictures->ForgetWhatMayHaveChanged();
    LoadView();
    if (m_folders)
        m_folders->Reload();
    Workers().Start(u"Read persons"_s, [people = m_document->People()](auto&) {
        people->Persons().Reload(); // another program may have named somebody; the lists hear of it
    });
}

auto CPeopleFrameWnd::ShownPlace() const -> ListPlace&
{
    return m_kind == PeopleViewKind::Named ? *m_named : m_kind == PeopleViewKind::Unnamed ? *m_unnamed : *m_person;
}

auto CPeopleFrameWnd::ActivePlace() const -> ListPlace&
{
    for (const auto* const place : {&m_suggested, &m_similar})
        if (const QWidget* const focus = QApplication::focusWidget();
            focus && (*place)->list->isVisible() && ((*place)->list == focus || (*place)->list->isAncestorOf(focus)))
            return **place;
    return ShownPlace();
}

void CPeopleFrameWnd::OpenPictures(AppMode mode)
{
    const ListPlace& place = ActivePlace();
    FaceListItems items = place.list->GetSelectedItems();
    if (items.empty())
        items = ShownPlace().list->GetSelectedItems();
    std::vector<int64_t> assetIDs; // each once, in the order of the list
    std::unordered_set<int64_t> known;
    for (const FaceListItem& item : items)
        for (const ListedFace& face : item.faces)
            if (known.insert(face.assetID).second)
                assetIDs.push_back(face.assetID);
    if (assetIDs.empty()) {
        MirellMessageBox(this,
            m_kind == PeopleViewKind::Named ? Str(224061, "Open a person and select a face first.")
                                            : Str(41781, "Select a face first."));
        return;
    }
    Workers().Start(u"Find pictures"_s, [this, port = Port(), &data = *GetDataManager(), assetIDs, mode](auto&) {
        CDirRefTable entries;
        for (const int64_t assetID : assetIDs)
            if (const DirEntryRefCountPtr entry = FindEntryOfAsset(data, assetID))
                entries.Add(entry);
        port.Post([this, entries, mode] {
            if (!isVisible() || !GetGroup())
                return;
            if (entries.IsEmpty())
                MirellMessageBox(this, Str(224062, "The pictures of these faces aren't in the catalog any more."));
            else if (MayOpenMode(mode, *this))
                SwitchMode(GetGroup(), mode, {entries, entries.GetAt(0)});
        });
    });
}

// ---- Faces and names

void CPeopleFrameWnd::TakeFaceCommands()
{
    const auto hasSelection = [this] { return m_document && ActivePlace().list->GetSelectedCount() > 0; };
    const auto isSuggested = [this] { return m_document && &ActivePlace() == m_suggested.get(); };
    On(
        Cmd::NameFaces, [this] { NameSelection(); },
        [=, this](CmdUI& ui) {
            ui.enabled = hasSelection() && (m_kind != PeopleViewKind::Named || m_named->list->GetSelectedCount() == 1);
            ui.text = m_kind == PeopleViewKind::Unnamed ? Str(41790, "&Name faces…")
                : m_kind == PeopleViewKind::Named       ? Str(41797, "&Rename")
                                                        : Str(224063, "Give another &name…");
        });
    On(
        Cmd::RemoveFaces, [this] { RemoveSelection(); },
        [=, this](CmdUI& ui) {
            ui.enabled = hasSelection();
            ui.text = m_kind == PeopleViewKind::Unnamed ? Str(41425, "&Delete faces…")
                : m_kind == PeopleViewKind::Named       ? Str(41428, "&Delete people…")
                : isSuggested()                         ? Str(224064, "N&o, somebody else")
                                                        : Str(224065, "&Remove from this person");
        });
    On(
        Cmd::DeleteFaces,
        [this] {
            const FaceListItems items = ActivePlace().list->GetSelectedItems();
            if (AskAboutDeletingFaces(this, *GetOptions()))
                ::DeleteFaces(this, *m_document, items);
        },
        [=, this](CmdUI& ui) {
            ui.isShown = m_kind == PeopleViewKind::PersonFaces;
            ui.enabled = ui.isShown && hasSelection();
        });
    On(
        Cmd::ConfirmSuggestions,
        [this] {
            AnswerSuggestions(this, *m_document, m_suggested->list->GetSelectedItems(), SuggestionAnswer::Right);
        },
        [this](CmdUI& ui) {
            ui.isShown = m_kind == PeopleViewKind::PersonFaces;
            ui.enabled = ui.isShown && m_suggested->list->GetSelectedCount() > 0;
        });
    for (const bool areRight : {true, false})
        On(
            areRight ? Cmd::ConfirmAllSuggestions : Cmd::DenyAllSuggestions, [this, areRight] { AnswerAll(areRight); },
            [this](CmdUI& ui) {
                ui.isShown = m_kind == PeopleViewKind::PersonFaces;
                ui.enabled = ui.isShown && !m_suggested->list->GetItems().empty();
            });
    On(
        Cmd::MergePeople, [this] { ::MergePeople(this, *m_document, m_named->list->GetSelectedItems()); },
        [this](CmdUI& ui) { // with a filter nobody would see all that is merged
            ui.isShown = m_kind == PeopleViewKind::Named;
            ui.enabled = ui.isShown && m_document && m_document->GetFolderFilter().empty()
                && m_named->list->GetSelectedCount() > 1;
        });
    On(
        Cmd::UseAsPersonPicture,
        [this] {
            SetPersonPicture(this, *m_document, m_personID, m_person->list->GetSelectedItems().front().faces.front());
        },
        [this](CmdUI& ui) {
            ui.isShown = m_kind == PeopleViewKind::PersonFaces;
            ui.enabled = ui.isShown && m_person->list->GetSelectedCount() == 1;
        });
}

// At once: new groups may take a while, and what failed comes back with the next answer of the catalog.
void CPeopleFrameWnd::TakeAway(ListPlace& place, const FaceListItems& items)
{
    auto left = std::make_shared<FaceListItems>(place.list->GetItems());
    std::erase_if(*left,
        [&](const FaceListItem& item) { return std::ranges::find(items, item.id, &FaceListItem::id) != items.end(); });
    place.list->SetItems(left);
    place.source.Reload();
    if (&place == m_similar.get())
        m_unnamed->source.Reload();
}

void CPeopleFrameWnd::NameSelection()
{
    ListPlace& place = ActivePlace();
    const std::vector<int> rows = place.list->GetSelectedRows();
    if (rows.size() == 1 && &place != m_person.get())
        return place.list->BeginLabelEdit(rows[0]);
    const FaceListItems items = place.list->GetSelectedItems();
    if (items.empty())
        return;
    const bool haveName = m_kind == PeopleViewKind::PersonFaces;
    const std::optional<QString> name = AskForName(this,
        {.title = haveName ? Str(41499, "Rename face") : Str(41801, "Name faces"),
            .label = Str(41701, "Name"),
            .action = Str(224066, "Name"),
            .name = items[0].name,
            .suggestions = m_document->People()->Persons().GetAllPersonNames(),
            .maxChars = std::max(60, static_cast<int>(items[0].name.size()))}); // one from a file may be longer
    if (!name)
        return;
    if (&place != m_person.get())
        ::NameFaces(this, *m_document, items, name->trimmed());
    else if (name->trimmed().compare(items[0].name, Qt::CaseInsensitive) != 0)
        MoveFaces(this, *m_document, items, name->trimmed());
    else
        return;
    TakeAway(place, items);
}

void CPeopleFrameWnd::OnNameTyped(ListPlace& place, const FaceListItem& item, const QString& name, bool isConfirmed)
{
    if (&place == m_named.get())
        return RenamePerson(this, *m_document, item.personID, name);
    if (&place != m_suggested.get()) {
        if (name.isEmpty())
            return;
        ::NameFaces(this, *m_document, {item}, name);
    } else if (name.isEmpty()) {
        AnswerSuggestions(this, *m_document, {item}, SuggestionAnswer::Wrong);
    } else if (name.compare(item.name, Qt::CaseInsensitive) != 0) {
        ::NameFaces(this, *m_document, {item}, name);
    } else if (isConfirmed) {
        AnswerSuggestions(this, *m_document, {item}, SuggestionAnswer::Right);
    } else {
        return;
    }
    TakeAway(place, {item});
}

void CPeopleFrameWnd::RemoveSelection()
{
    ListPlace& place = ActivePlace();
    const FaceListItems items = place.list->GetSelectedItems();
    if (items.empty())
        return;
    if (&place == m_named.get()) {
        if (MirellMessageBox(this,
                Str(32227, "Delete the selected people? Their faces become unnamed. The pictures aren't changed."),
                MessageButtons::OkCancel, MessageIcon::Warning,
                {.action = Str(224060, "Delete"),
                    .defaultAnswer = MessageAnswer::Cancel}) // the names are gone for good
            != MessageAnswer::Ok)
            return;
        DeletePersons(this, *m_document, items);
    } else if (&place == m_person.get()) {
        UnnameFaces(this, *m_document, items);
    } else if (&place == m_suggested.get()) {
        AnswerSuggestions(this, *m_document, items, SuggestionAnswer::Wrong);
    } else {
        if (!AskAboutDeletingFaces(this, *GetOptions()))
            return;
        ::DeleteFaces(this, *m_document, items);
    }
    TakeAway(place, items);
}

void CPeopleFrameWnd::AnswerAll(bool areRight)
{
    const FaceListItems items = m_suggested->list->GetItems();
    const Question question = areRight
        ? Question{Str(41724, "Confirm all suggested faces? They will get the name of this person."),
            Str(41721, "Confirm all suggestions"), Str(224051, "Yes, all")}
        : Question{Str(41723, "Reject all suggested faces? They won't be suggested for this person again."),
            Str(41722, "Reject all suggestions"), Str(224050, "None of them")};
    if (!Ask(this, *GetOptions(),
            areRight ? &CPeopleModeOptions::dontShowConfirmAllPrompt : &CPeopleModeOptions::dontShowDenyAllPrompt,
            question))
        return;
    AnswerSuggestions(this, *m_document, items, areRight ? SuggestionAnswer::Right : SuggestionAnswer::Wrong);
    m_suggested->source.Reload();
}
