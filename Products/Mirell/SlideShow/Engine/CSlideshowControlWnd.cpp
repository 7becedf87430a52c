#include "Products/Mirell/SlideShow/Engine/CSlideshowControlWnd.h"

#include "Common/ThemeLib/Icons/DrawIcon.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SlideShow/Engine/CD3DSlideShow.h"

#include <QGraphicsOpacityEffect>
#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPropertyAnimation>
#include <QSlider>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int HideDelayMs = 1500;
constexpr int FadeMs = 210;
constexpr int BarHeight = 56;
constexpr int BarWidth = 720;
constexpr int IconSize = 20;

} // namespace

CSlideshowControlWnd::CSlideshowControlWnd(CD3DSlideShow& show)
    : QWidget(&show)
    , m_show(show)
{
    setCursor(Qt::ArrowCursor);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(20, 0, 12, 0);
    row->setSpacing(6);
    const auto button = [&](const QString& icon, const QString& tip, auto action) {
        auto* made = new QToolButton;
        made->setAutoRaise(true);
        made->setIconSize({IconSize, IconSize});
        made->setFixedSize(36, 36);
        made->setFocusPolicy(Qt::NoFocus); // keys belong to the show
        Show(made, icon, tip);
        connect(made, &QToolButton::clicked, this, action);
        row->addWidget(made);
        return made;
    };

    m_counter = new QLabel;
    m_counter->setMinimumWidth(90);
    row->addWidget(m_counter);
    row->addStretch();
    button(u"skip-start-fill"_s, Str(122710, "Previous picture"), [this] { m_show.Previous(); });
    m_play = button(u"pause-fill"_s, Str(122713, "Pause"), [this] { m_show.TogglePlaying(); });
    button(u"skip-end-fill"_s, Str(122711, "Next picture"), [this] { m_show.Next(); });
    row->addStretch();
    m_repeat
        = button(u"repeat"_s, Str(32042, "Repeat is on"), [this] { m_show.SetRepeat(!m_show.GetSettings().repeat); });
    m_random = button(u"shuffle"_s, Str(32044, "Random order is on"),
        [this] { m_show.SetRandomOrder(m_show.GetSettings().order != SlideOrder::Random); });
    m_mute = button(u"volume-up"_s, Str(32046, "Mute"), [this] { m_show.Sound().SetMute(!m_show.Sound().IsMuted()); });
    m_repeat->setCheckable(true);
    m_random->setCheckable(true);

    m_speed = new QSlider(Qt::Horizontal);
    m_speed->setRange(1, SlideShowSettings::MostSeconds);
    m_speed->setMinimumWidth(120);
    m_speed->setFixedWidth(110);
    m_speed->setToolTip(Str(32048, "Seconds per picture"));
    m_speed->setAccessibleName(Str(32048, "Seconds per picture"));
    m_speed->setFocusPolicy(Qt::NoFocus);
    connect(m_speed, &QSlider::valueChanged, this, [this](int seconds) { m_show.SetDisplayDuration(seconds * 1000); });
    row->addSpacing(8);
    row->addWidget(m_speed);
    m_seconds = new QLabel;
    m_seconds->setMinimumWidth(36);
    row->addWidget(m_seconds);
    button(u"x-lg"_s, Str(32036, "Close"), [this] { m_show.End(); });

    m_opacity = new QGraphicsOpacityEffect(this);
    m_opacity->setOpacity(0);
    setGraphicsEffect(m_opacity);
    m_fade = new QPropertyAnimation(m_opacity, "opacity", this);
    m_fade->setDuration(FadeMs);
    connect(m_fade, &QPropertyAnimation::finished, this, [this] { setVisible(m_opacity->opacity() > 0); });
    connect(&show, &CD3DSlideShow::Changed, this, &CSlideshowControlWnd::Refresh);
    Refresh();
    hide();
}

void CSlideshowControlWnd::Place()
{
    const int width = std::min(BarWidth, m_show.width());
    setGeometry((m_show.width() - width) / 2, m_show.height() * 9 / 10 - BarHeight, width, BarHeight);
}

