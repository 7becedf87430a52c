#include "Common/ZozuDez/View/CEditDIBView.h"

#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"

#include <QApplication>
#include <QMouseEvent>

namespace orv {

namespace {

constexpr int AutoScrollMs = 30, AutoScrollSteps = 40; // so many cross the view

} // namespace

CEditDIBView::CEditDIBView(QWidget* parent)
    : CLayerView(parent)
    , m_pGuides(std::make_unique<CRulerGuides>(*this))
{
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    connect(this, &CLayerView::GeometryChanged, this, &CEditDIBView::UpdateCursor);
}

CEditDIBView::~CEditDIBView()
{
    disconnect(this, nullptr, nullptr, nullptr);
    SetTool(nullptr, ToolFamily::View);
    SetTool(nullptr, ToolFamily::Drawing);
}

// ---- Session and tools

void CEditDIBView::SetEditSession(CEditMgr* session)
{
    m_pSession = session;
    m_pSessionLink = std::make_unique<QObject>();
    const auto takeTool = [this](ToolFamily family) {
        SetTool(m_pSession ? dynamic_cast<CEditViewTool*>(m_pSession->Tools().GetTool(family)) : nullptr, family);
    };
    const auto takeSelection
        = [this] { SetSelection(m_pSession ? m_pSession->Selection().GetShownSelection() : nullptr); };
    SetDocument(session ? session->Document() : nullptr);
    takeSelection();
    takeTool(ToolFamily::View);
    takeTool(ToolFamily::Drawing);
    if (!session)
        return;

    const QObject* link = m_pSessionLink.get();
    connect(&session->Tools(), &CToolHost::ToolChanged, link, takeTool);
    connect(&session->Selection(), &CEditSelection::ShownSelectionChanged, link, takeSelection);
    connect(&session->Worker(), &CPreviewWorker::BusyChanged, link, [this] { UpdateCursor(); });
    connect(session->Document().get(), &CEMMultiLayerManager::Changed, link, [this] {
        SetGreyscaleDisplay(GetDocument()->IsGrayscaleDocument());
        FollowLayerMask();
    });
    connect(&session->Tools(), &QObject::destroyed, link, [this] { // the session goes, with its tools
        m_pSession = nullptr;
        SetDocument({});
    });
}

CEditMgr* CEditDIBView::GetEditSession() const
{
    return m_pSession;
}

void CEditDIBView::SetTool(CEditViewTool* tool, ToolFamily family)
{
    CEditViewTool* const old = GetTool(family);
    if (old == tool)
        return;
    m_tools[size_t(family)] = nullptr;
    if (old) {
        if (old == m_pGestureTool)
            EndGesture();
        old->SetView(nullptr);
    }
    if (family == ToolFamily::Drawing) {
        m_brush.reset();
        m_gradient.reset();
    }
    m_tools[size_t(family)] = tool;
    if (tool)
        tool->SetView(this);
    UpdateCursor();
    update();
}

CEditViewTool* CEditDIBView::GetTool(ToolFamily family) const
{
    return m_tools[size_t(family)];
}

void CEditDIBView::EnableToolInput(bool on)
{
    m_hasToolInput = on;
    UpdateCursor();
}

void CEditDIBView::SetPanningOnly(bool on)
{
    m_pansOnly = on;
    UpdateCursor();
    update();
}

bool CEditDIBView::TakesInput(const CEditViewTool* tool) const
{
    const bool isBusy = m_pSession && m_pSession->Worker().IsBusy();
    return tool && tool->GetMode() != 0 && (m_hasToolInput || m_modifiers & Qt::AltModifier) && m_showsOverlays
        && !m_pansOnly && !isBusy && !GetImageSize().isEmpty();
}

CEditViewTool* CEditDIBView::Offer(const std::function<bool(CEditViewTool&)>& takes) const
{
    for (const ToolFamily family : {ToolFamily::View, ToolFamily::Drawing})
        if (CEditViewTool* tool = GetTool(family); TakesInput(tool) && takes(*tool))
            return tool;
    return nullptr;
}

// ---- Gestures

ToolMouse CEditDIBView::MouseAt(QPointF position) const
{
    return {position, ViewToImagePoint(position), m_buttons, m_modifiers};
}

ToolMouse CEditDIBView::Note(const QSinglePointEvent& event)
{
    m_buttons = event.buttons();
    m_modifiers = event.modifiers();
    MovePointer(event.position());
    return MouseAt(event.position());
}

void CEditDIBView::MovePointer(std::optional<QPointF> position)
{
    if (m_brushSizeShown.isActive())
        update();
    InvalidateBrush();
    m_pointer = position;
    InvalidateBrush();
    if (m_gradient && !IsInGesture()) {
        const GradientHandle hot = position ? HitTestGradientHandles(*position) : GradientHandle::None;
        if (std::exchange(m_hotHandle, hot) != hot)
            update();
    }
    const QPoint pixel = position ? MouseAt(*position).Pixel() : QPoint(-1, -1);
    Q_EMIT PointerMoved(GetImageRect().contains(pixel) ? std::optional(pixel) : std::nullopt);
}

// Guides are in the way of every tool but the one for moving things.
bool CEditDIBView::MayGrabGuide(const ToolMouse& mouse) const
{
    const bool isMoving = m_pSession && m_pSession->Tools().GetToolKind(ToolFamily::View) == MoveTool;
    const bool hasTool = Offer([](CEditViewTool&) { return true; });
    return m_showsOverlays && !m_pansOnly && (isMoving || !hasTool) && m_pGuides->GetGuideAt(mouse.view)
        && !Offer([&](CEditViewTool& tool) { return tool.HasHandleAt(mouse); });
}

void CEditDIBView::BeginToolGesture(CEditViewTool* tool)
{
    m_pGestureTool = tool;
    // While the window is busy Qt would merge moves, and curves would get corners.
    m_mergedMoves = QCoreApplication::testAttribute(Qt::AA_CompressHighFrequencyEvents);
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);
    m_autoScroll.start(AutoScrollMs, this);
}

