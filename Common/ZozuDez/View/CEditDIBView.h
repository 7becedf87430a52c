// CEditDIBView: a CLayerView that gives the mouse, the wheel and the keys to its tools, and paints selection, mask,
// grid, guides and drawing cursors over the picture.
//
// What no tool takes pans (any button) and zooms (the wheel); the middle button and a held space bar always pan.
// With a session it follows that one's document, selection and tools by itself; without, it is given them.
#pragma once

#include "Common/ZozuDez/Session/IEditTool.h"
#include "Common/ZozuDez/View/CLayerView.h"
#include "Common/ZozuDez/View/DrawingCursors.h"

#include <QPointer>

#include <array>
#include <functional>

namespace orv {

class CEditViewTool;
class CRulerGuides;
class CSelection;
struct ToolMouse;

enum class MaskOverlayKind { Selection = 0, LayerMask = 1 };
enum class OverlayMode { Outline = 0, Filled = 1, InverseFilled = 2 };

struct MaskOverlayStyle {
    OverlayMode mode = OverlayMode::Outline;
    QColor colour{255, 0, 0, 191};
};

class CEditDIBView : public CLayerView {
    Q_OBJECT

public:
    explicit CEditDIBView(QWidget* parent = nullptr);
    ~CEditDIBView() override;

    void SetEditSession(CEditMgr* session); // null before it goes
    [[nodiscard]] CEditMgr* GetEditSession() const;

    // Tools stay their owner's; one that is deleted is forgotten. That of the family View is asked first.
    void SetTool(CEditViewTool* tool, ToolFamily family = ToolFamily::View);
    [[nodiscard]] CEditViewTool* GetTool(ToolFamily family = ToolFamily::View) const;
    void EnableToolInput(bool on); // off: tools get the mouse only with Alt
    void SetPanningOnly(bool on);  // as while the space bar is held
    [[nodiscard]] bool IsInGesture() const { return m_pGestureTool || m_drag != Drag::None; }
    void EndGesture();
    void UpdateCursor();
    void LeadTabTo(QWidget* settings) { m_pSettings = settings; } // to the first value in its column, if it has one
    [[nodiscard]] std::optional<QPointF> GetPointerPosition() const { return m_pointer; } // while it is over the view

    // A brush that paints into the shown selection calls InvalidateImageRect.
    void SetSelection(std::shared_ptr<const CSelection> selection);
    [[nodiscard]] const std::shared_ptr<const CSelection>& GetSelection() const { return m_pSelection; }
    void ShowSelection(bool show);
    [[nodiscard]] bool IsSelectionShown() const;
    void ShowSelectionAsMask(bool show);    // for a while, in the place of its outline
    void SetSelectionOffset(QPoint offset); // while its outline is dragged
    void SetOverlayStyle(MaskOverlayKind kind, const MaskOverlayStyle& style);
    [[nodiscard]] const MaskOverlayStyle& GetOverlayStyle(MaskOverlayKind kind) const { return m_styles[size_t(kind)]; }

    void ShowGrid(bool show);
    [[nodiscard]] bool IsGridShown() const { return m_showsGrid; }
    void SetGridOpacity(double opacity);
    [[nodiscard]] CRulerGuides& Guides() const { return *m_pGuides; }
    void ShowOverlays(bool show); // off: nothing but the picture, and no tool gets input

    // The brush takes the pointer's place, unless Alt is held. Both go with the tool of the family Drawing.
    void SetBrushCursor(const std::optional<BrushCursor>& brush);
    [[nodiscard]] const std::optional<BrushCursor>& GetBrushCursor() const { return m_brush; }
    void SetGradientCursor(const std::optional<GradientCursor>& gradient);
    [[nodiscard]] GradientHandle HitTestGradientHandles(QPointF viewPoint) const;

Q_SIGNALS:
    void PointerMoved(std::optional<QPoint> pixel); // nothing: it isn't over the picture
    void ContextMenuRequested(QPoint globalPosition);
    void MiddleClicked(); // without panning
    void GestureEnded();
    void GridShown(bool isShown);

protected:
    void PaintOverlays(QPainter& painter, const QRect& area) override;

    bool event(QEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    [[nodiscard]] QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
    void timerEvent(QTimerEvent* event) override;

private:
    enum class Drag { None, MayPan, Pan, Guide };

    [[nodiscard]] ToolMouse MouseAt(QPointF position) const;
    [[nodiscard]] ToolMouse Note(const QSinglePointEvent& event);
    [[nodiscard]] bool TakesInput(const CEditViewTool* tool) const;
    // The first that takes input and answers true.
    CEditViewTool* Offer(const std::function<bool(CEditViewTool&)>& takes) const;
    [[nodiscard]] bool MayGrabGuide(const ToolMouse& mouse) const;
    [[nodiscard]] QCursor ChooseCursor() const;
    void MovePointer(std::optional<QPointF> position);
    void BeginToolGesture(CEditViewTool* tool);
    void CloseGesture();
    void ScrollAtEdge();

    // CEditDIBViewOverlays.cpp
    void PaintLayerMask(QPainter& painter, const QRect& area) const;
    void PaintGrid(QPainter& painter) const;
    void PaintBrush(QPainter& painter) const;
    [[nodiscard]] bool ShowsBrush() const;
    void InvalidateBrush();
    void InvalidateSelection();
    void FollowLayerMask();

    CEditMgr* m_pSession = nullptr;
    std::unique_ptr<QObject> m_pSessionLink; // the context of all that is connected to it
    std::array<CEditViewTool*, 2> m_tools{}; // by family
    bool m_hasToolInput = true, m_pansOnly = false;
    QPointer<QWidget> m_pSettings;

    std::optional<QPointF> m_pointer;
    QPointF m_lastMove, m_pressedAt;
    Qt::MouseButtons m_buttons;
    Qt::KeyboardModifiers m_modifiers;
    Qt::MouseButton m_gestureButton = Qt::NoButton;
    QPointer<QObject> m_pGestureTool;
    Drag m_drag = Drag::None;
    bool m_mergedMoves = false; // Qt did so before the gesture
    int m_wheel = 0;            // what is left of the last turn: fine wheels send many small ones
    QBasicTimer m_autoScroll;

    std::shared_ptr<const CSelection> m_pSelection;
    QPoint m_selectionOffset;
    std::array<MaskOverlayStyle, 2> m_styles{{{}, {OverlayMode::Filled}}};
    uint64_t m_shownMaskStamp = 0;
    QBasicTimer m_ants;
    int m_antsPhase = 0;
    bool m_showsSelection = true, m_showsSelectionAsMask = false, m_showsGrid = false, m_showsOverlays = true;
    double m_gridOpacity = 0.5;
    std::unique_ptr<CRulerGuides> m_pGuides;

    std::optional<BrushCursor> m_brush;
    QBasicTimer m_brushSizeShown; // in the middle of the view
    std::optional<GradientCursor> m_gradient;
    GradientHandle m_hotHandle = GradientHandle::None;
};

} // namespace orv
