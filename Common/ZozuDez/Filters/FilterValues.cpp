#include "Common/ZozuDez/Filters/FilterValues.h"

namespace orv {

namespace {

template<typename T>
T As(const FilterValues::Value* value)
{
    const T* held = std::get_if<T>(value);
    return held ? *held : T();
}

} // namespace

// Not inline: the tables of pages hold hundreds of these.
FilterValues::FilterValues() = default;
FilterValues::FilterValues(const FilterValues&) = default;
FilterValues& FilterValues::operator=(const FilterValues&) = default;
FilterValues::~FilterValues() = default;

FilterValues::FilterValues(std::initializer_list<std::pair<const char*, double>> numbers)
{
    for (const auto& [key, number] : numbers)
        Set(key, number);
}

const FilterValues::Value* FilterValues::Find(std::string_view key) const
{
    const auto found = m_values.find(key);
    return found == m_values.end() ? nullptr : &found->second;
}

double FilterValues::operator[](std::string_view key) const
{
    return As<double>(Find(key));
}

QColor FilterValues::Colour(std::string_view key) const
{
    const int bits = Int(key);
    return {bits & 0xFF, bits >> 8 & 0xFF, bits >> 16 & 0xFF};
}

QString FilterValues::Text(std::string_view key) const
{
    return As<QString>(Find(key));
}

QList<double> FilterValues::Numbers(std::string_view key) const
{
    return As<QList<double>>(Find(key));
}

QList<QPointF> FilterValues::Points(std::string_view key) const
{
    const QList<double> numbers = Numbers(key);
    QList<QPointF> points;
    for (qsizetype i = 0; i + 1 < numbers.size(); i += 2)
        points << QPointF(numbers[i], numbers[i + 1]);
    return points;
}

FilterValues& FilterValues::Set(std::string_view key, Value value)
{
    m_values.insert_or_assign(std::string(key), std::move(value));
    return *this;
}

FilterValues& FilterValues::SetAll(const FilterValues& others)
{
    for (const auto& [key, value] : others.m_values)
        m_values.insert_or_assign(key, value);
    return *this;
}

FilterValues& FilterValues::SetColour(std::string_view key, const QColor& colour)
{
    return Set(key, double(colour.red() | colour.green() << 8 | colour.blue() << 16));
}

FilterValues& FilterValues::SetPoints(std::string_view key, const QList<QPointF>& points)
{
    QList<double> numbers;
    for (const QPointF point : points)
        numbers << point.x() << point.y();
    return Set(key, numbers);
}

} // namespace orv
