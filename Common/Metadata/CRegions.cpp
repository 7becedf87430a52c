#include "Common/Metadata/CRegions.h"

#include <QStringList>

#include <cmath>
#include <utility>

using namespace Qt::StringLiterals;

CRegions CRegions::Parse(const QString& text, Kind kind)
{
    CRegions regions;
    regions.kind = kind;
    const QStringList lines = text.split(u'\n', Qt::SkipEmptyParts);
    const QStringList size = lines.value(0).split(u',');
    if (size.size() != 2)
        return regions;

    for (const QString& line : lines.mid(1)) {
        constexpr qsizetype NumberCount = 11;
        const QStringList parts = line.split(u',');
        if (parts.size() <= NumberCount)
            return {};
        const auto number = [&parts](int index) { return parts[index].toDouble(); };
        FaceRegion region;
        region.page = static_cast<int>(number(0));
        region.x = number(1);
        region.y = number(2);
        region.width = number(3);
        region.height = number(4);
        region.angle = number(5);
        region.distance = number(6);
        region.state = static_cast<int>(number(7));
        region.isManual = number(8) != 0;
        region.extra1 = number(9);
        region.extra2 = number(10);
        region.name = parts.mid(NumberCount).join(u','); // the last part: a name may hold commas
        regions.regions.push_back(region);
    }
    regions.appliedWidth = size[0].toInt();
    regions.appliedHeight = size[1].toInt();
    return regions;
}

QString CRegions::ToText() const
{
    QString text = u"%1,%2"_s.arg(appliedWidth).arg(appliedHeight);
    for (const FaceRegion& region : regions) {
        text += u'\n';
        for (const double value : {double(region.page), region.x, region.y, region.width, region.height, region.angle,
                 region.distance, double(region.state), double(region.isManual), region.extra1, region.extra2})
            text += QString::number(value, 'g', 9) + u',';
        text += QString(region.name).replace(u'\n', u' ');
    }
    return text;
}

bool CRegions::HasShapeOf(QSize picture, double rounding) const
{
    constexpr double OnePixel = 1;
    const double width = picture.width(), height = picture.height();
    const double one = appliedWidth * height, other = appliedHeight * width;
    return std::abs(one - other) <= std::max(std::min(one, other) * rounding,
               OnePixel * std::max<double>(std::min(appliedWidth, appliedHeight), std::min(width, height)));
}

void CRegions::Turn(int exifOrientation)
{
    for (FaceRegion& region : regions) {
        const double right = 1 - region.x - region.width, below = 1 - region.y - region.height;
        switch (exifOrientation) {
        case 2:
            region.x = right;
            break;
        case 3:
            region.x = right;
            region.y = below;
            break;
        case 4:
            region.y = below;
            break;
        case 5:
            std::swap(region.x, region.y);
            break;
        case 6:
            region.y = std::exchange(region.x, below);
            break;
        case 7:
            region.y = right;
            region.x = below;
            break;
        case 8:
            region.x = std::exchange(region.y, right);
            break;
        default:
            break;
        }
        if (exifOrientation >= 5)
            std::swap(region.width, region.height);
    }
    if (exifOrientation >= 5)
        std::swap(appliedWidth, appliedHeight);
}
