#include "Common/PImage/Strokes/DrawingInstruction.h"

#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>
#include <charconv>
#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// Places are stored with the precision of a float.
QString Decimals(float value, int decimals)
{
    return QString::number(value, 'f', decimals);
}

QString PointText(QPointF point, int decimals)
{
    return Decimals(float(point.x()), decimals) + u',' + Decimals(float(point.y()), decimals) + u", "_s;
}

QString PathText(const CAirbrushInstructions& stroke, int decimals)
{
    QString text = QString::number(stroke.Points.size()) + u", "_s;
    for (const QPointF point : stroke.Points)
        text += PointText(point, decimals);
    return text + Decimals(stroke.Size, decimals) + u", "_s + Decimals(stroke.Feather, decimals) + u", "_s;
}

bool ReadPath(InstructionReader& reader, CAirbrushInstructions& stroke)
{
    if (!reader.Points(stroke.Points))
        return false;
    stroke.Size = float(std::clamp(reader.Number(), 0.0, 1000.0));
    stroke.Feather = float(std::clamp(reader.Number(), 0.0, 1000.0));
    return true;
}

int ToPixels(float length)
{
    return int(std::min(length + 0.5f, 1e6f));
}

} // namespace

QString DrawingInstruction::GetName() const
{
    return u"unknown tool name"_s;
}

std::shared_ptr<DrawingInstruction> DrawingInstruction::Clone() const
{
    return std::make_shared<DrawingInstruction>(*this);
}

InstructionReader::InstructionReader(QStringView text)
    : m_tokens(text.split(u',', Qt::SkipEmptyParts))
{
}

double InstructionReader::Number()
{
    if (AtEnd()) {
        m_ranOut = true;
        return 0;
    }
    const QByteArray digits = m_tokens[m_next++].trimmed().toLatin1();
    double value = 0;
    std::from_chars(digits.begin() + (digits.startsWith('+') ? 1 : 0), digits.end(), value);
    return std::isfinite(value) ? value : 0;
}

int InstructionReader::Int()
{
    return int(int64_t(std::clamp<double>(Number(), INT32_MIN, UINT32_MAX)));
}

QPointF InstructionReader::Point()
{
    // A stroke may leave the picture, but not so far that following it takes for ever.
    const auto x = float(std::clamp(Number(), -100.0, 100.0));
    return {x, float(std::clamp(Number(), -100.0, 100.0))};
}

bool InstructionReader::Points(std::vector<QPointF>& points)
{
    const int count = Int();
    if (count < 0 || count > (m_tokens.size() - m_next) / 2)
        return false;
    for (int i = 0; i < count; ++i)
        points.push_back(Point());
    return true;
}

QString CAirbrushInstructions::GetText() const
{
    if (Invert)
        return u"Invert"_s;
    return PathText(*this, 12)
        + QString::asprintf("%u, %d, %d, %d, %d, %d,%d,%d,%d", uint32_t(Colour), Level, BlendMode, ToolNumber,
            TypeParam1, TypeParam2, Opacity, Mode, Rate);
}

bool CAirbrushInstructions::SetText(QStringView text)
{
    if (text == u"Invert") {
        Invert = true;
        ToolNumber = 0;
        return true;
    }
    InstructionReader reader(text);
    if (!ReadPath(reader, *this))
        return false;
    Colour = ColorRef(reader.Int());
    Level = reader.Int();
    BlendMode = reader.Int();
    if (BlendMode < 0 || BlendMode > s_lastBlendMode)
        return false;
    ToolNumber = reader.Int();
    TypeParam1 = reader.Int();
    TypeParam2 = reader.Int();
    Opacity = reader.IntOr(100);
    Mode = reader.IntOr(s_plainMode);
    Rate = reader.IntOr(30);
    return true;
}

QString CAirbrushInstructions::GetName() const
{
    return u"Airbrush"_s;
}

QString CAirbrushInstructions::GetDisplayName() const
{
    return Str(8211, "Brush");
}

std::shared_ptr<DrawingInstruction> CAirbrushInstructions::Clone() const
{
    return std::make_shared<CAirbrushInstructions>(*this);
}

int CAirbrushInstructions::GetDiameter(QSize picture) const
{
    return ToPixels(float(picture.width() + picture.height()) * Size);
}

int CAirbrushInstructions::GetFeatherWidth(QSize picture) const
{
    return ToPixels(float(GetDiameter(picture)) * Feather);
}

CRepairToolInstructions::CRepairToolInstructions()
{
    ToolNumber = 9;
    TypeParam1 = 4;
    AuxValue = 2;
}

QString CRepairToolInstructions::GetText() const
{
    return PathText(*this, 6) + QString::number(ToolNumber) + u", "_s + PointText(SourcePoint, 6)
        + PointText(AnchorPoint, 6) + QString::number(Opacity);
}

bool CRepairToolInstructions::SetText(QStringView text)
{
    InstructionReader reader(text);
    if (!ReadPath(reader, *this))
        return false;
    ToolNumber = reader.Int();
    SourcePoint = reader.Point();
    AnchorPoint = reader.Point();
    Opacity = reader.IntOr(100);
    return !reader.RanOut();
}

QString CRepairToolInstructions::GetName() const
{
    return u"Repair"_s;
}

QString CRepairToolInstructions::GetDisplayName() const
{
    return Str(8828, "Repair");
}

std::shared_ptr<DrawingInstruction> CRepairToolInstructions::Clone() const
{
    return std::make_shared<CRepairToolInstructions>(*this);
}

} // namespace orv
