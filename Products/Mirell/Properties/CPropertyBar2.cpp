#include "Products/Mirell/Properties/CPropertyBar2.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/ListedFolders.h"
#include "Common/Catalog/Records/CatalogChange.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CPropertiesOptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CPropsTextEdit.h"
#include "Products/Mirell/MetadataPresets/CMetadataPresetsMainDlg.h"
#include "Products/Mirell/Properties/AssignTreeChanges.h"
#include "Products/Mirell/Properties/CIptcSeperatorConflictDlg.h"
#include "Products/Mirell/Properties/CMetadataClipboard.h"
#include "Products/Mirell/Properties/CMetadataPropsPickerDlg.h"
#include "Products/Mirell/Properties/Commands.h"
#include "Products/Mirell/Properties/CPropsAssignTree.h"
#include "Products/Mirell/Properties/CPropsControl.h"
#include "Products/Mirell/Properties/CPropsFileDlg.h"
#include "Products/Mirell/Properties/CPropsHeader.h"
#include "Products/Mirell/Properties/CPropsMainDlg.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"
#include "Products/Mirell/Properties/CPropsOrganizeDlg.h"
#include "Products/Mirell/Properties/CWaitingKeys.h"
#include "Products/Mirell/Properties/PresetEdits.h"
#include "Products/Mirell/Properties/PropsFacts.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QShortcut>
#include <QStackedWidget>
#include <QTabBar>
#include <QTimer>
#include <QToolButton>

#include <algorithm>
#include <thread>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

// Holding an arrow key in the list passes thirty pictures a second.
constexpr int SelectionDelayMs = 30;
constexpr int LoadingDelayMs = 400; // values that come sooner just replace the old ones

// In any order: a list that is sorted by what was just changed brings its pictures into another one.
bool IsSame(const CDirRefTable& one, const CDirRefTable& other)
{
    const auto sort = [](const CDirRefTable& entries) {
        std::vector<const IDirEntry*> sorted;
        for (const DirEntryRefCountPtr& entry : entries)
            sorted.push_back(&*entry);
        std::ranges::sort(sorted);
        return sorted;
    };
    return one.GetCount() == other.GetCount()
        && (one.begin() == other.begin() || std::equal(one.begin(), one.end(), other.begin())
            || sort(one) == sort(other));
}

} // namespace

CPropertyBar2::CPropertyBar2(IBrowser& browser)
    : CPropertyBar2(browser, Cmd::PropertiesPane, {})
{
    TakeCommands();
}

CPropertyBar2::CPropertyBar2(IBrowser& browser, int id, std::vector<METADATA_TAG> assigned)
    : CMirellDockingControlBar(id, browser.GetFrameWnd())
    , m_browser(browser)
    , m_assigned(std::move(assigned))
{
    browser.Attach(this);
}

CPropertyBar2::~CPropertyBar2()
{
    m_port.Close();
    m_browser.Detach(this);
    if (m_writer && m_isModified)
        Apply();
}

