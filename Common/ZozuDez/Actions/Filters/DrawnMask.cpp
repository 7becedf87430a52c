#include "Common/ZozuDez/Actions/Filters/DrawnMask.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Drawing/CBrushStroke.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/StoredFields.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

struct StoredGradient {
    explicit StoredGradient(
        const GradientCursorInfo& gradient = {{0.5, 0.25}, {0.5, 0.75}, {0.75, 0.5}, {0.25, 0.5}, false, 30, 0, false})
        : value(gradient)
    {
        const auto split = [](QPointF point) { return std::array{point.x(), point.y()}; };
        axis = {split(gradient.start), split(gradient.end)};
        second = {split(gradient.radialStart), split(gradient.radialEnd)};
    }
    [[nodiscard]] FieldList Axis()
    {
        return {{"StartX", axis[0][0]}, {"StartY", axis[0][1]}, {"EndX", axis[1][0]}, {"EndY", axis[1][1]}};
    }
    [[nodiscard]] FieldList Radial()
    {
        return {{"RadialStartX", second[0][0]}, {"RadialStartY", second[0][1]}, {"RadialEndX", second[1][0]},
            {"RadialEndY", second[1][1]}, {"InvertRadial", value.invertRadial},
            {"RadialFeathering", value.radialFeathering, 0, 100}};
    }
    [[nodiscard]] FieldList Squareness() { return {{"RadialSquareness", value.radialSquareness, 0, 100}}; }
    [[nodiscard]] GradientCursorInfo Get() const
    {
        GradientCursorInfo result = value;
        result.start = {axis[0][0], axis[0][1]};
        result.end = {axis[1][0], axis[1][1]};
        result.radialStart = {second[0][0], second[0][1]};
        result.radialEnd = {second[1][0], second[1][1]};
        return result;
    }

    GradientCursorInfo value;
    std::array<std::array<double, 2>, 2> axis{}, second{};
};

bool LoadGradient(const CXMLNode& element, GradientCursorInfo& gradient)
{
    uint32_t major = 0, minor = 0;
    StoredGradient stored;
    if (!element.CheckVersion(2, major, minor) || !LoadFields(element, stored.Axis()))
        return false;
    stored.value.isRadial = element.FindChild(u"RadialStartX");
    if (stored.value.isRadial
        && (!LoadFields(element, stored.Radial()) || (major > 1 && !LoadFields(element, stored.Squareness()))))
        return false;
    gradient = stored.Get();
    return true;
}

} // namespace

CDIBPtr DrawMask(const CSelectiveAdjustmentInstructions& mask, QSize size, const CDIBPtr& picture)
{
    CDIBPtr drawn;
    if (mask.gradient)
        drawn = DrawGradient(*mask.gradient, size);
    else if ((drawn = CDIBFactory::GetInstance()->GetGrayDIB(size.width(), size.height())))
        IP_Fill(drawn, {});
    for (const auto& instruction : mask.strokes) {
        const auto* stroke = dynamic_cast<const CAirbrushInstructions*>(instruction.get());
        if (!stroke || !drawn)
            continue;
        if (stroke->Invert) {
            if (!IP_InvertGray(drawn))
                return {};
            continue;
        }
        CAirbrushInstructions painted = *stroke;
        painted.ToolNumber = int(BrushKind::Mask);
        CPictureSurface surface(drawn);
        if (!DrawStroke(surface, painted, {.guide = picture}))
            return {};
        drawn = surface.GetResult();
    }
    return drawn;
}

void SaveDrawnMask(const CSelectiveAdjustmentInstructions& mask, CXMLNode& parent)
{
    if (mask.gradient) {
        StoredGradient stored(*mask.gradient);
        const bool hasSquareness = stored.value.isRadial && stored.value.radialSquareness != 0;
        CXMLNode* element = parent.AddChild(u"SelectiveAdjustmentGradient"_s);
        element->SetVersionAttribute(hasSquareness ? 2 : 1, 0);
        SaveFields(stored.Axis(), *element);
        if (stored.value.isRadial)
            SaveFields(stored.Radial(), *element);
        if (hasSquareness)
            SaveFields(stored.Squareness(), *element);
    }
    if (mask.gradient && mask.strokes.empty())
        return;
    CXMLNode* strokes = parent.AddChild(u"SelectiveAdjustmentBrush"_s);
    strokes->SetVersionAttribute(1, 0);
    for (int index = 0; const auto& stroke : mask.strokes)
        strokes->AddChildText(u"BrushStroke"_s, stroke->GetText())->AddAttributeInt(u"Index"_s, index++);
}

bool LoadDrawnMask(const CXMLNode& parent, SAInstructionsPtr& mask)
{
    const CXMLNode* gradient = parent.FindChild(u"SelectiveAdjustmentGradient");
    const CXMLNode* strokes = parent.FindChild(u"SelectiveAdjustmentBrush");
    mask = nullptr;
    if (!gradient && !strokes)
        return true;
    CSelectiveAdjustmentInstructions read;
    if (gradient && !LoadGradient(*gradient, read.gradient.emplace()))
        return false;
    std::vector<std::pair<int, std::shared_ptr<const DrawingInstruction>>> ordered;
    uint32_t major = 0, minor = 0;
    if (strokes && !strokes->CheckVersion(1, major, minor))
        return false;
    for (const CXMLNode* child : strokes ? strokes->GetChildrenNamed(u"BrushStroke") : std::vector<CXMLNode*>()) {
        int index = 0;
        if (!child->GetAttributeInt(u"Index", index))
            return false;
        const auto stroke = std::make_shared<CAirbrushInstructions>();
        if (stroke->SetText(child->Text()))
            ordered.emplace_back(index, stroke);
    }
    std::ranges::stable_sort(ordered, {}, &std::pair<int, std::shared_ptr<const DrawingInstruction>>::first);
    for (auto& [index, stroke] : ordered)
        read.strokes.push_back(std::move(stroke));
    mask = std::make_shared<const CSelectiveAdjustmentInstructions>(std::move(read));
    return true;
}

} // namespace orv
