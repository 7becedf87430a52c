#include "Products/Mirell/FileList/CThumbnail.h"

#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/FileList/ThumbnailMarks.h"
#include "Products/Mirell/FileList/ThumbnailShapes.h"

#include <QPixmapCache>

namespace {

constexpr int s_gap = 3; // between the cell and its background
constexpr int s_lineHeight = 18;
constexpr int s_labelHeight = 20;
constexpr int s_starWidth = 11;
constexpr int s_widthForAllStars = 120; // of the line that they share with the name
constexpr int s_labelDot = 8;
constexpr int s_tileTextWidth = 180;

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

QRect StarsRect(const QRect& line)
{
    return {line.right() - 5 * s_starWidth + 1, line.top(), 5 * s_starWidth, line.height()};
}

// Left of this many stars.
QRect LabelDotRect(const QRect& line, int stars)
{
    const int end = line.right() + 1 - stars * s_starWidth - (stars > 0 ? 4 : 0);
    return {end - s_labelDot, line.center().y() - s_labelDot / 2 + 1, s_labelDot, s_labelDot};
}

// Where the pointer comes to the end of the line, all that can be clicked there shows itself.
std::optional<CThumbnail::MarkHit> HitRatingLine(const QRect& line, const ThumbnailFacts& facts, QPoint point)
{
    if (!line.contains(point))
        return {};
    const bool hasStars = facts.rating > 0 || facts.hints.Has(OverlayKind::Rating);
    if (const QRect stars = StarsRect(line); hasStars && stars.contains(point))
        return CThumbnail::MarkHit{OverlayKind::Rating, (point.x() - stars.left()) / s_starWidth + 1};
    const QRect dot = LabelDotRect(line, hasStars ? 5 : 0);
    if ((facts.label.isValid() || facts.hints.Has(OverlayKind::Label)) && point.x() >= dot.left() - 2)
        return CThumbnail::MarkHit{OverlayKind::Label};
    return {};
}

// Where the picture lies in its box. Made for this box, it is painted as it is; one that was made for another box
// stands in for a moment. A small original is never enlarged.
QRect FitPicture(const QRect& box, const QImage& picture, const ThumbnailFacts& facts, double pixelRatio)
{
    if (picture.isNull() || facts.isFolder)
        return box;
    const QSizeF size = QSizeF(picture.size()) / pixelRatio;
    QSizeF fitted = size.scaled(box.size(), Qt::KeepAspectRatio);
    const bool isSmallOriginal = !facts.imageSize.isEmpty() && facts.imageSize.width() < fitted.width()
        && facts.imageSize.height() < fitted.height();
    if (isSmallOriginal || (size.width() <= fitted.width() + 0.5 && size.width() >= fitted.width() - 1.5))
        fitted = size;
    QRect place(QPoint(), fitted.toSize());
    place.moveCenter(box.center());
    return place;
}

// Marks need some room, also on a panorama.
QRect MarksRect(const QRect& box, const QRect& picture)
{
    const int wider = std::max(0, 44 - picture.width()) / 2, higher = std::max(0, 44 - picture.height()) / 2;
    return picture.adjusted(-wider, -higher, wider, higher).intersected(box);
}

} // namespace

int CThumbnail::GetPadding() const
{
    return 9 + std::clamp(m_owner.GetThumbnailLook().spacing, 1, 16);
}

QSize CThumbnail::GetCellSize(ThumbnailLayout layout) const
{
    const QSize box = m_owner.GetThumbnailSize();
    const QSize cell = box + QSize(2 * GetPadding(), 2 * GetPadding());
    switch (layout) {
    case ThumbnailLayout::Grid:
        return {cell.width(),
            cell.height() + (m_owner.ShowLabels() ? s_labelHeight : 0) + m_owner.GetInfoLineCount() * s_lineHeight};
    case ThumbnailLayout::Tile:
        return {cell.width() + s_tileTextWidth,
            std::max(cell.height(), (m_owner.GetInfoLineCount() + 2) * s_lineHeight + 2 * GetPadding())};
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
        return {{cell.left() + (cell.width() - box.width()) / 2, cell.top() + GetPadding()}, box};
    case ThumbnailLayout::Tile:
        return {{cell.left() + GetPadding(), cell.top() + (cell.height() - box.height()) / 2}, box};
    case ThumbnailLayout::Picture:
        return {cell.topLeft() + QPoint(4, (cell.height() - box.height()) / 2), box};
    }
    return {};
}