void CPropertyBar2::OnFirstShow()
{
    CDataManager& dataManager = *m_browser.GetDataManager();
    m_writer = std::make_unique<CMetadataWriter>(dataManager);
    m_manager = std::make_unique<CPropsDataRequestManager>(dataManager, m_port);
    m_copier = std::make_unique<CPropsDataRequestManager>(dataManager, m_port);
    m_preferredTab = m_browser.GetOptions()->Get<orv::CPropertiesOptions>()->defaultPropertyTab;

    auto* content = new QWidget;
    m_header = new CPropsHeader;
    m_stack = new QStackedWidget;
    const auto isText = [](const QWidget& place) {
        return qobject_cast<const CPropsTextEdit*>(&place) || qobject_cast<const CPropsTextEdit*>(place.parentWidget());
    };
    const auto needsValue = [](const QWidget& field, const QEvent& event) {
        const auto* const row = qobject_cast<const CPropsControl*>(field.parentWidget());
        return row && event.type() != QEvent::InputMethod && row->NeedsValue(static_cast<const QKeyEvent&>(event));
    };
    m_keys = new CWaitingKeys(m_stack, [this, isText, needsValue](const QWidget& field, const QEvent& key) {
        const bool canType = m_rows == Rows::Loading ? isText(field) && !needsValue(field, key) : m_rows == Rows::Ready;
        return canType && IsSame(m_typedFor, m_shown);
    });
    connect(m_keys, &CWaitingKeys::Typing, this, &CPropertyBar2::OnTyping);
    connect(m_keys, &CWaitingKeys::Leaving, this, &CPropertyBar2::FinishTyping);
    connect(m_keys, &CWaitingKeys::Clicking, this, [this, isText](QWidget* place, Qt::MouseButton button) {
        OnTyping();
        if (m_current && m_rows == Rows::Old
            && (!isText(*place) || button != Qt::LeftButton)) // it may change something at once
            ShowLoading(m_typedFor);
    });
    m_listed = Note({});
    m_nothing = EmptyState(u"info-circle"_s, Str(1095, "Nothing selected"),
        Str(59107, "Select a picture to see its properties."), m_listed);
    m_stack->addWidget(m_nothing);
    m_tabs = new QTabBar;
    m_tabs->setShape(QTabBar::RoundedSouth);
    m_tabs->setExpanding(false);
    m_tabs->setDrawBase(false);
    m_tabs->setElideMode(Qt::ElideRight); // in a narrow column they first give up their margins

    auto* layout = new QVBoxLayout(content);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(m_header);
    layout->addWidget(m_stack, 1);
    layout->addWidget(MakeFoot());

    m_pages.reserve(3);
    m_organize = new CPropsOrganizeDlg(dataManager, m_assigned);
    for (const auto& [tag, tree] : m_organize->GetTrees())
        TakeTreeChanges(m_browser, *tree, GetAssignedKind(tag));
    if (m_assigned.empty())
        AddOtherPages();
    else
        AddPage(Organize, TextId(22364, "Organise"), m_organize);

    connect(m_tabs, &QTabBar::currentChanged, this, &CPropertyBar2::SwitchTab);
    connect(m_header, &CPropsHeader::Edited, this, [this](const std::vector<FieldEdit>& edits) {
        Write({GetChosen(), edits});
        FollowUp(edits);
    });
    connect(m_writer.get(), &CMetadataWriter::Progress, this, &CPropertyBar2::ShowProgress);
    connect(m_writer.get(), &CMetadataWriter::Failed, this, &CPropertyBar2::OnFailed);
    if (IFileList* list = m_browser.GetFileListController())
        connect(list, &IFileList::SelectionChanged, this, [this] { m_selectionTimer.start(SelectionDelayMs, this); });
    if (CViewFilter* filter = m_browser.GetViewFilter())
        connect(filter, &CViewFilter::ListingChanged, this, [this] {
            if (!m_current)
                TellWhatIsListed();
        });
    qApp->installEventFilter(this);
    RescueWithoutDisplay([pane = QPointer(this)] {
        if (pane)
            pane->SaveWithoutDisplay();
    });
    setWidget(content);
    ApplyOptions();
    ReloadKeywords();
    OnSelectionChanged();
}

void CPropertyBar2::AddOtherPages()
{
    m_metadata = new CPropsMainDlg(*m_browser.GetDataManager());
    m_metadata->SetView(CPropsMetadataView::GetCurrentViewName());
    AddPage(Metadata, TextId(22175, "Metadata"), m_metadata);
    connect(m_metadata, &CPropsMainDlg::SeparatorsFound, this, [this](METADATA_TAG tag) {
        Write({m_shown, CIptcSeperatorConflictDlg::AskForEdits(window(), *m_browser.GetOptions(), tag)});
    });
    AddPage(Organize, TextId(22364, "Organise"), m_organize);
    auto* file = new CPropsFileDlg;
    AddPage(File, TextId(732, "File"), file);
    connect(file, &CPropsFileDlg::FolderRequested, this,
        [this](const DirEntryRefCountPtr& folder) { m_browser.OnFoldersSelected(CDirRefTable({folder})); });
    new QShortcut(
        u"Alt+K"_s, this, [this] { FocusField(MDSF_IPTC_KEYWORDS); }, Qt::WidgetWithChildrenShortcut);
    constexpr int WhenWindowsStandMs = 500;
    QTimer::singleShot(WhenWindowsStandMs, m_metadata, &CPropsMainDlg::Prepare);
}

