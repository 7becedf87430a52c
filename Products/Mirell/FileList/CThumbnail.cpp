#include "Products/Mirell/FileList/CThumbnail.h"

#include "Common/ThemeLib/Look.h"

#include <QPixmapCache>

namespace {

constexpr int s_gap = 3;      // between the cell and its background
constexpr int s_padding = 10; // between the cell and the picture
constexpr int s_lineHeight = 18;
constexpr int s_labelHeight = 20;
constexpr int s_starWidth = 11;
constexpr int s_labelDot = 8;
constexpr int s_tileTextWidth = 180;

constexpr struct {
    ThumbnailMark mark;
    const char* icon;
} s_marks[] = {
    {ThumbnailMark::Shortcut, "box-arrow-up-right"},
    {ThumbnailMark::Offline, "plug"},
    {ThumbnailMark::Excluded, "slash-circle"},
    {ThumbnailMark::Tagged, "check-lg"},
    {ThumbnailMark::Developed, "sliders"},
    {ThumbnailMark::Edited, "pencil"},
    {ThumbnailMark::Categories, "tag"},
    {ThumbnailMark::Collections, "collection"},
    {ThumbnailMark::Geotagged, "geo-alt"},
    {ThumbnailMark::Metadata, "arrow-repeat"},
    {ThumbnailMark::Audio, "mic"},
    {ThumbnailMark::Snapshots, "clock-history"},
};

QColor NameColor(ListRowState state)
{
    if (!state.selected && !state.dropTarget)
        return Look::Dim();
    return state.listHasFocus ? ThemeColor("FileListController/Thumbnail/SelectedText")
                              : ThemeColor("FileListController/Thumbnail/SelectedTextInactive");
}

// The extension goes first. Names of a series differ at their end.
QString ShortenName(const QString& name, const QFontMetrics& metrics, int width)
{
    if (metrics.horizontalAdvance(name) <= width)
        return name;
    const auto dot = name.lastIndexOf(u'.');
    return metrics.elidedText(dot > 0 ? name.left(dot) : name, Qt::ElideMiddle, width);
}

// Five points, the first one up.
const QPolygonF& Star()
{
    static const QPolygonF s_star = [] {
        QPolygonF star;
        for (int i = 0; i < 10; ++i) {
            const double angle = (i * 36 - 90) * M_PI / 180, radius = i % 2 == 0 ? 5 : 2.2;
            star << QPointF(std::cos(angle) * radius, std::sin(angle) * radius);
        }
        return star;
    }();
    return s_star;
}

} // namespace

QSize CThumbnail::GetCellSize(ThumbnailLayout layout) const
{
    const QSize box = m_owner.GetThumbnailSize();
    const QSize cell = box + QSize(2 * s_padding, 2 * s_padding);
    switch (layout) {
    case ThumbnailLayout::Grid:
        return {cell.width(),
            cell.height() + (m_owner.ShowLabels() ? s_labelHeight : 0) + m_owner.GetInfoLineCount() * s_lineHeight};
    case ThumbnailLayout::Tile:
        return {cell.width() + s_tileTextWidth, std::max(cell.height(), 3 * s_lineHeight + 16)};
    case ThumbnailLayout::Picture:
        return box + QSize(8, 8);
    }
    return cell;
}

QRect CThumbnail::GetImageRect(ThumbnailLayout layout, const QRect& cell) const
{
    const QSize box = m_owner.GetThumbnailSize();
    switch (layout) {
    case ThumbnailLayout::Grid:
        return {{cell.left() + (cell.width() - box.width()) / 2, cell.top() + s_padding}, box};
    case ThumbnailLayout::Tile:
        return {{cell.left() + s_padding, cell.top() + (cell.height() - box.height()) / 2}, box};
    case ThumbnailLayout::Picture:
        return {cell.topLeft() + QPoint(4, (cell.height() - box.height()) / 2), box};
    }
    return {};
}

QRect CThumbnail::GetLabelRect(ThumbnailLayout layout, const QRect& cell) const
{
    const QRect image = GetImageRect(layout, cell);
    if (layout == ThumbnailLayout::Tile)
        return {image.right() + 13, cell.top() + s_padding, cell.right() - image.right() - 22, s_lineHeight};
    if (layout == ThumbnailLayout::Picture || !m_owner.ShowLabels())
        return {};
    const int left = std::max(cell.left() + s_gap + 6, image.left());
    return {left, image.bottom() + 7, 2 * (cell.center().x() - left) + 1, s_lineHeight};
}

void CThumbnail::Draw(
    QPainter& painter, ThumbnailLayout layout, const QRect& cell, ListLayout::Position item, ListRowState state) const
{
    const ThumbnailFacts facts = m_owner.GetThumbnailFacts(item);
    if (layout != ThumbnailLayout::Picture)
        DrawBackground(painter, cell, state);

    const QRect box = GetImageRect(layout, cell);
    DrawPicture(painter, box, m_owner.GetThumbnail(item), facts);
    if (layout == ThumbnailLayout::Picture)
        return;

    if (state.selected || state.hot || state.dropTarget)
        DrawTexts(painter, layout, cell, facts, state);
    else
        DrawKeptTexts(painter, layout, cell, facts, state);
}