QRect CThumbnail::GetLabelRect(ThumbnailLayout layout, const QRect& cell) const
{
    const QRect image = GetImageRect(layout, cell);
    if (layout == ThumbnailLayout::Tile)
        return {image.right() + 13, cell.top() + GetPadding(), cell.right() - image.right() - 22, s_lineHeight};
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
    m_pixelRatio = painter.device()->devicePixelRatioF();
    DrawPicture(painter, box, m_owner.GetThumbnail(item), facts, state);
    if (layout == ThumbnailLayout::Picture)
        return;
    if (layout == ThumbnailLayout::Grid && facts.isFolder && !m_owner.ShowLabels())
        DrawFolderName(painter, box, facts.name); // one folder looks like the other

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
    if (const QRect rating = GetRatingLine(layout, cell); layout == ThumbnailLayout::Tile && !rating.isEmpty())
        DrawRating(painter, rating, facts, state);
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
    QPainter& painter, const QRect& box, const QImage& picture, const ThumbnailFacts& facts, ListRowState state) const
{
    const ThumbnailLook look = m_owner.GetThumbnailLook();
    const QRect place = FitPicture(box, picture, facts, m_pixelRatio);
    if (facts.isFolder) {
        DrawFolder(painter, box, picture, look);
    } else if (!picture.isNull()) {
        if (look.hasShadow)
            DrawDropShadow(painter, place);
        const QSizeF size = QSizeF(picture.size()) / m_pixelRatio;
        const bool fits = size.toSize() == place.size();
        painter.setRenderHint(QPainter::SmoothPixmapTransform, look.scalesSmoothly && !fits);
        painter.drawImage(fits ? QRectF(place.topLeft(), size) : QRectF(place), picture);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
    } else {
        Look::Box(painter, box, ThemeColor("FileListController/Thumbnail/Background"), {}, 2);
        QRect icon(0, 0, 28, 28);
        icon.moveCenter(box.center());
        if (!facts.icon.isEmpty())
            TintedIcon(facts.icon, Look::Track()).paint(&painter, icon);
    }
    for (const PlacedMark& placed : PlaceMarks(MarksRect(box, place), facts, state.hot))
        DrawMark(painter, placed, facts, look.highlighted.Has(placed.mark));
}

// Right-aligned in the line. Answers the width that it takes from the name.
int CThumbnail::DrawRating(QPainter& painter, const QRect& line, const ThumbnailFacts& facts, ListRowState state) const
{
    const auto hit = state.hot ? HitRatingLine(line, facts, m_pointer) : std::nullopt;
    int stars = hit && (facts.rating > 0 || facts.hints.Has(OverlayKind::Rating)) ? 5 : facts.rating;
    const bool isBrief = !hit && stars > 2 && line.width() < s_widthForAllStars;
    if (isBrief) { // a digit and one star leave room for the name
        painter.setPen(Look::Star());
        painter.drawText(
            line.adjusted(0, 0, -s_starWidth - 1, 0), Qt::AlignRight | Qt::AlignVCenter, QString::number(stars));
        stars = 1;
    }
    const int lit = hit && hit->star > 0 ? hit->star : facts.rating; // what a click would give
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    for (int star = 1; star <= stars; ++star) {
        painter.setBrush(star <= lit ? Look::Star() : Look::Track());
        painter.drawPolygon(
            Star().translated(line.right() + 1 - (stars - star + 0.5) * s_starWidth, line.center().y() + 0.5));
    }
    stars += isBrief ? 1 : 0; // the digit takes the room of one
    const QRect dot = LabelDotRect(line, stars);
    const bool hasDot = facts.label.isValid() || (hit && facts.hints.Has(OverlayKind::Label));
    if (hasDot) {
        painter.setPen(facts.label.isValid() ? QPen(Qt::NoPen) : QPen(Look::Dim()));
        painter.setBrush(facts.label.isValid() ? QBrush(facts.label) : QBrush());
        painter.drawEllipse(dot);
    }
    painter.setRenderHint(QPainter::Antialiasing, false);
    return hasDot ? line.right() - dot.left() + 6 : stars > 0 ? stars * s_starWidth + 6 : 0;
}

// Beside the name; in a tile below its lines.
QRect CThumbnail::GetRatingLine(ThumbnailLayout layout, const QRect& cell) const
{
    QRect line = GetLabelRect(layout, cell);
    if (layout == ThumbnailLayout::Tile)
        line.translate(0, (m_owner.GetInfoLineCount() + 1) * s_lineHeight);
    return line;
}

std::optional<CThumbnail::MarkHit> CThumbnail::HitTest(
    ThumbnailLayout layout, const QRect& cell, ListLayout::Position item, QPoint point) const
{
    const ThumbnailFacts facts = m_owner.GetThumbnailFacts(item);
    const QRect box = GetImageRect(layout, cell);
    const QRect picture = FitPicture(box, m_owner.GetThumbnail(item), facts, m_pixelRatio);
    for (const PlacedMark& placed : PlaceMarks(MarksRect(box, picture), facts, true))
        if (placed.rect.contains(point))
            return MarkHit{placed.mark};
    return HitRatingLine(GetRatingLine(layout, cell), facts, point);
}
