#include "Common/ZozuDez/Tools/View/CSetPreviewLocationTool.h"

#include "Common/ZozuDez/Tools/View/FrameDrag.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QPainterPath>

namespace orv {

void CSetPreviewLocationTool::SetPreviewSize(QSize size)
{
    m_previewSize = size;
    Redraw();
}

void CSetPreviewLocationTool::SetImageSize(QSize size)
{
    m_imageSize = size;
    Redraw();
}

void CSetPreviewLocationTool::SetLocation(QPointF location)
{
    m_location = location;
    Redraw();
}

QSize CSetPreviewLocationTool::GetImageSize() const
{
    return (m_imageSize.isEmpty() && GetView() ? GetView()->GetImageSize() : m_imageSize).expandedTo({1, 1});
}

QRect CSetPreviewLocationTool::GetPreviewRect() const
{
    const QSize image = GetImageSize(), size = m_previewSize.boundedTo(image);
    const QPointF corner(
        m_location.x() * image.width() - size.width() / 2.0, m_location.y() * image.height() - size.height() / 2.0);
    return ShiftedInside({corner.toPoint(), size}, {{}, image});
}

QPointF CSetPreviewLocationTool::GetLocation() const
{
    const QPointF centre = QRectF(GetPreviewRect()).center();
    return {centre.x() / GetImageSize().width(), centre.y() / GetImageSize().height()};
}

int CSetPreviewLocationTool::GetMode() const
{
    return m_restsAtFullSize && GetView() && GetView()->GetZoom() >= 1 ? 0 : 1;
}

bool CSetPreviewLocationTool::OnLButtonDown(const ToolMouse& mouse)
{
    return GetView()->GetImageRect().contains(mouse.Pixel()) && OnMouseMove(mouse);
}

bool CSetPreviewLocationTool::OnMouseMove(const ToolMouse& mouse)
{
    if (!(mouse.buttons & Qt::LeftButton))
        return false;
    const QSize shown = GetView()->GetImageSize();
    SetLocation({mouse.image.x() / shown.width(), mouse.image.y() / shown.height()});
    Q_EMIT LocationChanged(GetLocation());
    return true;
}

std::optional<QCursor> CSetPreviewLocationTool::GetCursor(const ToolMouse& mouse) const
{
    return GetView()->GetImageRect().contains(mouse.Pixel()) ? std::optional<QCursor>(Qt::CrossCursor) : std::nullopt;
}

void CSetPreviewLocationTool::Draw(QPainter& painter)
{
    const QSizeF image = GetImageSize(), shown = GetView()->GetImageSize();
    if (GetPreviewRect().size() == image || GetMode() == 0)
        return;
    const QTransform toView = QTransform::fromScale(shown.width() / image.width(), shown.height() / image.height())
        * GetView()->GetViewTransform();
    QPainterPath frame;
    frame.addRect(QRectF(toView.mapRect(QRectF(GetPreviewRect())).toRect()).translated(0.5, 0.5));
    DrawContrastPath(painter, frame);
}

} // namespace orv
