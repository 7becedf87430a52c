// How each operation is made; BatchOperation.cpp puts them into their table.
#pragma once

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Products/Mirell/BatchProcess/Operations/BatchOperation.h"

using FilterPage = orv::CSliderTabFilterPage;

BatchOperation MakeRotate();
BatchOperation MakeCrop();
BatchOperation MakeResize();
BatchOperation MakeColour();
BatchOperation MakeChannelMixer();
BatchOperation MakeSepia();
BatchOperation MakeExposure();
BatchOperation MakeLocalContrast();
BatchOperation MakeSharpness();
BatchOperation MakeNoise();
BatchOperation MakeVignette();
BatchOperation MakeText();
BatchOperation MakeWatermark();

// Its first row is its heading.
[[nodiscard]] orv::FilterDescription DescribeOperation(const QString& title, std::vector<orv::FilterRow> rows);

// Some rows only show while another one has a value.
[[nodiscard]] std::vector<orv::FilterRow> ShownFor(const char* key, int value, std::vector<orv::FilterRow> rows);
[[nodiscard]] std::vector<orv::FilterRow> Joined(std::initializer_list<std::vector<orv::FilterRow>> parts);

// A choice in which way something is told, such as a unit: `convert` brings other values along, so that it stays.
using ConvertValues = std::function<void(orv::FilterValues& values, const orv::FilterValues& before, QSize picture)>;
[[nodiscard]] std::vector<orv::FilterRow> ConvertingChoice(
    const char* key, const QString& label, std::vector<orv::FilterChoice> choices, int standard, ConvertValues convert);

template<typename Filter, typename Params>
[[nodiscard]] orv::CDIBPtr ApplyFilter(const BatchOperationCall& call, Params params)
{
    call.Prepare(params);
    return Filter().Apply(call.picture, params);
}

[[nodiscard]] inline orv::ColorQuad ColourOf(const orv::FilterValues& values, const char* key)
{
    const QColor colour = values.Colour(key);
    return {uint8_t(colour.blue()), uint8_t(colour.green()), uint8_t(colour.red())};
}
