#include "Products/Mirell/Player/CPlayerBar.h"

#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Player/Playback/CPlayback.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int Height = 44, MostWidth = 720, Beside = 12, LeastForTime = 240;

void SetButton(QToolButton& button, const QString& icon, const QString& tip)
{
    if (button.toolTip() == tip)
        return;
    button.setIcon(ThemeIcon(icon));
    button.setToolTip(tip);
    button.setAccessibleName(tip);
}

CMirellFancySlider* MakeSlider(const QString& name)
{
    auto* slider = new CMirellFancySlider;
    slider->SetResetOnRightClick(false);
    slider->setFocusPolicy(Qt::NoFocus);
    slider->setToolTip(name);
    slider->setAccessibleName(name);
    return slider;
}

} // namespace

QString DescribePlayTime(double seconds)
{
    const int all = int(seconds);
    const auto two = [](int number) { return QString::number(number).rightJustified(2, u'0'); };
    return all < 3600 ? u"%1:%2"_s.arg(all / 60).arg(two(all % 60))
                      : u"%1:%2:%3"_s.arg(all / 3600).arg(two(all / 60 % 60), two(all % 60));
}

CPlayerBar::CPlayerBar(PlayerPlace place, QWidget* parent)
    : QWidget(parent)
    , m_place(place)
    , m_controls(new QWidget(this))
    , m_problem(new QWidget(this))
{
    setCursor(Qt::ArrowCursor);
    auto* column = new QHBoxLayout(this);
    column->setContentsMargins(8, 0, 8, 0);
    column->addWidget(m_controls);
    column->addWidget(m_problem);
    m_problem->hide();

    auto* row = new QHBoxLayout(m_controls);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(6);
    const auto button = [&](const QString& icon, const QString& tip, auto signal) {
        QToolButton* made = IconButton(icon, tip, 32, 18);
        made->setFocusPolicy(Qt::NoFocus); // keys belong to the film, or to the list
        connect(made, &QToolButton::clicked, this, signal);
        row->addWidget(made);
        return made;
    };
    m_play = button(u"play-fill"_s, Str(168001, "Play"), &CPlayerBar::PlayClicked);
    m_position = MakeSlider(Str(168003, "Position"));
    connect(m_position, &CValueControl::ValueChanging, this, [this](double seconds) {
        m_isSeeking = true;
        Q_EMIT Sought(seconds);
    });
    connect(m_position, &CValueControl::ValueChanged, this, [this](double seconds) {
        m_isSeeking = false;
        Q_EMIT Sought(seconds);
    });
    row->addWidget(m_position, 1);
    m_time = new QLabel;
    row->addWidget(m_time);
    m_mute = button(u"volume-up"_s, Str(168004, "Mute"), &CPlayerBar::MuteClicked);
    if (place == PlayerPlace::Window) {
        m_volume = MakeSlider(Str(168006, "Volume"));
        m_volume->SetRange(0, 100, 100, 5);
        m_volume->setFixedWidth(80);
        for (const auto signal : {&CValueControl::ValueChanging, &CValueControl::ValueChanged})
            connect(m_volume, signal, this, [this](double percent) { Q_EMIT VolumeChanged(percent / 100); });
        row->addWidget(m_volume);
        button(u"fullscreen"_s, Str(168007, "Full screen"), &CPlayerBar::FullScreenClicked);
    }

    row = new QHBoxLayout(m_problem);
    row->setContentsMargins(8, 0, 0, 0);
    m_reason = new QLabel;
    m_reason->setTextFormat(Qt::PlainText);
    m_reason->setWordWrap(true);
    row->addWidget(m_reason, 1);
    QPushButton* open = PushButton(Str(168008, "Open with its program"));
    connect(open, &QPushButton::clicked, this, &CPlayerBar::OpenClicked);
    row->addWidget(open);
}

void CPlayerBar::Show(const CPlayback& playback)
{
    m_problem->hide();
    m_controls->show();
    const double length = playback.GetLength(), now = playback.GetPosition();
    playback.IsPlaying() ? SetButton(*m_play, u"pause-fill"_s, Str(168002, "Pause"))
                         : SetButton(*m_play, u"play-fill"_s, Str(168001, "Play"));
    m_time->setText(
        length > 0 ? u"%1 / %2"_s.arg(DescribePlayTime(now), DescribePlayTime(length)) : DescribePlayTime(now));
    m_position->setEnabled(length > 0);
    if (m_isSeeking)
        return;
    m_position->SetRange(0, std::max(length, 0.1), now, 0.1); // a double click changes nothing
    m_position->SetPageStep(10);
    m_position->SetValue(now);
}

void CPlayerBar::ShowVolume(double volume, bool isMuted)
{
    isMuted ? SetButton(*m_mute, u"volume-mute"_s, Str(168005, "Sound on"))
            : SetButton(*m_mute, u"volume-up"_s, Str(168004, "Mute"));
    if (m_volume)
        m_volume->SetValue(volume * 100);
}

void CPlayerBar::ShowProblem(const QString& text)
{
    m_reason->setText(text);
    setAccessibleDescription(text);
    m_controls->hide();
    m_problem->show();
    Place();
    show();
}

void CPlayerBar::Place()
{
    const QSize film = parentWidget()->size();
    const int width = std::min(MostWidth, film.width() - 2 * Beside);
    const int height = IsProblem() ? std::max(Height, layout()->heightForWidth(width)) : Height;
    m_time->setVisible(width > LeastForTime);
    setGeometry((film.width() - width) / 2, film.height() - height - Beside, width, height);
}

// Between the buttons a click isn't one on the film.
void CPlayerBar::mousePressEvent(QMouseEvent* event)
{
    event->accept();
}

void CPlayerBar::mouseReleaseEvent(QMouseEvent* event)
{
    event->accept();
}

void CPlayerBar::mouseDoubleClickEvent(QMouseEvent* event)
{
    event->accept();
}

void CPlayerBar::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    QColor fill = Look::Pane();
    fill.setAlpha(235);
    Look::Box(painter, rect(), fill, Look::Line(), 8);
}
