#include "Products/Mirell/Print/Pages/PrintTexts.h"

#include "Common/Utils/QtValues.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QTextLayout>

namespace {

// Left, centre or right, also of the nine places of a caption.
Qt::Alignment AlignmentOf(int align)
{
    constexpr std::array alignments{Qt::AlignLeft, Qt::AlignHCenter, Qt::AlignRight};
    return alignments[size_t(align % 3)];
}

double LayOut(QTextLayout& layout, const PrintTextStyle& style, int width)
{
    QTextOption option(AlignmentOf(style.text.align));
    option.setWrapMode(style.wrap == PrintWrap::Words ? QTextOption::WrapAtWordBoundaryOrAnywhere
            : style.wrap == PrintWrap::Anywhere       ? QTextOption::WrapAnywhere
                                                      : QTextOption::NoWrap);
    layout.setTextOption(option);
    double y = 0;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLeadingIncluded(true);
        line.setLineWidth(std::max(width, 1));
        line.setPosition({0, y});
        y += line.height();
    }
    layout.endLayout();
    return y;
}

QString WithLineEnds(QString words)
{
    return words.replace(u'\n', QChar::LineSeparator);
}

// What the last line says that there is room for: that the text goes on.
QString GetLastLine(const QTextLayout& layout, const QTextLine& line, int width)
{
    const QString rest = layout.text().mid(line.textStart()).trimmed();
    const qsizetype end = rest.indexOf(QChar::LineSeparator);
    const QString words = end < 0 ? rest : rest.left(end) + u'…';
    return QFontMetricsF(layout.font()).elidedText(words, Qt::ElideRight, width);
}

} // namespace

QFont ToQFont(const PrintFont& font, double dotsPerInch)
{
    constexpr double PointsInInch = 72;
    QFont result(font.family);
    result.setPixelSize(std::max(qRound(font.points * dotsPerInch / PointsInInch), 1));
    result.setWeight(QFont::Weight(font.weight));
    result.setItalic(font.isItalic);
    result.setUnderline(font.isUnderlined);
    result.setStrikeOut(font.isStruckOut);
    result.setHintingPreference(QFont::PreferNoHinting); // lines end at the same word in every size
    return result;
}

int GetTextHeight(const PrintTextStyle& style, const QString& words, int width)
{
    const QFont font = ToQFont(style.text.font, style.dotsPerInch);
    if (style.text.hasFixedLines)
        return int(std::ceil(style.text.lines * QFontMetricsF(font).lineSpacing()));
    QTextLayout layout(WithLineEnds(words), font);
    return int(std::ceil(LayOut(layout, style, width)));
}

void DrawPrintText(QPainter& painter, const PrintTextStyle& style, const QString& words, const QRect& place)
{
    QTextLayout layout(WithLineEnds(words), ToQFont(style.text.font, style.dotsPerInch));
    LayOut(layout, style, place.width());
    painter.setPen(orv::ToQColor(style.text.colour));
    const auto fits = [&](const QTextLine& line) {
        constexpr double Rounding = 1;
        return line.y() + line.height() <= place.height() + Rounding;
    };
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        if (i + 1 == layout.lineCount() || fits(layout.lineAt(i + 1))) {
            line.draw(&painter, place.topLeft());
            continue;
        }
        QTextLayout last(GetLastLine(layout, line, place.width()), layout.font());
        LayOut(last, {style.text, style.dotsPerInch, PrintWrap::Never}, place.width());
        last.lineAt(0).draw(&painter, place.topLeft() + QPointF(0, line.y()));
        break;
    }
}