void CPropertyBar2::ApplyOptions()
{
    const auto options = m_browser.GetOptions()->Get<orv::CGenericOptions>().Lock();
    m_header->SetRows(options->propertyPaneHeaderRow1, options->propertyPaneHeaderRow2);
}

QWidget* CPropertyBar2::MakeFoot()
{
    auto* foot = new QWidget;
    auto* rows = new QVBoxLayout(foot);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);

    m_edited = new QWidget;
    auto* buttons = new QHBoxLayout(m_edited);
    buttons->setContentsMargins(Look::PaneMargin, 2 * Look::Step, Look::PaneMargin, 2 * Look::Step);
    QPushButton* revert = PushButton(Str(59108, "Discard"));
    QPushButton* apply = PushButton(Str(313, "Apply"), ButtonKind::Default);
    apply->setToolTip(Str(314, "Write the changes to the selected files"));
    connect(revert, &QPushButton::clicked, this, &CPropertyBar2::Revert);
    connect(apply, &QPushButton::clicked, this, &CPropertyBar2::ApplyAndGoOn);
    buttons->addStretch();
    buttons->addWidget(revert);
    buttons->addWidget(apply);
    m_edited->hide();

    m_writing = new QWidget;
    auto* writing = new QHBoxLayout(m_writing);
    writing->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, Look::Step);
    m_progress = new QLabel;
    m_progress->setProperty(StyleMark::Quiet, true);
    QToolButton* cancel = IconButton(u"x"_s, Str(59109, "Stop writing; the other files keep what they"), 24);
    connect(cancel, &QToolButton::clicked, this, [this] { m_writer->Cancel(); });
    writing->addWidget(m_progress, 1);
    writing->addWidget(cancel);
    m_writing->hide();

    auto* tabs = new QHBoxLayout;
    tabs->setContentsMargins(0, 0, Look::Step, 0);
    QToolButton* presets
        = MakeMenuButton(u"card-list"_s, Str(22229, "Choose a preset"), [this](QMenu& menu) { FillPresetMenu(menu); });
    QToolButton* views
        = MakeMenuButton(u"sliders"_s, Str(59110, "Choose which properties are shown"), [this](QMenu& menu) {
              const QString current = CPropsMetadataView::GetCurrentViewName();
              for (const QString& name : CPropsMetadataView::GetViewNames()) {
                  QAction* action
                      = menu.addAction(QString(name).replace(u'&', u"&&"_s), this, [this, name] { ShowView(name); });
                  action->setCheckable(true);
                  action->setChecked(name == current);
              }
              menu.addSeparator();
              menu.addAction(Str(22233, "Manage views…"), this, &CPropertyBar2::ManageViews);
          });
    tabs->addWidget(m_tabs, 1);
    tabs->addWidget(presets);
    tabs->addWidget(views);

    rows->addWidget(m_edited);
    rows->addWidget(m_writing);
    rows->addLayout(tabs);
    m_tabs->setVisible(m_assigned.empty());
    presets->setVisible(m_assigned.empty());
    views->setVisible(m_assigned.empty());
    return foot;
}

QToolButton* CPropertyBar2::MakeMenuButton(
    const QString& icon, const QString& tip, const std::function<void(QMenu&)>& fill)
{
    QToolButton* button = IconButton(icon, tip, 24);
    button->setPopupMode(QToolButton::InstantPopup);
    auto* menu = new QMenu(button);
    connect(menu, &QMenu::aboutToShow, this, [menu, fill] {
        menu->clear();
        fill(*menu);
    });
    button->setMenu(menu);
    return button;
}

