// How the file list draws its rows. Thumbnails and tiles are CThumbnail's.
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Metadata/Fields.h"
#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/FileList/WrapText.h"

#include <QLocale>

namespace {

constexpr int s_iconSize = 16;
constexpr int s_iconLabelTop = 54;

QColor TextColor(ListRowState state)
{
    return state.selected || state.dropTarget ? Look::SelectText() : Look::Text();
}

void DrawRowBackground(QPainter& painter, const QRect& rect, ListRowState state)
{
    if (state.selected || state.dropTarget)
        Look::Box(painter, rect,
            state.listHasFocus || state.dropTarget
                ? ThemeColor("FileListController/Thumbnail/BackgroundSelectedActive")
                : ThemeColor("FileListController/Thumbnail/BackgroundSelectedInactive"),
            {}, 3);
    else if (state.hot)
        Look::Box(painter, rect, ThemeColor("FileListController/Thumbnail/BackgroundHovered"), {}, 3);
    if (state.focused && state.listHasFocus)
        Look::Box(painter, rect, {}, Look::Accent(), 3);
}

QRect IconLabelRect(const QRect& cell)
{
    return cell.adjusted(8, s_iconLabelTop, -8, -6);
}

// Quieter than the names: all pictures have the same one.
void DrawIcon(QPainter& painter, const QRect& rect, const IDirEntry& entry, ListRowState state)
{
    const bool isAway = IsAway(entry) || entry.IsOrphan();
    const QString name = isAway               ? QStringLiteral("plug")
        : entry.IsLink() && !entry.IsFolder() ? QStringLiteral("box-arrow-up-right")
                                              : entry.GetIconName();
    TintedIcon(name, state.selected || entry.IsFolder() ? TextColor(state) : Look::Dim()).paint(&painter, rect);
}

constexpr int s_iconLines = 2, s_allLines = 255;

// Names of a series differ at their end.
QString WrapIconLabel(const QString& name, const QRect& label, int lines)
{
    return WrapText(name, label.width(), lines, Qt::ElideLeft).join(u'\n');
}

} // namespace

// Columns go on below the last row and behind the headers of groups.
void CAdvancedFileListCtrl::DrawGround(QPainter& painter, const QRect& area)
{
    GroupingListView::DrawGround(painter, area);
    if (m_header->isHidden() || RowCount() == 0)
        return;
    if (const int sorted = m_header->FindColumn(m_controller.GetSort().field);
        sorted >= 0 && m_controller.HighlightsSortColumn() && m_header->isSortIndicatorShown()) {
        QColor tint = ThemeColor("FileListController/ColumnSortHightlgiht");
        tint.setAlpha(40);
        painter.fillRect(GetCellRect(area, sorted), tint);
    }
}

void CAdvancedFileListCtrl::DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    painter.setOpacity(m_controller.IsCut(row) ? 0.5 : 1);
    switch (m_controller.GetStyle()) {
    case FileListStyle::Details:
    case FileListStyle::ThumbnailDetails:
        DrawDetails(painter, rect, row, state);
        break;
    case FileListStyle::List:
        DrawListItem(painter, rect, row, state);
        break;
    case FileListStyle::Icons:
        DrawIconItem(painter, rect, row, state);
        break;
    default:
        m_thumbnail.Draw(painter, GetThumbnailLayout(), rect, Layout().Locate(row), state);
        break;
    }
    painter.setOpacity(1);
}

QRect CAdvancedFileListCtrl::GetCellRect(const QRect& row, int column) const
{
    const int section = m_header->logicalIndex(column);
    return {m_header->sectionPosition(section) - Origin().x(), row.top(), m_header->sectionSize(section), row.height()};
}

QRect CAdvancedFileListCtrl::GetPictureCell(const QRect& row) const
{
    return GetCellRect(row, m_header->FindColumn(MDSF_FILE_NAME)).adjusted(14, 0, 0, 0);
}

int CAdvancedFileListCtrl::GetNameIndent() const
{
    const bool withPicture = m_controller.GetStyle() == FileListStyle::ThumbnailDetails;
    return 18 + (withPicture ? m_controller.GetThumbnailSize().width() + CThumbnail::TextGap : s_iconSize + 7);
}

