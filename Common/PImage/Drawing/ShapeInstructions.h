// The drawing instructions that aren't strokes of a brush: shapes, gradients and fills.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"

#include <QPolygonF>

#include <array>

namespace orv {

// What all shapes have. Each kind's text holds the part that it uses.
class CShapeInstructions : public DrawingInstruction {
public:
    enum class Kind { Rectangle, Ellipse, Line, Curve, Polygon };
    enum Arrow { ArrowAtStart = 1, ArrowAtEnd = 2 };

    explicit CShapeInstructions(Kind kind)
        : m_kind(kind)
    {
    }

    [[nodiscard]] Kind GetKind() const { return m_kind; }
    [[nodiscard]] QString GetText() const override;
    bool SetText(QStringView text) override;
    [[nodiscard]] QString GetName() const override;
    [[nodiscard]] QString GetDisplayName() const override;
    [[nodiscard]] std::shared_ptr<DrawingInstruction> Clone() const override
    {
        return std::make_shared<CShapeInstructions>(*this);
    }

    // Two corners or ends, the four points of a curve, or a polygon's corners.
    void SetPixelPoints(const QPolygon& points, QSize picture);
    [[nodiscard]] QPolygon GetPixelPoints(QSize picture) const;
    [[nodiscard]] double GetPenWidth(QSize picture) const;
    void FitTo(QSize picture, QSize before); // what doesn't follow the size of the picture by itself

    float PenWidth = 1; // pixels
    ColorRef LineColour{}, FillColour{};
    bool Fill = false;
    int Opacity = 100;      // percent
    int CornerRounding = 0; // percent of a rectangle's sides
    int LineStyle = 0;      // its lowest bits: solid, dashes, dots, dash and dot, dash and two dots
    int Arrows = 0;

private:
    [[nodiscard]] bool HasTwoPoints() const { return m_kind < Kind::Curve; }

    Kind m_kind;
    QPolygonF m_points; // parts of the picture
    QPolygon m_pixels;  // as they were drawn
    float m_relativeWidth = 0;
    // The first layout of texts gave the width as a part of the picture's area, and lists of points in pixels.
    bool m_isFirstVersion = false;
};

template<CShapeInstructions::Kind Which>
struct ShapeOfKind : CShapeInstructions {
    ShapeOfKind()
        : CShapeInstructions(Which)
    {
    }
};
using CRectangleInstructions = ShapeOfKind<CShapeInstructions::Kind::Rectangle>;
using CEllipseInstructions = ShapeOfKind<CShapeInstructions::Kind::Ellipse>;
using CLineInstructions = ShapeOfKind<CShapeInstructions::Kind::Line>;
using CBezierInstructions = ShapeOfKind<CShapeInstructions::Kind::Curve>;
using CPolygonInstructions = ShapeOfKind<CShapeInstructions::Kind::Polygon>;

class CGradientInstructions : public DrawingInstruction {
public:
    explicit CGradientInstructions(bool isRadial = false)
        : IsRadial(isRadial)
    {
    }

    [[nodiscard]] QString GetText() const override;
    bool SetText(QStringView text) override;
    [[nodiscard]] QString GetName() const override;
    [[nodiscard]] QString GetDisplayName() const override;
    [[nodiscard]] std::shared_ptr<DrawingInstruction> Clone() const override
    {
        return std::make_shared<CGradientInstructions>(*this);
    }

    bool IsRadial;
    std::array<QPointF, 4> Points; // the ends of its axis, then of a radial one's second axis
    bool Reverse = false;          // a radial mask is light inside
    int Feathering = 0;            // percent of the radius
    int Squareness = 0;            // 0 to 100
    int Opacity = 100;
    ColorRef FirstColour{}, SecondColour{}; // the first is at the start, or inside
};

class CFillInstructions : public DrawingInstruction {
public:
    [[nodiscard]] QString GetText() const override;
    bool SetText(QStringView text) override;
    [[nodiscard]] QString GetName() const override;
    [[nodiscard]] QString GetDisplayName() const override;
    [[nodiscard]] std::shared_ptr<DrawingInstruction> Clone() const override
    {
        return std::make_shared<CFillInstructions>(*this);
    }

    QPointF Seed;
    ColorRef Colour{};
    int Opacity = 100, Tolerance = 0;
    bool Connected = true;
};

// Of any kind, brushes too, by the name that GetName gives. The failure says which one is damaged.
[[nodiscard]] Result<std::shared_ptr<DrawingInstruction>> ReadDrawingInstruction(const QString& name, QStringView text);

} // namespace orv
