#include "Products/Mirell/FileList/CItemMarks.h"

#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListControllerBase.h"

#include <QHelpEvent>
#include <QToolTip>

namespace {

constexpr int s_height = 20, s_ratingWidth = 74, s_mark = 16, s_gap = 2;

} // namespace

CItemMarks::CItemMarks(CFileListControllerBase& list)
    : m_list(list)
{
    setObjectName(QStringLiteral("ItemMarks"));
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    list.GetListCtrl()->viewport()->installEventFilter(this); // whatever changes a mark has the list painted
    connect(&list, &CFileListControllerBase::ViewChanged, this, &CItemMarks::Follow);
    Follow();
}

QSize CItemMarks::sizeHint() const
{
    return {s_ratingWidth + static_cast<int>(m_marks.size()) * (s_mark + s_gap), s_height};
}

bool CItemMarks::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Paint)
        Follow();
    return CThemedControl::eventFilter(watched, event);
}

void CItemMarks::Follow()
{
    const CAdvancedFileListCtrl& list = *m_list.GetListCtrl();
    const bool isNeeded = !m_list.HasThumbnails();
    if (isNeeded == isHidden())
        setVisible(isNeeded);
    if (!isNeeded)
        return;
    const int row = list.GetFocusRow();
    m_facts = row < 0 ? ThumbnailFacts() : m_list.GetThumbnailFacts(list.Layout().Locate(row));
    const auto before = m_marks.size();
    m_marks.clear();
    for (int kind = 0; kind < static_cast<int>(OverlayKind::None); ++kind) {
        const auto mark = static_cast<OverlayKind>(kind);
        if (m_facts.marks.Has(mark) && !DescribeMark(mark, m_facts).isEmpty()) {
            const int left = s_ratingWidth + static_cast<int>(m_marks.size()) * (s_mark + s_gap);
            m_marks.append({mark, QRect(left, (s_height - s_mark) / 2, s_mark, s_mark)});
        }
    }
    if (m_marks.size() != before)
        updateGeometry();
    update();
}

std::optional<MarkHit> CItemMarks::HitTest(QPoint point) const
{
    for (const PlacedMark& placed : m_marks)
        if (placed.rect.contains(point))
            return MarkHit{placed.mark};
    return RatingLine({0, 0, s_ratingWidth, s_height}, Qt::LeftEdge, m_facts).HitTest(point);
}

void CItemMarks::PaintControl(QPainter& painter)
{
    RatingLine({0, 0, s_ratingWidth, s_height}, Qt::LeftEdge, m_facts).Draw(painter, m_hot);
    const ThumbnailMarks highlighted = m_list.GetThumbnailLook().highlighted;
    for (const PlacedMark& placed : m_marks)
        DrawMark(painter, placed, m_facts, highlighted.Has(placed.mark));
}

bool CItemMarks::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return CThemedControl::event(event);
    const auto* const help = static_cast<QHelpEvent*>(event);
    const auto hit = HitTest(help->pos());
    QToolTip::showText(help->globalPos(), hit ? DescribeMark(hit->mark, m_facts) : QString(), this);
    return true;
}

void CItemMarks::mousePressEvent(QMouseEvent* event)
{
    const int row = m_list.GetListCtrl()->GetFocusRow();
    if (const auto hit = HitTest(event->pos()); hit && row >= 0 && event->button() == Qt::LeftButton)
        m_list.OnOverlayClick(row, hit->mark, hit->star, event->globalPosition().toPoint());
}

void CItemMarks::mouseMoveEvent(QMouseEvent* event)
{
    if (const auto hit = HitTest(event->pos()); std::exchange(m_hot, hit) != hit)
        update();
}

void CItemMarks::leaveEvent(QEvent* event)
{
    m_hot.reset();
    update();
    CThemedControl::leaveEvent(event);
}