void CPropertyBar2::FillPresetMenu(QMenu& menu)
{
    const bool canFill = m_metadata->IsApplicable(m_selection);
    for (const QString& name : CMetadataPresets::GetNames())
        menu.addAction(QString(name).replace(u'&', u"&&"_s), this, [this, name] { FillInPreset(name); })
            ->setEnabled(canFill);
    menu.addSeparator();
    menu.addAction(Str(22230, "Manage metadata presets…"), this, [this] {
        CMetadataPresetsMainDlg dialog(window(), *m_browser.GetDataManager(), Str(59147, "Fill in"));
        if (dialog.exec() == QDialog::Accepted && m_metadata->IsApplicable(m_selection))
            FillInPreset(dialog.GetChosenPresetName());
    });
}

// Nothing is written before the person has seen it and says so.
void CPropertyBar2::FillInPreset(const QString& name)
{
    if (!CMetadataPresets::Exists(name))
        return;
    ActivateTab(Metadata);
    if (m_rows != Rows::Ready) { // their values would come over it
        m_presetToFillIn = name;
        m_presetFor = GetChosen();
        return;
    }
    m_metadata->FillIn(MakePresetEdits(CMetadataPresets::Load(name), *m_browser.GetDataManager()));
    if (std::any_of(m_shown.begin(), m_shown.end(), [](const auto& entry) { return entry->IsReadOnly(); }))
        MirellMessageBox(window(), Str(335, "Some of the changes can't be written into the selected files."));
}

// With one picture at a time, people may want to go on to the next.
void CPropertyBar2::FollowUp(const std::vector<FieldEdit>& edits)
{
    constexpr std::pair<METADATA_TAG, int> follow[] = {{MDSF_DB_ISTAGGED, Cmd::TagGiven},
        {MDSF_DB_RATING, Cmd::RatingGiven}, {MDSF_DB_LABEL, Cmd::LabelGiven}, {MDSF_DB_CATEGORIES, Cmd::CategoryGiven},
        {MDSF_DB_KEYWORDS, Cmd::KeywordGiven}, {MDSF_IPTC_KEYWORDS, Cmd::KeywordGiven}};
    for (const auto& [tag, command] : follow)
        for (const FieldEdit& edit : edits)
            if (edit.tag == tag) {
                m_browser.GetFrameWnd()->OnCmdMsg(command, nullptr);
                return;
            }
}

void CPropertyBar2::ShowView(const QString& name)
{
    FinishTyping();
    Apply(); // the rows go
    CPropsMetadataView::SetCurrentViewName(name);
    m_metadata->SetView(name);
    WaitForRows();
}

void CPropertyBar2::ManageViews()
{
    CMetadataPropsPickerDlg::ChooseView(window());
    ShowView(CPropsMetadataView::GetCurrentViewName()); // the same one may have been changed or deleted
}

void CPropertyBar2::AddPage(int tab, int title, CPropertyDialog* page)
{
    m_pages.push_back({tab, title, page});
    m_stack->addWidget(page);
    connect(page, &CPropertyDialog::Modified, this, [this] { SetModified(m_rows != Rows::Old); });
    connect(page, &CPropertyDialog::Edited, this, [this](const std::vector<FieldEdit>& edits) {
        const CDirRefTable meant = GetChosen(); // the selection may change while the question is open
        if (edits[0].removedIDs.empty()) {
            Write({meant, edits});
            if (!edits[0].addedIDs.empty())
                FollowUp(edits);
            return;
        }
        // Behind the click: while the question is open the tree may be filled anew, and its row would be gone.
        m_port.Post([this, meant, edits] {
            if (ConfirmRemoval(m_browser, GetAssignedKind(edits[0].tag)))
                Write({meant, edits});
            else
                Refresh(); // the tick comes back
        });
    });
}

void CPropertyBar2::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    using orv::Notification;
    if (!notification || !HasContent())
        return;
    switch (notification->code) {
    case Notification::DirEntriesChanged:
    case Notification::DirEntriesChangedAgain:
        Refresh();
        break;
    case Notification::DatabaseAssetUpdated: // a scan brings new dates all the time
        if (static_cast<const DatabaseAssetUpdatedUT*>(notification)->changes
            & (CatalogChange::CategoryLinks | CatalogChange::CollectionLinks))
            Refresh();
        break;
    case Notification::FolderChanged:
    case Notification::FolderChangedByFrame:
    case Notification::BrowseCompleted:
    case Notification::AfterModeHandOver:
        m_selectionTimer.start(SelectionDelayMs, this);
        break;
    case Notification::OptionsUpdated:
        ApplyOptions();
        if (m_metadata && !m_isModified && (LastOptionsChange().mask & OptionsChanged::DisplayFields))
            ShowView(CPropsMetadataView::GetCurrentViewName());
        break;
    case Notification::CategoriesRefresh:
    case Notification::CollectionsRefresh:
        ReloadKeywords();
        Refresh();
        break;
    default:
        break;
    }
}

