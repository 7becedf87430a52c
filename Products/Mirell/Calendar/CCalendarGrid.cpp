#include "Products/Mirell/Calendar/CCalendarGrid.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Calendar/CCalendarCache.h"
#include "Products/Mirell/Calendar/CCalendarDateInfoCache.h"
#include "Products/Mirell/Calendar/CCalendarPictures.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CThumbnailInfoTips.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"

#include <QHelpEvent>
#include <QLocale>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QToolTip>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int s_titleHeight = 24, s_headHeight = 24, s_cellGap = 8;
constexpr size_t s_samples = 4;
constexpr int s_longestJumpList = 60; // each way

} // namespace

struct CCalendarGrid::Kind {
    CalendarMode mode;
    CalendarUnit cell, part;
    int columns, rows; // of parts in a cell
    bool isDownwards;  // the next part stands below
    QSize least;       // size of a cell
    int tallestPart;
};

const CCalendarGrid::Kind& CCalendarGrid::KindOf(CalendarMode mode)
{
    static constexpr int any = 10000;
    static const Kind kinds[] = {
        {CalendarMode::Year, CalendarUnit::Year, CalendarUnit::Month, 4, 3, false, {190, 132}, 36},
        {CalendarMode::Month, CalendarUnit::Month, CalendarUnit::Day, 7, 6, false, {190, 200}, 30},
        {CalendarMode::Day, CalendarUnit::Day, CalendarUnit::Hour, 4, 6, true, {190, 200}, 30},
        {CalendarMode::PhotoMonth, CalendarUnit::Month, CalendarUnit::Day, 7, 6, false, {any, any}, any},
    };
    return *std::ranges::find(kinds, mode, &Kind::mode);
}

QString DescribeRange(const CalendarRange& range, bool uses24Hours)
{
    CalendarRanges one;
    one.Add(range);
    return DescribeDateRange(one.ToDates().front(), uses24Hours);
}

QString DescribeCount(int files)
{
    return u"%1 %2"_s.arg(
        QLocale().toString(files), Str(files == 1 ? orv::TextId(1107, "file") : orv::TextId(1108, "files")));
}

CCalendarGrid::CCalendarGrid(CalendarMode mode, const CalendarParts& parts, QWidget* parent)
    : CThemedControl(parent)
    , m_kind(KindOf(mode))
    , m_parts(parts)
{
    setAccessibleName(Str(986, "Calendar"));
    setMouseTracking(true);
    setAcceptDrops(mode == CalendarMode::PhotoMonth);
    connect(&parts.counts, &CCalendarCache::Changed, this, &CCalendarGrid::FollowCounts);
    connect(&parts.choice, &CCalendarChoice::Changed, this, [this] { ShowNewValue(); });
    if (mode == CalendarMode::PhotoMonth)
        connect(&parts.pictures, &CCalendarPictures::Changed, this, qOverload<>(&QWidget::update));
    m_first = StartOf(m_kind.cell, ToHour(QDate::currentDate()));
    ApplyOptions();
}

CCalendarGrid::~CCalendarGrid()
{
    m_port.Close();
}

void CCalendarGrid::ApplyOptions()
{
    const int start = m_parts.browser.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarStartOfWeek;
    m_firstDayOfWeek = start >= 0 && start < 7 ? start : QLocale().firstDayOfWeek() % 7;
    m_uses24Hours = Uses24Hours(*m_parts.browser.GetOptions());
    update();
}

// ---- Places

void CCalendarGrid::Arrange()
{
    const CalendarRange span = m_parts.counts.GetSpan();
    const int cells = span.IsEmpty() ? 1 : CountUnits(m_kind.cell, span.first, span.end - 1) + 1;
    m_columns = std::clamp(width() / m_kind.least.width(), 1, cells);
    m_rows = std::clamp((height() + s_cellGap) / m_kind.least.height(), 1, (cells + m_columns - 1) / m_columns);
    m_first = Clamp(m_isPlaced || span.IsEmpty() ? m_first : span.end - 1);
    WantPictures();
    update();
    Q_EMIT Scrolled();
}

