// CResizeCanvasToolVT: a new canvas is dragged or typed around the picture, or into it. The new area gets a colour.
#pragma once

#include "Common/ZozuDez/Tools/Place/CFramingTool.h"

#include <QColor>

namespace orv {

class CResizeCanvasToolVT final : public CFramingTool {
    Q_OBJECT

public:
    explicit CResizeCanvasToolVT(CEditMgr& session);

    [[nodiscard]] QRect GetNewCanvas() const; // in the picture's places
    void SetCanvasSize(QSize size);           // around its middle
    void SetFill(const QColor& colour, int opacityPercent);

    [[nodiscard]] bool HasPendingChange() const override { return m_frame && GetNewCanvas() != m_picture; }
    void Commit() override;
    void Cancel() override;
    void OnImageChanged() override { FollowDocument(); }
    bool OnLButtonUp(const ToolMouse& mouse) override;
    void Draw(QPainter& painter) override;
    [[nodiscard]] QWidget* CreateOptionBar() override;

private:
    void OnAttached() override;
    void OnDetaching() override;
    void FollowDocument() override;
    void OnFrameMoved() override { Announce(); }
    void SetNewCanvas(const QRect& canvas);
    void KeepFrameInSight();
    void UpdateSeenColour();

    QRect m_picture;
    QColor m_colour, m_seenColour; // as the adjustments above will show it
    int m_opacity;
};

} // namespace orv