// Most texts stay as they are while one scrolls, and shaping them takes longer than all the rest of a cell.
void CThumbnail::DrawKeptTexts(
    QPainter& painter, ThumbnailLayout layout, const QRect& cell, const ThumbnailFacts& facts, ListRowState state) const
{
    const QRect image = GetImageRect(layout, cell);
    QRect area = cell.adjusted(2 * s_gap, 2 * s_gap, -2 * s_gap, -2 * s_gap); // inside of any ring
    if (layout == ThumbnailLayout::Tile)
        area.setLeft(image.right() + 1);
    else
        area.setTop(image.bottom() + 1);
    if (area.isEmpty())
        return;

    const double ratio = painter.device()->devicePixelRatioF();
    const QColor background = ThemeColor("FileListController/Background");
    const QString key = QStringLiteral("cell %1 %2 %3 %4x%5@%6 %7 %8")
                            .arg(facts.rating)
                            .arg(facts.label.rgba())
                            .arg(background.rgba())
                            .arg(area.width())
                            .arg(area.height())
                            .arg(ratio)
                            .arg(facts.name, facts.lines.join(u'\n'));
    QPixmap texts;
    if (!QPixmapCache::find(key, &texts)) {
        texts = QPixmap((QSizeF(area.size()) * ratio).toSize());
        texts.setDevicePixelRatio(ratio);
        texts.fill(background);
        QPainter inside(&texts);
        inside.translate(-area.topLeft());
        DrawTexts(inside, layout, cell, facts, state);
        inside.end();
        QPixmapCache::insert(key, texts);
    }
    painter.drawPixmap(area.topLeft(), texts);
}

void CThumbnail::DrawTexts(
    QPainter& painter, ThumbnailLayout layout, const QRect& cell, const ThumbnailFacts& facts, ListRowState state) const
{
    QRect line = GetLabelRect(layout, cell);
    painter.setFont(Look::Small());
    const QFontMetrics metrics(painter.font());
    const QColor nameColor = NameColor(state);
    if (!line.isEmpty()) {
        QRect name = line;
        if (layout == ThumbnailLayout::Grid)
            name.setRight(name.right() - DrawRating(painter, line, facts, state));
        painter.setPen(layout == ThumbnailLayout::Tile && !state.selected ? Look::Text() : nameColor);
        painter.drawText(name, Qt::AlignVCenter, ShortenName(facts.name, metrics, name.width()));
    } else {
        const QRect box = GetImageRect(layout, cell);
        line = QRect(box.left(), box.bottom() + 4 - s_lineHeight, box.width(), s_lineHeight);
    }

    painter.setPen(state.selected ? nameColor : Look::Dim());
    for (const QString& text : facts.lines) {
        line.translate(0, s_lineHeight);
        if (line.bottom() > cell.bottom() - 2)
            break;
        painter.drawText(line, Qt::AlignVCenter, metrics.elidedText(text, Qt::ElideRight, line.width()));
    }
    if (layout == ThumbnailLayout::Tile) {
        line.translate(0, s_lineHeight);
        if (line.bottom() <= cell.bottom() - 2)
            DrawRating(painter, line, facts, state);
    }
}

void CThumbnail::DrawBackground(QPainter& painter, const QRect& cell, ListRowState state) const
{
    const QRect box = cell.adjusted(s_gap, s_gap, -s_gap, -s_gap);
    if (state.selected || state.dropTarget)
        Look::Box(painter, box,
            state.listHasFocus || state.dropTarget
                ? ThemeColor("FileListController/Thumbnail/BackgroundSelectedActive")
                : ThemeColor("FileListController/Thumbnail/BackgroundSelectedInactive"),
            {}, 5);
    else if (state.hot)
        Look::Box(painter, box, ThemeColor("FileListController/Thumbnail/BackgroundHovered"), {}, 5);
    if (state.focused && state.listHasFocus)
        Look::Box(painter, box, {}, Look::Accent(), 5);
}