void CCalendarGrid::FollowCounts()
{
    if (isVisible())
        Arrange();
}

void CCalendarGrid::resizeEvent(QResizeEvent* event)
{
    CThemedControl::resizeEvent(event);
    Arrange();
}

void CCalendarGrid::showEvent(QShowEvent* event)
{
    CThemedControl::showEvent(event);
    Arrange();
}

// Never further than the first and the last pictures.
CalendarHour CCalendarGrid::Clamp(CalendarHour first) const
{
    const CalendarRange span = m_parts.counts.GetSpan();
    const CalendarHour wanted = StartOf(m_kind.cell, first), least = StartOf(m_kind.cell, span.first);
    return span.IsEmpty()
        ? wanted
        : std::clamp(wanted, least, std::max(least, AddUnits(m_kind.cell, span.end - 1, 1 - m_columns * m_rows)));
}

void CCalendarGrid::ShowFrom(CalendarHour first)
{
    m_first = Clamp(first);
    m_isPlaced = true;
    WantPictures();
    update();
    Q_EMIT Scrolled();
}

void CCalendarGrid::Reveal(const CalendarRange& range)
{
    const int cells = m_columns * m_rows;
    if (range.first < m_first)
        ShowFrom(range.first);
    else if (range.first >= AddUnits(m_kind.cell, m_first, cells))
        ShowFrom(AddUnits(m_kind.cell, range.first, 1 - cells));
}

void CCalendarGrid::Scroll(int cells)
{
    ShowFrom(AddUnits(m_kind.cell, m_first, cells));
}

void CCalendarGrid::WantPictures()
{
    if (m_kind.mode != CalendarMode::PhotoMonth || !isVisible())
        return;
    std::vector<CalendarHour> days;
    const CalendarRange month = RangeOf(CalendarUnit::Month, m_first);
    for (CalendarHour day = month.first; day < month.end; day += 24)
        if (m_parts.counts.GetCount(RangeOf(CalendarUnit::Day, day)) > 0)
            days.push_back(day);
    m_parts.pictures.Want(days, GetPartRect(0, 0, 0).size() * devicePixelRatioF());
}

int CCalendarGrid::GetFirstColumn(CalendarHour cell) const
{
    return m_kind.part == CalendarUnit::Day ? (ToDate(cell).dayOfWeek() - m_firstDayOfWeek + 7) % 7 : 0;
}

bool CCalendarGrid::HasHalves() const
{
    return m_kind.part == CalendarUnit::Hour && !m_uses24Hours;
}

int CCalendarGrid::GetHeadHeight() const
{
    return m_kind.part == CalendarUnit::Day || HasHalves() ? s_headHeight : 0;
}

QRect CCalendarGrid::GetCellRect(int index) const
{
    const int left = index % m_columns * width() / m_columns, right = (index % m_columns + 1) * width() / m_columns;
    const int tall = IsSingle() ? height() : height() / m_rows;
    return {left, index / m_columns * tall, right - left, tall};
}

QRect CCalendarGrid::GetPartsRect(int index) const
{
    QRect parts = GetCellRect(index).adjusted(s_cellGap, GetHeadHeight(), -s_cellGap, -s_cellGap);
    if (!IsSingle())
        parts.setTop(parts.top() + s_titleHeight);
    parts.setHeight(std::min(parts.height(), m_kind.rows * m_kind.tallestPart));
    return parts;
}

QRect CCalendarGrid::GetPartRect(int index, int column, int row) const
{
    const QRect all = GetPartsRect(index);
    const int left = column * all.width() / m_kind.columns, right = (column + 1) * all.width() / m_kind.columns;
    const int top = row * all.height() / m_kind.rows, bottom = (row + 1) * all.height() / m_kind.rows;
    return {all.left() + left, all.top() + top, right - left, bottom - top};
}

// A month that stands alone also shows the days around it.
std::optional<CalendarHour> CCalendarGrid::GetPartAt(CalendarHour cell, int column, int row) const
{
    const int place = m_kind.isDownwards ? column * m_kind.rows + row : row * m_kind.columns + column;
    const CalendarHour part = AddUnits(m_kind.part, cell, place - GetFirstColumn(cell));
    const bool isInside = StartOf(m_kind.cell, part) == StartOf(m_kind.cell, cell);
    return isInside || (IsSingle() && m_kind.mode == CalendarMode::Month) ? std::optional(part) : std::nullopt;
}

