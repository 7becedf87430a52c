#include "Products/Mirell/Compare/CCompareMenu.h"

#include "Common/ThemeLib/Look.h"

#include <QPainter>

using namespace Qt::StringLiterals;

CCompareMenu::CCompareMenu(QWidget* parent)
    : QWidget(parent)
{
    setFont(Look::Small());
}

void CCompareMenu::SetTexts(const ComparedTexts& texts, const std::vector<bool>& differ, bool withNames)
{
    m_text.clear();
    m_bold.clear();
    QTextCharFormat bold;
    bold.setFontWeight(QFont::DemiBold);
    bold.setForeground(Look::Text());
    for (size_t i = 0; i < texts.size(); ++i) {
        if (texts[i].value.isEmpty())
            continue;
        if (!m_text.isEmpty())
            m_text += u"   "_s;
        if (withNames && texts[i].isMetadata)
            m_text += texts[i].name + u": "_s;
        // One that is broken isn't torn from its unit.
        const QString value = QString(texts[i].value).simplified().replace(u' ', QChar::Nbsp);
        if (differ[i])
            m_bold.append({int(m_text.size()), int(value.size()), bold});
        m_text += value;
    }
    setAccessibleName(m_text);
    updateGeometry();
    update();
}

int CCompareMenu::Break(QTextLayout& layout, int width) const
{
    QTextOption centred(Qt::AlignHCenter);
    centred.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(centred);
    layout.setFormats(m_bold);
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
