#include "Common/ThemeLib/ScreenMessage.h"

#include "Common/ThemeLib/Look.h"

#include <QAccessible>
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

    [[nodiscard]] bool Is(int id) const { return !isHidden() && (id == AnyScreenMessage || id == m_id); }

    void Show(const QString& text, const QImage& picture, const ScreenMessageOptions& options)
    {
        m_id = options.id;
        m_picture = picture;
        setText(text);
        Place();
        if (isHidden() || options.fading == Fading::No)
            m_opacity = options.fading == Fading::No ? 1 : 0;
        show();
        raise();
        FadeTo(1);
        options.time.count() > 0 ? m_timeIsUp.start(options.time) : m_timeIsUp.stop();
        QAccessibleEvent alert(this, QAccessible::Alert);
        QAccessible::updateAccessibility(&alert);
    }

    void SetPicture(const QImage& picture, std::chrono::milliseconds time)
    {
        Show({}, picture, {m_id, time.count() > 0 ? time : m_timeIsUp.remainingTimeAsDuration(), Fading::No});
    }

    void FadeOut()
    {
        m_timeIsUp.stop();
        FadeTo(0);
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
        painter.drawImage(s_margins.left(), s_margins.top(), m_picture);
    }

private:
    void Place()
    {
        const QRect room = parentWidget()->rect().marginsRemoved(s_margins);
        QRect place = QFontMetrics(Look::Title())
                          .boundingRect(room.marginsRemoved(s_margins), s_textFlags, text())
                          .marginsAdded(s_margins);
        if (!m_picture.isNull())
            place.setSize(m_picture.deviceIndependentSize().toSize().grownBy(s_margins));
        place.moveCenter({room.center().x(), parentWidget()->height() * (m_picture.isNull() ? 9 : 5) / 10});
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

    int m_id = 0;
    QImage m_picture;
    double m_opacity = 0;
    QVariantAnimation m_fade;
    QTimer m_timeIsUp;
};

QPointer<CScreenMessage> s_message;

CScreenMessage& MessageOver(QWidget* over)
{
    if (!s_message || s_message->parentWidget() != over) {
        delete s_message;
        s_message = new CScreenMessage(over);
    }
    return *s_message;
}

} // namespace

void ShowScreenMessage(QWidget* over, const QString& text, const ScreenMessageOptions& options)
{
    MessageOver(over).Show(text, {}, options);
}

void ShowScreenMessage(QWidget* over, const QString& text, std::chrono::milliseconds time)
{
    ShowScreenMessage(over, text, {.time = time});
}

void ShowScreenMessageBitmap(QWidget* over, const QImage& picture, const ScreenMessageOptions& options)
{
    MessageOver(over).Show({}, picture, options);
}

void UpdateScreenMessageBitmap(int id, const QImage& picture, std::chrono::milliseconds time)
{
    if (id != AnyScreenMessage && IsScreenMessageShown(id))
        s_message->SetPicture(picture, time);
}

bool IsScreenMessageShown(int id)
{
    return s_message && s_message->Is(id);
}

void HideScreenMessage(int id, Fading fading)
{
    if (!IsScreenMessageShown(id))
        return;
    if (fading == Fading::Yes)
        s_message->FadeOut();
    else
        delete s_message;
}

void HideScreenMessage(const QWidget* over)
{
    if (s_message && s_message->parentWidget() == over)
        delete s_message;
}
