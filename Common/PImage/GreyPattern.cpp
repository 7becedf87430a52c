#include "Common/PImage/GreyPattern.h"

#include <cmath>

namespace orv {

GreyPattern::GreyPattern(const QImage& picture)
    : GreyPattern(ToGrey(picture), {})
{
}

GreyPattern::GreyPattern(const QImage& grey, QPoint at)
{
    int sum = 0;
    for (int y = 0; y < Side; ++y) {
        const uchar* const from = grey.constScanLine(at.y() + y) + at.x();
        for (int x = 0; x < Side; ++x)
            sum += values[size_t(y * Side + x)] = from[x];
    }
    const auto mean = static_cast<int16_t>((sum + Side * Side / 2) / (Side * Side));
    for (int16_t& value : values) {
        value = static_cast<int16_t>(value - mean);
        spread += value * value;
    }
}

double Compare(const GreyPattern& one, const GreyPattern& other)
{
    int common = 0;
    for (size_t i = 0; i < one.values.size(); ++i)
        common += one.values[i] * other.values[i];
    return common <= 0 ? 0 : common / std::sqrt(double(one.spread) * other.spread);
}

QImage ToGrey(const QImage& picture, QSize size)
{
    return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .convertToFormat(QImage::Format_BGR888) // how bright a colour is depends on the format
        .convertToFormat(QImage::Format_Grayscale8);
}

int SumDifferences(const QImage& one, const QImage& other, QSize size)
{
    const QImage here = ToGrey(one, size), there = ToGrey(other, size);
    int sum = 0;
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x) {
            const int difference = here.constScanLine(y)[x] - there.constScanLine(y)[x];
            sum += difference * difference;
        }
    return sum;
}

} // namespace orv
