#include "Products/Mirell/Compare/CCompareMenu.h"

#include "Common/ThemeLib/Look.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr QChar s_joiner(0x2060); // no line ends here

// Lines break between the fields.
QString Unbroken(const QString& text)
{
    QString joined = text.simplified().replace(u' ', QChar::Nbsp);
    for (const QChar sign : {u'-', u'/'})
        joined.replace(sign, QString(sign) + s_joiner);
    return joined;
}

} // namespace

CCompareMenu::CCompareMenu(QWidget* parent)
    : QWidget(parent)
{
    setFont(Look::Small());
}

void CCompareMenu::SetTexts(const ComparedTexts& texts, const std::vector<bool>& differ, bool withNames)
{
    m_text.clear();
    m_bold.clear();
    for (size_t i = 0; i < texts.size(); ++i) {
        if (texts[i].value.isEmpty())
            continue;
        if (!m_text.isEmpty())
            m_text += u"   "_s;
        const bool tellsItsName = texts[i].value.startsWith(texts[i].name); // "ISO 100"
        if (withNames && texts[i].isMetadata && !tellsItsName)
            m_text += Unbroken(texts[i].name + u":"_s) + QChar::Nbsp;
        const QString value = Unbroken(texts[i].value);
        if (differ[i])
            m_bold.push_back({int(m_text.size()), int(value.size()), {}});
        m_text += value;
    }
    setAccessibleName(QString(m_text).replace(QChar::Nbsp, u' ').remove(s_joiner));
    updateGeometry();
    update();
}

int CCompareMenu::Break(QTextLayout& layout, int width) const
{
    QTextOption centred(Qt::AlignHCenter);
    centred.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(centred);
    QList<QTextLayout::FormatRange> formats = m_bold;
    for (QTextLayout::FormatRange& range : formats) {
        range.format.setFontWeight(QFont::DemiBold);
        range.format.setForeground(Look::Text()); // of the theme of now
    }
    layout.setFormats(formats);
    layout.beginLayout();
    qreal height = 0;
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        line.setPosition({0, height});
        height += line.height();
    }
    layout.endLayout();
    return int(std::ceil(height));
}

int CCompareMenu::heightForWidth(int width) const
{
    QTextLayout layout(m_text, font());
    return Break(layout, std::max(width - 2 * Look::PaneMargin, 1)) + 2 * Look::Step;
}

void CCompareMenu::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.setPen(Look::Dim());
    QTextLayout layout(m_text, font(), this);
    Break(layout, std::max(width() - 2 * Look::PaneMargin, 1));
    layout.draw(&painter, {double(Look::PaneMargin), double(Look::Step)});
}