void CEditDIBView::CloseGesture()
{
    if (std::exchange(m_mergedMoves, false))
        QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents);
    m_pGestureTool = nullptr;
    m_drag = Drag::None;
    m_gestureButton = Qt::NoButton;
    m_autoScroll.stop();
}

void CEditDIBView::EndGesture()
{
    if (!IsInGesture())
        return;
    auto* tool = static_cast<CEditViewTool*>(m_pGestureTool.data());
    CloseGesture();
    m_pGuides->CancelDrag();
    if (tool)
        tool->OnKillFocus();
    Q_EMIT GestureEnded();
}

void CEditDIBView::mousePressEvent(QMouseEvent* event)
{
    const ToolMouse mouse = Note(*event);
    const Qt::MouseButton button = event->button();
    if (button != Qt::LeftButton && button != Qt::RightButton && button != Qt::MiddleButton)
        return event->ignore();
    if (IsInGesture() && (mouse.buttons & m_gestureButton) && button != m_gestureButton)
        return;
    EndGesture(); // its release got lost
    setFocus(Qt::MouseFocusReason);
    m_pressedAt = m_lastMove = mouse.view;

    if (button == Qt::LeftButton && MayGrabGuide(mouse) && m_pGuides->SelectGuideAt(mouse.view))
        m_drag = Drag::Guide;
    else if (CEditViewTool* tool = Offer([&](CEditViewTool& one) {
                 return button == Qt::LeftButton ? one.OnLButtonDown(mouse)
                                                 : button == Qt::RightButton && one.OnRButtonDown(mouse);
             })) {
        if (std::ranges::count(m_tools, tool)) // it may have had itself replaced
            BeginToolGesture(tool);
    } else
        m_drag = Drag::MayPan;
    m_gestureButton = button;
    UpdateCursor();
}

void CEditDIBView::mouseDoubleClickEvent(QMouseEvent* event)
{
    const ToolMouse mouse = Note(*event);
    const Qt::MouseButton button = event->button();
    if (IsInGesture() || !Offer([&](CEditViewTool& tool) {
            return button == Qt::LeftButton ? tool.OnLButtonDblClk(mouse)
                                            : button == Qt::RightButton && tool.OnRButtonDblClk(mouse);
        }))
        mousePressEvent(event);
}

