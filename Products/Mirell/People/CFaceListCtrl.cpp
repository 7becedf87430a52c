#include "Products/Mirell/People/CFaceListCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QLocale>
#include <QPainter>
#include <QPainterPath>
#include <QToolTip>

#include <unordered_map>
#include <unordered_set>

using orv::Str;

namespace {

constexpr int s_side = CFacePictures::Side, s_frame = 6, s_captionHeight = 26, s_buttonSize = 22;
constexpr int s_radius = 5, s_headingHeight = 34;
constexpr int s_mostInsertions = 200; // beyond them it is quicker to begin anew

// Faces lie behind each other.
void DrawStack(QPainter& painter, const QRect& picture)
{
    for (const int behind : {8, 4})
        Look::Box(painter, picture.adjusted(behind, 8 - behind, behind - 8, -behind), Look::Raised(), Look::Canvas(),
            s_radius);
}

} // namespace

CFaceListCtrl::CFaceListCtrl(CFacePictures* pictures, FaceListStyle style, QWidget* parent)
    : GroupingListView(parent)
    , m_pictures(pictures)
    , m_style(std::move(style))
    , m_keys(std::make_shared<const Keys>())
{
    setAccessibleName(m_style.name);
    setFrameShape(NoFrame);
    setMouseTracking(true);
    viewport()->setMouseTracking(true);
    SetMetrics({.inset = Look::Step * 2, .sharesWidth = false, .hasNavigation = false});
    SetMode(ListMode::Grid,
        QSize(s_side + 2 * s_frame + Look::Step,
            s_side + 2 * s_frame + Look::Step + (m_style.hasCaption ? s_captionHeight : 0)));
    if (!pictures)
        return;
    connect(pictures, &CFacePictures::Arrived, viewport(), qOverload<>(&QWidget::update));
    connect(&pictures->Document(), &CPeopleModeDocument::ThumbnailTypeChanged, this, [this] {
        ShareKeys();
        viewport()->update();
    });
    m_prefetch.Follow(this);
}

CFaceListCtrl::~CFaceListCtrl()
{
    m_port.Close();
}

// ---- Items

const FaceListItem* CFaceListCtrl::ItemAt(int row) const
{
    return row >= 0 && static_cast<size_t>(row) < m_items->size() ? &(*m_items)[static_cast<size_t>(row)] : nullptr;
}

void CFaceListCtrl::SetItems(SharedFaceListItems items)
{
    const bool wasEmpty = m_items->empty();
    if (wasEmpty || items->empty())
        ReplaceItems(items);
    else
        MergeItems(KeepGroupIDs(items));
    SetHeading(m_heading);
    ShareKeys();
    viewport()->update();
}

// A group goes by one of its faces, which may have got a name just now. What is selected or being named is found by
// the others, and keeps its id.
SharedFaceListItems CFaceListCtrl::KeepGroupIDs(const SharedFaceListItems& items) const
{
    std::unordered_set<int64_t> present, known;
    for (const FaceListItem& item : *items)
        present.insert(item.id);
    for (const FaceListItem& item : *m_items)
        known.insert(item.id);
    std::unordered_map<int64_t, int64_t> lost; // by face
    std::vector<int> rows = GetSelectedRows();
    rows.push_back(GetEditedRow());
    for (const int row : rows)
        if (const FaceListItem* const item = ItemAt(row); item && !present.contains(item->id))
            for (const ListedFace& face : item->faces)
                lost.emplace(face.faceID.value, item->id);
    if (lost.empty())
        return items;
    auto kept = std::make_shared<FaceListItems>(*items);
    for (FaceListItem& item : *kept)
        for (const ListedFace& face : item.faces)
            if (const auto old = lost.find(face.faceID.value); old != lost.end() && !known.contains(item.id)) {
                item.id = old->second;
                std::erase_if(lost, [&](const auto& each) { return each.second == item.id; });
                break;
            }
    return kept;
}

// Rows go and come one by one, so that nothing moves that needn't.
void CFaceListCtrl::MergeItems(const SharedFaceListItems& items)
{
    std::unordered_map<int64_t, int> newRows;
    for (const FaceListItem& item : *items)
        newRows.emplace(item.id, static_cast<int>(newRows.size()));
    std::vector<int> gone, kept;
    for (int row = 0; row < RowCount(); ++row) {
        const auto found = newRows.find(ItemAt(row)->id);
        found == newRows.end() ? gone.push_back(row) : kept.push_back(found->second);
    }
    const int added = static_cast<int>(items->size() - kept.size());
    if (newRows.size() != items->size() || !std::ranges::is_sorted(kept) || added > s_mostInsertions || kept.empty())
        return ReplaceItems(items);

    m_items = items;
    if (!gone.empty())
        DeleteEntries(gone);
    auto next = kept.begin();
    for (int row = 0; row < static_cast<int>(items->size()); ++row)
        if (next != kept.end() && *next == row)
            ++next;
        else
            InsertEntry({0, row});
}

