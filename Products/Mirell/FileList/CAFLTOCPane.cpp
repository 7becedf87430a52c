#include "Products/Mirell/FileList/CAFLTOCPane.h"

#include "Common/ThemeLib/List/CTOCWnd.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr auto s_widthName = "TOCPaneWidth"_L1, s_autoHideName = "TOCPaneAutoHide"_L1;
constexpr int s_usualWidth = 210, s_leastWidth = 110, s_largestWidth = 600;
constexpr int s_revealMs = 400, s_watchMs = 1200, s_slideMs = 140;

} // namespace

CAFLTOCPane::CAFLTOCPane(GroupingListView* list, orv::RegKey settings, QWidget* parent)
    : QWidget(parent)
    , m_settings(std::move(settings))
    , m_content(new QWidget(this))
    , m_pin(IconButton(u"pin-angle"_s, Str(122121, "Hide until the pointer rests on it"), 20, 12))
    , m_openWidth(
          std::clamp(static_cast<int>(m_settings.GetDWORD(s_widthName, s_usualWidth)), s_leastWidth, s_largestWidth))
    , m_autoHide(m_settings.GetDWORD(s_autoHideName, 0) != 0)
{
    setObjectName(u"AFLTOCPane"_s);
    setCursor(Qt::SplitHCursor); // of the strip, which is all that the content leaves
    m_content->setCursor(Qt::ArrowCursor);

    auto* title = new QLabel(Str(194, "Groups"));
    title->setFont(Look::Small());
    QToolButton* close = IconButton(u"x-lg"_s, Str(122122, "Close"), 20, 10);
    auto* caption = new QHBoxLayout;
    caption->setContentsMargins(14, Look::Step, Look::Step, Look::Step);
    caption->setSpacing(0);
    caption->addWidget(title, 1);
    caption->addWidget(m_pin);
    caption->addWidget(close);
    auto* column = new QVBoxLayout(m_content);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addLayout(caption);
    column->addWidget(new CTOCWnd(list, m_content));

    m_slide.setDuration(s_slideMs);
    connect(&m_slide, &QVariantAnimation::valueChanged, this,
        [this](const QVariant& width) { setFixedWidth(width.toInt()); });
    connect(m_pin, &QToolButton::clicked, this, [this] { SetAutoHide(!m_autoHide); });
    connect(close, &QToolButton::clicked, this, &CAFLTOCPane::CloseClicked);
    setFixedWidth(GetLayoutWidth());
    ShowPin();
}

int CAFLTOCPane::GetLayoutWidth() const
{
    return m_autoHide ? StripWidth : m_openWidth;
}

void CAFLTOCPane::SetAutoHide(bool autoHide)
{
    m_autoHide = autoHide;
    m_settings.SetDWORD(s_autoHideName, autoHide);
    ShowPin();
    SlideTo(GetLayoutWidth());
    Q_EMIT LayoutWidthChanged();
}

void CAFLTOCPane::ShowPin()
{
    m_pin->setIcon(ThemeIcon(m_autoHide ? u"pin"_s : u"pin-angle"_s));
    m_pin->setToolTip(
        Str(m_autoHide ? TextId(122120, "Keep open") : TextId(122121, "Hide until the pointer rests on it")));
    m_pin->setAccessibleName(m_pin->toolTip());
}

void CAFLTOCPane::Reveal()
{
    SlideTo(m_openWidth);
    m_watchLeave.start(s_watchMs, this);
}

void CAFLTOCPane::SlideTo(int width)
{
    m_slide.stop();
    const QSignalBlocker quiet(m_slide); // it would announce where the last slide ended
    m_slide.setStartValue(this->width());
    m_slide.setEndValue(width);
    m_slide.start();
}

void CAFLTOCPane::enterEvent(QEnterEvent* /*event*/)
{
    if (m_autoHide)
        m_reveal.start(s_revealMs, this);
}

void CAFLTOCPane::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_reveal.timerId()) {
        m_reveal.stop();
        if (underMouse())
            Reveal();
    } else if (!underMouse() && !isAncestorOf(QApplication::focusWidget())) {
        m_watchLeave.stop();
        SlideTo(GetLayoutWidth());
    }
}

void CAFLTOCPane::mouseMoveEvent(QMouseEvent* event)
{
    m_slide.stop();
    const int largest = std::clamp(parentWidget()->width() / 2, s_leastWidth, s_largestWidth);
    m_openWidth = std::clamp(event->pos().x() + StripWidth / 2, s_leastWidth, largest);
    setFixedWidth(m_openWidth);
    m_watchLeave.start(s_watchMs, this);
    Q_EMIT LayoutWidthChanged();
}

void CAFLTOCPane::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    m_settings.SetDWORD(s_widthName, static_cast<uint32_t>(m_openWidth));
    Reveal();
}

// The content keeps its width and comes in from the left.
void CAFLTOCPane::resizeEvent(QResizeEvent* /*event*/)
{
    m_content->setGeometry(width() - m_openWidth, 0, m_openWidth - StripWidth, height());
}

void CAFLTOCPane::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::Pane());
    painter.fillRect(width() - 1, 0, 1, height(), Look::Gap());
    if (width() == StripWidth)
        Look::Box(painter, QRect(2, height() / 2 - 20, 3, 40), Look::Track(), {}, 1.5);
}
