#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCalendarWidget>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QRegularExpression>
#include <QToolButton>
#include <QWidgetAction>

#include <utility>

using namespace Qt::StringLiterals;
using orv::Str;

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

void CDBDateTimeCtrl::Copy() const
{
    if (!IsEmpty())
        orv::CopyDateTimeToClipboard(dateTime());
}

void CDBDateTimeCtrl::Paste()
{
    const QDateTime time = orv::DateTimeFromClipboard();
    const QDateTime wall(time.date(), time.time(), Qt::UTC);
    if (!isReadOnly() && wall.isValid() && wall > minimumDateTime() && wall <= maximumDateTime())
        setDateTime(wall);
}

void CDBDateTimeCtrl::ShowCalendar()
{
    if (isReadOnly())
        return;
    QMenu popup;
    auto* calendar = new QCalendarWidget;
    calendar->setSelectedDate(IsEmpty() ? QDate::currentDate() : date());
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        calendar->setWeekdayTextFormat(day, {});
    for (const auto& [name, icon] :
        {std::pair("qt_calendar_prevmonth", u"chevron-left"_s), {"qt_calendar_nextmonth", u"chevron-right"_s}})
        if (auto* button = calendar->findChild<QToolButton*>(QLatin1String(name)))
            button->setIcon(ThemeIcon(icon));
    auto* action = new QWidgetAction(&popup);
    action->setDefaultWidget(calendar);
    popup.addAction(action);
    const auto choose = [&](const QDate& day) {
        setDateTime(QDateTime(day, IsEmpty() ? QTime(12, 0) : time(), Qt::UTC));
        popup.close();
    };
    connect(calendar, &QCalendarWidget::clicked, this, choose);
    connect(calendar, &QCalendarWidget::activated, this, choose);
    connect(&popup, &QMenu::aboutToShow, calendar, [calendar] { calendar->setFocus(); });
    popup.exec(mapToGlobal(QPoint(0, height())));
}

void CDBDateTimeCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    menu.addAction(Str(59148, "&Copy the date"), this, &CDBDateTimeCtrl::Copy)->setEnabled(!IsEmpty());
    menu.addAction(Str(59149, "&Paste a date"), this, &CDBDateTimeCtrl::Paste)->setEnabled(!isReadOnly());
    menu.addAction(Str(59150, "Choose a &day…"), this, &CDBDateTimeCtrl::ShowCalendar)->setEnabled(!isReadOnly());
    menu.exec(event->globalPos());
}

void CDBDateTimeCtrl::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Copy))
        return Copy();
    if (event->matches(QKeySequence::Paste))
        return Paste();
    if (event->key() == Qt::Key_Down && event->modifiers() & Qt::AltModifier)
        return ShowCalendar();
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
    const QChar letter = event->text().isEmpty() ? QChar() : event->text().at(0);
    if (!isReadOnly() && letter.isPrint())
        return TypeLetter(letter, event);
    if (event->key() != Qt::Key_Shift) // belongs to the colon that follows
        m_typed.clear();
    QDateTimeEdit::keyPressEvent(event);
}

void CDBDateTimeCtrl::TypeLetter(QChar letter, QKeyEvent* event)
{
    const bool isAllSelected = lineEdit()->selectedText() == text();
    if (isAllSelected || currentSectionIndex() != m_lastSection)
        m_typed.clear();
    const bool hasMovedOn = !m_typed.isEmpty() && std::exchange(m_hasMovedOn, false);
    if (hasMovedOn && !letter.isLetterOrNumber()) {
        m_typed += letter;
        return; // people type the dot after a complete number, too: it would skip the next one
    }
    if (letter.isDigit()) {
        if (IsEmpty())
            setDateTime(QDateTime(QDate::currentDate(), QTime(12, 0), Qt::UTC)); // something to type over
        if (isAllSelected)
            setSelectedSection(sectionAt(0));
        // A click selects nothing, and a number that is complete takes no further digit: the new one replaces it.
        const Section section = currentSection();
        if (!lineEdit()->hasSelectedText() && sectionText(section).size() == (section == YearSection ? 4 : 2))
            setSelectedSection(section);
    }
    if (m_typed.isEmpty())
        m_timeBefore = time();
    m_typed += letter;
    const int section = currentSectionIndex();
    QDateTimeEdit::keyPressEvent(event);
    m_hasMovedOn = letter.isDigit() && currentSectionIndex() != section;
    // Each number was held against the others as they stood, but a 31st may need the month that came after it.
    if (const QDate typed = GetTypedDate(); typed.isValid() && typed != date()) {
        setDateTime(QDateTime(typed, m_timeBefore, Qt::UTC));
        setSelectedSection(sectionAt(3)); // the hour
        m_hasMovedOn = true;
    }
    m_lastSection = currentSectionIndex();
}

// When all of it was typed in one go, with or without what stands between the numbers
QDate CDBDateTimeCtrl::GetTypedDate() const
{
    static const QRegularExpression partOfDate(u"[dMy]"_s), between(u"[^dMy]"_s);
    QString pattern = displayFormat().left(displayFormat().lastIndexOf(partOfDate) + 1);
    const QDate date = QDate::fromString(m_typed, QString(pattern).replace(u"dd"_s, u"d"_s).replace(u"MM"_s, u"M"_s));
    return date.isValid() ? date : QDate::fromString(m_typed, pattern.remove(between));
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
