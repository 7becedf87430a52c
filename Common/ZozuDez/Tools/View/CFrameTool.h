// CFrameTool: the base of the tools that are an upright frame with eight handles: crop, watermark, speech bubble.
//
// Setters are silent: only what the person does is news. Places are pixels of the picture.
#pragma once

#include "Common/ZozuDez/Tools/View/CDistanceGuide.h"
#include "Common/ZozuDez/Tools/View/FrameDrag.h"
#include "Common/ZozuDez/View/CEditViewTool.h"

namespace orv {

class CFrameTool : public CEditViewTool {
    Q_OBJECT

public:
    [[nodiscard]] QRect GetImageRect() const;
    [[nodiscard]] const QRect& GetRect() const { return m_rect; }
    void SetRect(const QRect& rect);

    // The frame, and how its place is told. While that is active, guides show the distances.
    [[nodiscard]] PositioningPacket GetPlacement() const;
    void SetPlacement(const PositioningPacket& packet); // with its rectangle, unless that is empty
    void SetPlacementActive(bool active);

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    void OnMouseLeave() override;
    void OnKillFocus() override;
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override; // arrows move it; Escape takes a drag back
    [[nodiscard]] bool WantsAutoScroll() const override { return m_drag.has_value(); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;

Q_SIGNALS:
    void RectChanged(const QRect& rect);                         // at every move of a drag
    void PlacementChanged(const orv::PositioningPacket& packet); // after that, and when a guide was changed
    void DragEnded();

protected:
    struct Hit {
        enum Kind { Nothing, Handle, Inside, NewFrame } kind = Nothing;
        Qt::Edges handle;
    };

    [[nodiscard]] virtual QSize GetSpace() const; // that the frame counts in; the view's picture is stretched to it
    [[nodiscard]] virtual Hit HitTest(const ToolMouse& mouse) const; // its edges, and the inside
    [[nodiscard]] virtual FrameRules GetRules() const { return {GetImageRect(), m_aspect}; }
    // What becomes of a frame that the hand has made. No handle: it was moved.
    [[nodiscard]] virtual QRect Constrain(const QRect& rect, Qt::Edges handle) const;

    [[nodiscard]] QTransform ToView() const;
    [[nodiscard]] QRectF GetViewRect() const; // on the middles of the view's pixels
    [[nodiscard]] bool IsDragging() const { return m_drag && m_drag->hasMoved; }
    [[nodiscard]] bool IsPressed() const { return m_drag.has_value(); }
    [[nodiscard]] bool IsOverImage(const ToolMouse& mouse) const;
    [[nodiscard]] bool ShowsGuides() const { return m_placement.m_active && (m_isOverImage || m_drag); }
    [[nodiscard]] CDistanceGuide GetGuide(Qt::Orientation axis) const;
    void ChangeRect(const QRect& rect); // and tells it
    void ChangeAxis(Qt::Orientation axis, const CRectPositioningParam& placement);

    void DrawShade(QPainter& painter, const QRectF& area, const QColor& colour) const; // around the frame
    void DrawThirds(QPainter& painter) const;
    void DrawFrameAndHandles(QPainter& painter) const;

    double m_aspect = 0; // width by height, kept while dragging; 0: free

private:
    struct Drag {
        Hit hit;
        QRect start;
        QPointF pressed, pressedInView;
        bool hasMoved = false;
    };

    QRect m_rect;
    PositioningPacket m_placement;
    std::optional<Drag> m_drag;
    bool m_isOverImage = false;
};

// The opacity of a shade from -50 (black) to 0 (none).
[[nodiscard]] int ShadeAlpha(int level);

} // namespace orv