CCalendarGrid::Hit CCalendarGrid::HitTest(QPoint point) const
{
    for (int index = 0; index < m_columns * m_rows; ++index) {
        if (!GetCellRect(index).contains(point))
            continue;
        const CalendarHour cell = AddUnits(m_kind.cell, m_first, index);
        const QRect parts = GetPartsRect(index);
        if (point.x() < parts.left() || point.x() > parts.right())
            return {};
        const int column = std::min((point.x() - parts.left()) * m_kind.columns / parts.width(), m_kind.columns - 1);
        if (point.y() < parts.top() - GetHeadHeight())
            return {Hit::Title, cell, 0, QRect(parts.left(), GetCellRect(index).top(), parts.width(), s_titleHeight)};
        if (point.y() < parts.top())
            return {Hit::Column, HasHalves() && column >= 2 ? cell + 12 : cell, column,
                QRect(parts.left(), parts.top() - s_headHeight, parts.width(), s_headHeight)};
        for (int row = 0; row < m_kind.rows; ++row)
            if (const QRect rect = GetPartRect(index, column, row); rect.contains(point))
                if (const auto part = GetPartAt(cell, column, row))
                    return {Hit::Part, *part, column, rect};
    }
    return {};
}

QRect CCalendarGrid::RectOfCaption(const QString& text) const
{
    for (int index = 0; index < m_columns * m_rows; ++index) {
        const CalendarHour cell = AddUnits(m_kind.cell, m_first, index);
        if (!IsSingle() && GetTitle(cell) == text)
            return {GetCellRect(index).topLeft(), QSize(GetCellRect(index).width(), s_titleHeight)};
        for (int place = 0; place < m_kind.columns * m_kind.rows; ++place) {
            const int column = place % m_kind.columns, row = place / m_kind.columns;
            if (const auto part = GetPartAt(cell, column, row);
                part && DescribeRange(RangeOf(m_kind.part, *part), m_uses24Hours) == text)
                return GetPartRect(index, column, row);
        }
    }
    return {};
}

QString CCalendarGrid::GetTitle(CalendarHour cell) const
{
    return DescribeRange(RangeOf(m_kind.cell, cell));
}

int CCalendarGrid::CountFiles(CalendarHour cell) const
{
    return m_parts.counts.GetCount(RangeOf(m_kind.cell, cell));
}

QString CCalendarGrid::GetValueText() const
{
    QStringList chosen;
    int files = 0;
    for (const CalendarRange& range : m_parts.choice.Get()) {
        chosen << DescribeRange(range, m_uses24Hours);
        files += m_parts.counts.GetCount(range);
    }
    return chosen.isEmpty() ? QString() : u"%1: %2"_s.arg(chosen.join(u", "), DescribeCount(files));
}

// ---- Painting

void CCalendarGrid::PaintControl(QPainter& painter)
{
    painter.fillRect(rect(), Look::Pane());
    if (m_parts.counts.GetSpan().IsEmpty()) {
        painter.setPen(Look::Dim());
        const auto state = m_parts.counts.GetState();
        if (state != CCalendarCache::State::Reading)
            painter.drawText(rect().adjusted(12, 12, -12, -12), Qt::AlignCenter | Qt::TextWordWrap,
                state == CCalendarCache::State::Failed ? Str(169100, "The catalog can't be read at the moment.")
                                                       : Str(1159, "There are no files with a date."));
        return;
    }
    const CalendarRanges chosen = m_press.what == Hit::Nothing ? m_parts.choice.Get() : GetDragged(m_now);
    for (int index = 0; index < m_columns * m_rows; ++index)
        DrawCell(painter, index, chosen);
}

