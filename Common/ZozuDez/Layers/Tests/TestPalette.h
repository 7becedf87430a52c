// The layers pane beside a canvas, used as a person would: controls are found by their names.
#pragma once

#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/ThemeLib/CValueControl.h"
#include "Common/ZozuDez/Layers/CLayerPalette.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectTool.h"
#include "Common/ZozuDez/View/Pickers/CDragTool.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <QAbstractButton>
#include <QTest>

namespace orv {

template<typename Widget>
Widget& FindShown(const QWidget& window, const char* name)
{
    QApplication::processEvents();
    for (Widget* widget : window.findChildren<Widget*>())
        if (widget->isVisible() && widget->accessibleName() == QString::fromUtf8(name))
            return *widget;
    throw std::runtime_error(std::string("nothing is called ") + name);
}

struct TestPalette : TestEditView {
    static constexpr ToolEntry s_tools[] = {{ToolFamily::View, ColorSelectTool, MakeTool<CColorSelectTool>},
        {ToolFamily::View, DragTool, MakeTool<CDragTool>}};

    explicit TestPalette(const CDIBPtr& picture = MakePicture({160, 120}))
        : TestEditView({.tools = s_tools}, picture)
    {
        pane.resize(326, 760);
        pane.show();
    }

    static CDIBPtr Plain(const QColor& colour)
    {
        QImage image(160, 120, QImage::Format_RGB32);
        image.fill(colour);
        return FromQImage(image);
    }

    template<typename Widget = QAbstractButton>
    Widget& Find(const char* name)
    {
        return FindShown<Widget>(pane, name);
    }
    void Slide(const char* name, double value)
    {
        Find<CValueControl>(name).SetValueByUser(value, CValueControl::Settled::Yes);
    }
    void Add(AdjustmentType type)
    {
        session.Layers().AddAdjustmentLayer(CAdjustmentLayerFactory::CreateByType(type));
        pane.Refresh();
    }
    template<typename Kind = CAdjustmentLayerSettings>
    const Kind& Settings() const
    {
        return static_cast<const Kind&>(*Document().GetAdjustmentLayerSettings(Document().GetSelectedLayerIndex()));
    }
    [[nodiscard]] QColor Result() const { return ToQImage(Flattened()).pixelColor(80, 60); }

    CLayerPalette pane{session};
};

} // namespace orv
