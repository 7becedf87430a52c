#include "Common/ThemeLib/ScreenMessage.h"

#include "Common/ThemeLib/Look.h"

#include <QEvent>
#include <QLabel>
#include <QPainter>
#include <QPointer>
#include <QTimer>
#include <QVariantAnimation>

namespace {

constexpr int s_fadeMs = 250;
constexpr int s_textFlags = Qt::AlignCenter | Qt::TextWordWrap;
constexpr QMargins s_margins{16, 8, 16, 8};

class CScreenMessage : public QLabel {
public:
    explicit CScreenMessage(QWidget* over)
        : QLabel(over)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setTextFormat(Qt::PlainText);
        hide();
        over->installEventFilter(this);
        m_fade.setDuration(s_fadeMs);
        m_timeIsUp.setSingleShot(true);
        connect(&m_timeIsUp, &QTimer::timeout, this, [this] { FadeTo(0); });
        connect(&m_fade, &QVariantAnimation::valueChanged, this, [this](const QVariant& opacity) {
            m_opacity = opacity.toDouble();
            update();
        });
        connect(&m_fade, &QVariantAnimation::finished, this, [this] { setVisible(m_opacity > 0); });
    }

    void Show(const QString& text, std::chrono::milliseconds time)
    {
        setText(text);
        Place();
        if (isHidden())
            m_opacity = 0;
        show();
        raise();
        FadeTo(1);
        m_timeIsUp.start(time);
    }

protected:
    bool eventFilter(QObject* /*over*/, QEvent* event) override
    {
        if (event->type() == QEvent::Resize)
            Place();
        return false;
    }

    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        painter.setOpacity(m_opacity);
        Look::Box(painter, rect(), Look::Pane(), Look::Line(), 8);
        painter.setFont(Look::Title());
        painter.setPen(Look::Text());
        painter.drawText(rect().marginsRemoved(s_margins), s_textFlags, text());
    }

private:
    void Place()
    {
        const QRect room = parentWidget()->rect().marginsRemoved(s_margins);
        QRect place = QFontMetrics(Look::Title())
                          .boundingRect(room.marginsRemoved(s_margins), s_textFlags, text())
                          .marginsAdded(s_margins);
        place.moveCenter({room.center().x(), parentWidget()->height() * 9 / 10});
        place.moveBottom(std::min(place.bottom(), room.bottom()));
        setGeometry(place);
    }

    void FadeTo(double opacity)
    {
        m_fade.stop();
        m_fade.setStartValue(m_opacity);
        m_fade.setEndValue(opacity);
        m_fade.start();
    }

    double m_opacity = 0;
    QVariantAnimation m_fade;
    QTimer m_timeIsUp;
};

QPointer<CScreenMessage> s_message;

} // namespace

void ShowScreenMessage(QWidget* over, const QString& text, std::chrono::milliseconds time)
{
    if (!s_message || s_message->parentWidget() != over) {
        delete s_message;
        s_message = new CScreenMessage(over);
    }
    s_message->Show(text, time);
}

void HideScreenMessage(const QWidget* over)
{
    if (s_message && s_message->parentWidget() == over)
        delete s_message;
}
