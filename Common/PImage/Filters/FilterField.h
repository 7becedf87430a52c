// FilterField: one setting of a parameter kind: its key, where it lies, and the range of its numbers.
//
// Keys are part of the users' presets and actions: they never change, misspelt or not. The range is what the filter can
// bear, for lists that of each entry; a slider may offer less.
#pragma once

#include "Common/PImage/CDIB.h"

#include <QPolygon>
#include <QString>

#include <optional>
#include <span>
#include <string_view>
#include <variant>
#include <vector>

namespace orv {

struct AnchorPositioningParams;
struct ConvolutionKernel;

class FilterField {
public:
    // An enumeration, as wide as an int. With names, actions store those: the first is that of the lowest number.
    struct Choice {
        void* pValue;
        std::span<const char* const> names;
    };
    using Value = std::variant<std::monostate, int*, bool*, float*, double*, Choice, ColorQuad*, QString*, QPointF*,
        QSize*, QRect*, QPolygon*, std::vector<int>*, std::vector<float>*, std::vector<double>*, std::vector<QPointF>*,
        ConvolutionKernel*, std::optional<AnchorPositioningParams>*>;

    static constexpr double Any = 1e9;

    template<typename T>
    requires(!std::is_enum_v<T>) FilterField(const char* key, T& member, double low = -Any, double high = Any)
        : FilterField(key, &member, &member, IsSame<T>, low, high)
    {
    }

    template<typename T>
    requires(std::is_enum_v<T> && sizeof(T) == sizeof(int))
        FilterField(const char* key, T& member, int low, int high, std::span<const char* const> names = {})
        : FilterField(key, Choice{&member, names}, &member, IsSame<T>, low, high)
    {
    }

    template<typename T>
    friend FilterField Unstored(T& member);

    [[nodiscard]] const char* Key() const { return m_key; } // null when it isn't stored
    [[nodiscard]] const Value& Get() const { return m_value; }
    [[nodiscard]] double Low() const { return m_low; }
    [[nodiscard]] double High() const { return m_high; }

    // Of numbers, switches, choices and colours (as a ColorRef). What is set is brought into the range.
    [[nodiscard]] std::optional<double> GetNumber() const;
    bool SetNumber(double number) const;
    void Clamp() const;

    // `other` is the same field of another object of the kind.
    [[nodiscard]] bool HoldsSameAs(const FilterField& other) const { return m_isSame(m_pMember, other.m_pMember); }

private:
    using Compare = bool (*)(const void*, const void*);

    FilterField(const char* key, Value value, const void* pMember, Compare isSame, double low, double high);

    template<typename T>
    static bool IsSame(const void* one, const void* other)
    {
        return *static_cast<const T*>(one) == *static_cast<const T*>(other);
    }

    const char* m_key;
    Value m_value;
    const void* m_pMember;
    Compare m_isSame;
    double m_low, m_high;
};

// A setting of any type that only counts when two objects are compared. Pictures are the same when they are one.
template<typename T>
[[nodiscard]] FilterField Unstored(T& member)
{
    return {nullptr, std::monostate(), &member, FilterField::IsSame<T>, 0, 0};
}

using FieldList = std::vector<FilterField>;

// For kinds that hold others.
[[nodiscard]] FieldList operator+(FieldList first, const FieldList& second);

} // namespace orv