void CCalendarGrid::DrawHead(QPainter& painter, int index) const
{
    const QRect parts = GetPartsRect(index);
    const CalendarHour cell = AddUnits(m_kind.cell, m_first, index);
    if (!IsSingle()) {
        const QRect title(parts.left() + 4, GetCellRect(index).top(), parts.width() - 8, s_titleHeight);
        if (const int count = CountFiles(cell); count > 0) {
            painter.setFont(Look::Small());
            painter.setPen(Look::Dim());
            painter.drawText(title, Qt::AlignRight | Qt::AlignVCenter, QLocale().toString(count));
        }
        painter.setFont(Look::Strong());
        painter.setPen(Look::Text());
        painter.drawText(title, Qt::AlignLeft | Qt::AlignVCenter, GetTitle(cell));
    }
    painter.setFont(Look::Small());
    painter.setPen(Look::Dim());
    const QRect head(parts.left(), parts.top() - GetHeadHeight(), parts.width(), GetHeadHeight());
    if (HasHalves()) {
        const QRect half(head.topLeft(), QSize(head.width() / 2, head.height()));
        painter.drawText(half, Qt::AlignCenter, QLocale().amText());
        painter.drawText(half.translated(half.width(), 0), Qt::AlignCenter, QLocale().pmText());
    }
    for (int column = 0; m_kind.part == CalendarUnit::Day && column < 7; ++column) {
        const QRect day = GetPartRect(index, column, 0);
        const int weekday = (column + m_firstDayOfWeek + 6) % 7 + 1; // 7 is Sunday
        painter.drawText(QRect(day.left(), head.top(), day.width(), head.height()), Qt::AlignCenter,
            QLocale().standaloneDayName(weekday, day.width() > 60 ? QLocale::LongFormat : QLocale::NarrowFormat));
    }
}

void CCalendarGrid::DrawCell(QPainter& painter, int index, const CalendarRanges& chosen) const
{
    DrawHead(painter, index);
    const CalendarHour cell = AddUnits(m_kind.cell, m_first, index);
    const auto isChosen = [&](int column, int row) {
        const auto part
            = column >= 0 && column < m_kind.columns ? GetPartAt(cell, column, row) : std::optional<CalendarHour>();
        return part && chosen.Contains(RangeOf(m_kind.part, *part));
    };
    const bool isPhoto = m_kind.mode == CalendarMode::PhotoMonth;
    for (int row = 0; row < m_kind.rows; ++row) {
        for (int column = 0, end = 0; column < m_kind.columns && !isPhoto; column = end + 1) { // days in one band
            for (end = column; isChosen(end, row);)
                ++end;
            if (end > column)
                Look::Box(painter,
                    GetPartRect(index, column, row).united(GetPartRect(index, end - 1, row)).adjusted(0, 1, 0, -2),
                    hasFocus() || m_press.what != Hit::Nothing ? Look::Select() : Look::Checked());
        }
        for (int column = 0; column < m_kind.columns; ++column) {
            const auto part = GetPartAt(cell, column, row);
            if (!part)
                continue;
            const bool isInside = StartOf(m_kind.cell, *part) == cell;
            const QRect rect = GetPartRect(index, column, row);
            if (isPhoto && isInside)
                DrawPhotoDay(painter, rect, *part, isChosen(column, row));
            else
                DrawPart(painter, rect, *part, isInside, isChosen(column, row));
        }
    }
}

void CCalendarGrid::DrawPart(
    QPainter& painter, const QRect& rect, CalendarHour part, bool isInside, bool isChosen) const
{
    const int count = m_parts.counts.GetCount(RangeOf(m_kind.part, part));
    const QDate date = ToDate(part);
    const int hour = HourOfDay(part);
    const QString text = m_kind.part == CalendarUnit::Month
        ? QLocale().standaloneMonthName(date.month(), QLocale::ShortFormat)
        : m_kind.part == CalendarUnit::Day ? QString::number(date.day())
        : m_uses24Hours                    ? u"%1"_s.arg(hour, 2, 10, QChar(u'0'))
                                           : QString::number(hour % 12 == 0 ? 12 : hour % 12);
    painter.setFont(font());
    painter.setPen(isChosen ? Look::SelectText() : !isInside ? Look::Off() : count > 0 ? Look::Text() : Look::Dim());
    painter.drawText(rect.adjusted(0, 0, 0, -4), Qt::AlignCenter, text);
    if (count == 0 || !isInside)
        return;
    // Ten times as many pictures make the line longer by the same piece.
    const double length = std::min(4 + 5 * std::log10(count), rect.width() * .7);
    painter.fillRect(QRectF(rect.center().x() + .5 - length / 2,
                         rect.center().y() + painter.fontMetrics().ascent() / 2. + 2, length, 2),
        Look::Accent());
}

