#include "Products/Mirell/View/CImageFlipperDlg.h"

#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QSignalBlocker>
#include <QSlider>
#include <QVBoxLayout>

#include <cmath>

using namespace orv;

namespace {

constexpr int Second = 1000, Minute = 60 * Second, Hour = 60 * Minute, Day = 24 * Hour;
constexpr int s_delays[] = {0, 30, 100, 500, Second, 2 * Second, 3 * Second, 4 * Second, 5 * Second, 6 * Second,
    7 * Second, 8 * Second, 9 * Second, 10 * Second, 15 * Second, 20 * Second, 30 * Second, 45 * Second, Minute,
    2 * Minute, 3 * Minute, 4 * Minute, 5 * Minute, 6 * Minute, 7 * Minute, 8 * Minute, 9 * Minute, 10 * Minute,
    20 * Minute, 30 * Minute, 40 * Minute, Hour, 2 * Hour, 4 * Hour, 8 * Hour, Day, 10 * Day};
constexpr int LastPosition = int(std::size(s_delays)) - 1, RandomOrder = 2;

} // namespace

// Of two that are equally near, the longer one.
int CImageFlipperDlg::NearestDelayPosition(int milliseconds)
{
    int position = 0;
    while (position < LastPosition
        && std::abs(s_delays[position] - milliseconds) >= std::abs(s_delays[position + 1] - milliseconds))
        ++position;
    return position;
}

QString CImageFlipperDlg::FormatDelay(int milliseconds)
{
    if (milliseconds == 0)
        return Str(1097, "No delay");
    if (milliseconds < Second)
        return {};
    const struct {
        int length, limit, one, several;
    } units[] = {{Second, Minute, TextId(1002, "second"), TextId(229305, "seconds")},
        {Minute, Hour, TextId(1004, "minute"), TextId(1005, "minutes")},
        {Hour, Day, TextId(1006, "hour"), TextId(1007, "hours")},
        {Day, std::numeric_limits<int>::max(), TextId(1008, "day"), TextId(1009, "days")}};
    const auto& unit = *std::ranges::find_if(units, [&](const auto& each) { return milliseconds < each.limit; });
    const int count = int((int64_t(milliseconds) + unit.length / 2) / unit.length);
    return QStringLiteral("%1 %2").arg(count).arg(Str(count == 1 ? unit.one : unit.several));
}

CImageFlipperDlg::CImageFlipperDlg(QWidget* owner, const LockedRefPtr<CViewerOptions>& options)
    : CMirellDialog(owner, Str(229300, "Go on by itself"), 460)
    , m_options(options)
    , m_slider(new QSlider(Qt::Horizontal))
    , m_seconds(new CMirellNumericEdit({.greatest = double(s_delays[LastPosition]) / Second,
          .value = double(options->ssFlipDelay) / Second,
          .decimals = 2,
          .unit = Str(229302, " s")}))
    , m_inWords(Note({}))
    , m_order(new QComboBox)
{
    auto* const page = new CFormPage;
    Body()->addWidget(page);
    m_slider->setRange(0, LastPosition);
    m_slider->setPageStep(3);
    page->AddRow(Str(229301, "Each picture"), m_slider);
    page->AddRow(Str(229303, "Seconds"), m_seconds, 130);
    page->AddRow({}, m_inWords);
    m_order->addItems({Str(122719, "Forward"), Str(122720, "Backward"), Str(122721, "Random")});
    m_order->setCurrentIndex(std::clamp<int>(options->ssSequenceMode, 0, RandomOrder));
    page->AddRow(Str(122718, "Order"), m_order);
    m_wraps = page->AddCheck(Str(122724, "Start again at the end"), options->ssWrap);
    m_playsAudio = page->AddCheck(Str(229304, "Play what was spoken about a picture"), options->ssPlayAudio);
    SetAction(Str(122727, "Start"));

    connect(m_slider, &QSlider::valueChanged, this,
        [this](int position) { m_seconds->setValue(double(s_delays[position]) / Second); });
    connect(m_seconds, &CMirellNumericEdit::valueChanged, this, &CImageFlipperDlg::ShowDelay);
    ShowDelay();
}

int CImageFlipperDlg::GetDelay() const
{
    return int(std::lround(m_seconds->value() * Second));
}

void CImageFlipperDlg::ShowDelay()
{
    const QSignalBlocker blocker(m_slider);
    m_slider->setValue(NearestDelayPosition(GetDelay()));
    m_inWords->setText(FormatDelay(GetDelay()));
}

void CImageFlipperDlg::accept()
{
    m_options->ssFlipDelay = GetDelay();
    m_options->ssSequenceMode = m_order->currentIndex();
    m_options->ssWrap = m_wraps->isChecked();
    m_options->ssPlayAudio = m_playsAudio->isChecked();
    m_options->Save();
    CMirellDialog::accept();
}
