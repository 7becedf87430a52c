#include "Common/ThemeLib/Controls/CMirellLabel.h"

#include <QHelpEvent>
#include <QStylePainter>
#include <QToolTip>

CMirellLabel::CMirellLabel(const QString& text, Qt::TextElideMode elide, QWidget* parent)
    : QLabel(text, parent)
    , m_elide(elide)
{
    setTextFormat(Qt::PlainText);
}

void CMirellLabel::SetFlashText(bool flashes)
{
    flashes ? m_flash.start(500, this) : m_flash.stop();
    m_isDark = false;
    update();
}

QString CMirellLabel::GetShownText() const
{
    return fontMetrics().elidedText(text(), m_elide, contentsRect().width(), buddy() ? Qt::TextShowMnemonic : 0);
}

QSize CMirellLabel::minimumSizeHint() const
{
    return QLabel::minimumSizeHint().boundedTo({40, QWIDGETSIZE_MAX});
}

bool CMirellLabel::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip || !toolTip().isEmpty() || GetShownText() == text())
        return QLabel::event(event);
    const QString whole = buddy() ? text().remove(u'&') : text();
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), whole, this);
    return true;
}

void CMirellLabel::paintEvent(QPaintEvent* /*event*/)
{
    if (m_isDark)
        return;
    const int flags = static_cast<int>(QStyle::visualAlignment(layoutDirection(), alignment())) | Qt::TextSingleLine
        | (buddy() ? Qt::TextShowMnemonic : 0);
    QStylePainter(this).drawItemText(contentsRect(), flags, palette(), isEnabled(), GetShownText(), foregroundRole());
}

void CMirellLabel::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_flash.timerId())
        return QLabel::timerEvent(event);
    m_isDark = !m_isDark;
    update();
}