void CCalendarGrid::DrawPhotoDay(QPainter& painter, const QRect& rect, CalendarHour day, bool isChosen) const
{
    const QRect inside = rect.adjusted(1, 1, -1, -1);
    const int count = m_parts.counts.GetCount(RangeOf(m_kind.part, day));
    Look::Box(painter, inside, isChosen && count == 0 ? Look::Select() : Look::Bar(), {}, 3);
    const QImage picture = count > 0 ? m_parts.pictures.Get(day) : QImage();
    if (!picture.isNull()) { // fills its place
        const QSizeF shown = QSizeF(inside.size()).scaled(picture.size(), Qt::KeepAspectRatio);
        const QPointF corner((picture.width() - shown.width()) / 2, (picture.height() - shown.height()) / 2);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(QRectF(inside), picture, QRectF(corner, shown));
    }
    const QString text = QString::number(ToDate(day).day());
    painter.setFont(Look::Small());
    const QRect plate(inside.topLeft(), QSize(painter.fontMetrics().horizontalAdvance(text) + 8, 16));
    if (!picture.isNull()) {
        QColor ground = isChosen ? Look::Accent() : Look::Pane();
        ground.setAlphaF(isChosen ? 1 : .75F);
        Look::Box(painter, plate, ground, {}, 3);
    }
    painter.setPen(isChosen && !picture.isNull() ? Look::OnAccent()
            : isChosen                           ? Look::SelectText()
            : count > 0                          ? Look::Text()
                                                 : Look::Dim());
    painter.drawText(plate, Qt::AlignCenter, text);
    if (isChosen && count > 0) {
        painter.setPen(QPen(Look::Accent(), 2));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(inside.adjusted(1, 1, -1, -1));
    }
}

// ---- Choosing

CalendarRanges CCalendarGrid::GetDragged(const Hit& to) const
{
    const CalendarHour first = std::min(m_press.hour, to.hour), last = std::max(m_press.hour, to.hour);
    std::vector<CalendarRange> dragged;
    if (m_press.what == Hit::Title) {
        dragged.push_back({first, RangeOf(m_kind.cell, last).end});
    } else if (m_press.what == Hit::Part) {
        dragged.push_back({first, RangeOf(m_kind.part, last).end});
    } else if (m_kind.part == CalendarUnit::Hour) { // halves of days
        dragged.push_back({first, last + 12});
    } else { // the same weekdays of a month; over several months all that lies between
        const auto [from, until] = std::minmax({std::pair(StartOf(m_kind.cell, m_press.hour), m_press.column),
            std::pair(StartOf(m_kind.cell, to.hour), to.column)});
        const CalendarRange whole{from.first, RangeOf(m_kind.cell, until.first).end};
        for (CalendarHour day = whole.first; day < whole.end; day += 24) {
            const std::pair place(StartOf(m_kind.cell, day), GetFirstColumn(day));
            if (place >= from && place <= until)
                dragged.push_back(RangeOf(m_kind.part, day));
        }
    }
    CalendarRanges result = m_before;
    for (const CalendarRange& range : dragged)
        m_removes ? result.Remove(range) : result.Add(range);
    return result;
}

