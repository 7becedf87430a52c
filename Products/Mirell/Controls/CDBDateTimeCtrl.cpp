#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int TextMargin = 4;
constexpr int TextIndent = TextMargin - 2; // a QLineEdit has two more

} // namespace

CDBDateTimeCtrl::CDBDateTimeCtrl(QWidget* parent)
    : QDateTimeEdit(parent)
{
    setTimeSpec(Qt::UTC);                                                   // a camera's clock knows no time zone
    setMinimumDateTime(QDateTime(QDate(1701, 1, 1), QTime(0, 0), Qt::UTC)); // stands for none
    setMaximumDateTime(QDateTime(QDate(2399, 12, 31), QTime(23, 59), Qt::UTC));
    // Nobody looks for the second, and some languages would need two lines for it.
    setDisplayFormat(orv::GetDateTimePattern(orv::DateTimePart::Both).remove(u":ss"_s));
    setButtonSymbols(NoButtons);
    setAttribute(Qt::WA_Hover);
    setFixedHeight(Look::RowHeight);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    setSpecialValueText(u" "_s);
    connect(this, &QDateTimeEdit::dateTimeChanged, this, &CDBDateTimeCtrl::TimeChanged);
}

void CDBDateTimeCtrl::ShowAsField()
{
    m_isField = true;
    setFixedHeight(Look::ControlHeight);
}

void CDBDateTimeCtrl::ShowSeconds()
{
    QString pattern = orv::GetDateTimePattern(orv::DateTimePart::Both);
    if (!pattern.contains(u"ss"_s))
        pattern.replace(u"mm"_s, u"mm:ss"_s);
    setDisplayFormat(pattern);
}

void CDBDateTimeCtrl::SetEmptyText(const QString& text)
{
    m_emptyText = text;
    update();
}

void CDBDateTimeCtrl::SetTime(orv::FileTime time)
{
    const QSignalBlocker blocker(this);
    const QDateTime value = orv::ToQDateTime(time);
    setDateTime(value.isValid() ? value.toUTC() : minimumDateTime());
}

orv::FileTime CDBDateTimeCtrl::GetTime() const
{
    return IsEmpty() ? orv::FileTime::None : orv::ToFileTime(dateTime());
}

void CDBDateTimeCtrl::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Escape:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: // of the page
        interpretText();
        event->ignore();
        return;
    case Qt::Key_Delete:
        setDateTime(minimumDateTime());
        return;
    default:
        break;
    }
    if (!isReadOnly() && !event->text().isEmpty() && event->text().at(0).isDigit()) {
        if (IsEmpty())
            setDateTime(QDateTime(QDate::currentDate(), QTime(12, 0), Qt::UTC)); // something to type over
        // A click selects nothing, and a number that is complete takes no further digit: the new one replaces it.
        const Section section = currentSection();
        if (!lineEdit()->hasSelectedText() && sectionText(section).size() == (section == YearSection ? 4 : 2))
            setSelectedSection(section);
    }
    QDateTimeEdit::keyPressEvent(event);
}

void CDBDateTimeCtrl::resizeEvent(QResizeEvent* event)
{
    QDateTimeEdit::resizeEvent(event);
    lineEdit()->setGeometry(rect().adjusted(TextIndent, 0, -TextIndent, 0)); // as the texts above and below
}

void CDBDateTimeCtrl::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    if (!isReadOnly() && (m_isField || underMouse() || hasFocus()))
        Look::Box(painter, rect(), Look::Field(), hasFocus() ? Look::Accent() : Look::FieldLine());
    if (IsEmpty()) {
        painter.setPen(palette().placeholderText().color());
        painter.drawText(rect().adjusted(TextMargin, 0, 0, 0), Qt::AlignVCenter, m_emptyText);
    }
}
