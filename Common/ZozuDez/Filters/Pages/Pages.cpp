#include "Common/ZozuDez/Filters/Pages/Pages.h"

#include "Common/ZozuDez/Tools/View/CPointSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"

namespace orv {

void PickPoint(CSliderTabFilterPage& page, const std::function<void(QPointF)>& picked)
{
    auto* tool = page.UseTool<CPointSelectTool>(PointSelectTool);
    if (!tool)
        return;
    tool->SetPickMode(true);
    QObject::connect(tool, &CPointSelectTool::PointPicked, &page, picked);
}

void PickCentre(CSliderTabFilterPage& page)
{
    PickPoint(page, [&page](QPointF point) {
        page.Change(page.Edited().Set("HorizontalPos", point.x() * 1000).Set("VerticalPos", point.y() * 1000));
    });
}

void PickColour(CSliderTabFilterPage& page, const std::function<void(const QColor&)>& picked, int mode)
{
    auto* tool = page.UseTool<CColorSelectTool>(ColorSelectTool);
    if (!tool)
        return;
    tool->Sampler().source = page.Pictures().GetSourceImage();
    tool->SetMode(mode);
    QObject::connect(tool, &CColorSelectTool::ColourPicked, &page, [picked](const QColor& colour) {
        if (colour.isValid())
            picked(colour);
    });
}

} // namespace orv
