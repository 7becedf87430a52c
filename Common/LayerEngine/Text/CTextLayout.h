// CTextLayout: where the characters of a formatted text stand, and their shapes.
//
// Its coordinates are those that the text's transform maps into the picture. It never changes, and any number of
// threads may draw it at once, at any scale.
#pragma once

#include "Common/LayerEngine/Text/CStringWithFormating.h"

#include <QImage>
#include <QLineF>
#include <QPainterPath>

class QPainter;

namespace orv {

class CTextLayout {
public:
    explicit CTextLayout(const CStringWithFormating& text);

    [[nodiscard]] QSizeF GetMeasuredSize() const { return m_measured; }
    [[nodiscard]] const QRectF& GetInkBounds() const { return m_ink; }
    void Draw(QPainter& painter) const;

    // From the top of the line to its bottom; on a path it leans with the curve.
    [[nodiscard]] QLineF GetCaret(int position) const;
    // The ground of these characters, for showing that they are selected.
    [[nodiscard]] QPainterPath GetOutline(TextRange range) const;
    [[nodiscard]] int GetNearestPosition(QPointF point) const;
    [[nodiscard]] bool IsOnText(QPointF point) const;

    // For the keys that move the caret. Steps never part a letter from its accents.
    [[nodiscard]] int GetNextPosition(int position) const;
    [[nodiscard]] int GetPreviousPosition(int position) const;
    [[nodiscard]] TextRange GetLineAt(int position) const; // without the line's break
    [[nodiscard]] int GetPositionInOtherLine(int position, int linesDown) const;

    [[nodiscard]] const QPainterPath& GetPath() const { return m_path; } // empty unless the text follows one
    [[nodiscard]] double GetCaretOffsetOnPath(int position) const;

private:
    class CBuilder;

    struct Shape {
        QPainterPath outline; // or
        QImage picture;       // of a coloured glyph, with its place
        QTransform place;
        QColor color;
        double strokeWidth = 0;
        QRectF bounds;
    };
    struct Line {
        TextRange range;
        double top = 0, baseline = 0, bottom = 0, left = 0, right = 0;
    };
    struct Caret {              // one for each position; on a path, x is the distance along it
        double x = 0, endX = 0; // of the character that follows
        size_t line = 0;
        bool isStop = true;
    };

    [[nodiscard]] const Caret& CaretAt(int position) const;
    [[nodiscard]] int NearestInLine(size_t line, double x) const;
    // From the straight line, with x = 0 at this distance, onto the path.
    [[nodiscard]] QTransform OntoPath(double distance) const;

    std::vector<Shape> m_shapes;
    std::vector<Line> m_lines;
    std::vector<Caret> m_carets;
    QSizeF m_measured;
    QRectF m_ink, m_clip;
    QPainterPath m_path;
    QPolygonF m_pathLine;            // the path in short straight pieces
    std::vector<double> m_distances; // of their ends
};

// The start point and groups of three; a group that isn't complete is left out.
[[nodiscard]] QPainterPath BuildPathGeometry(const QPolygonF& points);

} // namespace orv
