#include "Products/Mirell/FileList/CThumbnail.h"

#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/FileList/ThumbnailMarks.h"
#include "Products/Mirell/FileList/ThumbnailShapes.h"
#include "Products/Mirell/FileList/WrapText.h"

#include <QPixmapCache>

namespace {

constexpr int s_gap = 3;             // between the cell and its background
constexpr int s_narrowName = 64;     // has no room for both ends of a name
constexpr int s_leastForRating = 20; // at the end of a name that fills its line
constexpr int s_tileTextWidth = 180;

int LineHeight()
{
    return Look::ForText(18);
}
int LabelHeight()
{
    return Look::ForText(20);
}

QColor NameColor(ListRowState state)
{
    if (!state.selected && !state.dropTarget)
        return Look::Dim();
    return state.listHasFocus ? ThemeColor("FileListController/Thumbnail/SelectedText")
                              : ThemeColor("FileListController/Thumbnail/SelectedTextInactive");
}

// Names of a series differ at their end, and the extension tells a camera file from its JPEG.
QString ShortenName(const QString& name, const QFontMetrics& metrics, int width)
{
    if (metrics.horizontalAdvance(name) <= width)
        return name;
    const auto dot = name.lastIndexOf(u'.');
    const QString extension = dot > 0 && name.size() - dot <= 5 ? name.mid(dot) : QString();
    const int room = width - metrics.horizontalAdvance(extension);
    return metrics.elidedText(
               name.chopped(extension.size()), room < s_narrowName ? Qt::ElideLeft : Qt::ElideMiddle, room)
        + extension;
}

// In a grid like lines stand side by side; a tile closes the gaps.
QStringList GetRows(ThumbnailLayout layout, const ThumbnailFacts& facts, int width)
{
    QStringList rows;
    for (const ThumbnailFacts::Line& line : facts.lines) {
        const auto end = rows.size() + line.rows;
        rows += WrapText(line.text, width, line.rows, Qt::ElideRight);
        if (layout == ThumbnailLayout::Grid)
            rows.resize(end);
    }
    return rows;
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
            cell.height() + (HasNameLine() ? LabelHeight() : 0) + m_owner.GetInfoRowCount() * LineHeight()};
    case ThumbnailLayout::Tile:
        return {cell.width() + s_tileTextWidth,
            std::max(cell.height(), (m_owner.GetInfoRowCount() + 2) * LineHeight() + 2 * GetPadding())};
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

bool CThumbnail::IsRatingHot() const
{
    return m_hotMark && (m_hotMark->mark == OverlayKind::Rating || m_hotMark->mark == OverlayKind::Label);
}

bool CThumbnail::ShowsName(ThumbnailLayout layout, const ThumbnailFacts& facts) const
{
    return layout == ThumbnailLayout::Tile || m_owner.ShowLabels() || facts.isFolder; // one folder looks like the other
}

bool CThumbnail::HasNameLine() const
{
    return m_owner.ShowLabels() || m_owner.GetThumbnailLook().showsRatings;
}

QRect CThumbnail::GetLabelRect(ThumbnailLayout layout, const QRect& cell) const
{
    return layout == ThumbnailLayout::Tile || m_owner.ShowLabels() ? GetNameLine(layout, cell) : QRect();
}

bool CThumbnail::ShortensName(ThumbnailLayout layout, const QRect& cell, ListLayout::Position item) const
{
    const ThumbnailFacts facts = m_owner.GetThumbnailFacts(item);
    const int taken = layout == ThumbnailLayout::Grid ? GetRatingLine(layout, cell, facts).GetWidth() : 0;
    return QFontMetrics(Look::Small()).horizontalAdvance(facts.name) > GetLabelRect(layout, cell).width() - taken;
}

QRect CThumbnail::GetNameLine(ThumbnailLayout layout, const QRect& cell) const
{
    const QRect image = GetImageRect(layout, cell);
    if (layout == ThumbnailLayout::Tile)
        return {
            image.right() + 1 + TextGap, cell.top() + GetPadding(), cell.right() - image.right() - 22, LineHeight()};
    if (layout == ThumbnailLayout::Picture || !HasNameLine())
        return {};
    return {image.left(), image.bottom() + 7, image.width(), LineHeight()};
}

void CThumbnail::Draw(
    QPainter& painter, ThumbnailLayout layout, const QRect& cell, ListLayout::Position item, ListRowState state) const
{
    const ThumbnailFacts facts = m_owner.GetThumbnailFacts(item);
    if (layout != ThumbnailLayout::Picture)
        DrawBackground(painter, cell, facts.ground, state);

    const QRect box = GetImageRect(layout, cell);
    m_pixelRatio = painter.device()->devicePixelRatioF();
    DrawPicture(painter, box, m_owner.GetThumbnail(item), facts, state);
    if (layout == ThumbnailLayout::Picture) {
        DrawRating(painter, GetRatingLine(layout, cell, facts), state);
        return;
    }
    if (layout == ThumbnailLayout::Grid && facts.isFolder && !HasNameLine())
        DrawFolderName(painter, box, facts.name);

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
    const QColor background = facts.ground.isValid() ? facts.ground : ThemeColor("FileListController/Background");
    QString key = QStringLiteral("cell %1 %2 %3 %4x%5@%6 %7 %8")
                      .arg(facts.rating)
                      .arg(facts.label.rgba())
                      .arg(background.rgba())
                      .arg(area.width())
                      .arg(area.height())
                      .arg(ratio)
                      .arg(image.width()) // the texts of another list's smaller picture begin elsewhere
                      .arg(ShowsName(layout, facts) ? facts.name : QString());
    for (const ThumbnailFacts::Line& line : facts.lines)
        key += u'\n' + QString::number(line.rows) + u' ' + line.text;
    QPixmap texts;
    if (!QPixmapCache::find(key, &texts)) {
        texts = QPixmap((QSizeF(area.size()) * ratio).toSize());
        texts.setDevicePixelRatio(ratio);
        texts.fill(background);
        QPainter inside(&texts);
        inside.setLayoutDirection(painter.layoutDirection()); // else each name would choose its own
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
    painter.setFont(Look::Small());
    const QFontMetrics metrics(painter.font());
    const QColor nameColor = NameColor(state);
    const int ratingWidth = DrawRating(painter, GetRatingLine(layout, cell, facts), state);
    if (QRect name = GetNameLine(layout, cell); !name.isEmpty() && ShowsName(layout, facts)) {
        if (layout == ThumbnailLayout::Grid)
            name.setRight(name.right() - ratingWidth);
        painter.setPen(layout == ThumbnailLayout::Tile && !state.selected ? Look::Text() : nameColor);
        painter.drawText(name, Qt::AlignVCenter, ShortenName(facts.name, metrics, name.width()));
    }

    QRect line = GetNameLine(layout, cell);
    if (const QRect box = GetImageRect(layout, cell); line.isEmpty())
        line = QRect(box.left(), box.bottom() + 4 - LineHeight(), box.width(), LineHeight());
    painter.setPen(state.selected ? nameColor : Look::Dim());
    for (const QString& text : GetRows(layout, facts, line.width())) {
        line.translate(0, LineHeight());
        if (line.bottom() > cell.bottom() - 2)
            break;
        painter.drawText(line, Qt::AlignVCenter, text);
    }
}

void CThumbnail::DrawBackground(QPainter& painter, const QRect& cell, const QColor& ground, ListRowState state) const
{
    const QRect box = cell.adjusted(s_gap, s_gap, -s_gap, -s_gap);
    if (ground.isValid())
        Look::Box(painter, box, ground, {}, 5);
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
        QRect icon(0, 0, 28, 28); // tells that no picture will come
        icon.moveCenter(box.center());
        if (!facts.isAwaited)
            TintedIcon(facts.isUnreadable ? QStringLiteral("file-earmark-x") : facts.icon, Look::Off())
                .paint(&painter, icon);
    }
    for (const PlacedMark& placed :
        PlaceMarks(MarksRect(box, place), facts, state.hot || m_owner.GetThumbnailLook().showsHints))
        DrawMark(painter, placed, facts, look.highlighted.Has(placed.mark));
}

int CThumbnail::DrawRating(QPainter& painter, const RatingLine& rating, ListRowState state) const
{
    const auto hit = state.hot && IsRatingHot() ? m_hotMark : std::nullopt;
    rating.Draw(painter, hit);
    return rating.GetWidth(hit);
}

// In a grid beside the name, else below the texts.
RatingLine CThumbnail::GetRatingLine(ThumbnailLayout layout, const QRect& cell, const ThumbnailFacts& facts) const
{
    const QRect name = GetNameLine(layout, cell);
    if (layout == ThumbnailLayout::Grid)
        return {name, Qt::RightEdge, facts};
    if (layout == ThumbnailLayout::Tile) {
        const auto lines = GetRows(layout, facts, name.width()).size();
        return {name.translated(0, static_cast<int>(lines + 1) * LineHeight()), Qt::LeftEdge, facts};
    }
    const int left = GetImageRect(layout, cell).right() + 1 + TextGap;
    return {QRect(left, cell.center().y() + 9, cell.right() - left, LineHeight()), Qt::LeftEdge, facts};
}

std::optional<MarkHit> CThumbnail::HitTest(
    ThumbnailLayout layout, const QRect& cell, ListLayout::Position item, QPoint point) const
{
    const ThumbnailFacts facts = m_owner.GetThumbnailFacts(item);
    const QRect box = GetImageRect(layout, cell);
    const QRect picture = FitPicture(box, m_owner.GetThumbnail(item), facts, m_pixelRatio);
    for (const PlacedMark& placed : PlaceMarks(MarksRect(box, picture), facts, true))
        if (placed.rect.contains(point))
            return MarkHit{placed.mark};

    // Who clicks a name wants to choose the picture, not to rate it.
    const RatingLine rating = GetRatingLine(layout, cell, facts);
    if (const QRect name = GetLabelRect(layout, cell);
        layout == ThumbnailLayout::Grid && name.contains(point) && !IsRatingHot()) {
        const int nameEnd = name.left() + QFontMetrics(Look::Small()).horizontalAdvance(facts.name);
        if (point.x() < std::min(nameEnd, name.right() - std::max(rating.GetWidth(), s_leastForRating)))
            return {};
    }
    return rating.HitTest(point);
}
