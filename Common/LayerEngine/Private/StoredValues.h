// Values in the descriptions of layers. What is read may come from anybody: numbers are finite and of a sane size.
#pragma once

#include "Common/Utils/CXMLParser.h"

#include <QTransform>

#include <cmath>

namespace orv {

template<std::floating_point Number>
bool ReadNumber(const CXMLNode& parent, QStringView key, Number& value)
{
    double stored = 0;
    if (!parent.GetChildDouble(key, stored) || !(std::abs(stored) <= 1e7))
        return false;
    value = Number(stored);
    return true;
}

inline bool ReadSwitch(const CXMLNode& parent, QStringView key, bool& value)
{
    int32_t stored = value;
    const bool isThere = parent.GetChildInt(key, stored);
    value = stored != 0;
    return isThere;
}

constexpr std::array<QStringView, 6> MatrixKeys{
    u"Matrix11", u"Matrix12", u"Matrix21", u"Matrix22", u"Matrix31", u"Matrix32"};

inline void WriteMatrix(CXMLNode& parent, const QTransform& matrix)
{
    const std::array values{matrix.m11(), matrix.m12(), matrix.m21(), matrix.m22(), matrix.dx(), matrix.dy()};
    for (size_t i = 0; i < values.size(); ++i)
        parent.AddChildDouble(MatrixKeys[i].toString(), values[i]);
}

inline bool ReadMatrix(const CXMLNode& parent, QTransform& matrix)
{
    std::array<double, 6> values{};
    for (size_t i = 0; i < values.size(); ++i)
        if (!ReadNumber(parent, MatrixKeys[i], values[i]))
            return false;
    matrix = std::make_from_tuple<QTransform>(values);
    return true;
}

} // namespace orv
