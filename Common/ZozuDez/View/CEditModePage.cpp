#include "Common/ZozuDez/View/CEditModePage.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Common/ZozuDez/View/CViewToolInfo.h"
#include "Common/ZozuDez/View/Panel/CEditPanel.h"
#include "Common/ZozuDez/View/Panel/FilterMenuItem.h"
#include "Common/ZozuDez/View/Private/ButtonChoice.h"
#include "Common/ZozuDez/View/Private/COptionsRow.h"

#include <QToolBar>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QToolBar* MakeBar(const QString& objectName, const QString& title)
{
    auto* bar = new QToolBar(title);
    bar->setObjectName(objectName);
    bar->setMovable(false);
    bar->setIconSize({16, 16});
    return bar;
}

QAction* AddButton(QToolBar& bar, const QString& icon, const QString& name)
{
    QAction* action = bar.addAction(ThemeIcon(icon), name);
    QWidget* button = bar.widgetForAction(action);
    button->setAccessibleName(name);
    button->setFocusPolicy(Qt::TabFocus);
    return action;
}

} // namespace

CEditModePage::CEditModePage(
    CEditMgr& session, std::span<const ToolEntry> tools, std::span<const FilterMenuItem> filters)
    : m_session(session)
    , m_tools(tools)
    , m_pCanvas(new CViewTabManager)
    , m_pPanel(new CEditPanel(session, filters))
{
    m_pCanvas->SetEditSession(&session);
    MakeToolStrip();
    MakeOptionBar();

    auto* banner = new CViewToolInfo;
    m_pCanvas->AddToBottomBar(banner, CViewTabManager::BarPlace::Middle);
    connect(this, &CEditModePage::ToolSelected, banner, [banner](EditToolId id) {
        const EditToolInfo& tool = GetEditTool(id);
        banner->SetInfo(ThemeIcon(QString::fromLatin1(tool.icon)), id == EditToolId::None ? QString() : Str(tool.name));
    });

    connect(&session.Tools(), &CToolHost::ToolChanged, this, &CEditModePage::OnToolChanged);
    connect(&session.History(), &CEditHistory::Changed, this, &CEditModePage::UpdateActions);
    connect(&session.Worker(), &CPreviewWorker::BusyChanged, this, &CEditModePage::UpdateActions);
    connect(session.Document().get(), &CEMMultiLayerManager::Changed, this, &CEditModePage::UpdateActions);
    connect(&session.Filters(), &CFilterSession::FilterOpened, this, &CEditModePage::UpdateActions);
    connect(&session.Filters(), &CFilterSession::FilterClosed, this, [this] {
        UpdateActions();
        if (m_pCanvas)
            m_pCanvas->setFocus();
    });
    UpdateActions();
}

CEditModePage::~CEditModePage()
{
    ShowOptions(nullptr);
    if (m_pCanvas)
        m_pCanvas->SetEditSession(nullptr);
    for (QWidget* part : std::initializer_list<QWidget*>{m_pCanvas, m_pToolStrip, m_pOptionBar, m_pPanel})
        if (part && !part->parent())
            delete part;
}

// clang-format off
CViewTabManager* CEditModePage::Canvas() const { return m_pCanvas; }
QToolBar* CEditModePage::ToolStrip() const { return m_pToolStrip; }
QToolBar* CEditModePage::OptionBar() const { return m_pOptionBar; }
CEditPanel* CEditModePage::Panel() const { return m_pPanel; }
// clang-format on

void CEditModePage::MakeToolStrip()
{
    m_pToolStrip = MakeBar(u"DrawingToolBar"_s, Str(142030, "Tools"));
    m_pToolStrip->setOrientation(Qt::Vertical);
    int group = 0;
    for (const EditToolInfo& tool : GetEditTools()) {
        const auto isIt
            = [&](const ToolEntry& entry) { return entry.family == tool.family && entry.kind == tool.kind; };
        if (tool.id != EditToolId::None && std::ranges::none_of(m_tools, isIt))
            continue;
        if (std::exchange(group, tool.group) != tool.group)
            m_pToolStrip->addSeparator();
        QAction* action = m_toolActions[tool.id]
            = AddButton(*m_pToolStrip, QString::fromLatin1(tool.icon), Str(tool.name));
        if (tool.id != EditToolId::None)
            action->setObjectName(QString::number(int(tool.id)));
        action->setCheckable(true);
        connect(action, &QAction::triggered, this, [this, id = tool.id] {
            SelectTool(id);
            UpdateActions();
        });
    }
    OfferButtonChoice(*m_pToolStrip);
}

