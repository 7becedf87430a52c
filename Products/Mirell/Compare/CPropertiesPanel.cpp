#include "Products/Mirell/Compare/CPropertiesPanel.h"

#include "Common/RImage/View/MagnifyWindow.h"
#include "Common/RImage/View/SurveyWindow.h"
#include "Common/Settings/CCompareOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/HistogramDisplay.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Compare/CCImageView.h"
#include "Products/Mirell/Compare/Commands.h"
#include "Products/Mirell/Controls/CPropertyList.h"
#include "Products/Mirell/PictureView/CSurveyBar.h"

#include <QCheckBox>
#include <QSplitter>
#include <QTabWidget>
#include <QVBoxLayout>

using orv::CCompareOptions;
using orv::Str;

namespace {

constexpr int s_leastPower = 10, s_greatestPower = 200; // in tenths

QVBoxLayout* MakePage(QWidget*& page)
{
    page = new QWidget;
    auto* const column = new QVBoxLayout(page);
    column->setContentsMargins(Look::PaneMargin, 8, Look::PaneMargin, 10);
    column->setSpacing(8);
    return column;
}

} // namespace

CPropertiesPanel::CPropertiesPanel(CCImageView& view, orv::COptions& options, QWidget* frame)
    : CMirellDockingControlBar(Cmd::OnePicturePane, frame)
    , m_view(view)
    , m_options(options)
{
}

void CPropertiesPanel::OnFirstShow()
{
    m_list = new mirell::CPropertyList;
    m_histogram = new HistogramDisplay;
    auto* const tabs = new QTabWidget;
    tabs->setDocumentMode(true);
    QWidget* tones = nullptr;
    MakePage(tones)->addWidget(m_histogram);
    tabs->addTab(tones, Str(1000, "Histogram"));
    tabs->addTab(MakeNavigator(), Str(1001, "Navigator"));
    tabs->addTab(MakeMagnifier(), Str(999, "Magnifier"));
    auto* const rows = new QSplitter(Qt::Vertical);
    rows->setChildrenCollapsible(false);
    rows->addWidget(m_list);
    rows->addWidget(tabs);
    rows->setStretchFactor(0, 3);
    rows->setStretchFactor(1, 2);
    rows->setSizes({300, 200});
    rows->setMinimumWidth(280);
    setWidget(rows);
    ApplyChannels();
}

QWidget* CPropertiesPanel::MakeNavigator()
{
    QWidget* page = nullptr;
    QVBoxLayout* const column = MakePage(page);
    column->addWidget(new orv::SurveyWindow(m_view, page), 1);
    column->addWidget(MakeZoomSlider(m_view, CZoomSlider::List::Hidden, page), 0, Qt::AlignHCenter);
    return page;
}

QWidget* CPropertiesPanel::MakeMagnifier()
{
    QWidget* page = nullptr;
    QVBoxLayout* const column = MakePage(page);
    auto* const glass = new orv::MagnifyWindow(m_view, orv::MagnifyWindow::Kind::Docked, page);
    glass->setMinimumSize(240, 80);
    column->addWidget(glass, 1);

    const auto options = m_options.Get<CCompareOptions>();
    const int stored = options->magnifyingGlassPower; // small ones are whole
    auto* const power = new CMirellSpinControlAndSlider(
        Str(773, "Magnification"), {s_leastPower / 10.0, s_greatestPower / 10.0, 4, 1, QStringLiteral(" ×")});
    power->SetValue(std::clamp(stored < s_leastPower ? stored * 10 : stored, s_leastPower, s_greatestPower) / 10.0);
    column->addWidget(power);
    auto* const smooth = new QCheckBox(Str(716, "Smooth"));
    smooth->setChecked(options->magnifyingGlassSmoothing);
    auto* const fromActualSize = new QCheckBox(Str(268257, "From actual size"));
    fromActualSize->setToolTip(Str(268258, "Enlarges the picture's own pixels, whatever the zoom"));
    auto* const switches = new QHBoxLayout;
    switches->addWidget(smooth);
    switches->addWidget(fromActualSize);
    switches->addStretch();
    column->addLayout(switches);

    const auto apply = [=] {
        options->magnifyingGlassPower = int(std::lround(power->GetValue() * 10));
        options->magnifyingGlassSmoothing = smooth->isChecked();
        glass->SetSettings({power->GetValue(), smooth->isChecked(), fromActualSize->isChecked()});
    };
    for (const auto changed : {&CMirellSpinControlAndSlider::ValueChanging, &CMirellSpinControlAndSlider::ValueChanged})
        connect(power, changed, this, apply);
    for (const QCheckBox* const box : {smooth, fromActualSize})
        connect(box, &QCheckBox::toggled, this, apply);
    apply();
    return page;
}

void CPropertiesPanel::ShowTexts(const ComparedTexts& texts)
{
    if (!m_list)
        return;
    mirell::CPropertyList::Group general{Str(12076, "General"), {}}, metadata{Str(12078, "Metadata"), {}};
    for (const ComparedText& text : texts)
        (text.isMetadata ? metadata : general).rows.push_back({text.name, text.value});
    m_list->Show({general, metadata});
}

void CPropertiesPanel::ShowTones(const orv::ImageHistogram& histogram)
{
    if (m_histogram)
        m_histogram->SetHistogram(histogram);
}

void CPropertiesPanel::ApplyChannels()
{
    if (!m_histogram)
        return;
    const auto options = m_options.Get<CCompareOptions>().Lock();
    m_histogram->SetChannels(
        options->compareHistRed, options->compareHistGreen, options->compareHistBlue, options->compareHistGrey);
}

void CPropertiesPanel::showEvent(QShowEvent* event)
{
    CMirellDockingControlBar::showEvent(event);
    m_view.SetNeedsAllPixels(true); // the magnifier shows them
    Q_EMIT Shown();
}

void CPropertiesPanel::hideEvent(QHideEvent* event)
{
    CMirellDockingControlBar::hideEvent(event);
    m_view.SetNeedsAllPixels(false);
}