void CCalendarGrid::mousePressEvent(QMouseEvent* event)
{
    const Hit hit = HitTest(event->pos());
    if (event->button() == Qt::RightButton && hit.what == Hit::Title)
        return ShowJumpList(hit.hour, event->globalPosition().toPoint());
    if (event->button() != Qt::LeftButton || m_parts.counts.GetSpan().IsEmpty())
        return;
    const bool keeps = event->modifiers() & Qt::ControlModifier;
    if (hit.what == Hit::Nothing) {
        if (!keeps)
            m_parts.choice.Clear();
        return;
    }
    m_press = m_now = hit;
    m_before = {};
    m_removes = false;
    const CalendarRanges wanted = GetDragged(hit);
    if (keeps)
        m_before = m_parts.choice.Get();
    if (const auto anchor = m_parts.choice.GetAnchor(); anchor && event->modifiers() & Qt::ShiftModifier) {
        if (hit.what != Hit::Column)
            m_press.hour = StartOf(hit.what == Hit::Title ? m_kind.cell : m_kind.part, *anchor);
    } else {
        m_removes = std::ranges::all_of(wanted, [this](const CalendarRange& one) { return m_before.Contains(one); });
    }
    update();
}

void CCalendarGrid::mouseMoveEvent(QMouseEvent* event)
{
    if (m_press.what == Hit::Nothing)
        return;
    if (const Hit hit = HitTest(event->pos()); hit.what == m_press.what && hit != m_now) {
        m_now = hit;
        update();
    }
}

void CCalendarGrid::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || m_press.what == Hit::Nothing)
        return;
    const CalendarRanges chosen = GetDragged(m_now);
    m_press.what = Hit::Nothing;
    m_parts.choice.Choose(chosen, m_press.hour);
}

void CCalendarGrid::mouseDoubleClickEvent(QMouseEvent* event)
{
    const Hit hit = HitTest(event->pos());
    if (event->button() == Qt::LeftButton && hit.what == Hit::Part && event->modifiers() == Qt::NoModifier)
        Q_EMIT Opened(RangeOf(m_kind.part, hit.hour));
}

void CCalendarGrid::ChooseCell(CalendarHour cell)
{
    CalendarRanges whole;
    whole.Add(RangeOf(m_kind.cell, cell));
    m_parts.choice.Choose(whole, StartOf(m_kind.cell, cell));
}

void CCalendarGrid::MoveTo(CalendarHour part, bool extends)
{
    const CalendarRange span = m_parts.counts.GetSpan();
    const CalendarRange range = RangeOf(m_kind.part, part);
    if (range.end <= span.first || range.first >= span.end)
        return;
    const auto anchor = m_parts.choice.GetAnchor();
    CalendarRanges chosen;
    if (extends && anchor)
        chosen.Add({std::min(StartOf(m_kind.part, *anchor), range.first),
            std::max(RangeOf(m_kind.part, *anchor).end, range.end)});
    else
        chosen.Add(range);
    m_parts.choice.Choose(chosen, extends && anchor ? *anchor : range.first);
    Reveal(range);
}

void CCalendarGrid::StepToPictures(int direction)
{
    const CalendarRanges& chosen = m_parts.choice.Get();
    const CalendarHour from = !chosen.IsEmpty() ? direction > 0
            ? RangeOf(m_kind.part, std::prev(chosen.end())->end - 1).end
            : StartOf(m_kind.part, chosen.begin()->first)
        : direction > 0 ? m_first
                                                : AddUnits(m_kind.cell, m_first, m_columns * m_rows);
    const auto next = direction > 0 ? m_parts.counts.GetNextDate(from) : m_parts.counts.GetPreviousDate(from);
    if (next)
        MoveTo(*next, false);
}