void CEditModePage::MakeOptionBar()
{
    m_pOptionBar = MakeBar(u"DrawingOptions"_s, Str(142031, "Tool options"));
    m_pUndo = AddButton(*m_pOptionBar, u"arrow-90deg-left"_s, Str(142032, "Undo"));
    m_pRedo = AddButton(*m_pOptionBar, u"arrow-90deg-right"_s, Str(142033, "Redo"));
    connect(m_pUndo, &QAction::triggered, this, [this] { m_session.History().Undo(); });
    connect(m_pRedo, &QAction::triggered, this, [this] { m_session.History().Redo(); });
    m_pOptionBar->addSeparator();
    m_pOptions = new COptionsRow(m_pCanvas);
    m_pOptionBar->addWidget(m_pOptions);

    CEditDIBView* view = &m_pCanvas->View();
    QAction* grid = AddButton(*m_pOptionBar, u"grid-3x3"_s, Str(142034, "Grid"));
    grid->setCheckable(true);
    connect(grid, &QAction::triggered, view, &CEditDIBView::ShowGrid);
    connect(view, &CEditDIBView::GridShown, grid, &QAction::setChecked);
    QAction* rulers = AddButton(*m_pOptionBar, u"rulers"_s, Str(142035, "Rulers"));
    rulers->setCheckable(true);
    connect(rulers, &QAction::triggered, m_pCanvas.data(), &CViewTabManager::ShowRulers);
    connect(m_pCanvas.data(), &CViewTabManager::RulersShown, rulers, &QAction::setChecked);
    QAction* fit = AddButton(*m_pOptionBar, u"aspect-ratio"_s, Str(142036, "Fit the picture"));
    connect(fit, &QAction::triggered, view, [view] { view->SetZoomMode(ZoomMode::FitWindow); });
    QAction* fullScreen = AddButton(*m_pOptionBar, u"fullscreen"_s, Str(138008, "Full-screen preview"));
    connect(fullScreen, &QAction::triggered, this, [this] { m_session.Preview().ShowFullScreenPreview(); });

    for (const auto& [action, name] : {std::pair(m_pUndo, u"Undo"_s), {m_pRedo, u"Redo"_s}, {grid, u"Grid"_s},
             {rulers, u"Rulers"_s}, {fit, u"Fit"_s}, {fullScreen, u"FullScreen"_s}})
        action->setObjectName(name);
    OfferButtonChoice(*m_pOptionBar);
}

EditToolId CEditModePage::GetCurrentTool() const
{
    if (!m_session.Filters().IsOpen()) // its tools are its own
        for (const EditToolInfo& tool : GetEditTools())
            if (tool.id != EditToolId::None && m_session.Tools().GetToolKind(tool.family) == tool.kind)
                return tool.id;
    return EditToolId::None;
}

bool CEditModePage::IsToolEnabled(EditToolId id) const
{
    const CEMMultiLayerManager& document = *m_session.Document();
    if (!m_toolActions.contains(id) || m_session.Filters().IsOpen() || m_session.Worker().IsBusy())
        return false;
    return id == EditToolId::None
        || (m_session.Tools().MayDraw()
            && (id != EditToolId::SmartErase || document.GetEditTarget() != EditTarget::Mask));
}

bool CEditModePage::SelectTool(EditToolId id)
{
    if (!IsToolEnabled(id))
        return false;
    const EditToolInfo& tool = GetEditTool(id);
    if (id != GetCurrentTool() || id == EditToolId::None) {
        m_session.Tools().RemoveTools();
        m_session.Tools().CreateTool(tool.family, tool.kind);
    }
    if (m_pCanvas)
        m_pCanvas->setFocus();
    return true;
}

void CEditModePage::ShowOptions(QWidget* options)
{
    if (m_pOptions)
        m_pOptions->SetOptions(options);
    else
        delete options;
}

void CEditModePage::OnToolChanged()
{
    const EditToolId id = GetCurrentTool();
    const bool isChosen = id != EditToolId::None;
    auto* tool = isChosen ? dynamic_cast<CEditViewTool*>(m_session.Tools().GetTool(GetEditTool(id).family)) : nullptr;
    if (tool != m_pOptionsTool) {
        m_pOptionsTool = tool;
        ShowOptions(tool ? tool->CreateOptionBar() : nullptr);
        Q_EMIT ToolSelected(id);
    }
    UpdateActions();
}

void CEditModePage::UpdateActions()
{
    if (!m_pToolStrip || !m_pOptionBar)
        return;
    const EditToolId current = GetCurrentTool();
    for (const auto& [id, action] : m_toolActions) {
        action->setEnabled(IsToolEnabled(id));
        action->setChecked(id == current && !m_session.Filters().IsOpen());
    }
    const CEditHistory& history = m_session.History();
    const QString undone = history.GetUndoRedoManager().GetUndoName(),
                  redone = history.GetUndoRedoManager().GetRedoName();
    m_pUndo->setEnabled(history.CanUndo());
    m_pUndo->setToolTip(undone.isEmpty() ? m_pUndo->text() : Str(142037, "Undo: %1").arg(undone));
    m_pRedo->setEnabled(history.CanRedo());
    m_pRedo->setToolTip(redone.isEmpty() ? m_pRedo->text() : Str(142038, "Redo: %1").arg(redone));
}

} // namespace orv