void CThumbnail::DrawPicture(
    QPainter& painter, const QRect& box, const QImage& picture, const ThumbnailFacts& facts) const
{
    if (facts.isCut)
        painter.setOpacity(0.5);
    if (facts.isFolder) {
        DrawFolder(painter, box, picture);
        DrawMarks(painter, box, facts);
        painter.setOpacity(1);
        return;
    }
    QRect place = box;
    if (!picture.isNull()) {
        const QSizeF size = QSizeF(picture.size()) / painter.device()->devicePixelRatioF();
        QSizeF fitted = size.scaled(box.size(), Qt::KeepAspectRatio);
        // Made for this box, it is painted as it is. One that was made for another box stands in for a moment.
        const bool isSmallOriginal = !facts.imageSize.isEmpty() && facts.imageSize.width() < fitted.width()
            && facts.imageSize.height() < fitted.height();
        if (isSmallOriginal || (size.width() <= box.width() && size.width() >= fitted.width() - 1.5))
            fitted = size;
        place = QRect(QPoint(), fitted.toSize());
        place.moveCenter(box.center());
        painter.drawImage(fitted == size ? QRectF(place.topLeft(), size) : QRectF(place), picture);
    } else {
        Look::Box(painter, box, ThemeColor("FileListController/Thumbnail/Background"), {}, 2);
        if (!facts.icon.isEmpty()) {
            QRect icon(0, 0, 28, 28);
            icon.moveCenter(box.center());
            TintedIcon(facts.icon, Look::Track()).paint(&painter, icon);
        }
    }
    DrawMarks(painter, place, facts);
    painter.setOpacity(1);
}

// With its first pictures in front; an empty one is a mere shape.
void CThumbnail::DrawFolder(QPainter& painter, const QRect& box, const QImage& contents) const
{
    if (contents.isNull()) {
        QRect icon(0, 0, std::min(box.width(), box.height()) * 5 / 8, 0);
        icon.setHeight(icon.width());
        icon.moveCenter(box.center());
        TintedIcon(QStringLiteral("folder-fill"), Look::Track()).paint(&painter, icon);
        return;
    }
    const int rim = std::max(4, box.width() / 26), tab = std::max(7, box.height() / 11);
    const QRect body = box.adjusted(0, tab, 0, 0);
    Look::Box(painter, QRect(box.left(), box.top(), box.width() * 2 / 5, 3 * tab), Look::Track(), {}, 4);
    Look::Box(painter, body, Look::Track(), {}, 4);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(body.adjusted(rim, rim, -rim, -rim), contents);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
}

// White on a dark ground, readable on any picture: from the lower left corner to the right.
void CThumbnail::DrawMarks(QPainter& painter, const QRect& box, const ThumbnailFacts& facts) const
{
    constexpr int size = 16;
    QRect place(box.left() + 3, box.bottom() - size - 2, size, size);
    for (const auto& [mark, icon] : s_marks) {
        if (!facts.Has(mark))
            continue;
        if (place.right() > box.right() - 2)
            break;
        Look::Box(painter, place, QColor(0, 0, 0, 140), {}, 3);
        TintedIcon(QLatin1String(icon), Qt::white).paint(&painter, place.adjusted(3, 3, -3, -3));
        place.translate(size + 2, 0);
    }
    if (facts.format.isEmpty())
        return;
    painter.setFont(Look::Small());
    const int width = QFontMetrics(painter.font()).horizontalAdvance(facts.format) + 8;
    const QRect badge(box.right() - width - 2, box.top() + 3, width, size);
    Look::Box(painter, badge, QColor(0, 0, 0, 140), {}, 3);
    painter.setPen(Qt::white);
    painter.drawText(badge, Qt::AlignCenter, facts.format);
}

// Right-aligned in the line. Answers the width that the name leaves free.
int CThumbnail::DrawRating(QPainter& painter, const QRect& line, const ThumbnailFacts& facts, ListRowState state) const
{
    int right = line.right();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    // Where the pointer comes to the stars all five can be clicked.
    const int stars = state.hot && !facts.isFolder && StarsRect(line).contains(m_pointer) ? 5 : facts.rating;
    for (int star = stars; star > 0; --star) {
        painter.setBrush(star <= facts.rating ? Look::Star() : Look::Track());
        painter.drawPolygon(Star().translated(right - s_starWidth / 2. + 1, line.center().y() + 0.5));
        right -= s_starWidth;
    }
    if (facts.label.isValid()) {
        right -= stars > 0 ? 4 : 0;
        painter.setBrush(facts.label);
        painter.drawEllipse(
            QRectF(right - s_labelDot + 1, line.center().y() - s_labelDot / 2. + 0.5, s_labelDot, s_labelDot));
        right -= s_labelDot;
    }
    painter.setRenderHint(QPainter::Antialiasing, false);
    return right == line.right() ? 0 : line.right() - right + 6;
}

QRect CThumbnail::StarsRect(const QRect& line)
{
    return {line.right() - 5 * s_starWidth + 1, line.top(), 5 * s_starWidth, line.height()};
}

int CThumbnail::HitRating(ThumbnailLayout layout, const QRect& cell, QPoint point) const
{
    QRect line = GetLabelRect(layout, cell);
    if (layout == ThumbnailLayout::Tile)
        line.translate(0, (m_owner.GetInfoLineCount() + 1) * s_lineHeight);
    const QRect stars = StarsRect(line);
    return layout != ThumbnailLayout::Picture && stars.contains(point) ? (point.x() - stars.left()) / s_starWidth + 1
                                                                       : 0;
}
