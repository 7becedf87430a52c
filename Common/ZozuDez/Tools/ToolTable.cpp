#include "Common/ZozuDez/Tools/ToolTable.h"

#include "Common/ZozuDez/Tools/Brush/CAirBrushTool.h"
#include "Common/ZozuDez/Tools/Brush/CSelectionBrushTool.h"
#include "Common/ZozuDez/Tools/Colours/CEyedropperTool.h"
#include "Common/ZozuDez/Tools/Place/CMoveToolVT.h"
#include "Common/ZozuDez/Tools/Place/CResizeCanvasToolVT.h"
#include "Common/ZozuDez/Tools/Repair/CLiquifyTool.h"
#include "Common/ZozuDez/Tools/Repair/SmartFill.h"
#include "Common/ZozuDez/Tools/Selection/CSelectionTool.h"
#include "Common/ZozuDez/Tools/Selection/SelectTools.h"
#include "Common/ZozuDez/Tools/Shapes/CFillTool.h"
#include "Common/ZozuDez/Tools/Shapes/CShapeTool.h"
#include "Common/ZozuDez/Tools/Shapes/GradientTools.h"
#include "Common/ZozuDez/Tools/Text/CTextTool.h"
#include "Common/ZozuDez/Tools/View/CCropTool.h"
#include "Common/ZozuDez/Tools/View/CDMMultiRedEyeTool.h"
#include "Common/ZozuDez/Tools/View/CFreeAngleCropTool.h"
#include "Common/ZozuDez/Tools/View/CGeometryCropTool.h"
#include "Common/ZozuDez/Tools/View/CGridTool.h"
#include "Common/ZozuDez/Tools/View/CPerspectiveTool.h"
#include "Common/ZozuDez/Tools/View/CPointSelectTool.h"
#include "Common/ZozuDez/Tools/View/CRotateAngleTool.h"
#include "Common/ZozuDez/Tools/View/CSetPreviewLocationTool.h"
#include "Common/ZozuDez/Tools/View/CTiltShiftTool.h"
#include "Common/ZozuDez/Tools/View/CWatermarkTool.h"
#include "Common/ZozuDez/View/EditTools.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"

#include <vector>

namespace orv {

namespace {

// A tool of the strip whose class serves several.
template<typename Tool, EditToolId Id>
ToolEntry Drawing()
{
    return {ToolFamily::Drawing, int(Id),
        [](CEditMgr& session) -> std::unique_ptr<IEditTool> { return std::make_unique<Tool>(session, Id); }};
}

template<bool IsRadial>
std::unique_ptr<IEditTool> MakeMaskGradientTool(CEditMgr& session)
{
    return std::make_unique<CMaskGradientTool>(session, IsRadial);
}

} // namespace

std::span<const ToolEntry> GetToolTable()
{
    static const std::vector<ToolEntry> s_tools{
        {ToolFamily::View, ColorSelectTool, MakeTool<CColorSelectTool>},
        {ToolFamily::View, DragTool, MakeTool<CDragTool>},
        {ToolFamily::View, SelectionTool, MakeTool<CSelectionTool>},
        {ToolFamily::Drawing, int(EditToolId::SelectRectangle), MakeTool<CRectSelectTool>},
        {ToolFamily::Drawing, int(EditToolId::SelectEllipse), MakeTool<CEllipseSelectTool>},
        {ToolFamily::Drawing, int(EditToolId::SelectFreely), MakeTool<CFreeSelectTool>},
        {ToolFamily::Drawing, int(EditToolId::SelectPolygon), MakeTool<CPolygonSelectTool>},
        {ToolFamily::Drawing, int(EditToolId::MagicWand), MakeTool<CMagicWandTool>},
        {ToolFamily::View, CropTool, MakeTool<CCropTool>},
        {ToolFamily::View, GeometryCropTool, MakeTool<CGeometryCropTool>},
        {ToolFamily::View, FreeAngleCropTool, MakeTool<CFreeAngleCropTool>},
        {ToolFamily::View, GridTool, MakeTool<CGridTool>},
        {ToolFamily::View, PointSelectTool, MakeTool<CPointSelectTool>},
        {ToolFamily::View, RotateAngleTool, MakeTool<CRotateAngleTool>},
        {ToolFamily::View, PerspectiveTool, MakeTool<CPerspectiveTool>},
        {ToolFamily::View, TiltShiftTool, MakeTool<CTiltShiftTool>},
        {ToolFamily::View, WatermarkTool, MakeTool<CWatermarkTool>},
        {ToolFamily::View, BubbleTextTool, MakeTool<CBubbleTextTool>},
        {ToolFamily::View, MultiRedEyeTool, MakeTool<CDMMultiRedEyeTool>},
        {ToolFamily::View, SetPreviewLocationTool, MakeTool<CSetPreviewLocationTool>},
        Drawing<CAirBrushTool, EditToolId::Brush>(),
        Drawing<CAirBrushTool, EditToolId::Eraser>(),
        Drawing<CSmartEraseTool, EditToolId::SmartErase>(),
        {ToolFamily::View, LiquifyTool, MakeTool<CLiquifyTool>},
        {ToolFamily::Drawing, PageBrushTool, MakeTool<CAirBrushTool>},
        {ToolFamily::View, MoveTool, MakeTool<CMoveToolVT>},
        {ToolFamily::View, ResizeCanvasTool, MakeTool<CResizeCanvasToolVT>},
        {ToolFamily::View, TextTool, MakeTool<CTextTool>},
        Drawing<CShapeTool, EditToolId::Rectangle>(),
        Drawing<CShapeTool, EditToolId::Ellipse>(),
        Drawing<CShapeTool, EditToolId::Line>(),
        Drawing<CShapeTool, EditToolId::Arrow>(),
        Drawing<CShapeTool, EditToolId::Curve>(),
        Drawing<CShapeTool, EditToolId::Polygon>(),
        {ToolFamily::Drawing, int(EditToolId::Fill), MakeTool<CFillTool>},
        {ToolFamily::Drawing, int(EditToolId::Gradient), MakeTool<CGradientTool2>},
        {ToolFamily::Drawing, int(EditToolId::Eyedropper), MakeTool<CEyedropperTool>},
        {ToolFamily::Drawing, int(EditToolId::SelectionBrush), MakeTool<CSelectionBrushTool>},
        {ToolFamily::Drawing, LinearMaskTool, MakeMaskGradientTool<false>},
        {ToolFamily::Drawing, RadialMaskTool, MakeMaskGradientTool<true>},
    };
    return s_tools;
}

} // namespace orv