void CCalendarGrid::keyPressEvent(QKeyEvent* event)
{
    const CalendarRange span = m_parts.counts.GetSpan();
    const bool extends = event->modifiers() & Qt::ShiftModifier, toPictures = event->modifiers() & Qt::ControlModifier;
    const int across = m_kind.isDownwards ? m_kind.rows : 1, down = m_kind.isDownwards ? 1 : m_kind.columns;
    int step = 0;
    switch (event->key()) {
    case Qt::Key_Left:
        step = -across;
        break;
    case Qt::Key_Right:
        step = across;
        break;
    case Qt::Key_Up:
        step = -down;
        break;
    case Qt::Key_Down:
        step = down;
        break;
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        return Scroll((event->key() == Qt::Key_PageUp ? -1 : 1) * m_columns * m_rows);
    case Qt::Key_Home:
        return span.IsEmpty() ? void() : MoveTo(span.first, extends);
    case Qt::Key_End:
        return span.IsEmpty() ? void() : MoveTo(span.end - 1, extends);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (const auto anchor = m_parts.choice.GetAnchor())
            Q_EMIT Opened(RangeOf(m_kind.part, *anchor));
        return;
    default:
        return CThemedControl::keyPressEvent(event);
    }
    if (event->modifiers() & Qt::AltModifier) // Back and Forward
        return event->ignore();
    if (toPictures)
        return StepToPictures(step);
    // The end that moves is the one away from the anchor.
    const CalendarRanges& chosen = m_parts.choice.Get();
    const auto anchor = m_parts.choice.GetAnchor();
    if (!anchor)
        return MoveTo(m_parts.counts.GetNextDate(m_first).value_or(m_first), false);
    const CalendarHour last = std::prev(chosen.end())->end - 1;
    const CalendarHour moving = !extends            ? *anchor
        : last >= RangeOf(m_kind.part, *anchor).end ? last
                                                    : chosen.begin()->first;
    MoveTo(AddUnits(m_kind.part, moving, step), extends);
}

void CCalendarGrid::wheelEvent(QWheelEvent* event)
{
    m_wheelAngle += event->angleDelta().y();
    const int steps = m_wheelAngle / 120;
    m_wheelAngle %= 120;
    event->accept();
    if (steps == 0)
        return;
    if (event->modifiers() & Qt::ControlModifier)
        Q_EMIT ModeWheeled(steps > 0 ? 1 : -1);
    else
        Scroll(-steps * (m_rows > 1 ? m_columns : 1));
}

// Where pictures are; the catalog may know a date of 1826 and one of 9999.
void CCalendarGrid::ShowJumpList(CalendarHour cell, QPoint globalPosition)
{
    const CCalendarCache& counts = m_parts.counts;
    std::vector<CalendarHour> cells{StartOf(m_kind.cell, cell)};
    for (int i = 0; i < s_longestJumpList; ++i)
        if (const auto next = counts.GetNextDate(RangeOf(m_kind.cell, cells.back()).end))
            cells.push_back(StartOf(m_kind.cell, *next));
    std::vector<CalendarHour> earlier{cells.front()};
    for (int i = 0; i < s_longestJumpList; ++i)
        if (const auto previous = counts.GetPreviousDate(earlier.back()))
            earlier.push_back(StartOf(m_kind.cell, *previous));
    cells.insert(cells.begin(), earlier.rbegin(), std::prev(earlier.rend()));

    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QAction* current = nullptr;
    for (const CalendarHour each : cells) {
        QAction* const action = menu->addAction(u"%1\t%2"_s.arg(GetTitle(each), QLocale().toString(CountFiles(each))));
        // It takes the place of the one that was clicked.
        connect(action, &QAction::triggered, this,
            [=, this] { ShowFrom(AddUnits(m_kind.cell, each, CountUnits(m_kind.cell, cell, m_first))); });
        if (each == StartOf(m_kind.cell, cell))
            current = action;
    }
    menu->popup(globalPosition, current);
    menu->setActiveAction(current);
}

// ---- Tips

bool CCalendarGrid::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip) {
        ShowInfo(*static_cast<QHelpEvent*>(event));
        return true;
    }
    if (event->type() == QEvent::ShortcutOverride) { // keys that the window has for its list
        const auto* key = static_cast<QKeyEvent*>(event);
        if (!(key->modifiers() & Qt::AltModifier)
            && std::ranges::count(
                   std::initializer_list<int>{Qt::Key_Left, Qt::Key_Right, Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp,
                       Qt::Key_PageDown, Qt::Key_Home, Qt::Key_End, Qt::Key_Return, Qt::Key_Enter},
                   key->key())
                > 0)
            event->accept();
    }
    return CThemedControl::event(event);
}