void CPropertyBar2::showEvent(QShowEvent* event)
{
    CMirellDockingControlBar::showEvent(event);
    m_selectionTimer.start(SelectionDelayMs, this); // hidden, it didn't follow
}

// Another window may change the same pictures now; what was typed here before must not come over it later.
void CPropertyBar2::hideEvent(QHideEvent* event)
{
    CMirellDockingControlBar::hideEvent(event);
    if (event->spontaneous())
        return;
    FinishTyping();
    Apply();
}

void CPropertyBar2::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_selectionTimer.timerId()) {
        m_selectionTimer.stop();
        if (IsSeen())
            OnSelectionChanged();
    } else if (event->timerId() == m_loadingTimer.timerId()) {
        m_loadingTimer.stop();
        if (m_current && m_rows == Rows::Old)
            ShowLoading(m_keys->HasKeys() ? m_typedFor : m_selection);
    } else {
        CMirellDockingControlBar::timerEvent(event);
    }
}

void CPropertyBar2::OnSelectionChanged()
{
    m_selection = GetChosen();
    if (m_keys->HasKeys() && !IsSame(m_selection, m_typedFor))
        FinishTyping();
    if (!IsSame(m_selection, m_shown)) {
        Apply(); // to those that it was typed for
        m_rows = Rows::Old;
    }
    m_selectionTimer.stop(); // what has begun it just now is done here
    if (!m_isModified)
        ShowTabs();
    if (!m_isModified || m_rows == Rows::Loading)
        RequestValues();
}

void CPropertyBar2::ShowTabs()
{
    const QSignalBlocker blocker(m_tabs);
    while (m_tabs->count())
        m_tabs->removeTab(0);
    m_current = nullptr;
    for (Page& page : m_pages)
        if (page.widget->IsApplicable(m_selection)) {
            m_tabs->setTabData(m_tabs->addTab(Str(page.title)), page.tab);
            if (!m_current || page.tab == m_preferredTab) {
                m_current = &page;
                m_tabs->setCurrentIndex(m_tabs->count() - 1);
            }
        }
    if (!m_current)
        TellWhatIsListed();
    m_stack->setCurrentWidget(m_current ? m_current->widget : m_nothing);
    m_header->setVisible(m_assigned.empty() && m_current && m_pages.front().widget->IsApplicable(m_selection));
    const bool isKnown = (m_selection.IsEmpty() || !orv::IsFarFile(m_selection[0]->GetPath()))
        && !m_browser.GetSelectionProperties(EntrySource::ItemSelection).allExcluded;
    m_header->setEnabled(isKnown); // else the catalog keeps nothing of these files
    m_organize->setEnabled(isKnown);
}

void CPropertyBar2::TellWhatIsListed()
{
    if (const IFileList* list = m_browser.GetFileListController())
        m_listed->setText(DescribeCounts(list->GetEntries().GetCount(), FindFolders(*list->GetGroups()).GetCount()));
}

void CPropertyBar2::SwitchTab(int index)
{
    FinishTyping();
    Apply();
    WaitForRows();
    m_preferredTab = m_tabs->tabData(index).toInt();
    m_browser.GetOptions()->Get<orv::CPropertiesOptions>()->defaultPropertyTab = m_preferredTab;
    ShowTabs();
    RequestValues();
}

