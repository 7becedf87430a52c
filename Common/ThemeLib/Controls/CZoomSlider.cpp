#include "Common/ThemeLib/Controls/CZoomSlider.h"

#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/Controls/TypedNumber.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QLocale>
#include <QToolButton>

#include <array>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// The curve between the place of the knob, 0 to 2, and the zoom as a share of half the greatest one.
double PlaceOf(double zoom)
{
    return std::log((zoom + 0.0046) / 0.6) / 3.05 + 1.6;
}
double ZoomAt(double place)
{
    return std::exp((place - 1.6) * 3.05) * 0.6 - 0.0046;
}

double Rounded(double zoom)
{
    if (zoom > 1000)
        return std::round(zoom / 100) * 100;
    if (zoom > 200)
        return std::round(zoom / 10) * 10;
    return std::round(zoom);
}

constexpr std::array s_listed{2, 3, 5, 7, 10, 15, 20, 25, 30, 33, 50, 66, 70, 100, 150, 200, 300, 400, 500, 700, 1000,
    1500, 2000, 3000, 5000, 7000, 10'000, 15'000};

} // namespace

double CZoomSliderCtrl::ShareOf(double zoom) const
{
    const double half = Greatest() / 2, first = PlaceOf(Least() / half);
    return std::clamp((PlaceOf(zoom / half) - first) / (2 - first), 0., 1.);
}

double CZoomSliderCtrl::ValueAt(double share) const
{
    const double half = Greatest() / 2, first = PlaceOf(Least() / half);
    if (share >= 1)
        return Greatest();
    return std::clamp(Rounded(ZoomAt(std::lerp(first, 2., share)) * half), Least(), Greatest());
}

CZoomSlider::CZoomSlider(QWidget* parent, List list)
    : QWidget(parent)
    , m_slider(new CZoomSliderCtrl)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(2);
    const auto addButton = [&](const QString& icon, int text, int direction) {
        QToolButton* button = IconButton(icon, orv::Str(text), 24, 14);
        button->setAutoRepeat(true);
        connect(button, &QToolButton::clicked, this, [this, direction] { Step(direction); });
        row->addWidget(button);
    };
    addButton(u"zoom-out"_s, orv::TextId(114010, "Zoom out"), -1);
    row->addWidget(m_slider);
    addButton(u"zoom-in"_s, orv::TextId(114011, "Zoom in"), +1);
    m_slider->setFixedWidth(110);
    m_slider->setAccessibleName(orv::Str(114012, "Zoom"));

    if (list == List::Shown) {
        m_list = new QComboBox;
        LetType(*m_list); // "40" isn't to become "400%"
        FixTextWidth(m_list, 78);
        m_list->setAccessibleName(orv::Str(114012, "Zoom"));
        connect(m_list, &QComboBox::textActivated, this, &CZoomSlider::TakeTyped);
        connect(m_list->lineEdit(), &QLineEdit::editingFinished, this, [this] {
            if (m_list->lineEdit()->isModified()) // 98% may be 97.6
                TakeTyped(m_list->currentText());
        });
        row->addWidget(m_list);
    }
    for (const auto changed : {&CValueControl::ValueChanging, &CValueControl::ValueChanged})
        connect(m_slider, changed, this, [this](double zoom) {
            ShowZoom();
            Q_EMIT ZoomChanged(zoom);
        });
    SetRange(2, 10'000);
}

void CZoomSlider::SetRange(int least, int greatest)
{
    m_slider->SetRange(least, greatest, 100);
    if (!m_list)
        return;
    m_list->clear();
    for (const int percent : s_listed)
        if (percent >= least && percent <= greatest)
            m_list->addItem(QLocale().toString(percent) + QLocale().percent());
    ShowZoom();
}

void CZoomSlider::SetZoom(double percent)
{
    m_slider->SetValue(percent);
    ShowZoom();
}

void CZoomSlider::ShowZoom()
{
    if (m_list)
        m_list->setEditText(QLocale().toString(GetZoom(), 'f', 0) + QLocale().percent());
}

void CZoomSlider::Step(int direction)
{
    constexpr double factor = 1.1;
    const double before = GetZoom();
    const double next = Rounded(direction > 0 ? before * factor : before / factor);
    SetZoom(next == before ? before + direction : next);
    if (GetZoom() != before)
        Q_EMIT ZoomChanged(GetZoom());
}

void CZoomSlider::keyPressEvent(QKeyEvent* event) // what the list leaves over
{
    if (event->key() == Qt::Key_Escape)
        ShowZoom(); // takes the typing back
    QWidget::keyPressEvent(event);
}

void CZoomSlider::TakeTyped(const QString& text)
{
    const double before = GetZoom();
    if (const auto zoom = ReadTypedNumber(text, {.decimals = 2}).GetValue(); zoom >= m_slider->Least())
        m_slider->SetValue(*zoom);
    ShowZoom();
    if (GetZoom() != before)
        Q_EMIT ZoomChanged(GetZoom());
}