void CFaceListCtrl::ReplaceItems(const SharedFaceListItems& items)
{
    std::unordered_map<int64_t, bool> chosen; // and whether it has the focus
    for (const int row : GetSelectedRows())
        chosen[ItemAt(row)->id] = row == GetFocusRow();
    const FaceListItem* const edited = ItemAt(GetEditedRow());
    const int64_t editedID = edited ? edited->id : 0;
    KeepLabelEdit([&] {
        m_items = items;
        SetItemCount(static_cast<int>(items->size()));
        std::vector<int> rows;
        int focus = -1, editedRow = -1;
        for (int row = 0; row < RowCount(); ++row) {
            const int64_t id = ItemAt(row)->id;
            if (editedID != 0 && id == editedID)
                editedRow = row;
            if (const auto found = chosen.find(id); found != chosen.end()) {
                rows.push_back(row);
                if (found->second || focus < 0)
                    focus = row;
            }
        }
        if (!rows.empty()) {
            SetSelection(rows, focus);
            ScrollRowIntoView(focus);
        }
        return editedRow;
    });
}

FaceListItems CFaceListCtrl::GetSelectedItems() const
{
    FaceListItems items;
    for (const int row : GetSelectedRows())
        if (const FaceListItem* const item = ItemAt(row))
            items.push_back(*item);
    return items;
}

void CFaceListCtrl::SelectItems(const std::function<bool(const FaceListItem&)>& which)
{
    std::vector<int> rows;
    for (int row = 0; row < RowCount(); ++row)
        if (which(*ItemAt(row)))
            rows.push_back(row);
    if (rows.empty())
        return;
    SetSelection(rows, rows[0]);
    ScrollRowIntoView(rows[0]);
}

QString CFaceListCtrl::GetRowText(int row) const
{
    const FaceListItem* const item = ItemAt(row);
    if (!item)
        return {};
    return item->name.isEmpty() ? m_style.prompt : item->isSuggested ? Str(224000, "%1?").arg(item->name) : item->name;
}

// ---- Pictures

CFacePictures::Key CFaceListCtrl::KeyOf(const FaceListItem& item) const
{
    using Kind = CFacePictures::Kind;
    if (item.faces.empty())
        return {Kind::Person, item.personID.value};
    const ListedFace& face = item.faces[0];
    if (m_style.hasPictures && m_pictures->Document().GetThumbnailType() == PeopleThumbnail::Picture)
        return {Kind::Picture, face.assetID};
    return {Kind::Face, face.faceID.value, face.assetID};
}

void CFaceListCtrl::ShareKeys()
{
    if (!m_pictures)
        return;
    auto keys = std::make_shared<Keys>();
    keys->reserve(m_items->size());
    for (const FaceListItem& item : *m_items)
        keys->push_back(KeyOf(item));
    {
        const std::lock_guard lock(m_lock);
        m_keys = std::move(keys);
    }
    m_prefetch.Mailbox().Reset(); // the same rows may mean other pictures
    Q_EMIT VisibleRowsChanged();
}

void CFaceListCtrl::LoadPicture(int row)
{
    std::shared_ptr<const Keys> keys;
    {
        const std::lock_guard lock(m_lock);
        keys = m_keys;
    }
    if (row >= 0 && static_cast<size_t>(row) < keys->size())
        m_pictures->Load((*keys)[static_cast<size_t>(row)]);
}

// ---- Painting

auto CFaceListCtrl::GetCell(const QRect& rect) const -> Cell
{
    Cell cell;
    cell.picture = QRect(rect.left() + (rect.width() - s_side) / 2, rect.top() + s_frame + 2, s_side, s_side);
    if (m_style.hasCaption)
        cell.caption = QRect(cell.picture.left(), cell.picture.bottom() + 1, s_side, s_captionHeight);
    const QSize button(s_buttonSize, s_buttonSize);
    cell.remove
        = QRect(QPoint(cell.picture.right() + 1 - Look::Step - s_buttonSize, cell.picture.top() + Look::Step), button);
    cell.yes = QRect(QPoint(cell.caption.left(), cell.caption.top() + 2), button);
    cell.no = QRect(QPoint(cell.caption.right() + 1 - s_buttonSize, cell.caption.top() + 2), button);
    return cell;
}

auto CFaceListCtrl::HitPart(int row, QPoint point) const -> Part
{
    const Cell cell = GetCell(GetRowRect(row));
    if (!m_style.removeTip.isEmpty() && cell.remove.contains(point))
        return Part::Remove;
    if (m_style.hasCaption && ItemAt(row)->isSuggested && (cell.yes.contains(point) || cell.no.contains(point)))
        return cell.yes.contains(point) ? Part::Yes : Part::No;
    return cell.caption.contains(point) ? Part::Label : Part::Picture;
}

