#include "Products/Mirell/Actions/Panel/CActionsCtrl.h"

#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/ActionOptions.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"
#include "Products/Mirell/Actions/Panel/ActionDialogs.h"
#include "Products/Mirell/Actions/Panel/ActionLabel.h"
#include "Products/Mirell/Actions/Panel/CActionPreviewView.h"
#include "Products/Mirell/Actions/Panel/CActionsThumbnailView.h"
#include "Products/Mirell/Chrome/Help.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QComboBox>
#include <QKeyEvent>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QSplitter>
#include <QStackedWidget>
#include <QToolButton>
#include <QWindow>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize s_sourceBox{1600, 1600}; // enough for any preview
constexpr int s_helpTopic = 102210;
const QString s_lastCategory = u"LastUsedActionsCategory"_s;

QToolButton* ChoiceButton(QButtonGroup* group, const QString& icon, const QString& tip)
{
    QToolButton* button = IconButton(icon, tip);
    button->setCheckable(true);
    group->addButton(button);
    return button;
}

} // namespace

CActionsCtrl::CActionsCtrl(CActionScriptManager& actions, ActionsHost host, QWidget* parent)
    : QWidget(parent)
    , m_actions(actions)
    , m_host(std::move(host))
{
    setObjectName(u"ActionsPanel"_s);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(MakeTopBar());
    column->addWidget(MakeContent(), 1);
    m_commandBar = MakeCommands();
    if (!m_host.close)
        column->addWidget(m_commandBar);

    m_pictureChanged.setSingleShot(true);
    m_pictureChanged.setInterval(400); // a person pages on, or paints on
    connect(&m_pictureChanged, &QTimer::timeout, this, &CActionsCtrl::LoadPicture);
    connect(&m_actions, &CActionScriptManager::ActionsChanged, this, &CActionsCtrl::RefillActions);
    connect(&m_actions, &CActionScriptManager::Loaded, this, &CActionsCtrl::RefillCategories);
    connect(&m_actions.Categories(), &CActionCategoryManager::CategoriesChanged, this, &CActionsCtrl::RefillCategories);
    m_shownCategory = RegKey(RegRoot::User, GetActionsKeyPath()).GetString(s_lastCategory, {});
    RefillCategories();
}

CActionsCtrl::~CActionsCtrl()
{
    m_port.Close();
    if (m_actions.IsLoaded())
        RegKey(RegRoot::User, GetActionsKeyPath()).SetString(s_lastCategory, m_shownCategory);
}

// ---- What it consists of

QWidget* CActionsCtrl::MakeTopBar()
{
    auto* bar = new QWidget;
    auto* row = new QHBoxLayout(bar);
    const int side = m_host.close ? 0 : Look::PaneMargin; // the window has its own
    row->setContentsMargins(side, Look::Step, side, Look::Step);
    row->setSpacing(Look::Step);
    m_category = new QComboBox;
    m_category->setObjectName(u"ActionCategory"_s);
    m_category->setAccessibleName(Str(155006, "Category"));
    m_category->setMinimumWidth(170);
    connect(m_category, &QComboBox::textActivated, this, &CActionsCtrl::ShowCategory);
    row->addWidget(m_category);
    QToolButton* const add = IconButton(u"plus-lg"_s, Str(29654, "New category"));
    connect(add, &QToolButton::clicked, this, &CActionsCtrl::AddCategory);
    row->addWidget(add);
    m_deleteCategory = IconButton(u"trash3"_s, Str(29651, "Delete category"));
    connect(m_deleteCategory, &QToolButton::clicked, this, &CActionsCtrl::DeleteCategory);
    row->addWidget(m_deleteCategory);

    row->addStretch();
    auto* const lists = new QButtonGroup(this);
    QToolButton* const thumbnails = ChoiceButton(lists, u"grid-3x3-gap"_s, Str(29616, "Show as thumbnails"));
    QToolButton* const names = ChoiceButton(lists, u"list-ul"_s, Str(29617, "Show as a list"));
    thumbnails->setChecked(true);
    connect(names, &QToolButton::toggled, this, [this](bool namesOnly) { m_list->ShowNames(namesOnly); });
    row->addWidget(thumbnails);
    row->addWidget(names);
    row->addSpacing(Look::GroupGap);

    auto* const sides = new QButtonGroup(this);
    m_showsPreview = ChoiceButton(sides, u"eye"_s, Str(28036, "Preview"));
    QToolButton* const steps = ChoiceButton(sides, u"list-ol"_s, Str(28029, "Steps"));
    m_showsPreview->setChecked(true);
    connect(m_showsPreview, &QToolButton::toggled, this, &CActionsCtrl::OnChosen);
    row->addWidget(m_showsPreview);
    row->addWidget(steps);
    QToolButton* const refresh = IconButton(u"arrow-clockwise"_s, Str(2143, "Refresh"));
    connect(refresh, &QToolButton::clicked, this, [this] {
        m_isStale = true;
        LoadPicture();
    });
    row->addWidget(refresh);
    return bar;
}

