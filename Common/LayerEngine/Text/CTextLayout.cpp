#include "Common/LayerEngine/Text/CTextLayout.h"

#include <QGlyphRun>
#include <QRawFont>
#include <QTextLayout>

namespace orv {

namespace {

constexpr float LeastFontSize = 0.1F, MostFontSize = 30'000;

float SizeOf(const TextFormatProps& format)
{
    return std::clamp(format.fontSize, LeastFontSize, MostFontSize);
}

bool HasColouredGlyphs(const QRawFont& font)
{
    return !font.fontTable("CBLC").isEmpty() || !font.fontTable("COLR").isEmpty();
}

} // namespace

// Qt rounds font sizes to whole pixels: the text is laid out larger, without hints, and scaled back.
class CTextLayout::CBuilder {
public:
    CBuilder(const CStringWithFormating& text, CTextLayout& result)
        : m_text(text)
        , m_result(result)
        , m_isOnPath(!result.m_path.isEmpty())
    {
        float largest = text.text.GetRuns().empty() ? SizeOf(text.defaultFormat) : 0;
        for (const TextRangeProps& run : text.text.GetRuns())
            largest = std::max(largest, SizeOf(run.format));
        m_zoom = std::min(16.0, 2048.0 / largest);
    }

    void Build()
    {
        SetText();
        BreakLines();
        PlaceLines();
        FindCarets();
        for (const TextRangeProps& run : m_text.text.GetRuns())
            AddRun(run);
    }

private:
    [[nodiscard]] QFont FontOf(const TextFormatProps& format) const
    {
        constexpr std::array stretches{50, 62, 75, 87, 0, 112, 125, 150, 200};
        QFont font(format.fontFamily.isEmpty() ? CEditableTextLayout::GetPlainFormat().fontFamily : format.fontFamily);
        font.setPixelSize(std::max(1, qRound(SizeOf(format) * m_zoom)));
        font.setWeight(QFont::Weight(std::clamp(format.fontWeight, 1, 999)));
        font.setStretch(stretches[size_t(std::clamp(format.fontStretch, 1, 9) - 1)]);
        font.setStyle(format.fontStyle == FontStyle::Italic ? QFont::StyleItalic
                : format.fontStyle == FontStyle::Oblique    ? QFont::StyleOblique
                                                            : QFont::StyleNormal);
        font.setHintingPreference(QFont::PreferNoHinting);
        return font;
    }

    void SetText()
    {
        const QString& stored = m_text.text.GetText();
        QString shown;
        QList<QTextLayout::FormatRange> formats;
        for (const TextRangeProps& run : m_text.text.GetRuns()) {
            const auto start = int(shown.size());
            for (int position = run.range.start; position < run.range.End(); ++position) {
                m_shownAt.push_back(int(shown.size()));
                const QChar character = stored[position];
                if (run.field) // in one piece; an empty one keeps the room of a letter
                    shown += run.field->value.isEmpty() ? QStringLiteral("T")
                                                        : run.field->value.simplified().replace(u' ', QChar::Nbsp);
                else if (QStringView(stored).mid(position).startsWith(u"\r\n"))
                    shown += u'\u2060';
                else if (character == u'\n' || character == u'\r' || character == QChar::ParagraphSeparator
                    || character == QChar::LineSeparator)
                    shown += m_isOnPath ? QChar::Space : QChar::LineSeparator;
                else
                    shown += character;
            }
            QTextCharFormat format;
            format.setFont(FontOf(run.format));
            formats.push_back({start, int(shown.size()) - start, format});
        }
        m_shownAt.push_back(int(shown.size()));

        const TextRangeProps* last = m_text.text.GetRunAt(m_text.text.GetLength());
        m_layout.setText(shown);
        m_layout.setFont(FontOf(last ? last->format : m_text.defaultFormat));
        m_layout.setFormats(formats);
        m_layout.setCacheEnabled(true);
    }

    [[nodiscard]] bool IsBox() const { return m_text.renderType == TextRenderType::Box; }