void CEditDIBView::mouseMoveEvent(QMouseEvent* event)
{
    const ToolMouse mouse = Note(*event);
    if (IsInGesture() && !(mouse.buttons & m_gestureButton)) // a dialog has had the release
        EndGesture();
    if (m_drag == Drag::MayPan && (mouse.view - m_pressedAt).manhattanLength() > 3)
        m_drag = Drag::Pan;

    if (m_drag == Drag::Pan) {
        const QPointF before = GetViewTransform().map(QPointF());
        ScrollBy(m_lastMove - mouse.view);
        const QPointF moved = GetViewTransform().map(QPointF()) - before;
        // What was less than a pixel isn't lost; what was beyond the edge is.
        m_lastMove = (m_lastMove + moved - mouse.view).manhattanLength() < 1 ? m_lastMove + moved : mouse.view;
    } else if (m_drag == Drag::Guide)
        m_pGuides->MoveDragged(mouse.view);
    else if (m_pGestureTool)
        static_cast<CEditViewTool*>(m_pGestureTool.data())->OnMouseMove(mouse);
    else {
        Offer([&](CEditViewTool& tool) { return tool.OnMouseMove(mouse); });
        for (CEditViewTool* tool : m_tools)
            if (tool && !TakesInput(tool))
                tool->Reset();
    }
    UpdateCursor();
}

void CEditDIBView::mouseReleaseEvent(QMouseEvent* event)
{
    const ToolMouse mouse = Note(*event);
    const Qt::MouseButton button = event->button();
    if (IsInGesture() && button != m_gestureButton)
        return;
    const auto release = [&](CEditViewTool& tool) {
        return button == Qt::LeftButton ? tool.OnLButtonUp(mouse)
            : button == Qt::RightButton ? tool.OnRButtonUp(mouse)
                                        : button == Qt::MiddleButton && tool.OnMButtonUp(mouse);
    };
    auto* const tool = static_cast<CEditViewTool*>(m_pGestureTool.data());
    const Drag drag = m_drag;
    CloseGesture(); // first: the tool may open a dialog

    bool isForNoTool = false;
    if (tool)
        release(*tool);
    else if (drag == Drag::Guide)
        m_pGuides->EndDrag(mouse.view);
    else if (drag == Drag::MayPan)
        isForNoTool = !Offer(release);
    UpdateCursor();
    Q_EMIT GestureEnded();
    if (isForNoTool && button == Qt::RightButton)
        Q_EMIT ContextMenuRequested(event->globalPosition().toPoint());
    else if (isForNoTool && button == Qt::MiddleButton)
        Q_EMIT MiddleClicked();
}

void CEditDIBView::ScrollAtEdge()
{
    auto* const tool = static_cast<CEditViewTool*>(m_pGestureTool.data());
    if (!tool || !tool->WantsAutoScroll() || !m_pointer || !IsViewSmallerThanImage())
        return;
    const auto step = [](double at, int length) {
        return ((at >= length - 2) - (at <= 1)) * std::max(length / AutoScrollSteps, 1);
    };
    const QPoint delta(step(m_pointer->x(), width()), step(m_pointer->y(), height()));
    if (delta.isNull())
        return;
    ScrollBy(delta);
    tool->OnMouseMove(MouseAt(*m_pointer));
}

void CEditDIBView::wheelEvent(QWheelEvent* event)
{
    const ToolMouse mouse = Note(*event);
    const QPoint turn = event->angleDelta();
    const int delta = turn.y() ? turn.y() : turn.x(); // with Alt or Shift some desktops turn it sideways
    event->accept();
    if (Offer([&](CEditViewTool& tool) { return tool.OnMouseWheel(mouse, delta); }))
        return;
    if (m_pGestureTool || m_drag == Drag::Guide) // a hand that presses hard turns it, too
        return;
    m_wheel += delta;
    if (const int steps = m_wheel / QWheelEvent::DefaultDeltasPerStep) {
        m_wheel -= steps * QWheelEvent::DefaultDeltasPerStep;
        StepZoom(steps, mouse.view);
    }
}

void CEditDIBView::leaveEvent(QEvent* /*event*/)
{
    if (IsInGesture())
        return;
    MovePointer({});
    for (const ToolFamily family : {ToolFamily::View, ToolFamily::Drawing})
        if (TakesInput(GetTool(family)))
            GetTool(family)->OnMouseLeave();
}

void CEditDIBView::focusOutEvent(QFocusEvent* /*event*/)
{
    EndGesture();
    m_modifiers = {};
    if (m_pansOnly)
        SetPanningOnly(false);
}

