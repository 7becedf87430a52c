#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Wheels/CBrightnessSelector.h"
#include "Common/UIControls/Wheels/CColorWheelControl.h"
#include "Common/UIControls/Wheels/CToneWheelControl.h"
#include "tools/control-gallery/Scenes.h"

#include <QGridLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

// What chooses and tints colours.
QWidget* MakeWheelScene()
{
    auto* ranges = new CColorWheelControl;
    ranges->Load({{.HueRangeX = .5f, .HueRangeY = .7f, .Smoothness = 50, .SatRangeLow = .3f, .SatRangeHigh = .85f}, {},
        {.HueRangeX = .2f, .HueRangeY = .4f}});
    ranges->Wheel()->SetMarker(.1);
    auto* tones = new CToneWheelControl(Qt::Horizontal);
    tones->SetTones({{{.6, .45, .4}, {}, {.1, .7, .65}}});
    auto *brightness = new CBrightnessSelector, *inverted = new CBrightnessSelector;
    brightness->SetMarker(110);
    inverted->SetRange({40, 90, 150, 220});
    inverted->SetInverted(true);
    auto* off = new CColorWheel;
    off->setEnabled(false);
    off->setFixedSize(140, 140);

    auto* window = new QWidget;
    auto* grid = new QGridLayout(window);
    grid->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    grid->setHorizontalSpacing(32);
    grid->addWidget(Heading(u"Colour ranges"_s), 0, 0);
    grid->addWidget(ranges, 1, 0, 3, 1);
    grid->addWidget(Heading(u"Tones"_s), 0, 1);
    grid->addWidget(tones, 1, 1, 1, 2);
    grid->addWidget(brightness, 2, 1);
    grid->addWidget(inverted, 3, 1);
    grid->addWidget(off, 2, 2, 2, 1);
    window->resize(940, 400);
    return window;
}