void CPropertyBar2::RequestValues()
{
    if (!m_current) {
        m_manager->Cancel();
        m_loadingTimer.stop();
        m_shown = m_selection;
        return OnRowsReady();
    }
    std::vector<METADATA_TAG> tags = m_current->widget->GetTags();
    for (const METADATA_TAG tag : CPropsHeader::GetTags())
        if (std::find(tags.begin(), tags.end(), tag) == tags.end())
            tags.push_back(tag);
    if (!m_loadingTimer.isActive())
        m_loadingTimer.start(LoadingDelayMs, this);
    m_manager->Request(m_selection, std::move(tags), [this](MergedValueMap& values) { ShowValues(values); });
}

void CPropertyBar2::ShowValues(const MergedValueMap& values)
{
    m_loadingTimer.stop();
    if (!m_current || (m_isModified && m_rows == Rows::Ready)) // somebody was faster and types already
        return;
    m_header->ShowValues(values);
    using Typed = CPropertyDialog::Typed;
    const Typed typed = m_isModified ? Typed::Stays : m_rows == Rows::Old ? Typed::Forgotten : Typed::Written;
    m_current->widget->UpdateProperties(m_shown = m_selection, values, typed);
    OnRowsReady();
}

// The rows show other pictures, or what these don't have any more.
void CPropertyBar2::WaitForRows()
{
    m_rows = Rows::Old;
    RequestAnew();
}

// No answer that is on its way will do.
void CPropertyBar2::RequestAnew()
{
    m_manager->Cancel();
    m_selectionTimer.start(SelectionDelayMs, this);
}

// It may take minutes, on a slow disk or while many files are written. "*" stands for what each picture has.
void CPropertyBar2::ShowLoading(const CDirRefTable& entries)
{
    m_shown = entries;
    m_rows = Rows::Loading;
    m_current->widget->ShowLoading(entries.GetCount());
    m_keys->Release();
}

void CPropertyBar2::OnRowsReady()
{
    m_rows = Rows::Ready;
    m_keys->Release();
    if (m_rows != Rows::Ready)
        return;
    if (const QString preset = std::exchange(m_presetToFillIn, {}); !preset.isEmpty() && IsSame(m_presetFor, m_shown))
        FillInPreset(preset); // else the person has gone on to other pictures
}

CDirRefTable CPropertyBar2::GetChosen() const
{
    return m_expected.IsEmpty() ? m_browser.GetEntries(EntrySource::ItemSelection) : m_expected;
}

void CPropertyBar2::Expect(const DirEntryRefCountPtr& next)
{
    m_expected = next ? CDirRefTable({next}) : CDirRefTable();
    m_selectionTimer.start(SelectionDelayMs, this);
}

// A list tells of its new selection a moment later. Keys that are on their way already are meant for that one.
void CPropertyBar2::OnTyping()
{
    const CDirRefTable chosen = GetChosen();
    if (m_keys->HasKeys() && !IsSame(chosen, m_typedFor))
        FinishTyping();
    if (!m_keys->HasKeys())
        m_typedFor = chosen;
    CDirRefTable& followed = m_rows == Rows::Old ? m_selection : m_shown;
    if (IsSame(m_typedFor, followed)) {
        followed = m_typedFor; // the same table: comparing a million pictures at each key would take long
        return;
    }
    Apply();
    WaitForRows();
}

// The person goes on, to another field or picture, before the values come.
void CPropertyBar2::FinishTyping()
{
    while (m_keys && m_keys->HasKeys()) { // Enter and Page Down begin anew
        if (!m_current) {
            m_keys->Forget();
            break;
        }
        if (m_rows == Rows::Old || !IsSame(m_typedFor, m_shown)) {
            Apply(); // with the mouse, the rows of others were changed
            ShowLoading(m_typedFor);
        } else {
            m_keys->SkipOne(); // it would change a date that nobody knows yet
            m_keys->Release();
        }
    }
}

void CPropertyBar2::Refresh()
{
    if (!IsSeen() || !m_current || m_selectionTimer.isActive() || m_isModified)
        return;
    ShowTabs(); // the catalog may have come since the selection was made, and with it a page
    RequestValues();
}

void CPropertyBar2::SetModified(bool modified)
{
    m_isModified = modified;
    m_edited->setVisible(modified);
}

