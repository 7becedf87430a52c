// CSetPreviewLocationTool: a frame around the spot that a small preview shows at full size. A press moves it.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QRect>

namespace orv {

class CSetPreviewLocationTool : public CEditViewTool {
    Q_OBJECT

public:
    void SetPreviewSize(QSize size);
    void SetImageSize(QSize size);                      // that the preview is a part of; empty: the view's picture
    void SetLocation(QPointF location);                 // its middle, in fractions from the top left. Silent
    void RestAtFullSize() { m_restsAtFullSize = true; } // then the view itself shows it, and the mouse pans
    void ResetLocation() { SetLocation({0.5, 0.5}); }

    // Both are pulled inside the picture.
    [[nodiscard]] QPointF GetLocation() const;
    [[nodiscard]] QRect GetPreviewRect() const;

    [[nodiscard]] int GetMode() const override;
    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void LocationChanged(QPointF location);

private:
    [[nodiscard]] QSize GetImageSize() const;

    QSize m_previewSize{200, 200}, m_imageSize;
    QPointF m_location{0.5, 0.5};
    bool m_restsAtFullSize = false;
};

} // namespace orv