void CAdvancedFileListCtrl::DrawGroundOf(QPainter& painter, const QRect& rect, const IDirEntry& entry) const
{
    if (const QColor ground = m_controller.GetGround(entry); ground.isValid())
        Look::Box(painter, rect, ground, {}, 3);
}

void CAdvancedFileListCtrl::DrawDetails(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const auto entry = m_controller.GetEntry(row);
    if (!entry)
        return;
    const QRect nameCell = GetCellRect(rect, m_header->FindColumn(MDSF_FILE_NAME));
    const bool isWhole = m_controller.SelectsFullRow() || m_controller.GetStyle() != FileListStyle::Details;
    DrawGroundOf(painter, rect.adjusted(1, 0, -1, 0), *entry);
    DrawRowBackground(painter, (isWhole ? rect : nameCell).adjusted(1, 0, -1, 0), state);

    const QRect before = GetPictureCell(rect);
    if (m_controller.GetStyle() == FileListStyle::ThumbnailDetails)
        m_thumbnail.Draw(painter, ThumbnailLayout::Picture, before, Layout().Locate(row), state);
    else
        DrawIcon(painter, {before.left() + 4, rect.center().y() - s_iconSize / 2 + 1, s_iconSize, s_iconSize}, *entry,
            state);

    painter.setFont(Look::Small());
    const QColor grid = m_controller.ShowGrid() ? ThemeColor("FileListController/Thumbnail/Grid") : QColor();
    for (int column = 0; column < m_header->count(); ++column) {
        const int field = m_header->FieldAt(column);
        const bool isName = field == MDSF_FILE_NAME;
        const QRect whole = GetCellRect(rect, column);
        if (grid.isValid())
            painter.fillRect(QRect(whole.right(), whole.top(), 1, whole.height()), grid);
        const QRect cell = whole.adjusted(isName ? GetNameIndent() : column == 0 ? 18 : 8, 0, -8, 0);
        if (cell.width() <= 8 || !cell.intersects(viewport()->rect()))
            continue;
        painter.setPen(isName || (state.selected && isWhole) ? TextColor(state) : Look::Dim());
        DrawCell(painter, cell, field, *entry);
    }
    if (grid.isValid())
        painter.fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), grid);
}

// Stars, label and tag look as they do below a thumbnail.
void CAdvancedFileListCtrl::DrawCell(QPainter& painter, QRect cell, int field, const IDirEntry& entry) const
{
    if (field == MDSF_DB_ISTAGGED) {
        if (entry.IsTagged())
            TintedIcon(QStringLiteral("check-lg"), painter.pen().color())
                .paint(&painter, {cell.left(), cell.center().y() - 6, 14, 14});
        return;
    }
    if (field == MDSF_DB_RATING || field == MDSF_DB_LABEL) {
        ThumbnailFacts facts;
        facts.rating = field == MDSF_DB_RATING ? entry.GetRating() : 0;
        if (field == MDSF_DB_LABEL || m_header->FindColumn(MDSF_DB_LABEL) < 0)
            facts.label = CColorLabelMapper::GetLabelColor(entry.GetLabel());
        const RatingLine rating(cell, Qt::LeftEdge, facts);
        painter.save();
        painter.setClipRect(cell.adjusted(0, 0, 6, 0), Qt::IntersectClip);
        rating.Draw(painter);
        painter.restore();
        if (field == MDSF_DB_RATING)
            return;
        cell.setLeft(cell.left() + rating.GetWidth() + 2);
    }
    const QString text = m_controller.GetItemFieldText(entry, field).replace(u'\n', u' ');
    painter.drawText(cell, Qt::AlignVCenter | (GetFieldInfo(field).IsRightAligned() ? Qt::AlignRight : Qt::AlignLeft),
        painter.fontMetrics().elidedText(
            text, field == MDSF_FILE_NAME ? Qt::ElideMiddle : Qt::ElideRight, cell.width()));
}

void CAdvancedFileListCtrl::DrawListItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const auto entry = m_controller.GetEntry(row);
    if (!entry)
        return;
    DrawGroundOf(painter, rect.adjusted(1, 0, -3, 0), *entry);
    DrawRowBackground(painter, rect.adjusted(1, 0, -3, 0), state);
    const QRect icon(rect.left() + 8, rect.center().y() - s_iconSize / 2 + 1, s_iconSize, s_iconSize);
    DrawIcon(painter, icon, *entry, state);
    painter.setFont(Look::Small());
    painter.setPen(TextColor(state));
    const QRect text = rect.adjusted(icon.right() - rect.left() + 7, 0, -10, 0);
    painter.drawText(text, Qt::AlignVCenter,
        painter.fontMetrics().elidedText(entry->GetDisplayName(), Qt::ElideMiddle, text.width()));
}

