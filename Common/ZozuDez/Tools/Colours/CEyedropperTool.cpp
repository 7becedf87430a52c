#include "Common/ZozuDez/Tools/Colours/CEyedropperTool.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QGuiApplication>
#include <QScreen>

using namespace Qt::StringLiterals;

namespace orv {

QColor CEyedropperTool::ColourAt(const ToolMouse& mouse) const
{
    const CEditDIBView& view = *GetView();
    if (!view.rect().contains(mouse.view.toPoint())) {
        const QPoint place = view.mapToGlobal(mouse.view.toPoint());
        QScreen* screen = QGuiApplication::screenAt(place);
        const QPoint own = screen ? place - screen->geometry().topLeft() : QPoint();
        const QImage seen = screen ? screen->grabWindow(0, own.x(), own.y(), 1, 1).toImage() : QImage();
        return seen.isNull() ? QColor() : seen.pixelColor(0, 0);
    }
    if (!view.GetImageRect().contains(mouse.Pixel()) || !view.GetDocument())
        return {};
    if (!mouse.buttons) // what the view has drawn is good enough to look at
        return view.GetColourAt(mouse.Pixel());
    const CDIBPtr pixel
        = FlattenDocument(view.GetDocument()->GetState(), {.outputSize = {}, .region = {mouse.Pixel(), QSize(1, 1)}});
    const ColorQuad colour = pixel ? pixel->GetPixel(0, 0) : ColorQuad();
    return pixel ? QColor(colour.red, colour.green, colour.blue) : QColor();
}

bool CEyedropperTool::Pick(const ToolMouse& mouse)
{
    const QColor colour = ColourAt(mouse);
    m_info.MoveTo(GetView(), mouse.view);
    m_info.SetColor(GetView(), colour);
    if (mouse.buttons & (Qt::LeftButton | Qt::RightButton))
        CDrawingColours::Instance().Set(
            mouse.buttons & Qt::LeftButton ? DrawingColour::Foreground : DrawingColour::Background, colour);
    return true;
}

std::optional<QCursor> CEyedropperTool::GetCursor(const ToolMouse& /*mouse*/) const
{
    return IconCursor(u"eyedropper"_s, {1, 15});
}

} // namespace orv
