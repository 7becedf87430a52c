// CSelectionTool: for a page that wants an outline of its own, as a mask, or a colour. The selection stays as it is.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QColor>
#include <QPolygonF>

namespace orv {

class CSelectionTool final : public CEditViewTool {
    Q_OBJECT

public:
    // An outline closes near its start: a freehand one by the release, a polygon by a double click.
    enum class Kind { Freehand = 0, Polygon = 1, ColourPick = 3 };
    void SetKind(Kind kind); // an open outline goes

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnLButtonDblClk(const ToolMouse& mouse) override;
    void Cancel() override { SetKind(m_kind); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse&) const override { return Qt::CrossCursor; }
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void OutlineClosed(const orv::CDIBPtr& mask);
    void ColourPicked(const QColor& colour);

private:
    bool CloseAt(const ToolMouse& mouse);

    Kind m_kind = Kind::Freehand;
    QPolygonF m_points;
};

} // namespace orv
