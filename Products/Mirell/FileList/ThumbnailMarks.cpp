#include "Products/Mirell/FileList/ThumbnailMarks.h"

#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

using enum OverlayKind;

namespace {

constexpr int s_size = 16;
constexpr int s_inset = 3;

enum class Corner { TopLeft, BottomLeft, BottomRight };
constexpr struct MarkLook {
    OverlayKind mark;
    Corner corner;
    const char* icon;
    int text;
} s_marks[] = {
    {Excluded, Corner::TopLeft, "slash-circle", orv::TextId(122100, "Kept out of the catalog")},
    {Offline, Corner::TopLeft, "plug", orv::TextId(122101, "Not there: its drive is away, or it was")},
    {Tagged, Corner::BottomRight, "check-lg", orv::TextId(122102, "Tagged")},
    {Shortcut, Corner::BottomLeft, "box-arrow-up-right", orv::TextId(122103, "Link")},
    {Developed, Corner::BottomLeft, "sliders", orv::TextId(122104, "Developed")},
    {Edited, Corner::BottomLeft, "pencil", orv::TextId(122105, "Edited")},
    {Categories, Corner::BottomLeft, "tag", orv::TextId(122106, "In a category")},
    {Collections, Corner::BottomLeft, "collection", orv::TextId(122107, "In a collection")},
    {Geotagged, Corner::BottomLeft, "geo-alt", orv::TextId(122108, "Has a place on the map")},
    {Metadata, Corner::BottomLeft, "arrow-repeat", orv::TextId(122109, "Has changes that only the catalog knows")},
    {AutoRotate, Corner::BottomLeft, "arrow-clockwise", orv::TextId(122110, "Turned for showing")},
    {Audio, Corner::BottomLeft, "mic", orv::TextId(122111, "Has a sound note")},
    {Snapshots, Corner::BottomLeft, "clock-history", orv::TextId(122112, "Has snapshots")},
};

const MarkLook* FindLook(OverlayKind mark)
{
    const auto* found = std::ranges::find(s_marks, mark, &MarkLook::mark);
    return found == std::end(s_marks) ? nullptr : found;
}

// "OverlayIconMode" and "OverlayIconPreset" of the options.
enum OverlayMode : int { Quiet = 0, Plain = 1, ByPreset = 2, Coloured = 3 };
constexpr ThumbnailMarks s_presets[] = {{Developed}, {Edited}, {Developed, Edited}, {Categories}, {Collections},
    {Geotagged}, {Metadata}, {AutoRotate}, {Audio}, {Snapshots}};

int Wrap(int index, int count)
{
    return (index % count + count) % count;
}

} // namespace

PlacedMarks PlaceMarks(const QRect& picture, const ThumbnailFacts& facts, bool withHints)
{
    PlacedMarks placed;
    const QRect room = picture.adjusted(s_inset, s_inset, -s_inset, -s_inset);
    const auto place = [&](OverlayKind mark, const QRect& rect) {
        const auto covers = [&](const PlacedMark& other) { return other.rect.intersects(rect); };
        if (room.contains(rect) && std::ranges::none_of(placed, covers))
            placed.append({mark, rect, !facts.marks.Has(mark)});
    };
    const auto isShown
        = [&](OverlayKind mark) { return facts.marks.Has(mark) || (withHints && facts.hints.Has(mark)); };

    const int bottom = room.bottom() + 1 - s_size;
    QPoint next[] = {room.topLeft(), {room.left(), bottom}, {room.right() + 1 - s_size, bottom}}; // by corner
    for (const MarkLook& look : s_marks)
        if (isShown(look.mark)) {
            QPoint& point = next[static_cast<int>(look.corner)];
            place(look.mark, {point, QSize(s_size, s_size)});
            point.rx() += s_size + 2;
        }
    if (isShown(FileType) && !facts.format.isEmpty()) {
        const int width = QFontMetrics(Look::Small()).horizontalAdvance(facts.format) + 8;
        place(FileType, {room.right() + 1 - width, room.top(), width, s_size});
    }
    return placed;
}

// White on a dark ground, readable on any picture.
void DrawMark(QPainter& painter, const PlacedMark& placed, const ThumbnailFacts& facts, bool isHighlighted)
{
    const MarkLook* const look = FindLook(placed.mark);
    if (placed.mark == Tagged && placed.isHint) { // an empty box, to be ticked
        Look::Box(painter, placed.rect, QColor(0, 0, 0, 90), QColor(255, 255, 255, 200), 3);
        return;
    }
    Look::Box(painter, placed.rect, isHighlighted ? Look::Accent() : QColor(0, 0, 0, 140), {}, 3);
    const QColor ink = isHighlighted ? Look::OnAccent() : QColor(Qt::white);
    if (look) {
        TintedIcon(QLatin1String(look->icon), ink).paint(&painter, placed.rect.adjusted(3, 3, -3, -3));
        return;
    }
    painter.setFont(Look::Small());
    painter.setPen(ink);
    painter.drawText(placed.rect, Qt::AlignCenter, facts.format);
}

QString DescribeMark(OverlayKind mark, const ThumbnailFacts& facts)
{
    if (mark == Tagged && !facts.marks.Has(Tagged))
        return orv::Str(122113, "Click to tag");
    const MarkLook* const look = FindLook(mark);
    return look ? orv::Str(look->text) : QString();
}

ThumbnailMarks GetHighlightedMarks(const orv::CThumbnailOptions& options)
{
    switch (options.overlayIconMode) {
    case Quiet:
    case Plain:
        return {};
    case ByPreset:
        return s_presets[Wrap(options.overlayIconPreset, std::size(s_presets))];
    default:
        return ThumbnailMarks::All();
    }
}

QString DescribeHighlightedMarks(const orv::CThumbnailOptions& options)
{
    const ThumbnailMarks highlighted = GetHighlightedMarks(options);
    if (options.overlayIconMode != ByPreset)
        return orv::Str(highlighted.Has(Tagged) ? orv::TextId(122115, "All marks are highlighted.")
                                                : orv::TextId(122114, "No marks are highlighted."));
    QStringList names;
    for (const MarkLook& look : s_marks)
        if (highlighted.Has(look.mark))
            names.append(orv::Str(look.text));
    return orv::Str(122116, "Highlighted: %1").arg(names.join(QStringLiteral(", ")));
}

void CycleOverlayMode(orv::CThumbnailOptions& options, int direction)
{
    constexpr int round[] = {Quiet, Plain, Coloured};
    const int mode = options.overlayIconMode;
    const auto* now = std::ranges::find(round, mode);
    if (mode == ByPreset)
        options.overlayIconMode = static_cast<int>(options.overlayIconModeSaved);
    else if (now == std::end(round))
        options.overlayIconMode = Coloured;
    else
        options.overlayIconMode = round[Wrap(static_cast<int>(now - round) + direction, std::size(round))];
}

void CycleOverlayPreset(orv::CThumbnailOptions& options, int direction)
{
    if (options.overlayIconMode == ByPreset) {
        options.overlayIconPreset = Wrap(options.overlayIconPreset + direction, std::size(s_presets));
        return;
    }
    options.overlayIconModeSaved = static_cast<int>(options.overlayIconMode);
    options.overlayIconMode = ByPreset;
}
