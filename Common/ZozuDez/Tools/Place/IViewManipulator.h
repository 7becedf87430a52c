// IViewManipulator: the handles of one object over the picture. It turns drags into a placement, which its owner reads
// and applies; it changes no document itself.
//
// The object has its own coordinates, which are scaled, turned and moved, in that order, into the picture's.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QTransform>

namespace orv {

class IViewManipulator {
public:
    explicit IViewManipulator(const CEditDIBView& view)
        : m_view(view)
    {
    }
    virtual ~IViewManipulator() = default;

    [[nodiscard]] QTransform GetTransform() const;
    void SetTransform(const QTransform& transform); // a shear is lost; a mirror becomes a negative vertical scale
    void MoveBy(QPointF way) { m_place.origin += way; }

    // On content, such as the letters of a text, only handles are taken: the rest is the owner's.
    virtual bool BeginDrag(const ToolMouse& mouse, bool isOnContent) = 0;
    virtual void DragTo(const ToolMouse& mouse) = 0;
    void EndDrag() { m_isDragging = false; }
    [[nodiscard]] bool IsDragging() const { return m_isDragging; }

    [[nodiscard]] virtual std::optional<QCursor> GetCursor(const ToolMouse& mouse, bool isOnContent) const = 0;
    virtual void Draw(QPainter& painter) const = 0;

protected:
    struct Placement {
        double scaleX = 1, scaleY = 1, degrees = 0;
        QPointF origin;

        [[nodiscard]] QTransform Unscaled() const
        {
            return QTransform::fromTranslate(origin.x(), origin.y()).rotate(degrees);
        }
    };

    [[nodiscard]] QTransform ToView() const;
    [[nodiscard]] double TurnSincePress(const ToolMouse& mouse) const; // degrees around the origin
    void NotePress(const ToolMouse& mouse);

    const CEditDIBView& m_view;
    Placement m_place, m_atPress;
    QPointF m_pressed; // in the picture

private:
    bool m_isDragging = false;
};

} // namespace orv
