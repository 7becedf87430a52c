#include "Common/ThemeLib/Controls/CMirellStaticCustomWordWrap.h"

#include <QPainter>

CMirellStaticCustomWordWrap::CMirellStaticCustomWordWrap(QWidget* parent)
    : QLabel(parent)
{
    setTextFormat(Qt::PlainText);
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Minimum);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void CMirellStaticCustomWordWrap::SetBreakCharacters(const QString& characters)
{
    m_breaks = characters;
    updateGeometry();
    update();
}

QStringList CMirellStaticCustomWordWrap::GetLines(int width) const
{
    const QFontMetrics metrics = fontMetrics();
    const auto fits = [&](QStringView part) { return metrics.horizontalAdvance(part.toString()) <= width; };
    QStringList lines;
    for (QStringView rest = text(); !rest.isEmpty();) {
        qsizetype last = 0, lastBreak = 0; // how much of it fits
        for (qsizetype end = 1; end <= rest.size() && (fits(rest.first(end)) || end == 1); ++end) {
            last = end;
            if (m_breaks.contains(rest[end - 1]))
                lastBreak = end;
        }
        if (last < rest.size() && lastBreak > 0)
            last = lastBreak;
        else if (last < rest.size() && rest[last - 1].isHighSurrogate())
            ++last;
        lines << rest.first(last).toString();
        rest = rest.sliced(last);
    }
    return lines;
}

int CMirellStaticCustomWordWrap::heightForWidth(int width) const
{
    return std::max(1, static_cast<int>(GetLines(width).size())) * fontMetrics().lineSpacing();
}

QSize CMirellStaticCustomWordWrap::sizeHint() const
{
    return {fontMetrics().averageCharWidth() * 30, fontMetrics().lineSpacing()};
}

QSize CMirellStaticCustomWordWrap::minimumSizeHint() const
{
    return {fontMetrics().averageCharWidth() * 8, fontMetrics().lineSpacing()};
}

void CMirellStaticCustomWordWrap::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, foregroundRole()));
    QRect line(0, 0, width(), fontMetrics().lineSpacing());
    for (const QString& text : GetLines(width())) {
        painter.drawText(line, static_cast<int>(alignment() & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter, text);
        line.translate(0, line.height());
    }
}
