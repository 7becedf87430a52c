// CGeometryCropTool: the crop frame of Develop. It counts in fractions of the uncropped picture, from the top left, and
// stays inside what is left of the picture after straightening and corrections.
#pragma once

#include "Common/PImage/Filters/Geometry/PolygonSpanMap.h"
#include "Common/ZozuDez/Tools/View/CFrameTool.h"

#include <QVariantAnimation>

namespace orv {

class CGeometryCropTool : public CFrameTool {
    Q_OBJECT

public:
    CGeometryCropTool();

    // The size of the uncropped picture and, in its pixels, the convex outline of what is valid; empty: all of it.
    // The crop keeps its fractions; SetCropRect, RestoreCrop or FitCrop bring it inside.
    void SetImageGeometry(QSize size, const QPolygonF& outline = {}, std::optional<QPointF> fitCentre = {});

    [[nodiscard]] QRectF GetCropRect() const; // all of the picture while none is shown
    [[nodiscard]] bool IsCropVisible() const { return !GetRect().isEmpty(); }
    void SetCropRect(const QRectF& crop); // it gets the aspect and is brought inside
    void ResetCrop();                     // none is shown
    void RestoreCrop();                   // the last that was set or dragged, as far as it fits now
    void FitCrop();                       // the largest
    QSizeF SetCropSize(QSizeF size);      // around its middle; answers what it has become
    enum class Refit { No, Largest };
    void SetAspectRatio(double widthByHeight, Refit refit = Refit::No); // in pixels; 0: free

    void SetPreviewMode(bool on); // the frame fades, and what is outside is covered
    void SetGridVisible(bool on);
    void SetGridSpacing(int spacing);
    void SetShadeLevel(int level); // -50 black, 0 none

    bool OnLButtonDblClk(const ToolMouse& mouse) override;
    bool OnMouseWheel(const ToolMouse& mouse, int delta) override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void CropChanged(const QRectF& crop); // at every move of a drag; then comes DragEnded
    void WheelTurned(int notches);        // ten for one with Shift or Ctrl
    void ApplyRequested();                // a double click on the frame

protected:
    [[nodiscard]] QSize GetSpace() const override { return m_size.isEmpty() ? CFrameTool::GetSpace() : m_size; }
    [[nodiscard]] Hit HitTest(const ToolMouse& mouse) const override;
    [[nodiscard]] QRect Constrain(const QRect& rect, Qt::Edges handle) const override;

private:
    [[nodiscard]] QRect ToPixels(const QRectF& crop) const;
    [[nodiscard]] Rect ToGrid(const QRect& rect) const;
    [[nodiscard]] QRect FromGrid(const Rect& rect) const;
    [[nodiscard]] PolygonSpanMap::Aspect GetAspect() const;
    [[nodiscard]] QRect Fitted(const QRect& rect) const;
    void Keep(const QRect& rect);
    void DrawGrid(QPainter& painter) const;

    QSize m_size;
    double m_gridScale = 1; // the outline is kept on a coarser grid
    std::optional<PolygonSpanMap> m_outline;
    std::optional<QPointF> m_fitCentre;
    QRectF m_committed;

    int m_shadeLevel = -30, m_gridSpacing = 50, m_wheel = 0;
    bool m_showsGrid = true;
    double m_opacity = 1;
    QVariantAnimation m_fade;
};

} // namespace orv
