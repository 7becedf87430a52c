#include "Common/ThemeLib/List/ListMarquee.h"

#include "Common/ThemeLib/List/ListLayout.h"
#include "Common/ThemeLib/List/ListScroller.h"
#include "Common/ThemeLib/List/ListSelection.h"
#include "Common/ThemeLib/Look.h"

ListMarquee::ListMarquee(QWidget& viewport, const ListLayout& layout, ListSelection& selection, ListScroller& scroller)
    : m_viewport(viewport)
    , m_layout(layout)
    , m_selection(selection)
    , m_scroller(scroller)
{
    m_autoScroll.setInterval(15);
    QObject::connect(&m_autoScroll, &QTimer::timeout, [this] { // the further out the pointer, the faster
        const auto beyond = [](int at, int length) { return (at < 0 ? at : std::max(0, at - length + 1)) / 3; };
        m_scroller.ScrollBy({beyond(m_pointer.x(), m_viewport.width()), beyond(m_pointer.y(), m_viewport.height())});
    });
}

void ListMarquee::Begin(QPoint pointer, Qt::KeyboardModifiers modifiers)
{
    m_isActive = true;
    m_pointer = pointer;
    m_toggles = modifiers & Qt::ControlModifier;
    if (!(modifiers & (Qt::ControlModifier | Qt::ShiftModifier)))
        m_selection.Clear();
    m_before = m_selection.Rows();
    m_start = pointer + m_scroller.Origin();
    m_rect = {};
}

void ListMarquee::Track(QPoint pointer)
{
    m_pointer = pointer;
    if (m_viewport.rect().contains(pointer))
        m_autoScroll.stop();
    else if (!m_autoScroll.isActive())
        m_autoScroll.start();

    m_rect = QRect(m_start, pointer + m_scroller.Origin()).normalized();
    m_selection.Restore(m_before);
    if (m_rect.width() <= 2 && m_rect.height() <= 2)
        return;
    const QSignalBlocker once(m_selection); // Restore has told it
    m_layout.ForEachIn(m_rect, [this](int row, const QRect& rect) {
        const int inset = std::min(10, rect.height() / 4); // lines of text are lower than thumbnails
        if (rect.adjusted(inset, inset, -inset, -inset).intersects(m_rect))
            m_selection.Select(row, !m_toggles || !m_before.Contains(row));
    });
}

void ListMarquee::End()
{
    Cancel();
    if (const int first = m_selection.Rows().Next(0); first >= 0 && !m_rect.isNull()) {
        m_selection.SetFocus(first);
        m_selection.SetAnchor(first);
    }
}

void ListMarquee::Cancel()
{
    m_autoScroll.stop();
    m_isActive = false;
    m_viewport.update();
}

void ListMarquee::Draw(QPainter& painter) const
{
    QColor fill = Look::Accent();
    fill.setAlpha(50);
    if (m_isActive)
        Look::Box(painter, m_rect.translated(-m_scroller.Origin()), fill, Look::Accent(), 2);
}
