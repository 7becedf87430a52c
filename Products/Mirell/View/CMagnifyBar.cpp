#include "Products/Mirell/View/CMagnifyBar.h"

#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"

#include <QCheckBox>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int LeastPower = 10, GreatestPower = 200; // in tenths

} // namespace

CMagnifyBar::CMagnifyBar(CImageViewWnd& view, COptions& options, QWidget* frame)
    : CMirellDockingControlBar(999, Id, frame)
    , m_view(view)
    , m_options(options)
{
}

void CMagnifyBar::OnFirstShow()
{
    auto* content = new QWidget(this);
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(Look::PaneMargin, 8, Look::PaneMargin, 10);
    column->setSpacing(8);
    m_docked = new MagnifyWindow(m_view, MagnifyWindow::Kind::Docked, content);
    m_docked->setMinimumSize(240, 180);
    column->addWidget(m_docked, 1);

    m_power = new CMirellSpinControlAndSlider(
        Str(773, "Magnification"), {LeastPower / 10.0, GreatestPower / 10.0, 4, 1, u" ×"_s});
    m_power->SetValue(GetPower() / 10.0);
    for (const auto changed : {&CMirellSpinControlAndSlider::ValueChanging, &CMirellSpinControlAndSlider::ValueChanged})
        connect(m_power, changed, this, [this](double value) { SetPower(int(std::lround(value * 10))); });
    column->addWidget(m_power);

    auto* switches = new QHBoxLayout;
    for (const auto& [text, option] : {std::pair{716, &CViewerOptions::magnifyingGlassSmoothing},
             std::pair{817, &CViewerOptions::magnifyingGlassFixed}}) {
        auto* box = new QCheckBox(Str(text));
        box->setFocusPolicy(Qt::TabFocus); // after a click the keys still belong to the picture
        box->setChecked((*m_options.Get<CViewerOptions>().Lock()).*option);
        connect(box, &QCheckBox::toggled, this, [this, option = option](bool on) {
            (*m_options.Get<CViewerOptions>().Lock()).*option = on;
            Apply();
        });
        switches->addWidget(box);
    }
    column->addLayout(switches);
    column->addStretch();
    setWidget(content);
}

int CMagnifyBar::GetPower() const
{
    const int stored = m_options.Get<CViewerOptions>()->magnifyingGlassPower;
    return std::clamp(stored < LeastPower ? stored * 10 : stored, LeastPower, GreatestPower); // small ones are whole
}

void CMagnifyBar::SetPower(int tenths)
{
    m_options.Get<CViewerOptions>()->magnifyingGlassPower = std::clamp(tenths, LeastPower, GreatestPower);
    Apply();
}

void CMagnifyBar::StepPower(int direction)
{
    SetPower(GetPower() + direction);
    if (m_power)
        m_power->SetValue(GetPower() / 10.0);
}

void CMagnifyBar::Apply()
{
    const auto options = m_options.Get<CViewerOptions>();
    const MagnifierSettings settings{GetPower() / 10.0, options->magnifyingGlassSmoothing};
    const bool floats = !options->magnifyingGlassFixed;
    m_view.SetNeedsAllPixels(m_isShown);
    m_view.ShowMagnifier(m_isShown && floats ? std::optional(settings) : std::nullopt);
    if (!m_docked)
        return;
    m_docked->SetSettings(settings);
    m_docked->setVisible(!floats);
}

void CMagnifyBar::showEvent(QShowEvent* event)
{
    CMirellDockingControlBar::showEvent(event);
    m_isShown = true;
    Apply();
}

void CMagnifyBar::hideEvent(QHideEvent* event)
{
    CMirellDockingControlBar::hideEvent(event);
    m_isShown = false;
    Apply();
}
