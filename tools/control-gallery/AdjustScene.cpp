#include "Common/PImage/CDIBFactory.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Controls/CZoomSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/CurveControl.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "tools/control-gallery/Scenes.h"

#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// A picture with some of everything.
orv::CDIBPtr SamplePicture()
{
    orv::CDIBPtr picture = orv::CDIBFactory::GetInstance()->GetDIB(256, 256, 24);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x)
            picture->SetPixel24(x, y,
                {static_cast<uint8_t>((x + y) / 3), static_cast<uint8_t>(60 + x * y / 500),
                    static_cast<uint8_t>(x / 2 + 90)});
    return picture;
}

CMirellSpinControlAndSlider* Line(const QString& caption, const CMirellSpinControlAndSlider::Range& range, double value)
{
    auto* line = new CMirellSpinControlAndSlider(caption, range);
    line->SetValue(value);
    return line;
}

} // namespace

// What adjusts pictures.
QWidget* MakeAdjustScene()
{
    auto* window = new QWidget;
    auto* columns = new QHBoxLayout(window);
    columns->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    columns->setSpacing(40);

    auto* sliders = new QVBoxLayout;
    sliders->setSpacing(0);
    sliders->addWidget(Heading(u"Adjustments"_s));
    sliders->addSpacing(8);
    sliders->addWidget(Line(u"Exposure"_s, {.least = -4, .greatest = 4, .decimals = 2}, 0.35));
    sliders->addWidget(Line(u"Contrast"_s, {.least = -100}, -24));
    sliders->addWidget(Line(u"Untouched"_s, {.least = -100}, 0));
    sliders->addWidget(Line(u"Fill light"_s, {}, 40));
    sliders->addWidget(Line(u"Rotation"_s, {.least = -45, .greatest = 45, .decimals = 1, .unit = u"°"_s}, 3.5));
    auto* warmth = Line(u"Warmth"_s, {.least = -100}, 20);
    warmth->Slider()->SetTrackGradient(TrackGradient::BlueToYellow);
    sliders->addWidget(warmth);
    auto* hue = Line(u"Hue"_s, {.greatest = 360}, 200);
    hue->Slider()->SetTrackGradient(TrackGradient::Hue);
    sliders->addWidget(hue);
    auto* disabled = Line(u"Disabled"_s, {}, 30);
    disabled->setEnabled(false);
    sliders->addWidget(disabled);
    sliders->addSpacing(20);
    auto* zoom = new CZoomSlider;
    zoom->SetZoom(66);
    sliders->addWidget(zoom, 0, Qt::AlignLeft);
    sliders->addStretch();
    columns->addLayout(sliders, 1);

    const orv::ImageHistogram histogram(SamplePicture());
    auto* pictures = new QVBoxLayout;
    auto* display = new HistogramDisplay;
    display->SetHistogram(histogram);
    auto* curve = new CurveControl;
    curve->SetHistogram(histogram, orv::ImageHistogram::Luminance);
    curve->SetPoints({{0, 0}, {.25, .18}, {.7, .78}, {1, 1}});
    pictures->addWidget(Heading(u"Histogram"_s));
    display->setFixedHeight(display->sizeHint().height());
    pictures->addWidget(display);
    pictures->addSpacing(12);
    pictures->addWidget(Heading(u"Curve"_s));
    curve->setFixedHeight(curve->sizeHint().height());
    pictures->addWidget(curve);
    pictures->addStretch();
    columns->addLayout(pictures, 1);
    window->resize(760, 420);
    return window;
}
