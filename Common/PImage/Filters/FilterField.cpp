#include "Common/PImage/Filters/FilterField.h"

#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"
#include "Common/PImage/Filters/Params/AnchorPositioningParams.h"

#include <cmath>
#include <cstring>

namespace orv {

FilterField::FilterField(const char* key, Value value, const void* pMember, Compare isSame, double low, double high)
    : m_key(key)
    , m_value(value)
    , m_pMember(pMember)
    , m_isSame(isSame)
    , m_low(low)
    , m_high(high)
{
}

namespace {

// Not-a-number becomes the number nearest to 0.
template<typename Number>
Number Within(double number, double low, double high)
{
    number = std::clamp(std::isnan(number) ? 0 : number, low, high);
    return Number(std::is_integral_v<Number> ? std::round(number) : number);
}

template<typename T>
concept Number = std::is_arithmetic_v<std::remove_pointer_t<T>>;

} // namespace

std::optional<double> FilterField::GetNumber() const
{
    return std::visit(
        []<typename T>(T value) -> std::optional<double> {
            if constexpr (Number<T>)
                return double(*value);
            else if constexpr (std::is_same_v<T, ColorQuad*>)
                return value->red | value->green << 8 | value->blue << 16;
            else if constexpr (std::is_same_v<T, Choice>) {
                int number = 0;
                std::memcpy(&number, value.pValue, sizeof number);
                return number;
            } else
                return std::nullopt;
        },
        m_value);
}

bool FilterField::SetNumber(double number) const
{
    std::visit(
        [&]<typename T>(T value) {
            if constexpr (std::is_same_v<T, bool*>)
                *value = number != 0;
            else if constexpr (Number<T>)
                *value = Within<std::remove_pointer_t<T>>(number, m_low, m_high);
            else if constexpr (std::is_same_v<T, ColorQuad*>) {
                const auto bits = Within<uint32_t>(number, 0, UINT32_MAX);
                *value = {uint8_t(bits >> 16), uint8_t(bits >> 8), uint8_t(bits)};
            } else if constexpr (std::is_same_v<T, Choice>) {
                const int whole = Within<int>(number, m_low, m_high);
                std::memcpy(value.pValue, &whole, sizeof whole);
            }
        },
        m_value);
    return GetNumber().has_value();
}

void FilterField::Clamp() const
{
    if (const auto number = GetNumber()) {
        SetNumber(*number);
        return;
    }
    const auto clamp = [this]<typename T>(T& value) {
        if constexpr (std::is_arithmetic_v<T>)
            value = Within<T>(value, m_low, m_high);
        else
            value = {Within<decltype(value.x())>(value.x(), m_low, m_high),
                Within<decltype(value.y())>(value.y(), m_low, m_high)};
    };
    std::visit(
        [&]<typename T>(T value) {
            if constexpr (std::is_same_v<T, QPointF*>)
                clamp(*value);
            else if constexpr (std::is_same_v<T, ConvolutionKernel*>)
                value->Clamp();
            else if constexpr (std::is_same_v<T, std::optional<AnchorPositioningParams>*>) {
                for (const FilterField& field : *value ? (*value)->Fields() : FieldList())
                    field.Clamp();
            } else if constexpr (!std::is_same_v<T, QString*> && requires { value->begin(); }) {
                for (auto& entry : *value)
                    clamp(entry);
            }
        },
        m_value);
}

FieldList operator+(FieldList first, const FieldList& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

} // namespace orv
