#include "Products/Mirell/BatchProcess/Operations/Places.h"

#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using enum EdgePlace;

namespace {

bool IsPercent(EdgePlace place)
{
    return place == PercentFromLeft || place == PercentFromRight || place == PercentFromTop
        || place == PercentFromBottom;
}

} // namespace

bool IsFromFarSide(EdgePlace place)
{
    return place == PixelsFromRight || place == PercentFromRight || place == PixelsFromBottom
        || place == PercentFromBottom;
}

int ToPixels(EdgePlace place, int value, int length)
{
    const int distance = IsPercent(place) ? qRound(value / 100.0 * length) : value;
    return IsFromFarSide(place) ? length - distance : distance;
}

int FromPixels(EdgePlace place, int pixel, int length)
{
    const int distance = IsFromFarSide(place) ? length - pixel : pixel;
    return IsPercent(place) ? qRound(distance * 100.0 / std::max(length, 1)) : distance;
}

EdgePlace FromNearerSide(EdgePlace place, Qt::Orientation axis, int pixel, int length)
{
    const bool isFar = pixel > length / 2, inPixels = place != Automatic && !IsPercent(place);
    if (axis == Qt::Horizontal)
        return inPixels ? (isFar ? PixelsFromRight : PixelsFromLeft) : isFar ? PercentFromRight : PercentFromLeft;
    return inPixels ? (isFar ? PixelsFromBottom : PixelsFromTop) : isFar ? PercentFromBottom : PercentFromTop;
}

std::vector<FilterChoice> EdgePlaceChoices(Qt::Orientation axis, const QString& automatic, const char* automaticWord)
{
    const FilterChoice first{int(Automatic), automatic, automaticWord};
    if (axis == Qt::Horizontal)
        return {first, {int(PixelsFromLeft), Str(10951, "Pixels from the left"), "pixels from left"},
            {int(PixelsFromRight), Str(10952, "Pixels from the right"), "pixels from right"},
            {int(PercentFromLeft), Str(10955, "Per cent from the left"), "percent from left"},
            {int(PercentFromRight), Str(10956, "Per cent from the right"), "percent from right"}};
    return {first, {int(PixelsFromTop), Str(10953, "Pixels from the top"), "pixels from top"},
        {int(PixelsFromBottom), Str(10954, "Pixels from the bottom"), "pixels from bottom"},
        {int(PercentFromTop), Str(10957, "Per cent from the top"), "percent from top"},
        {int(PercentFromBottom), Str(10958, "Per cent from the bottom"), "percent from bottom"}};
}
