#include "Products/Mirell/EditDrawing/CColorPaletteControlBar.h"

#include "Common/ThemeLib/Color/CAdvancedColorPickerCtrl.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"
#include "Products/Mirell/EditDrawing/Commands.h"

#include <QBoxLayout>

using namespace orv;

CColorPaletteControlBar::CColorPaletteControlBar(QWidget* frame)
    : CMirellDockingControlBar(Cmd::ColourPane, frame)
{
}

void CColorPaletteControlBar::OnFirstShow()
{
    using Picker = CAdvancedColorPickerCtrl;
    auto* const content = new QWidget;
    auto* const row = new QHBoxLayout(content);
    row->setContentsMargins(Look::PaneMargin, Look::PaneMargin, Look::PaneMargin, Look::PaneMargin);
    auto *const plane = new Picker(Picker::Shape::Plane), *const bar = new Picker(Picker::Shape::Bar);
    plane->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    plane->setMinimumSize(110, 68);
    bar->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Ignored);

    CDrawingColours* const colours = &CDrawingColours::Instance();
    const auto show = [=](const Hsv& colour) {
        plane->SetHsv(colour);
        bar->SetHsv(colour);
    };
    const auto follow = [=] {
        const QColor colour = colours->Get(DrawingColour::Foreground);
        if (plane->GetHsv().ToColor().rgb() != colour.rgb())
            show(plane->GetHsv().With(colour));
    };
    for (Picker* picker : {plane, bar}) {
        picker->SetChannel(Hsv::Value);
        row->addWidget(picker);
        connect(picker, &Picker::Picked, this, [=](Hsv colour) {
            if (picker == plane && colour.parts[Hsv::Value] == 0) // every hue of black is black
                colour.parts[Hsv::Value] = 1;
            show(colour);
            colours->Set(DrawingColour::Foreground, colour.ToColor());
        });
    }
    connect(colours, &CDrawingColours::Changed, this, follow);
    follow();
    setWidget(content);
}
