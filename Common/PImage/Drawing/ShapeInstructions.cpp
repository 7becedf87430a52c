#include "Common/PImage/Drawing/ShapeInstructions.h"

#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/Drawing/BrushEffects.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QTransform>

#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using Kind = CShapeInstructions::Kind;

constexpr int TextVersion = 2, PlacedPointsOfCurve = 4;
constexpr double WidestPen = 100'000, FarthestPixel = 1e7;
constexpr std::array Kinds{Kind::Rectangle, Kind::Ellipse, Kind::Line, Kind::Curve, Kind::Polygon};

QString Whole(int64_t value)
{
    return QString::number(value) + u", "_s;
}

QString Whole(ColorRef colour)
{
    return Whole(uint32_t(colour));
}

QString Real(double value)
{
    return QString::number(float(value), 'f', 6) + u", "_s;
}

// Without the blank after its comma.
QString Tight(const QString& value)
{
    return value.chopped(1);
}

// How many values the text has; 0 when one of them is no number.
qsizetype CountNumbers(QStringView text)
{
    const QList<QStringView> values = text.split(u',', Qt::SkipEmptyParts);
    const auto isNumber = [](QStringView value) {
        bool isRead = false;
        return std::isfinite(value.toDouble(&isRead)) && isRead;
    };
    return std::ranges::all_of(values, isNumber) ? values.size() : 0;
}

} // namespace

void CShapeInstructions::SetPixelPoints(const QPolygon& points, QSize picture)
{
    m_pixels = points;
    m_points.clear();
    for (const QPoint point : points)
        m_points << QPointF(double(point.x()) / picture.width(), double(point.y()) / picture.height());
    m_relativeWidth = PenWidth / float(picture.width()) / float(picture.height());
    m_isFirstVersion = false;
}

QPolygon CShapeInstructions::GetPixelPoints(QSize picture) const
{
    if (m_isFirstVersion && !HasTwoPoints())
        return m_pixels;
    QPolygon pixels;
    for (const QPointF point : m_points)
        pixels << ToStrokePixel(point, picture);
    return pixels;
}

double CShapeInstructions::GetPenWidth(QSize picture) const
{
    const double area = m_isFirstVersion && HasTwoPoints() ? double(picture.width()) * picture.height() : 1;
    return std::clamp(PenWidth * area, 0.0, WidestPen);
}

void CShapeInstructions::FitTo(QSize picture, QSize before)
{
    const double across = double(picture.width()) / before.width(), down = double(picture.height()) / before.height();
    const double scale = std::min(across, down);
    PenWidth *= float(m_isFirstVersion && HasTwoPoints() ? scale / (across * down) : scale);
    if (m_isFirstVersion && !HasTwoPoints())
        m_pixels = QTransform::fromScale(scale, scale).map(m_pixels);
}

QString CShapeInstructions::GetText() const
{
    QString fractions, pixels;
    for (const QPointF point : m_points)
        fractions += Tight(Real(point.x()))
            + (HasTwoPoints() && fractions.isEmpty() ? Tight(Real(point.y())) : Real(point.y()));
    for (const QPoint point : m_pixels)
        pixels += Tight(Whole(point.x())) + Whole(point.y());
    // A part of the picture's area has few digits left of six.
    const QString blending = Whole(Opacity) + Whole(BlendMode),
                  width = m_isFirstVersion ? QString::number(PenWidth, 'f', 12) + u", "_s : Real(PenWidth);

    QString text;
    if (m_kind == Kind::Curve)
        text = Whole(PlacedPointsOfCurve) + pixels + width + Whole(LineColour) + blending + Whole(uint32_t(LineStyle));
    else if (m_kind == Kind::Polygon)
        text = Whole(m_pixels.size()) + pixels + width + Whole(LineColour) + Whole(FillColour) + blending + Whole(Fill);
    else {
        text = fractions + (m_isFirstVersion ? width : Real(m_relativeWidth)) + Whole(LineColour);
        text += m_kind == Kind::Line ? blending + Whole(uint32_t(LineStyle)) + Whole(Arrows)
                                     : Whole(FillColour) + Whole(Fill) + blending;
        text += m_kind == Kind::Rectangle ? Tight(Whole(CornerRounding)) : QString();
        return m_isFirstVersion ? text.chopped(m_kind == Kind::Rectangle ? 1 : 2)
                                : text + width + QString::number(TextVersion);
    }
    // Points that were read in pixels alone have no place in the newer layout.
    return (m_isFirstVersion ? text : text + Whole(TextVersion) + fractions).chopped(2);
}