bool CSlideshowControlWnd::TakeKey(int key)
{
    switch (key) {
    case Qt::Key_R:
        m_repeat->click();
        break;
    case Qt::Key_S:
        m_random->click();
        break;
    case Qt::Key_M:
        m_mute->click();
        break;
    case Qt::Key_1:
        m_show.SetDisplayDuration(2000);
        break;
    case Qt::Key_2:
        m_show.SetDisplayDuration(3000);
        break;
    case Qt::Key_3:
        m_show.SetDisplayDuration(6000);
        break;
    default:
        return false;
    }
    ShowBar(); // so that people see what they did
    return true;
}

void CSlideshowControlWnd::Refresh()
{
    const SlideShowSettings& settings = m_show.GetSettings();
    m_counter->setText(u"%1 / %2"_s.arg(m_show.GetPosition() + 1).arg(m_show.GetItemCount()));
    Show(m_play, m_show.IsPlaying() ? u"pause-fill"_s : u"play-fill"_s,
        Str(m_show.IsPlaying() ? TextId(122713, "Pause") : TextId(122712, "Play")));
    m_play->setVisible(!settings.isManual || m_show.Sound().HasSound());
    m_repeat->setChecked(settings.repeat);
    m_repeat->setToolTip(Str(settings.repeat ? TextId(32042, "Repeat is on") : TextId(32043, "Repeat is off")));
    m_random->setChecked(settings.order == SlideOrder::Random);
    m_random->setToolTip(
        Str(m_random->isChecked() ? TextId(32044, "Random order is on") : TextId(32045, "Random order is off")));
    m_mute->setVisible(m_show.Sound().HasSound());
    Show(m_mute, m_show.Sound().IsMuted() ? u"volume-mute"_s : u"volume-up"_s,
        Str(m_show.Sound().IsMuted() ? TextId(32047, "Unmute") : TextId(32046, "Mute")));
    m_repeat->setAccessibleName(m_repeat->toolTip());
    m_random->setAccessibleName(m_random->toolTip());
    const QSignalBlocker onlyShown(m_speed);
    const int seconds = m_show.GetDisplayMs() / 1000;
    m_speed->setValue(seconds);
    m_speed->setVisible(!settings.isManual);
    m_seconds->setText(Str(122714, "%1 s").arg(seconds));
    m_seconds->setVisible(!settings.isManual);
}

void CSlideshowControlWnd::Show(QToolButton* button, const QString& icon, const QString& tip)
{
    QIcon drawn;
    for (const auto& [state, role] : {std::pair(QIcon::Off, QPalette::WindowText), {QIcon::On, QPalette::Link}}) {
        QPixmap picture
            = DrawIcon(icon, (QSizeF(IconSize, IconSize) * devicePixelRatioF()).toSize(), palette().color(role));
        picture.setDevicePixelRatio(devicePixelRatioF());
        drawn.addPixmap(picture, QIcon::Normal, state);
    }
    button->setIcon(drawn);
    button->setToolTip(tip);
    button->setAccessibleName(tip);
}

void CSlideshowControlWnd::FadeTo(double opacity)
{
    m_fade->stop();
    m_fade->setStartValue(m_opacity->opacity());
    m_fade->setEndValue(opacity);
    m_fade->start();
}

void CSlideshowControlWnd::ShowBar()
{
    m_hideTimer.start(HideDelayMs, this);
    if (isVisible() && m_fade->endValue().toDouble() > 0)
        return;
    show();
    FadeTo(1);
}

void CSlideshowControlWnd::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_hideTimer.timerId())
        return QWidget::timerEvent(event);
    if (underMouse() || !m_show.GetSettings().autoHide)
        return;
    m_hideTimer.stop();
    FadeTo(0);
}

void CSlideshowControlWnd::mouseReleaseEvent(QMouseEvent* event)
{
    event->accept(); // between the buttons: no next slide
}

void CSlideshowControlWnd::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    QColor fill = palette().color(QPalette::Window);
    fill.setAlpha(235);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(palette().color(QPalette::Light));
    painter.setBrush(fill);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), BarHeight / 2.0, BarHeight / 2.0);
}