void CFaceListCtrl::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const FaceListItem* const item = ItemAt(row);
    if (!item)
        return;
    const Cell cell = GetCell(rect);
    const QRect frame
        = cell.picture.united(cell.caption).adjusted(-s_frame, -s_frame, s_frame, m_style.hasCaption ? 2 : s_frame);
    if (state.selected || state.hot)
        Look::Box(painter, frame, state.selected ? Look::Select() : Look::Hover());
    if (state.focused)
        Look::Box(painter, frame, {}, Look::Accent());
    DrawPicture(painter, cell.picture, *item);
    const bool hasAnswers = state.hot && m_style.hasCaption && item->isSuggested;
    const int room = hasAnswers ? s_buttonSize + Look::Step : 0;
    if (m_style.hasCaption)
        DrawCaption(painter, cell.caption.adjusted(room, 0, -room, 0), *item, state);
    if (state.hot && !m_style.removeTip.isEmpty())
        DrawButton(painter, cell.remove, "x-lg");
    if (hasAnswers) {
        DrawButton(painter, cell.yes, "check-lg");
        DrawButton(painter, cell.no, "x-lg");
    }
}

void CFaceListCtrl::DrawPicture(QPainter& painter, const QRect& picture, const FaceListItem& item) const
{
    QRect place = picture;
    const bool isGroup = item.count && !item.faces.empty();
    if (isGroup) {
        DrawStack(painter, picture);
        place.adjust(0, 8, -8, 0);
    }
    const QImage image = m_pictures ? m_pictures->Find(KeyOf(item)) : QImage();
    if (image.isNull()) {
        Look::Box(painter, place, Look::Bar(), {}, s_radius);
        const QSize icon(32, 32);
        ThemeIcon(QStringLiteral("person")).paint(&painter, QRect(place.center() - QPoint(16, 16), icon));
    } else {
        const QSize size = image.deviceIndependentSize().toSize().scaled(place.size(), Qt::KeepAspectRatio);
        const QRect fitted(place.center() - QPoint((size.width() - 1) / 2, (size.height() - 1) / 2), size);
        QPainterPath shape;
        shape.addRoundedRect(fitted, s_radius, s_radius);
        painter.save();
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        painter.setClipPath(shape);
        painter.drawImage(fitted, image);
        painter.restore();
    }
    if (item.hasSuggestions) {
        const QRect badge(place.right() - 23, place.top() + 4, 20, 20);
        Look::Box(painter, badge, Look::Accent(), {}, 10);
        painter.setFont(Look::Strong());
        painter.setPen(Look::OnAccent());
        painter.drawText(badge, Qt::AlignCenter, QStringLiteral("?"));
    }
}

void CFaceListCtrl::DrawCaption(
    QPainter& painter, const QRect& caption, const FaceListItem& item, ListRowState state) const
{
    constexpr int64_t Most = 999;
    painter.setFont(Look::Small());
    QRect name = caption;
    if (item.count || item.faces.empty()) {
        const QString count = !item.count ? QStringLiteral("?")
            : *item.count > Most          ? QLocale().toString(qlonglong(Most)) + u'+'
                                          : QLocale().toString(qlonglong(*item.count));
        painter.setPen(state.selected ? Look::SelectText() : Look::Dim());
        painter.drawText(caption, Qt::AlignRight | Qt::AlignVCenter, count);
        name.setRight(caption.right() - painter.fontMetrics().horizontalAdvance(count) - Look::Step * 2);
    }
    const int row = static_cast<int>(&item - m_items->data());
    painter.setPen(state.selected ? Look::SelectText() : item.name.isEmpty() ? Look::Dim() : Look::Text());
    painter.drawText(name, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
        painter.fontMetrics().elidedText(GetRowText(row), Qt::ElideRight, name.width()));
}

void CFaceListCtrl::DrawButton(QPainter& painter, const QRect& button, const char* icon) const
{
    const bool isHot = button.contains(viewport()->mapFromGlobal(QCursor::pos()));
    Look::Box(painter, button, isHot ? Look::Pressed() : Look::Raised(), Look::Line());
    ThemeIcon(QString::fromLatin1(icon)).paint(&painter, button.adjusted(5, 5, -5, -5));
}

void CFaceListCtrl::SetHeading(const QString& heading)
{
    m_heading = heading;
    SetHeadingHeight(heading.isEmpty() || m_items->empty() ? 0 : s_headingHeight);
}

