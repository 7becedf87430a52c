#include "Products/Mirell/AudioNotes/CSoundCurve.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QLocale>
#include <QMouseEvent>
#include <QPainter>

using namespace Qt::StringLiterals;
using orv::Str;

QString DescribeTime(double seconds)
{
    const auto tenths = static_cast<qint64>(seconds * 10 + .05);
    return u"%1:%2%3%4"_s.arg(tenths / 600)
        .arg(tenths / 10 % 60, 2, 10, QChar(u'0'))
        .arg(QLocale().decimalPoint())
        .arg(tenths % 10);
}

CSoundCurve::CSoundCurve(QWidget* parent)
    : CThemedControl(parent)
{
    setAccessibleName(Str(268301, "Course of the note"));
    setFocusPolicy(Qt::StrongFocus);
    setMinimumHeight(80);
}

void CSoundCurve::Show(const CSoundClip& clip)
{
    m_clip = clip;
    m_position = 0;
    m_selection = {};
    m_isRecording = false;
    Measure();
}

void CSoundCurve::ShowRecording(const CSoundClip& latest)
{
    m_clip = latest;
    m_isRecording = true;
    m_selection = {};
    m_position = latest.FrameCount();
    Measure();
}

void CSoundCurve::Measure()
{
    m_peaks.assign(static_cast<size_t>(std::max(width(), 1)), {});
    const std::vector<int16_t>& samples = m_clip.Samples();
    for (size_t column = 0; column < m_peaks.size() && !samples.empty(); ++column) {
        const size_t first = samples.size() * column / m_peaks.size();
        const size_t end = std::max(samples.size() * (column + 1) / m_peaks.size(), first + 1);
        const auto [least, greatest]
            = std::minmax_element(samples.begin() + ptrdiff_t(first), samples.begin() + ptrdiff_t(end));
        m_peaks[column] = {float(*least) / 32768, float(*greatest) / 32768};
    }
    ShowNewValue();
}

void CSoundCurve::resizeEvent(QResizeEvent* event)
{
    CThemedControl::resizeEvent(event);
    Measure();
}

int64_t CSoundCurve::FrameAt(double x) const
{
    return std::clamp<int64_t>(
        std::llround(x / std::max(width(), 1) * double(m_clip.FrameCount())), 0, m_clip.FrameCount());
}

double CSoundCurve::XOf(int64_t frame) const
{
    return m_clip.IsEmpty() ? 0 : double(frame) * width() / double(m_clip.FrameCount());
}

void CSoundCurve::SetPosition(int64_t frame)
{
    m_position = std::clamp<int64_t>(frame, 0, m_clip.FrameCount());
    update();
}

void CSoundCurve::Select(const FrameRange& range)
{
    m_selection = range.Length() > 0 ? range : FrameRange();
    ShowNewValue();
}

QString CSoundCurve::GetValueText() const
{
    const auto time = [this](int64_t frame) { return DescribeTime(m_clip.SecondsOf(frame)); };
    const QString place = u"%1 / %2"_s.arg(time(m_position), time(m_clip.FrameCount()));
    return m_selection.Length() > 0 ? u"%1, %2 – %3"_s.arg(place, time(m_selection.first), time(m_selection.end))
                                    : place;
}

void CSoundCurve::PaintControl(QPainter& painter)
{
    Look::Box(painter, rect(), Look::Field(), Look::FieldLine());
    if (m_selection.Length() > 0)
        painter.fillRect(
            QRectF(QPointF(XOf(m_selection.first), 1), QPointF(XOf(m_selection.end), height() - 1)), Look::Select());
    const double middle = height() / 2.0, reach = middle - 6;
    for (size_t column = 1; column + 1 < m_peaks.size(); ++column) {
        const auto [least, greatest] = m_peaks[column];
        const QRectF line(
            double(column), middle - double(greatest) * reach - .5, 1, double(greatest - least) * reach + 1);
        painter.fillRect(line, m_clip.IsEmpty() ? Look::Line() : m_isRecording ? Look::Accent() : Look::Dim());
    }
    if (!m_clip.IsEmpty() && !m_isRecording)
        painter.fillRect(QRectF(std::clamp(XOf(m_position), 1.0, width() - 3.0), 1, 2, height() - 2), Look::Accent());
}

void CSoundCurve::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || m_clip.IsEmpty() || m_isRecording)
        return;
    m_pressedAt = event->position().x();
    if (!(event->modifiers() & Qt::ShiftModifier))
        m_anchor = FrameAt(m_pressedAt);
    const int64_t here = FrameAt(m_pressedAt);
    SetPosition(here);
    Select({std::min(m_anchor, here), std::max(m_anchor, here)});
    Q_EMIT Moved();
}

void CSoundCurve::mouseMoveEvent(QMouseEvent* event)
{
    if (!(event->buttons() & Qt::LeftButton) || m_clip.IsEmpty() || m_isRecording
        || (m_selection.Length() == 0
            && std::abs(event->position().x() - m_pressedAt) < QApplication::startDragDistance()))
        return;
    const int64_t here = FrameAt(event->position().x());
    Select({std::min(m_anchor, here), std::max(m_anchor, here)});
    SetPosition(m_selection.first);
    Q_EMIT Moved();
}

// A step is a fiftieth of the note.
void CSoundCurve::keyPressEvent(QKeyEvent* event)
{
    const int64_t step = std::max<int64_t>(m_clip.FrameCount() / 50, 1);
    int64_t to = 0;
    switch (event->key()) {
    case Qt::Key_Left:
        to = m_position - step;
        break;
    case Qt::Key_Right:
        to = m_position + step;
        break;
    case Qt::Key_Home:
        break;
    case Qt::Key_End:
        to = m_clip.FrameCount();
        break;
    default:
        return CThemedControl::keyPressEvent(event);
    }
    if (m_clip.IsEmpty() || m_isRecording)
        return;
    const bool extends = event->modifiers() & Qt::ShiftModifier;
    if (!extends || m_selection.Length() == 0)
        m_anchor = extends ? m_position : std::clamp<int64_t>(to, 0, m_clip.FrameCount());
    SetPosition(to);
    Select({std::min(m_anchor, m_position), std::max(m_anchor, m_position)});
    Q_EMIT Moved();
}
