#include "Common/PImage/Filters/CFilterParams.h"

#include <algorithm>

namespace orv {

bool CFilterParams::IsEqual(const CFilterParams* other) const
{
    return other && typeid(*other) == typeid(*this)
        && std::ranges::equal(FieldsToRead(), other->FieldsToRead(), &FilterField::HoldsSameAs);
}

void CFilterParams::Clamp()
{
    for (const FilterField& field : Fields())
        field.Clamp();
    m_pixelScale = m_pixelScale > 0 ? std::min(m_pixelScale, 64.0F) : 1;
}

std::optional<double> CFilterParams::GetNumber(std::string_view key) const
{
    for (const FilterField& field : FieldsToRead())
        if (field.Key() && field.Key() == key)
            return field.GetNumber();
    return std::nullopt;
}

bool CFilterParams::SetNumber(std::string_view key, double value)
{
    for (const FilterField& field : Fields())
        if (field.Key() && field.Key() == key)
            return field.SetNumber(value);
    return false;
}

Progress PartOf(Progress whole, double from, double to)
{
    if (!whole)
        return {};
    return [whole = std::move(whole), from, to](int done, int total) {
        return whole(int((from + (to - from) * done / std::max(total, 1)) * 1000), 1000);
    };
}

} // namespace orv