QWidget* CActionsCtrl::MakeContent()
{
    auto* parts = new QSplitter;
    parts->setChildrenCollapsible(false);
    m_list = new CActionsThumbnailView;
    m_list->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_list, &CActionsThumbnailView::SelectionChanged, this, &CActionsCtrl::OnChosen);
    connect(m_list, &CActionsThumbnailView::Activated, this, &CActionsCtrl::Play);
    connect(m_list, &QWidget::customContextMenuRequested, this, &CActionsCtrl::ShowMenu);
    m_list->installEventFilter(this);
    parts->addWidget(m_list);

    m_side = new QStackedWidget;
    m_preview = new CActionPreviewView;
    connect(m_preview, &CActionPreviewView::Resized, this, &CActionsCtrl::StartPreview);
    m_side->addWidget(m_preview);
    m_steps = new QListWidget;
    m_steps->setObjectName(u"ActionSteps"_s);
    m_steps->setAccessibleName(Str(28029, "Steps"));
    m_steps->setFrameShape(QFrame::NoFrame);
    m_side->addWidget(m_steps);
    m_problems = new QListWidget;
    m_problems->setObjectName(u"ActionProblems"_s);
    m_problems->setAccessibleName(Str(25752, "Actions: problems"));
    m_problems->setFrameShape(QFrame::NoFrame);
    m_problems->setWordWrap(true);
    m_problems->setSelectionMode(QAbstractItemView::NoSelection);
    m_problems->setSpacing(Look::Step);
    m_side->addWidget(m_problems);
    m_side->setMinimumWidth(200);
    parts->addWidget(m_side);
    parts->setStretchFactor(0, 3);
    parts->setStretchFactor(1, 2);
    return parts;
}

QWidget* CActionsCtrl::MakeCommands()
{
    auto* bar = new QWidget;
    auto* row = new QHBoxLayout(bar);
    if (m_host.close) // the window's band has its own
        row->setContentsMargins({});
    else
        row->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, Look::Step);
    row->setSpacing(Look::Step);
    QToolButton* const help = IconButton(u"question-circle"_s, Str(25843, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(s_helpTopic); });
    row->addWidget(help);
    row->addSpacing(Look::GroupGap);
    AddCommand(*row, u"box-arrow-in-down"_s, Str(30998, "Import actions"), &CActionsCtrl::Import, false);
    AddCommand(*row, u"box-arrow-up"_s, Str(30999, "Export actions"), &CActionsCtrl::Export, false);
    row->addSpacing(Look::GroupGap);
    AddCommand(*row, u"input-cursor-text"_s, Str(25830, "Rename…"), &CActionsCtrl::Rename);
    AddCommand(*row, u"folder-symlink"_s, Str(29638, "Change category…"), &CActionsCtrl::ChangeCategory);
    AddCommand(*row, u"sliders"_s, Str(25831, "Options…"), &CActionsCtrl::ShowOptions);
    AddCommand(*row, u"trash3"_s, Str(25832, "Delete"), &CActionsCtrl::Delete);
    row->addStretch();
    if (m_host.close) {
        QPushButton* const close = PushButton(Str(29538, "Close"));
        connect(close, &QPushButton::clicked, this, m_host.close);
        row->addWidget(close);
    }
    m_play = PushButton(Str(25833, "Run"), m_host.close ? ButtonKind::Default : ButtonKind::Normal);
    m_play->setObjectName(u"PlayAction"_s);
    connect(m_play, &QPushButton::clicked, this, &CActionsCtrl::Play);
    row->addWidget(m_play);
    return bar;
}

