// CWatermarkTool, CBubbleTextTool: the frames by which a watermark and a text are placed.
//
// What is in them is the page's preview, which follows RectChanged: so what is seen is what will be applied.
// Both start as the middle half of the picture.
#pragma once

#include "Common/ZozuDez/Tools/View/CFrameTool.h"

namespace orv {

// With an anchor point in the placement's middle column or row it only slides along that.
class CWatermarkTool : public CFrameTool {
    Q_OBJECT

public:
    void KeepProportions(double widthByHeight) { m_aspect = widthByHeight; } // 0: free

    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

protected:
    void OnAttached() override;
    [[nodiscard]] QRect Constrain(const QRect& rect, Qt::Edges handle) const override;

private:
    [[nodiscard]] bool IsCentred(Qt::Orientation axis) const;
};

// Starts as the selection where there is one.
class CBubbleTextTool : public CWatermarkTool {
    Q_OBJECT

public:
    [[nodiscard]] bool IsFromSelection() const { return m_isFromSelection; }
    void SetRectInSight(const QRect& rect); // a stored one, of another picture perhaps: it is pulled in

protected:
    void OnAttached() override;

private:
    bool m_isFromSelection = false;
};

} // namespace orv
