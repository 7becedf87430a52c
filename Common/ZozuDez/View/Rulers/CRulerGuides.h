// CRulerGuides: the guide lines of one view: drawing, dragging and snapping to them.
//
// The lines themselves are the document's, which saves them and takes them along through crops and undo.
#pragma once

#include <QColor>
#include <QObject>
#include <QRectF>

#include <optional>
#include <vector>

class QPainter;

namespace orv {

class CLayerView;
struct Guideline;

class CRulerGuides : public QObject {
    Q_OBJECT

public:
    explicit CRulerGuides(CLayerView& view);
    ~CRulerGuides() override;

    [[nodiscard]] std::vector<Guideline> GetGuides() const;
    void SetGuides(std::vector<Guideline> guides);
    [[nodiscard]] bool HasGuides() const;
    void ClearGuides(); // the next ones are shown, free and snapped to again
    void OffsetGuides(QPoint offset);
    void ScaleGuides(double across, double down);

    // What the person chooses
    void SetHidden(bool hidden);
    [[nodiscard]] bool IsHidden() const { return m_isHidden; }
    void SetLocked(bool locked) { m_isLocked = locked; }
    [[nodiscard]] bool IsLocked() const { return m_isLocked; }
    void SetSnapping(bool snaps) { m_snaps = snaps; }
    [[nodiscard]] bool IsSnapping() const { return m_snaps; }
    void SetColor(const QColor& colour);

    void SetVisible(bool visible); // they go with the rulers
    [[nodiscard]] bool AreShown() const { return m_isVisible && !m_isHidden; }

    // In pixels of the picture. Unchanged, or no offset, away from the guides and while snapping is off.
    [[nodiscard]] QPointF SnapPoint(QPointF point) const { return point + GetSnapOffset(QRectF(point, point)); }
    [[nodiscard]] QPointF GetSnapOffset(const QRectF& rect) const; // brings its nearest edges onto guides

    // Dragging, in places of the view. One that is let go outside of it is removed.
    [[nodiscard]] std::optional<Qt::Orientation> GetGuideAt(QPointF point) const; // that could be grabbed
    bool SelectGuideAt(QPointF point);
    void BeginNewGuide(Qt::Orientation orientation);
    [[nodiscard]] bool IsDragging() const { return m_dragged.has_value(); }
    void MoveDragged(QPointF point);
    void EndDrag(QPointF point);
    void CancelDrag();

    void Draw(QPainter& painter) const;

private:
    struct Dragged {
        bool isHorizontal = false;
        std::optional<int> from, position; // nothing: it is new; it isn't over the view
    };

    [[nodiscard]] std::optional<Guideline> FindGuide(QPointF point) const;

    CLayerView& m_view;
    std::vector<Guideline> m_withoutDocument;
    std::optional<Dragged> m_dragged;
    QColor m_colour{50, 225, 225};
    bool m_isVisible = true, m_isHidden = false, m_isLocked = false, m_snaps = true;
};

} // namespace orv