void CAdvancedFileListCtrl::DrawIconItem(QPainter& painter, const QRect& rect, int row, ListRowState state)
{
    const auto entry = m_controller.GetEntry(row);
    if (!entry)
        return;
    DrawGroundOf(painter, rect.adjusted(3, 3, -3, -3), *entry);
    DrawRowBackground(painter, rect.adjusted(3, 3, -3, -3), state);
    QRect icon(0, 0, 32, 32);
    icon.moveCenter({rect.center().x(), rect.top() + 32});
    DrawIcon(painter, icon, *entry, state);
    painter.setFont(Look::Small());
    painter.setPen(TextColor(state));
    const QRect label = IconLabelRect(rect);
    painter.drawText(label, Qt::AlignHCenter, WrapIconLabel(entry->GetDisplayName(), label, s_iconLines));
}

bool CAdvancedFileListCtrl::ShortensName(int row) const
{
    const QString name = GetRowText(row);
    switch (m_controller.GetStyle()) {
    case FileListStyle::Thumbnails:
    case FileListStyle::Tiles:
        return m_thumbnail.ShortensName(GetThumbnailLayout(), GetRowRect(row), Layout().Locate(row));
    case FileListStyle::Icons:
        return WrapText(name, IconLabelRect(GetRowRect(row)).width(), s_allLines, Qt::ElideNone).size() > s_iconLines;
    default:
        return QFontMetrics(Look::Small()).horizontalAdvance(name) > GetNameRect(row).width();
    }
}

// Among icons the chosen one shows its whole name, over those below it.
void CAdvancedFileListCtrl::paintEvent(QPaintEvent* event)
{
    GroupingListView::paintEvent(event);
    if (m_controller.GetStyle() != FileListStyle::Icons || !hasFocus() || !IsSelected(GetFocusRow()))
        return;
    const QRect label = IconLabelRect(GetRowRect(GetFocusRow()));
    if (label.isEmpty() || !ShortensName(GetFocusRow()))
        return;
    QPainter painter(viewport());
    painter.setFont(Look::Small());
    const QString name = WrapIconLabel(GetRowText(GetFocusRow()), label, s_allLines);
    QRect whole = label;
    whole.setHeight(painter.boundingRect(label, Qt::AlignHCenter, name).height());
    Look::Box(painter, whole.adjusted(-4, 0, 4, 4), ThemeColor("FileListController/Thumbnail/BackgroundSelectedActive"),
        {}, 3);
    painter.setPen(Look::SelectText());
    painter.drawText(whole, Qt::AlignHCenter, name);
}

void CAdvancedFileListCtrl::DrawHeading(QPainter& painter, const QRect& rect)
{
    const QRect text = rect.adjusted(6, 8, -6, 0);
    painter.setFont(Look::Strong());
    painter.setPen(Look::Text());
    const QFontMetrics metrics(painter.font());
    const QString title = metrics.elidedText(m_title, Qt::ElideMiddle, text.width() - 80);
    painter.drawText(text, Qt::AlignVCenter, title);
    painter.setFont(Look::Small());
    painter.setPen(Look::Dim());
    painter.drawText(text.adjusted(metrics.horizontalAdvance(title) + 14, 0, 0, 0), Qt::AlignVCenter,
        QLocale().toString(Layout().ItemCount()));
}

void CAdvancedFileListCtrl::DrawEmpty(QPainter& painter, const QRect& rect)
{
    if (m_isBusy || m_emptyMessage.isEmpty())
        return;
    QRect icon(0, 0, 32, 32);
    icon.moveCenter({rect.center().x(), rect.top() + rect.height() / 3});
    TintedIcon(QStringLiteral("images"), Look::Track()).paint(&painter, icon);
    painter.setFont(QApplication::font());
    painter.setPen(Look::Dim());
    painter.drawText(rect.adjusted(40, icon.bottom() + Look::GroupGap, -40, 0),
        Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap, m_emptyMessage);
}
