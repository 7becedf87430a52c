// A canvas with all tools, black on white, for the tests of the drawing tools.
#pragma once

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <gtest/gtest.h>

namespace orv {

struct TestTools : TestEditView {
    explicit TestTools(const CDIBPtr& picture = MakePicture({400, 300}))
        : TestEditView({.tools = GetToolTable()}, picture)
        , original(CDIBFactory::GetInstance()->Clone(Layer()))
    {
        CDrawingColours::Instance().Set(DrawingColour::Foreground, Qt::red);
        CDrawingColours::Instance().Set(DrawingColour::Background, Qt::blue);
        QObject::connect(&session.History(), &CEditHistory::StepRecorded, &canvas, [this](const IUndoRedoParams& step) {
            if (const auto* drawn = dynamic_cast<const CUndoRedoParamChangeDIB*>(&step))
                recorded = drawn->instruction;
        });
    }

    template<typename Tool = CDrawingTool>
    Tool& Choose(int kind, ToolFamily family = ToolFamily::Drawing)
    {
        session.Tools().RemoveTools();
        QApplication::processEvents();
        return dynamic_cast<Tool&>(*session.Tools().CreateTool(family, kind));
    }
    CDrawingTool& Choose(EditToolId id, int width = 20)
    {
        CDrawingTool& tool = Choose(int(id));
        tool.ChangeOptions([&](DrawingOptions& options) {
            options = {.NibWidth = width, .Feathering = 4, .BrushKind = options.BrushKind};
        });
        return tool;
    }
    void Key(int key, Qt::KeyboardModifiers keys = {}, const QString& text = {})
    {
        QKeyEvent event(QEvent::KeyPress, key, keys, text);
        QApplication::sendEvent(&View(), &event);
    }

    [[nodiscard]] CDIBPtr Layer() const { return Document().GetSelectedLayerImage(); }
    [[nodiscard]] QColor At(QPoint pixel) const { return ToQImage(Flattened()).pixelColor(pixel); }
    [[nodiscard]] bool IsUntouched(QPoint pixel) const { return At(pixel) == ToQImage(original).pixelColor(pixel); }

    const CDIBPtr original;
    std::shared_ptr<const DrawingInstruction> recorded;
};

} // namespace orv