void CFaceListCtrl::DrawHeading(QPainter& painter, const QRect& rect)
{
    const QRect line = rect.adjusted(Look::Step * 2, 0, 0, 0);
    painter.setFont(Look::Strong());
    painter.setPen(Look::Text());
    painter.drawText(line, Qt::AlignLeft | Qt::AlignVCenter, m_heading);
    const int width = painter.fontMetrics().horizontalAdvance(m_heading) + Look::Step * 2;
    painter.setFont(font());
    painter.setPen(Look::Dim());
    painter.drawText(line.adjusted(width, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter, QLocale().toString(RowCount()));
}

void CFaceListCtrl::SetNotice(const QString& what, const QString& help)
{
    m_notice = what;
    m_help = help;
    viewport()->update();
}

void CFaceListCtrl::DrawEmpty(QPainter& painter, const QRect& rect)
{
    const QRect text = rect.adjusted(Look::PaneMargin, 0, -Look::PaneMargin, 0);
    const int middle = text.center().y();
    painter.setFont(m_help.isEmpty() ? font() : Look::Strong());
    painter.setPen(m_help.isEmpty() ? Look::Dim() : Look::Text());
    painter.drawText(QRect(text.left(), text.top(), text.width(), middle - text.top()),
        Qt::AlignHCenter | Qt::AlignBottom | Qt::TextWordWrap, m_notice);
    painter.setFont(font());
    painter.setPen(Look::Dim());
    painter.drawText(QRect(text.left(), middle + Look::Step, text.width(), text.bottom() - middle),
        Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap, m_help);
}

// ---- Mouse and names

bool CFaceListCtrl::PressItemMark(int row, QMouseEvent* event)
{
    const FaceListItem* const item = ItemAt(row);
    if (!item)
        return false;
    switch (HitPart(row, event->pos())) {
    case Part::Label:
        if (event->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier))
            return false;
        SelectOnly(row);
        BeginLabelEdit(row);
        return true;
    case Part::Yes:
    case Part::No:
    case Part::Remove:
        if (event->type() == QEvent::MouseButtonPress) // the second of a double click would hit the next face
            m_port.Post([this, item = *item, part = HitPart(row, event->pos())] {
                if (part == Part::Remove)
                    Q_EMIT RemoveWanted(item);
                else
                    Q_EMIT Answered(item, part == Part::Yes);
            });
        return true;
    case Part::Picture:
        break;
    }
    return false;
}

QRect CFaceListCtrl::GetLabelRect(int row) const
{
    return m_style.hasCaption ? GetCell(GetRowRect(row)).caption : QRect();
}

QString CFaceListCtrl::GetLabelText(int row) const
{
    const FaceListItem* const item = ItemAt(row);
    return item ? item->name : QString();
}

std::optional<QStringList> CFaceListCtrl::GetLabelCompletions() const
{
    return m_style.getNames();
}

// Whoever hears of it may ask and wait, which the field mustn't.
bool CFaceListCtrl::CommitLabelEdit(int row, const QString& name, EditEnd end)
{
    if (end == EditEnd::FocusLost && QApplication::activeModalWidget())
        return false; // the progress of the name before came while somebody typed the next one
    if (const FaceListItem* const item = ItemAt(row))
        m_port.Post([this, item = *item, name = name.trimmed(), isConfirmed = end != EditEnd::FocusLost] {
            Q_EMIT NameTyped(item, name, isConfirmed);
        });
    return true;
}

void CFaceListCtrl::mouseMoveEvent(QMouseEvent* event)
{
    GroupingListView::mouseMoveEvent(event);
    const int row = HitTest(event->pos());
    const bool isLabel = ItemAt(row) && HitPart(row, event->pos()) == Part::Label;
    viewport()->setCursor(isLabel ? Qt::IBeamCursor : Qt::ArrowCursor);
    UpdateRow(row); // its buttons follow the pointer
}

void CFaceListCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    const bool isByKey = event->reason() == QContextMenuEvent::Keyboard;
    const int row = isByKey ? GetFocusRow() : HitTest(viewport()->mapFromGlobal(event->globalPos()));
    if (ItemAt(row) && GetSelectedCount() > 0)
        Q_EMIT MenuRequested(isByKey ? viewport()->mapToGlobal(GetRowRect(row).center()) : event->globalPos());
}

bool CFaceListCtrl::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return GroupingListView::viewportEvent(event);
    const auto* const help = static_cast<QHelpEvent*>(event);
    const int row = HitTest(help->pos());
    const Part part = ItemAt(row) ? HitPart(row, help->pos()) : Part::Picture;
    const QString tip = part == Part::Yes ? Str(224001, "Yes, this is the person")
        : part == Part::No                ? Str(224002, "No, this is somebody else")
        : part == Part::Remove            ? m_style.removeTip
                                          : QString();
    QToolTip::showText(help->globalPos(), tip, viewport());
    return true;
}