void CEditDIBView::contextMenuEvent(QContextMenuEvent* event)
{
    event->accept(); // that of the mouse comes with the press, when nobody knows yet whether it will pan
    if (event->reason() != QContextMenuEvent::Mouse)
        Q_EMIT ContextMenuRequested(event->globalPos());
}

// ---- Keys

bool CEditDIBView::event(QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress) {
        auto& key = static_cast<QKeyEvent&>(*event);
        if (Offer([&](CEditViewTool& tool) { return tool.TakesKey(key); })) {
            event->accept();
            if (event->type() == QEvent::KeyPress) // also Tab
                keyPressEvent(&key);
            return true;
        }
    }
    return CLayerView::event(event);
}

bool CEditDIBView::focusNextPrevChild(bool next)
{
    if (next && m_pSettings)
        for (CPropsColumn* column : m_pSettings->findChildren<CPropsColumn*>())
            if (column->isVisible() && column->FocusFirstValue())
                return true;
    return CLayerView::focusNextPrevChild(next);
}

void CEditDIBView::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Alt) {
        InvalidateBrush();
        m_modifiers |= Qt::AltModifier;
        UpdateCursor();
    }
    if (Offer([&](CEditViewTool& tool) { return tool.OnKeyDown(*event); }))
        return;
    if (event->key() == Qt::Key_Space && !m_pGestureTool)
        SetPanningOnly(true);
    else if (event->key() == Qt::Key_Escape && m_drag == Drag::Guide)
        EndGesture();
    else if (!ScrollByKey(*event))
        event->ignore();
}

void CEditDIBView::keyReleaseEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Alt) {
        m_modifiers &= ~Qt::AltModifier;
        InvalidateBrush();
        UpdateCursor();
    }
    if (event->key() == Qt::Key_Space && m_pansOnly) {
        if (!event->isAutoRepeat())
            SetPanningOnly(false);
    } else if (!Offer([&](CEditViewTool& tool) { return tool.OnKeyUp(*event); }))
        event->ignore();
}

void CEditDIBView::inputMethodEvent(QInputMethodEvent* event)
{
    event->setAccepted(Offer([&](CEditViewTool& tool) { return tool.OnInputMethod(*event); }));
}

QVariant CEditDIBView::inputMethodQuery(Qt::InputMethodQuery query) const
{
    QVariant answer;
    Offer([&](CEditViewTool& tool) { return (answer = tool.QueryInputMethod(query)).isValid(); });
    return answer.isValid() ? answer : CLayerView::inputMethodQuery(query);
}

void CEditDIBView::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_autoScroll.timerId())
        ScrollAtEdge();
    else if (event->timerId() == m_ants.timerId()) {
        ++m_antsPhase;
        InvalidateSelection();
    } else if (event->timerId() == m_brushSizeShown.timerId()) {
        m_brushSizeShown.stop();
        update();
    } else
        CLayerView::timerEvent(event);
}

// ---- The pointer

QCursor CEditDIBView::ChooseCursor() const
{
    if (m_drag == Drag::Pan && IsViewSmallerThanImage())
        return Qt::ClosedHandCursor;
    const ToolMouse mouse = MouseAt(m_pointer.value_or(QPointF(-1, -1)));
    if (m_drag == Drag::Guide || (!IsInGesture() && MayGrabGuide(mouse)))
        return m_pGuides->GetGuideAt(mouse.view) == Qt::Horizontal ? Qt::SplitVCursor : Qt::SplitHCursor;
    if (m_pSession && m_pSession->Worker().IsBusy())
        return Qt::BusyCursor;

    std::optional<QCursor> cursor;
    if (Offer([&](CEditViewTool& tool) { return (cursor = tool.GetCursor(mouse)).has_value(); }))
        return *cursor;
    if (ShowsBrush()) // a circle that is too small or too large to be seen needs a pointer
        return m_brush->size * GetViewScale() < 8 || m_brush->size * GetViewScale() > std::min(width(), height())
            ? Qt::CrossCursor
            : Qt::BlankCursor;
    const bool hasTool = Offer([](CEditViewTool&) { return true; });
    return IsViewSmallerThanImage() && !hasTool ? Qt::OpenHandCursor : Qt::ArrowCursor;
}

void CEditDIBView::UpdateCursor()
{
    if (const QCursor chosen = ChooseCursor(); chosen != cursor())
        setCursor(chosen);
}

} // namespace orv