    void BreakLines()
    {
        const bool isJustified = IsBox() && m_text.alignment == TextAlignment::Justified;
        QTextOption option(isJustified ? Qt::AlignJustify : Qt::AlignLeft | Qt::AlignAbsolute);
        option.setUseDesignMetrics(true);
        option.setTextDirection(m_text.isRightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
        option.setWrapMode(IsBox() ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::ManualWrap);
        option.setTabStopDistance(std::clamp(m_text.tabStop * m_zoom, 1.0, 1e5));
        if (!IsBox())
            option.setFlags(QTextOption::IncludeTrailingSpaces);
        m_layout.setTextOption(option);
        m_layout.beginLayout();
        for (QTextLine line = m_layout.createLine(); line.isValid(); line = m_layout.createLine())
            line.setLineWidth(IsBox() ? std::clamp(m_text.layoutSize.width() * m_zoom, 1.0, 4e6) : 4e6);
        m_layout.endLayout();
    }

    void PlaceLines()
    {
        QSizeF& measured = m_result.m_measured = {0, 0};
        for (int i = 0; i < m_layout.lineCount(); ++i) {
            const QTextLine line = m_layout.lineAt(i);
            const auto positionOf
                = [&](int shown) { return int(std::ranges::lower_bound(m_shownAt, shown) - m_shownAt.begin()); };
            const int start = positionOf(line.textStart()), end = positionOf(line.textStart() + line.textLength());
            const double top = measured.height(), width = line.naturalTextWidth() / m_zoom;
            const double baseline = top + (std::max(line.leading(), 0.0) + line.ascent()) / m_zoom;
            measured = {std::max(measured.width(), width), baseline + line.descent() / m_zoom};
            m_result.m_lines.push_back({{start, end - start}, top, baseline, measured.height(), 0, width});
        }

        const QSizeF box = m_text.layoutSize;
        const bool followsText = m_text.renderType == TextRenderType::Scaling;
        const double room = m_isOnPath ? m_result.m_distances.back() : followsText ? measured.width() : box.width();
        const bool isAtRight = (m_text.alignment == TextAlignment::Trailing) != m_text.isRightToLeft;
        const double share = m_text.alignment == TextAlignment::Center ? 0.5 : isAtRight ? 1 : 0;
        const double down = m_isOnPath ? -m_result.m_lines.front().baseline
            : followsText || IsBox()   ? -box.height() / 2
                                       : box.height() / 2 - measured.height();
        for (Line& line : m_result.m_lines) {
            const double left = (room - line.right) * share - (m_isOnPath ? 0 : box.width() / 2);
            line = {line.range, line.top + down, line.baseline + down, line.bottom + down, left, left + line.right};
        }
        if (IsBox()) // letters may lean out of it sideways
            m_result.m_clip = QRectF(-box.width() / 2, -box.height() / 2, box.width(), std::max(box.height(), 1e-3))
                                  .adjusted(-2048 / m_zoom, 0, 2048 / m_zoom, 0);
    }

    [[nodiscard]] double XOf(size_t line, double laidOut) const
    {
        return m_result.m_lines[line].left + (laidOut - m_layout.lineAt(int(line)).naturalTextRect().left()) / m_zoom;
    }

    void FindCarets()
    {
        size_t line = 0;
        for (size_t position = 0; position < m_shownAt.size(); ++position) {
            while (line + 1 < m_result.m_lines.size() && m_result.m_lines[line + 1].range.start <= int(position))
                ++line;
            const QTextLine shown = m_layout.lineAt(int(line));
            const int at = m_shownAt[position], next = m_shownAt[std::min(position + 1, m_shownAt.size() - 1)];
            const double x = XOf(line, shown.cursorToX(at));
            const bool isInBreak
                = position > 0 && QStringView(m_text.text.GetText()).mid(qsizetype(position) - 1).startsWith(u"\r\n");
            m_result.m_carets.push_back({x, next > at ? XOf(line, shown.cursorToX(next - 1, QTextLine::Trailing)) : x,
                line, (at == next || m_layout.isValidCursorPosition(at)) && !isInBreak});
        }
    }

    void AddShape(Shape shape, const QTransform& place)
    {
        if (shape.picture.isNull()) {
            shape.outline = place.map(shape.outline);
            shape.bounds = shape.outline.controlPointRect().marginsAdded(QMarginsF(1, 1, 1, 1) * shape.strokeWidth);
        } else {
            shape.place *= place;
            shape.bounds = shape.place.mapRect(QRectF(shape.picture.rect()));
        }
        m_result.m_ink |= m_result.m_clip.isNull() ? shape.bounds : shape.bounds & m_result.m_clip;
        m_result.m_shapes.push_back(std::move(shape));
    }

    void AddBar(
        double left, double width, double middle, double thickness, const QColor& color, const QTransform& place)
    {
        Shape bar{.color = color};
        bar.outline.addRect(left, middle - thickness / 2, width, thickness);
        AddShape(bar, place);
    }

    void AddRun(const TextRangeProps& run)
    {
        if (run.field && run.field->value.isEmpty())
            return;
        const int from = m_shownAt[size_t(run.range.start)], end = m_shownAt[size_t(run.range.End())];
        for (size_t index = m_result.CaretAt(run.range.start).line; index <= m_result.CaretAt(run.range.End()).line;
             ++index) {
            const QTextLine line = m_layout.lineAt(int(index));
            const int first = std::max(from, line.textStart()),
                      last = std::min(end, line.textStart() + line.textLength());
            for (const QGlyphRun& glyphs : first < last ? line.glyphRuns(first, last - first) : QList<QGlyphRun>())
                AddGlyphs(glyphs, index, run.format);
        }
    }

    void AddGlyphs(const QGlyphRun& glyphs, size_t lineIndex, const TextFormatProps& format)
    {
        const QRawFont font = glyphs.rawFont();
        const QList<quint32> indexes = glyphs.glyphIndexes();
        const QList<QPointF> positions = glyphs.positions(),
                             advances = font.advancesForGlyphIndexes(indexes, QRawFont::UseDesignMetrics);
        const double laidOutBaseline = m_layout.lineAt(int(lineIndex)).ascent(),
                     baseline = m_result.m_lines[lineIndex].baseline;
        const double thickness = std::max(font.lineThickness(), font.pixelSize() / 24) / m_zoom,
                     strike = -font.xHeight() / 2 / m_zoom;
        const QTransform slant(1, 0, format.fakeItalic ? -std::tan(qDegreesToRadians(12.0)) : 0, 1, 0, 0);
        const bool isColoured = HasColouredGlyphs(font);

        double left = INFINITY, right = -INFINITY, middle = NAN;
        for (qsizetype i = 0; i < indexes.size(); ++i) {
            const double x = XOf(lineIndex, positions[i].x()), advance = advances[i].x() / m_zoom;
            left = std::min(left, x);
            right = std::max(right, x + advance);
            if (advance > 0 || std::isnan(middle)) // an accent goes with its letter
                middle = x + advance / 2;
            if (m_isOnPath && !(middle > 0 && middle < m_result.m_distances.back()))
                continue;
            const QTransform ontoPath
                = m_isOnPath ? QTransform::fromTranslate(-middle, 0) * m_result.OntoPath(middle) : QTransform();
            const QTransform place = QTransform::fromScale(1 / m_zoom, 1 / m_zoom) * slant
                * QTransform::fromTranslate(x, baseline + (positions[i].y() - laidOutBaseline) / m_zoom) * ontoPath;
            if (isColoured)
                AddColouredGlyph(font, indexes[i], place);
            else
                AddShape({.outline = font.pathForGlyph(indexes[i]),
                             .color = format.color,
                             .strokeWidth = format.fakeBold ? std::max(1.0, SizeOf(format) * 0.035) : 0},
                    place);
            if (m_isOnPath && format.strikethrough)
                AddBar(x, advance, strike, thickness, format.color, ontoPath);
        }
        if (m_isOnPath || left >= right)
            return;
        if (format.underline)
            AddBar(left, right - left, baseline + std::max(font.underlinePosition() / m_zoom, 2 * thickness),
                thickness * (format.fakeBold ? 1.15 : 1), format.color, {});
        if (format.strikethrough)
            AddBar(left, right - left, baseline + strike, thickness, format.color, {});
    }

    // Emoji have no outline, and their pictures are small: a larger one would only take memory.
    void AddColouredGlyph(const QRawFont& font, quint32 glyph, const QTransform& place)
    {
        QRawFont small = font;
        small.setPixelSize(256);
        const QImage picture = small.alphaMapForGlyph(glyph);
        const QRectF area = font.boundingRect(glyph);
        if (!picture.isNull() && !area.isEmpty())
            AddShape({.picture = picture.copy(),
                         .place = {area.width() / picture.width(), 0, 0, area.height() / picture.height(), area.x(),
                             area.y()}},
                place);
    }

    const CStringWithFormating& m_text;
    CTextLayout& m_result;
    const bool m_isOnPath;
    double m_zoom = 1;
    QTextLayout m_layout;
    std::vector<int> m_shownAt; // for each position, where it is in the text with the values of its fields
};

QPainterPath BuildPathGeometry(const QPolygonF& points)
{
    QPainterPath path(points.value(0));
    for (qsizetype i = 1; i + 2 < points.size(); i += 3)
        path.cubicTo(points[i], points[i + 1], points[i + 2]);
    return path;
}

CTextLayout::CTextLayout(const CStringWithFormating& text)
{
    if (text.renderType == TextRenderType::Path) {
        const QPolygonF& points = text.pathPoints;
        constexpr int pieces = 128;
        for (qsizetype i = 0; i + 3 < points.size(); i += 3)
            for (int piece = 0; piece <= pieces; ++piece) {
                const double t = double(piece) / pieces, u = 1 - t;
                const QPointF point = u * u * u * points[i] + 3 * u * t * (u * points[i + 1] + t * points[i + 2])
                    + t * t * t * points[i + 3];
                const double step = m_pathLine.isEmpty() ? 0 : QLineF(m_pathLine.back(), point).length();
                if (m_pathLine.isEmpty() || step > 1e-6) {
                    m_distances.push_back(m_pathLine.isEmpty() ? 0 : m_distances.back() + step);
                    m_pathLine << point;
                }
            }
        if (m_pathLine.size() > 1)
            m_path = BuildPathGeometry(points);
    }
    CBuilder(text, *this).Build();
}

void CTextLayout::Draw(QPainter& painter) const
{
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    if (!m_clip.isNull())
        painter.setClipRect(m_clip, Qt::IntersectClip);
    const QTransform transform = painter.transform();
    const QRectF seen = QRectF(painter.window()).adjusted(-1, -1, 1, 1);
    for (const Shape& shape : m_shapes) {
        if (!transform.mapRect(shape.bounds).intersects(seen))
            continue;
        if (!shape.picture.isNull()) {
            painter.setTransform(shape.place * transform);
            painter.drawImage(0, 0, shape.picture);
            painter.setTransform(transform);
            continue;
        }
        QPainterPath outline; // a painter keeps notes in the paths that it draws, so threads can't share one
        outline.addPath(shape.outline);
        outline.setFillRule(Qt::WindingFill);
        painter.fillPath(outline, shape.color);
        if (shape.strokeWidth > 0)
            painter.fillPath(
                QPainterPathStroker(QPen(shape.color, shape.strokeWidth, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin))
                    .createStroke(outline),
                shape.color);
    }
    painter.restore();
}

QTransform CTextLayout::OntoPath(double distance) const
{
    const auto next = std::clamp<qsizetype>(
        std::ranges::upper_bound(m_distances, distance) - m_distances.begin(), 1, m_pathLine.size() - 1);
    const QLineF piece = QLineF(m_pathLine[next - 1], m_pathLine[next]).unitVector();
    const QPointF point = piece.pointAt(distance - m_distances[size_t(next - 1)]);
    return {piece.dx(), piece.dy(), -piece.dy(), piece.dx(), point.x(), point.y()};
}

const CTextLayout::Caret& CTextLayout::CaretAt(int position) const
{
    return m_carets[size_t(std::clamp(position, 0, int(m_carets.size()) - 1))];
}

double CTextLayout::GetCaretOffsetOnPath(int position) const
{
    return m_path.isEmpty() ? 0 : CaretAt(position).x;
}

QLineF CTextLayout::GetCaret(int position) const
{
    const Caret& caret = CaretAt(position);
    const QLineF upright(0, m_lines[caret.line].top, 0, m_lines[caret.line].bottom);
    return m_path.isEmpty() ? upright.translated(caret.x, 0) : OntoPath(caret.x).map(upright);
}

QPainterPath CTextLayout::GetOutline(TextRange range) const
{
    QPainterPath outline;
    outline.setFillRule(Qt::WindingFill);
    const int end = int(std::min<int64_t>(int64_t(range.start) + range.length, int64_t(m_carets.size()) - 1));
    for (int position = std::max(range.start, 0); position < end; ++position) {
        const Caret& caret = CaretAt(position);
        const QLineF upright(0, m_lines[caret.line].top, 0, m_lines[caret.line].bottom);
        const auto edge
            = [&](double x) { return m_path.isEmpty() ? upright.translated(x, 0) : OntoPath(x).map(upright); };
        const QLineF left = edge(std::min(caret.x, caret.endX)), right = edge(std::max(caret.x, caret.endX));
        outline.addPolygon(QPolygonF({left.p1(), right.p1(), right.p2(), left.p2()}));
        outline.closeSubpath();
    }
    return outline;
}

bool CTextLayout::IsOnText(QPointF point) const
{
    return (m_clip.isNull() || m_clip.contains(point)) && GetOutline({0, INT32_MAX}).contains(point);
}

int CTextLayout::NearestInLine(size_t line, double x) const
{
    int nearest = m_lines[line].range.start;
    for (int position = nearest; position < int(m_carets.size()) && CaretAt(position).line <= line; ++position)
        if (CaretAt(position).isStop && std::abs(CaretAt(position).x - x) < std::abs(CaretAt(nearest).x - x))
            nearest = position;
    return nearest;
}

int CTextLayout::GetNearestPosition(QPointF point) const
{
    if (m_path.isEmpty()) {
        const auto line = std::ranges::lower_bound(m_lines.begin(), m_lines.end() - 1, point.y(), {}, &Line::bottom);
        return NearestInLine(size_t(line - m_lines.begin()), point.x());
    }
    const auto distanceTo = [&](int position) { return QLineF(GetCaret(position).center(), point).length(); };
    int nearest = 0;
    for (int position = 1; position < int(m_carets.size()); ++position)
        if (CaretAt(position).isStop && distanceTo(position) < distanceTo(nearest))
            nearest = position;
    return nearest;
}

int CTextLayout::GetNextPosition(int position) const
{
    const int end = int(m_carets.size()) - 1;
    for (position = std::clamp(position + 1, 0, end); position < end && !CaretAt(position).isStop;)
        ++position;
    return position;
}

int CTextLayout::GetPreviousPosition(int position) const
{
    for (position = std::clamp(position - 1, 0, int(m_carets.size()) - 1); position > 0 && !CaretAt(position).isStop;)
        --position;
    return position;
}

TextRange CTextLayout::GetLineAt(int position) const
{
    const size_t line = CaretAt(position).line;
    const TextRange range = m_lines[line].range;
    return line + 1 == m_lines.size()
        ? range
        : TextRange{range.start, std::max(GetPreviousPosition(range.End()) - range.start, 0)};
}

int CTextLayout::GetPositionInOtherLine(int position, int linesDown) const
{
    const Caret& caret = CaretAt(position);
    return NearestInLine(size_t(std::clamp(int(caret.line) + linesDown, 0, int(m_lines.size()) - 1)), caret.x);
}

} // namespace orv