void CActionsCtrl::AddCommand(
    QBoxLayout& bar, const QString& icon, const QString& tip, void (CActionsCtrl::*run)(), bool needsAction)
{
    QToolButton* const button = IconButton(icon, QString(tip).remove(u'…'));
    connect(button, &QToolButton::clicked, this, run);
    bar.addWidget(button);
    if (needsAction)
        m_commands.push_back(button);
}

// ---- What it shows

void CActionsCtrl::RefillCategories()
{
    const CActionCategoryManager& categories = m_actions.Categories();
    m_category->clear();
    m_category->addItems(categories.GetCategoryNames());
    if (m_actions.IsLoaded() && !categories.CategoryExists(m_shownCategory))
        m_shownCategory = categories.GetInitialCategory();
    m_category->setCurrentIndex(m_category->findText(m_shownCategory, Qt::MatchFixedString));
    m_deleteCategory->setEnabled(categories.GetCategoryType(m_shownCategory) == ActionCategoryType::General);
    RefillActions();
}

void CActionsCtrl::ShowCategory(const QString& category)
{
    m_shownCategory = category;
    RefillCategories();
}

void CActionsCtrl::ShowAction(const ActionPtr& action)
{
    ShowCategory(m_actions.Categories().GetActionCategory(action->GetGuid()));
    m_list->Choose(action->GetGuid());
}

void CActionsCtrl::RefillActions()
{
    if (m_actions.IsLoaded())
        m_list->SetActions(m_actions.Categories().GetActionsOf(m_shownCategory));
    OnChosen();
}

void CActionsCtrl::OnChosen()
{
    const ActionPtr action = m_list->GetChosen();
    m_steps->clear();
    if (action)
        for (const ActionStepPtr& step : action->script->GetSteps())
            m_steps->addItem(step->GetName());
    UpdateButtons();
    ShowSide();
    StartPreview();
}

void CActionsCtrl::UpdateButtons()
{
    const ActionPtr action = m_list->GetChosen();
    for (QWidget* command : m_commands)
        command->setEnabled(action && !m_isRecording);
    m_play->setEnabled(action && action->CanPlay() && !m_isRecording && m_host.canPlay());
}

void CActionsCtrl::SetRecording(bool isRecording)
{
    m_isRecording = isRecording;
    m_list->setEnabled(!isRecording);
    m_category->setEnabled(!isRecording);
    UpdateButtons();
}

void CActionsCtrl::ShowSide()
{
    const ActionPtr action = m_list->GetChosen();
    const bool isBound = action && action->script->GetAnalysis().hasLayerBoundStep;
    if (isBound)
        ShowProblems({Str(155007,
            "This action can't be played here: it has a step that only works on the layer on which it was recorded.")});
    m_side->setCurrentIndex(!m_showsPreview->isChecked() ? Steps : isBound ? Problems : Preview);
}

void CActionsCtrl::ShowProblems(const QStringList& problems)
{
    m_problems->clear();
    for (const QString& problem : problems)
        m_problems->addItem(new QListWidgetItem(ThemeIcon(u"exclamation-triangle"_s), problem));
}

void CActionsCtrl::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    if (const QWindow* const frame = window()->windowHandle()) // another screen has other colours
        connect(frame, &QWindow::screenChanged, this, &CActionsCtrl::OnPictureChanged, Qt::UniqueConnection);
    if (m_isStale)
        LoadPicture();
}

void CActionsCtrl::OnPictureChanged()
{
    m_isStale = true;
    UpdateButtons();
    if (isVisible())
        m_pictureChanged.start();
}

void CActionsCtrl::LoadPicture()
{
    if (!isVisible() || !m_isStale)
        return;
    m_isStale = false;
    m_loading.QuitAll(false);
    const std::shared_ptr<CColorManager> colours = m_host.colours ? m_host.colours->GetForWindow(*this) : nullptr;
    const ActionsHost::Load load = m_host.findPicture();
    const auto use = [this, colours](const ActionSourcePtr& source, const ActionSourcePtr& small) {
        m_source = source;
        m_list->SetSource(small, colours);
        StartPreview();
    };
    if (!load)
        return use(nullptr, nullptr);
    m_loading.Start(u"Picture for actions"_s,
        [=, port = m_port, box = 2 * CActionsThumbnailView::GetPictureBox()](CThreadStore::CQuitThread& quit) {
            const ActionSourcePtr source = load(s_sourceBox, [&](int, int) { return !quit.IsQuitRequested(); });
            const ActionSourcePtr small = source ? source->Reduced(box) : nullptr;
            port.Post([=, stop = quit.GetStopToken()] {
                if (!stop.stop_requested())
                    use(source, small);
            });
        });
}