void CCalendarGrid::ShowInfo(const QHelpEvent& event)
{
    const Hit hit = HitTest(event.pos());
    if (hit.what != Hit::Part && hit.what != Hit::Title) {
        QToolTip::hideText();
        return;
    }
    const CalendarRange range = RangeOf(hit.what == Hit::Title ? m_kind.cell : m_kind.part, hit.hour);
    const int count = m_parts.counts.GetCount(range);
    const QString day = m_parts.days && m_kind.part == CalendarUnit::Day && hit.what == Hit::Part
        ? m_parts.days->Get(ToDate(hit.hour)).description
        : QString();
    const QString when = DescribeRange(range, m_uses24Hours);
    const QString title = day.isEmpty() ? when : u"%1: %2"_s.arg(when, day);
    if (count == 0) {
        QToolTip::showText(event.globalPos(), title, this, hit.rect);
        return;
    }
    const QRect item(mapToGlobal(hit.rect.topLeft()), hit.rect.size());
    m_parts.browser.GetFrameWnd()->Workers().Start(u"Calendar preview"_s,
        [this, port = m_port, round = ++m_infoRound, item, title, count, at = event.globalPos(),
            data = m_parts.browser.GetDataManager(), samples = m_parts.counts.GetSamples(range, s_samples)](auto&) {
            InfoTip tip{.pictureBox = {96, 96}, .title = title, .count = DescribeCount(count)};
            for (const DirEntryRefCountPtr& entry : LoadCalendarEntries(*data, samples))
                tip.pictures.push_back({entry});
            port.Post([this, round, tip, at, item] {
                if (round != m_infoRound || !item.contains(QCursor::pos()))
                    return; // the pointer has gone on
                if (!m_info)
                    m_info = std::make_unique<CThumbnailInfoTips>(this);
                m_info->ShowTip(tip, at, item);
            });
        });
}

// ---- The picture of a day

DirEntryRefCountPtr GetDroppedPicture(IBrowser& browser, const QMimeData& data)
{
    const QStringList paths = GetFilePaths(data);
    const DirEntryRefCountPtr entry
        = paths.size() == 1 ? browser.GetDataManager()->GetEntryForPath(paths[0]) : DirEntryRefCountPtr();
    return entry && entry->IsImage() ? entry : DirEntryRefCountPtr();
}

void AcceptCover(QDropEvent& event, bool takes)
{
    event.setDropAction(!takes                         ? Qt::IgnoreAction
            : event.possibleActions() & Qt::LinkAction ? Qt::LinkAction
                                                       : Qt::CopyAction);
    event.setAccepted(takes);
}

void CCalendarGrid::dragEnterEvent(QDragEnterEvent* event)
{
    if (GetDroppedPicture(m_parts.browser, *event->mimeData()))
        event->acceptProposedAction();
}

void CCalendarGrid::dragMoveEvent(QDragMoveEvent* event)
{
    const Hit hit = HitTest(event->position().toPoint());
    AcceptCover(*event, hit.what == Hit::Part && m_parts.counts.GetCount(RangeOf(m_kind.part, hit.hour)) > 0);
}

void CCalendarGrid::dropEvent(QDropEvent* event)
{
    const Hit hit = HitTest(event->position().toPoint());
    const DirEntryRefCountPtr picture = GetDroppedPicture(m_parts.browser, *event->mimeData());
    const bool takes = m_parts.days && picture && hit.what == Hit::Part
        && m_parts.counts.GetCount(RangeOf(m_kind.part, hit.hour)) > 0;
    AcceptCover(*event, takes);
    if (takes)
        m_parts.days->SetCover(ToDate(hit.hour), picture);
}

void CCalendarGrid::contextMenuEvent(QContextMenuEvent* event)
{
    const Hit hit = HitTest(event->pos());
    if (m_kind.part != CalendarUnit::Day || hit.what != Hit::Part || !m_parts.days)
        return;
    const QDate day = ToDate(hit.hour);
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QAction* const reset = menu->addAction(Str(169103, "&Forget the picture that was chosen for this day"));
    reset->setEnabled(m_parts.days->Get(day).cover != 0);
    connect(reset, &QAction::triggered, this, [this, day] { m_parts.days->ResetCovers({day}); });
    menu->popup(event->globalPos());
}