bool CShapeInstructions::SetText(QStringView text)
{
    const qsizetype count = CountNumbers(text);
    InstructionReader reader(text);
    const int first = HasTwoPoints() ? 0 : reader.Int();
    const qsizetype points = HasTwoPoints() ? 2 : m_kind == Kind::Curve ? 4 : first;
    const qsizetype shortCount = m_kind == Kind::Polygon ? 2 * points + 7
        : m_kind == Kind::Curve                          ? 14
        : m_kind == Kind::Rectangle                      ? 11
                                                         : 10;
    m_isFirstVersion = count == shortCount;
    if (points < 0 || (!m_isFirstVersion && count != shortCount + (HasTwoPoints() ? 2 : 2 * points + 1)))
        return false;

    m_points.clear();
    m_pixels.clear();
    const auto pixel = [&] { return int(std::clamp(reader.Number(), -FarthestPixel, FarthestPixel)); };
    for (qsizetype i = 0; i < points; ++i)
        if (HasTwoPoints())
            m_points << reader.Point();
        else
            m_pixels << QPoint{pixel(), pixel()};
    double width = reader.Number();
    LineColour = ColorRef(reader.Int());
    if (m_kind != Kind::Line && m_kind != Kind::Curve)
        FillColour = ColorRef(reader.Int());
    if (m_kind == Kind::Rectangle || m_kind == Kind::Ellipse)
        Fill = reader.Int();
    Opacity = reader.Int();
    BlendMode = reader.Int();
    if (m_kind == Kind::Polygon)
        Fill = reader.Int();
    else if (m_kind == Kind::Rectangle)
        CornerRounding = reader.Int();
    else if (m_kind != Kind::Ellipse)
        LineStyle = reader.Int();
    if (m_kind == Kind::Line)
        Arrows = reader.Int();

    if (!m_isFirstVersion && HasTwoPoints()) {
        const double pixels = reader.Number();
        m_relativeWidth = float(std::clamp(width, 0.0, WidestPen));
        m_isFirstVersion = reader.Int() == 1;
        width = m_isFirstVersion ? width : pixels;
    } else if (!m_isFirstVersion) {
        m_isFirstVersion = reader.Int() == 1;
        for (qsizetype i = 0; i < points; ++i)
            m_points << reader.Point();
    }
    PenWidth = float(std::clamp(width, 0.0, WidestPen));
    return width >= 0 && width <= WidestPen && BlendMode <= int(BlendMode::DiffNoMask);
}

QString CShapeInstructions::GetName() const
{
    constexpr std::array<QStringView, Kinds.size()> names{u"Rectangle", u"Ellipse", u"Line", u"Curve", u"Polygon"};
    return names[size_t(m_kind)].toString();
}

QString CShapeInstructions::GetDisplayName() const
{
    constexpr std::array names{TextId(8207, "Rectangle"), TextId(8210, "Ellipse"), TextId(8208, "Line"),
        TextId(8830, "Curve"), TextId(8831, "Polygon")};
    return m_kind == Kind::Line && Arrows ? Str(26189, "Arrow") : Str(names[size_t(m_kind)]);
}

QString CGradientInstructions::GetText() const
{
    QString text = Whole(IsRadial);
    for (const QPointF point : Points)
        text += Real(point.x()) + Real(point.y());
    return text + Whole(Reverse) + Whole(Feathering) + Whole(Opacity) + Whole(BlendMode) + Whole(FirstColour)
        + Whole(SecondColour) + Tight(Whole(Squareness));
}

bool CGradientInstructions::SetText(QStringView text)
{
    InstructionReader reader(text); // older texts end sooner
    IsRadial = reader.Int();
    for (QPointF& point : Points)
        point = reader.Point();
    if (reader.RanOut())
        return false;
    Reverse = reader.Int();
    Feathering = reader.Int();
    Opacity = reader.Int();
    BlendMode = reader.Int();
    FirstColour = ColorRef(reader.Int());
    SecondColour = ColorRef(reader.Int());
    Squareness = reader.Int();
    return BlendMode <= s_lastBlendMode;
}

QString CGradientInstructions::GetName() const
{
    return IsRadial ? u"Radial Gradient"_s : u"Gradient"_s;
}

QString CGradientInstructions::GetDisplayName() const
{
    return IsRadial ? Str(8829, "Radial gradient") : Str(8209, "Linear gradient");
}

QString CFillInstructions::GetText() const
{
    return Tight(Real(Seed.x())) + Real(Seed.y()) + Whole(Colour) + Whole(Opacity) + Whole(!Connected)
        + Whole(Tolerance) + QString::number(BlendMode);
}

bool CFillInstructions::SetText(QStringView text)
{
    InstructionReader reader(text);
    Seed = reader.Point();
    Colour = ColorRef(reader.Int());
    if (reader.RanOut())
        return false;
    Opacity = reader.Int();
    Connected = reader.Int() == 0;
    Tolerance = reader.Int();
    BlendMode = reader.Int();
    return BlendMode <= s_lastBlendMode;
}

QString CFillInstructions::GetName() const
{
    return u"Fill"_s;
}

QString CFillInstructions::GetDisplayName() const
{
    return Str(8214, "Fill");
}

Result<std::shared_ptr<DrawingInstruction>> ReadDrawingInstruction(const QString& name, QStringView text)
{
    std::vector<std::shared_ptr<DrawingInstruction>> all{std::make_shared<CAirbrushInstructions>(),
        std::make_shared<CRepairToolInstructions>(), std::make_shared<CGradientInstructions>(false),
        std::make_shared<CGradientInstructions>(true), std::make_shared<CFillInstructions>()};
    for (const Kind kind : Kinds)
        all.push_back(std::make_shared<CShapeInstructions>(kind));
    const auto found = std::ranges::find(all, name, &DrawingInstruction::GetName);
    if (found == all.end())
        return Failure("no drawing is called \"" + name.toStdString() + '"');
    if (!(*found)->SetText(text))
        return Failure("the drawing \"" + name.toStdString() + "\" is damaged");
    return *found;
}

} // namespace orv