// Quick clicks replace the preview that is being made.
void CActionsCtrl::StartPreview()
{
    m_previewing.QuitAll(false);
    const ActionPtr action = m_list->GetChosen();
    if (!action || !m_source || !isVisible() || m_side->currentIndex() == Steps || m_preview->width() < 10
        || m_preview->height() < 10 || action->script->GetAnalysis().hasLayerBoundStep)
        return m_preview->SetPicture({});
    const std::shared_ptr<CColorManager> colours = m_host.colours ? m_host.colours->GetForWindow(*this) : nullptr;
    m_previewing.Start(u"Preview of an action"_s,
        [=, this, port = m_port, source = m_source, box = m_preview->size() * devicePixelRatioF()](
            CThreadStore::CQuitThread& quit) {
            ActionPreview preview
                = PreviewInBox(*action->script, *source, box, [&](int, int) { return !quit.IsQuitRequested(); });
            if (preview.picture && colours)
                preview.picture = colours->TransformDIB(preview.picture, source->profile);
            const QImage picture = preview.picture ? ToQImage(preview.picture).copy() : QImage();
            port.Post([this, picture, problems = preview.problems, stop = quit.GetStopToken()] {
                if (stop.stop_requested() || m_side->currentIndex() == Steps)
                    return;
                m_preview->SetPicture(picture);
                ShowProblems(problems);
                m_side->setCurrentIndex(problems.isEmpty() ? Preview : Problems);
            });
        });
}

// ---- Commands

// They mean the action here, not the layer of the window.
bool CActionsCtrl::eventFilter(QObject* watched, QEvent* event)
{
    const bool isPress = event->type() == QEvent::KeyPress;
    const auto* const key
        = isPress || event->type() == QEvent::ShortcutOverride ? static_cast<QKeyEvent*>(event) : nullptr;
    if (watched != m_list || !key || key->modifiers() || (key->key() != Qt::Key_F2 && key->key() != Qt::Key_Delete))
        return QWidget::eventFilter(watched, event);
    event->accept();
    if (isPress && !m_isRecording)
        key->key() == Qt::Key_F2 ? Rename() : Delete();
    return true;
}

void CActionsCtrl::ShowMenu(QPoint position)
{
    const int row = m_list->HitTest(position);
    if (m_isRecording || row < 0)
        return;
    m_list->SelectOnly(row);
    UpdateButtons();
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(Str(25833, "Run"), this, &CActionsCtrl::Play)->setEnabled(m_play->isEnabled());
    menu->addSeparator();
    menu->addAction(Str(25830, "Rename…"), this, &CActionsCtrl::Rename);
    menu->addAction(Str(29638, "Change category…"), this, &CActionsCtrl::ChangeCategory);
    menu->addAction(Str(25831, "Options…"), this, &CActionsCtrl::ShowOptions);
    menu->addSeparator();
    menu->addAction(Str(25832, "Delete"), this, &CActionsCtrl::Delete);
    menu->popup(m_list->viewport()->mapToGlobal(position));
}

void CActionsCtrl::Play()
{
    if (const ActionPtr action = m_list->GetChosen(); action && m_play->isEnabled())
        m_host.play(action);
}

void CActionsCtrl::Rename()
{
    if (const ActionPtr action = m_list->GetChosen())
        RenameAction(this, m_actions, *action);
}

void CActionsCtrl::Delete()
{
    if (const ActionPtr action = m_list->GetChosen())
        DeleteAction(this, m_actions, *action);
}

void CActionsCtrl::ChangeCategory()
{
    ChangeCategoryOf(this, m_actions, m_list->GetChosen().get());
}

void CActionsCtrl::ShowOptions()
{
    if (const ActionPtr action = m_list->GetChosen())
        EditActionOptions(this, action->GetName());
}

void CActionsCtrl::AddCategory()
{
    if (const QString name = AddActionCategory(this, m_actions); !name.isEmpty())
        ShowCategory(name);
}

void CActionsCtrl::DeleteCategory()
{
    if (DeleteActionCategory(this, m_actions, m_shownCategory))
        ShowCategory(CActionCategoryManager::GetDefaultCategory());
}

void CActionsCtrl::Import()
{
    ImportActions(this, m_actions);
}

void CActionsCtrl::Export()
{
    ExportActions(this, m_actions);
}
