// FilterValues: what the controls of a page stand at, by key. A plain value that any thread may hold.
#pragma once

#include <QColor>
#include <QList>
#include <QPointF>
#include <QString>

#include <map>
#include <string>
#include <variant>

namespace orv {

class FilterValues {
public:
    using Value = std::variant<double, QString, QList<double>>;

    FilterValues();
    FilterValues(std::initializer_list<std::pair<const char*, double>> numbers);
    FilterValues(const FilterValues&);
    FilterValues& operator=(const FilterValues&);
    ~FilterValues();

    // What isn't there, or of another type, is 0 or empty.
    [[nodiscard]] double operator[](std::string_view key) const;
    [[nodiscard]] int Int(std::string_view key) const { return qRound((*this)[key]); }
    [[nodiscard]] QColor Colour(std::string_view key) const;
    [[nodiscard]] QString Text(std::string_view key) const;
    [[nodiscard]] QList<double> Numbers(std::string_view key) const;
    [[nodiscard]] QList<QPointF> Points(std::string_view key) const; // the numbers in pairs
    [[nodiscard]] const Value* Find(std::string_view key) const;

    FilterValues& Set(std::string_view key, Value value);
    FilterValues& SetAll(const FilterValues& others);
    FilterValues& SetColour(std::string_view key, const QColor& colour);
    FilterValues& SetPoints(std::string_view key, const QList<QPointF>& points);

    bool operator==(const FilterValues&) const = default;

private:
    std::map<std::string, Value, std::less<>> m_values;
};

// The key of one of several alike rows.
[[nodiscard]] inline std::string Numbered(const char* key, int number)
{
    return key + std::to_string(number);
}

} // namespace orv
