#include "Common/PImage/CDIBFactory.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Controls/CZoomSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/AngleControl.h"
#include "Common/UIControls/CHistogramMarker.h"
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

QLayout* Bands(const char* kind)
{
    auto* bands = new QHBoxLayout;
    bands->setSpacing(0);
    double value = 40;
    for (const std::string color : {"Red", "Orange", "Yellow", "Green", "Aqua", "Blue", "Purple", "Magenta"}) {
        auto* band = new CMirellSpinControlAndSlider(
            QString::fromStdString(color), {.least = -100}, CMirellSpinControlAndSlider::Style::Upright);
        band->Slider()->SetChannel(color + kind);
        band->Slider()->SetHighlighted(color == "Green");
        band->SetValue(value -= 20);
        bands->addWidget(band);
    }
    return bands;
}

QLayout* Fields()
{
    auto* automatic = new CMirellColorButton(u"Border"_s, {});
    automatic->SetAutomatic(Qt::black, u"Automatic"_s);
    auto* hue = new CMirellColorButton(u"Hue"_s, Qt::cyan);
    auto* text = new CMirellColorButton(u"Text colour"_s, QColor(0xD9822B));
    text->UseRecentColors();
    hue->UseHuePopup();
    auto* number = new CMirellNumericEdit(
        {.least = -50, .greatest = 50, .value = 12.5, .decimals = 2, .unit = u" cm"_s, .explainsRange = true});
    number->setAccessibleName(u"Width"_s);
    auto *angle = new AngleControl, *vector = new AngleControl(AngleControl::Kind::Vector);
    angle->SetAngle(45);
    vector->SetAngle(315);

    auto* grid = new QGridLayout;
    grid->setSpacing(8);
    int cell = 0;
    for (QWidget* widget : std::initializer_list<QWidget*>{text, hue, automatic, angle, vector, number}) {
        grid->addWidget(widget, cell / 3, cell % 3, Qt::AlignLeft);
        ++cell;
    }
    return grid;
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
    auto* opacity = Line(u"Opacity of the whole layer"_s, {.standard = 100, .unit = u"%"_s, .increment = 5}, 80);
    opacity->Slider()->SetTrackGradient(TrackGradient::Checkered);
    sliders->addWidget(opacity);
    auto* radius = new CMirellSpinControlAndSlider(
        u"Radius"_s, {.least = 1, .greatest = 500, .standard = 40}, CMirellSpinControlAndSlider::Style::RowWithArrows);
    radius->Slider()->SetLogarithmic();
    sliders->addWidget(radius);
    auto* disabled = Line(u"Disabled"_s, {}, 30);
    disabled->setEnabled(false);
    sliders->addWidget(disabled);
    sliders->addSpacing(20);
    auto* zoom = new CZoomSlider;
    zoom->SetZoom(66);
    sliders->addWidget(zoom, 0, Qt::AlignLeft);
    sliders->addSpacing(20);
    sliders->addLayout(Fields());
    sliders->addStretch();
    columns->addLayout(sliders, 1);

    const orv::ImageHistogram histogram(SamplePicture());
    auto* pictures = new QVBoxLayout;
    pictures->setSpacing(Look::Step);
    auto* display = new HistogramDisplay;
    display->SetHistogram(histogram);
    auto* curve = new CurveControl;
    curve->SetHistogram(histogram, orv::ImageHistogram::Luminance);
    curve->SetPoints({{0, 0}, {.25, .18}, {.7, .78}, {1, 1}});
    pictures->addWidget(Heading(u"Histogram"_s));
    display->setFixedHeight(display->sizeHint().height());
    display->SetStrip(orv::ImageHistogram::Luminance);
    display->setContentsMargins(CHistogramMarker::HistogramMargins);
    auto* levels = new CHistogramMarker;
    levels->SetLevels(20, 230, 1.2);
    pictures->addWidget(display);
    pictures->addWidget(levels);
    pictures->addSpacing(12);
    pictures->addWidget(Heading(u"Curve"_s));
    curve->setFixedHeight(curve->sizeHint().height());
    pictures->addWidget(curve);
    pictures->addStretch();
    columns->addLayout(pictures, 1);

    auto* hues = new CurveControl(CurveControl::Kind::HueSaturation);
    hues->SetPoints({{0, .5}, {.3, .7}, {.6, .35}, {1, .5}});
    hues->SetMarker(.45);
    hues->setFixedHeight(140);
    auto* colors = new QVBoxLayout;
    colors->setSpacing(Look::RowGap);
    colors->addWidget(Heading(u"Colours"_s));
    colors->addLayout(Bands("Sat"));
    colors->addLayout(Bands("Bright"));
    colors->addWidget(hues);
    colors->addStretch();
    columns->addLayout(colors, 1);
    window->resize(1080, 480);
    return window;
}
