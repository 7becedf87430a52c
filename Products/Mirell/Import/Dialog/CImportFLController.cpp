#include "Products/Mirell/Import/Dialog/CImportFLController.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyleOptionButton>

#include <algorithm>

using orv::Str;

namespace {

constexpr QSize Cell(156, 136), Thumbnail(143, 98);
constexpr int BoxSize = 14;

} // namespace

CImportFLController::CImportFLController(CImportChoice& choice)
    : m_choice(choice)
{
    setAccessibleName(Str(10960, "Files"));
    SetMetrics({.headerHeight = 0, .inset = Look::PaneMargin, .hasNavigation = false});
    SetMode(ListMode::Grid, Cell);
    OnMsg<ThumbnailsReadyMsg>([this](auto&) {
        m_thumbnails.TakeReady();
        viewport()->update();
    });
    connect(this, &GroupingListView::VisibleRowsChanged, this, &CImportFLController::WantThumbnails);
    connect(this, &GroupingListView::Activated, this, &CImportFLController::Toggle);
    connect(&choice, &CImportChoice::Changed, this, [this] { m_onlyChosen ? Fill() : viewport()->update(); });
    Fill();
}

CImportFLController::~CImportFLController()
{
    m_port.Close();
}

void CImportFLController::Fill()
{
    const int focus = GetFocusRow();
    m_rows.clear();
    for (int i = 0; i < m_choice.GetCount(); ++i)
        if (!m_onlyChosen || m_choice.IsChosen(i))
            m_rows.push_back(i);
    SetItemCount(int(m_rows.size()));
    if (focus > 0 && !m_rows.empty())
        SetFocusRow(std::min(focus, int(m_rows.size()) - 1));
    WantThumbnails();
}

void CImportFLController::ShowOnlyChosen(bool isOn)
{
    m_onlyChosen = isOn;
    Fill();
}

int CImportFLController::GetSample() const
{
    if (const std::vector<int> selected = GetSelectedRows(); !selected.empty())
        return m_rows[size_t(selected.front())];
    const auto chosen = std::ranges::find_if(m_rows, [this](int item) { return m_choice.IsChosen(item); });
    return chosen != m_rows.end() ? *chosen : m_rows.empty() ? -1 : m_rows.front();
}

QString CImportFLController::GetRowText(int row) const
{
    const QString& path = m_choice.GetItems()[size_t(m_rows[size_t(row)])].path;
    return orv::ToDisplayName(orv::GetFileNamePart(path));
}

// What is seen, and then as much again.
void CImportFLController::WantThumbnails()
{
    CDirRefTable entries;
    for (const int viewsAway : {0, 1})
        for (const int row : GetRowsInView(viewsAway))
            entries.Add(m_choice.GetItems()[size_t(m_rows[size_t(row)])].entry);
    m_thumbnails.Want(entries, Thumbnail * devicePixelRatioF());
}

QRect CImportFLController::GetBoxRect(const QRect& cell) const
{
    const int left = cell.left() + (cell.width() - Thumbnail.width()) / 2;
    return {left, cell.top() + 6 + Thumbnail.height() + 8, BoxSize, BoxSize};
}

void CImportFLController::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const int item = m_rows[size_t(row)];
    const bool isChosen = m_choice.IsChosen(item);
    if (state.selected)
        Look::Box(painter, rect.adjusted(2, 0, -2, -4), Look::Select(), {}, 5);
    if (state.focused && state.listHasFocus)
        Look::Box(painter, rect.adjusted(2, 0, -2, -4), {}, Look::Accent(), 5);

    QRect room(QPoint(), Thumbnail);
    room.moveCenter({rect.center().x(), 0});
    room.moveTop(rect.top() + 6);
    const auto found = m_thumbnails.Lookup(m_choice.GetItems()[size_t(item)].entry, Thumbnail * devicePixelRatioF());
    painter.setOpacity(isChosen ? 1 : 0.3);
    if (found && !found->image.isNull()) {
        QRect place(QPoint(), found->image.size().scaled(Thumbnail, Qt::KeepAspectRatio));
        place.moveCenter(room.center());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(place, found->image);
    } else {
        Look::Box(painter, room, Look::Bar(), {}, 5);
        if (found) // it has no picture
            TintedIcon(m_choice.GetItems()[size_t(item)].entry->GetIconName(), Look::Dim())
                .paint(&painter, QRect(room.center() - QPoint(12, 12), QSize(24, 24)));
    }
    painter.setOpacity(1);

    QStyleOptionButton box;
    box.initFrom(this);
    box.rect = GetBoxRect(rect);
    box.state = QStyle::State_Enabled | (isChosen ? QStyle::State_On : QStyle::State_Off);
    style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, &painter, this);
    painter.setFont(Look::Small());
    painter.setPen(state.selected ? Look::SelectText() : isChosen ? Look::Text() : Look::Dim());
    const QRect name(box.rect.right() + 8, box.rect.top() - 3, room.right() - box.rect.right() - 8, BoxSize + 6);
    painter.drawText(name, Qt::AlignVCenter | Qt::AlignLeft,
        painter.fontMetrics().elidedText(GetRowText(row), Qt::ElideMiddle, name.width()));
}

void CImportFLController::DrawEmpty(QPainter& painter, const QRect& rect)
{
    painter.setPen(Look::Dim());
    painter.drawText(rect.adjusted(40, 0, -40, 0), Qt::AlignCenter | Qt::TextWordWrap,
        m_onlyChosen ? Str(263020, "No pictures are chosen.") : Str(263021, "There are no pictures here."));
}

void CImportFLController::Toggle(int row)
{
    const bool isChosen = m_choice.IsChosen(m_rows[size_t(row)]);
    std::vector<int> items;
    for (const int each : IsSelected(row) ? GetSelectedRows() : std::vector{row})
        items.push_back(m_rows[size_t(each)]);
    m_choice.Choose(items, !isChosen);
}

bool CImportFLController::PressItemMark(int row, QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !GetBoxRect(GetRowRect(row)).adjusted(-6, -6, 6, 6).contains(event->pos()))
        return false;
    Toggle(row);
    return true;
}

void CImportFLController::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Space && event->modifiers() == Qt::NoModifier && GetFocusRow() >= 0)
        Toggle(GetFocusRow());
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        event->ignore(); // the dialog's button
    else
        GroupingListView::keyPressEvent(event);
}
