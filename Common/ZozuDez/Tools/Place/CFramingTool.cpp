#include "Common/ZozuDez/Tools/Place/CFramingTool.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QPoint WayOf(const QKeyEvent& event)
{
    if (event.modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return {};
    const int key = event.key();
    return QPoint((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up))
        * (event.modifiers() & Qt::ShiftModifier ? 10 : 1);
}

} // namespace

CFramingTool::CFramingTool(CEditMgr& session, QString settings, bool keepsProportions)
    : m_session(session)
    , m_settings(std::move(settings))
    , m_keepsProportions(EditSettingsKey(m_settings).GetDWORD(u"LastUsedMoveStates"_s, keepsProportions))
    , m_showsGrid(EditSettingsKey(m_settings).GetDWORD(u"LastUsedMoveGridState"_s, 0))
{
}

void CFramingTool::SetKeepProportions(bool keep)
{
    m_keepsProportions = keep;
    std::ignore = EditSettingsKey(m_settings).SetDWORD(u"LastUsedMoveStates"_s, keep);
}

void CFramingTool::SetShowGrid(bool show)
{
    m_showsGrid = show;
    std::ignore = EditSettingsKey(m_settings).SetDWORD(u"LastUsedMoveGridState"_s, show);
    Redraw();
}

void CFramingTool::Announce()
{
    Redraw();
    Q_EMIT FrameChanged();
}

void CFramingTool::Nudge(QPointF way)
{
    FollowDocument();
    if (!m_frame || m_frame->IsDragging() || way.isNull())
        return;
    m_frame->MoveBy(way);
    OnFrameMoved();
}

bool CFramingTool::OnLButtonDown(const ToolMouse& mouse)
{
    FollowDocument();
    if (m_frame)
        m_frame->KeepProportions(m_keepsProportions);
    return m_frame && m_frame->BeginDrag(mouse, false);
}

bool CFramingTool::OnMouseMove(const ToolMouse& mouse)
{
    if (!m_frame || !m_frame->IsDragging())
        return false;
    const std::pair before(m_frame->GetTransform(), m_frame->GetSize());
    m_frame->DragTo(mouse);
    if (before != std::pair(m_frame->GetTransform(), m_frame->GetSize()))
        OnFrameMoved();
    return true;
}

bool CFramingTool::OnLButtonUp(const ToolMouse& mouse)
{
    const bool wasDragging = OnMouseMove(mouse);
    OnKillFocus();
    return wasDragging;
}

bool CFramingTool::OnLButtonDblClk(const ToolMouse& /*mouse*/)
{
    if (!HasPendingChange())
        return false;
    Commit();
    return true;
}

void CFramingTool::OnKillFocus()
{
    if (m_frame)
        m_frame->EndDrag();
}

std::optional<QCursor> CFramingTool::GetCursor(const ToolMouse& mouse) const
{
    return m_frame ? m_frame->GetCursor(mouse, false) : std::nullopt;
}

bool CFramingTool::TakesKey(const QKeyEvent& event) const
{
    const int key = event.key();
    return !WayOf(event).isNull() || (key == Qt::Key_Escape && m_frame && m_frame->IsDragging())
        || (HasPendingChange() && (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape));
}

bool CFramingTool::OnKeyDown(const QKeyEvent& event)
{
    if (!TakesKey(event))
        return false;
    if (!WayOf(event).isNull())
        Nudge(WayOf(event));
    else if (event.key() == Qt::Key_Escape)
        Cancel();
    else
        Commit();
    return true;
}

bool CFramingTool::UndoOwnStep()
{
    if (!HasPendingChange())
        return false;
    Cancel();
    return true;
}

CEditModeToolbar* CFramingTool::MakeBar()
{
    auto* bar = new CEditModeToolbar;
    connect(this, &CFramingTool::FrameChanged, bar, AddCommitButtons(*bar, *this));
    auto* proportions = new QCheckBox(Str(219010, "Keep proportions"));
    proportions->setFocusPolicy(Qt::TabFocus);
    proportions->setChecked(m_keepsProportions);
    connect(proportions, &QCheckBox::clicked, this, &CFramingTool::SetKeepProportions);
    bar->Add(proportions);
    QToolButton* grid = MakeBarButton(u"hash"_s, Str(219011, "Show the thirds"));
    grid->setCheckable(true);
    grid->setChecked(m_showsGrid);
    connect(grid, &QToolButton::clicked, this, &CFramingTool::SetShowGrid);
    bar->Add(grid);
    bar->AddSeparator();
    return bar;
}

std::function<void()> AddCommitButtons(CEditModeToolbar& bar, IEditTool& tool)
{
    QToolButton* commit = MakeBarButton(u"check-lg"_s, Str(219012, "Apply (Enter)"), [&tool] { tool.Commit(); });
    QToolButton* cancel = MakeBarButton(u"x-lg"_s, Str(219013, "Cancel (Esc)"), [&tool] { tool.Cancel(); });
    bar.AddButtons({commit, cancel});
    const auto update = [commit, cancel, &tool] {
        commit->setEnabled(tool.HasPendingChange());
        cancel->setEnabled(tool.HasPendingChange());
    };
    update();
    return update;
}

} // namespace orv