// The rows stay as they are: it may take minutes until the pictures have what was typed, and the person types on.
void CPropertyBar2::Apply()
{
    if (!m_isModified || !m_current)
        return;
    Write({m_shown, m_current->widget->GetEdits()});
    m_current->widget->GoOn();
    SetModified(false);
    RequestAnew();
}

void CPropertyBar2::ApplyAndGoOn()
{
    const std::vector<FieldEdit> edits
        = m_isModified && m_current ? m_current->widget->GetEdits() : std::vector<FieldEdit>();
    Apply();
    if (!IsSame(GetChosen(), m_typedFor)) // the person has gone on
        return;
    FollowUp(edits);
    m_typedFor = GetChosen();
}

void CPropertyBar2::Write(CMetadataWriter::Job job)
{
    m_hasNewKeywords |= std::any_of(job.edits.begin(), job.edits.end(),
        [](const FieldEdit& edit) { return edit.tag == MDSF_DB_KEYWORDS && !edit.added.isEmpty(); });
    m_writer->Write(std::move(job));
}

// No window may change any more.
void CPropertyBar2::SaveWithoutDisplay()
{
    if (m_isModified && m_current)
        Write({m_shown, m_current->widget->GetEdits()});
    m_writer->FinishSoon();
}

// Any window that is closed takes its whole group along. What can't be written is told while there is somebody to tell.
bool CPropertyBar2::eventFilter(QObject* object, QEvent* event)
{
    const auto* const closing = event->type() == QEvent::Close ? qobject_cast<CModeFrameWnd*>(object) : nullptr;
    if (closing && closing->GetGroup() == m_browser.GetFrameWnd()->GetGroup()) {
        FinishTyping();
        Apply();
        while (m_writer->GetState().total > 0 ? ShowWriting(Rest::NextStart) : m_writer->TellFailures()) { }
    }
    return CMirellDockingControlBar::eventFilter(object, event);
}

void CPropertyBar2::Revert()
{
    SetModified(false);
    WaitForRows();
    if (IFileList* list = m_browser.GetFileListController())
        list->FocusList();
}

void CPropertyBar2::StepSelection(int by)
{
    const CDirRefTable all = m_browser.GetEntries(EntrySource::FileList, IBrowserEntries::Which::All);
    if (m_typedFor.IsEmpty())
        return;
    const int from = all.Find(m_typedFor[by > 0 ? m_typedFor.GetCount() - 1 : 0]);
    if (from < 0) // the list shows something else by now, maybe another folder
        return m_keys->Forget();
    const DirEntryRefCountPtr next = all.GetAt(from + by);
    if (!next)
        return;
    const bool isStillThere = IsSame(GetChosen(), m_typedFor); // else the person has gone on
    m_typedFor = CDirRefTable({next});
    WaitForRows();
    if (isStillThere) // last: it may hide this pane, and then the keys that wait are typed at once
        m_browser.SelectEntries(CDirRefTable({next}));
}

void CPropertyBar2::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        ApplyAndGoOn();
        break;
    case Qt::Key_Escape:
        Revert();
        break;
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        Apply(); // the keyboard stays in the field
        StepSelection(event->key() == Qt::Key_PageDown ? 1 : -1);
        break;
    default:
        CMirellDockingControlBar::keyPressEvent(event);
    }
}

void CPropertyBar2::ActivateTab(Tab tab)
{
    ShowAndActivate();
    for (int i = 0; i < m_tabs->count(); ++i)
        if (m_tabs->tabData(i).toInt() == tab)
            m_tabs->setCurrentIndex(i);
}

void CPropertyBar2::FocusField(METADATA_TAG tag)
{
    ActivateTab(Metadata);
    m_metadata->FocusField(tag);
}

void CPropertyBar2::TakeCommands()
{
    const auto selection = [this] { return m_browser.GetEntries(EntrySource::ItemSelection); };
    On(
        Cmd::CopyMetadata, [this, selection] { CopyMetadata(selection().GetAt(0)); },
        [this, selection](CmdUI& ui) {
            const bool isMany = m_browser.GetSelectedCount(EntrySource::FileList) > 100; // not worth copying
            const CDirRefTable entries = isMany ? CDirRefTable() : selection();
            ui.enabled = entries.GetCount() == 1 && entries[0]->IsImage();
        });
    On(
        Cmd::PasteMetadata, [this] { PasteMetadata(); },
        [this](CmdUI& ui) {
            const CSelectionProperties chosen = m_browser.GetSelectionProperties(EntrySource::ItemSelection);
            ui.enabled = CMetadataClipboard::Get().HasContent()
                && (chosen.hasFiles
                    || (chosen.count == 0 && m_browser.GetSelectedCount(EntrySource::ItemSelection) > 0)); // in View
        });
    On(Cmd::TypeKeywords, [this] {
        ActivateTab(Organize);
        m_organize->FocusKeywords();
    });
    On(Cmd::NextPropertyPage, [this] { StepTab(+1); });
    On(Cmd::PreviousPropertyPage, [this] { StepTab(-1); });
}

void CPropertyBar2::CopyMetadata(const DirEntryRefCountPtr& entry)
{
    EnsureContent();
    m_copier->Request(CDirRefTable({entry}), CMetadataClipboard::GetTags(), [this](MergedValueMap& values) {
        if (const auto parts = CMetadataClipboard::AskForParts(window(), values))
            CMetadataClipboard::Get().Copy(values, *parts);
    });
}

void CPropertyBar2::PasteMetadata()
{
    EnsureContent();
    Apply(); // in the order in which it was done
    const CDirRefTable files = m_browser.GetEntries(EntrySource::ItemSelection).Filter([](const IDirEntry& entry) {
        return !entry.IsFolder();
    });
    Write({files, CMetadataClipboard::Get().GetEdits()});
    WaitForRows();
    if (!IsSeen())
        ShowWriting(Rest::Dropped);
}

// For work that was begun with the pane closed, whose foot tells of it otherwise.
bool CPropertyBar2::ShowWriting(Rest rest)
{
    const auto follow = [writer = m_writer.get(), rest](MP_Callbacks& progress) {
        if (rest != Rest::Dropped)
            progress.SetNoted();
        for (auto state = writer->GetState(); state.total > 0; state = writer->GetState()) {
            progress.SetPos(state.done, state.total);
            if (progress.IsCancelled())
                rest == Rest::Dropped ? writer->Cancel() : writer->LeaveForNextStart();
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        return true;
    };
    {
        const auto holding = m_writer->HoldFailures(); // their message would lie below the dialog
        const QString text = rest == Rest::Dropped ? Str(22178, "Writing metadata") : Str(59123, "Writing metadata.");
        CMirellMarqueeProgressDialog::Run(window(), {.title = Str(22175, "Metadata"), .text = text, .work = follow});
    }
    return m_writer->TellFailures();
}

void CPropertyBar2::StepTab(int by)
{
    if (const int count = HasContent() ? m_tabs->count() : 0)
        m_tabs->setCurrentIndex((m_tabs->currentIndex() + by + count) % count);
}

void CPropertyBar2::ShowProgress(int done, int total)
{
    m_writing->setVisible(total > 0);
    m_progress->setText(
        Str(59111, "Writing %1 of %2").arg(orv::FormatNumberForLocale(done), orv::FormatNumberForLocale(total)));
    if (total)
        return;
    if (std::exchange(m_hasNewKeywords, false))
        ReloadKeywords();
    Refresh();
}

void CPropertyBar2::OnFailed(const CMetadataWriter::Failures& failures)
{
    if (AskToWriteAgain(window(), failures))
        Write(failures.job);
}

void CPropertyBar2::ReloadKeywords()
{
    m_organize->ReloadTrees();
    if (!m_metadata)
        return;
    m_threads.Start(u"Keyword names"_s,
        [this, port = m_port, &dataManager = *m_browser.GetDataManager()](orv::CThreadStore::CQuitThread& quit) {
            const CReadWhileWanted reading(quit.GetStopToken());
            QStringList names;
            for (const AssignableNode& keyword : LoadAssignableNodes(MDSF_DB_KEYWORDS, dataManager))
                names += keyword.item.name;
            names.removeDuplicates();
            if (!quit.IsQuitRequested())
                port.Post([this, names] { m_metadata->SetKnownKeywords(names); });
        });
}
