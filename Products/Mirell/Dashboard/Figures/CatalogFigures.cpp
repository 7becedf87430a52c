#include "Products/Mirell/Dashboard/Figures/CatalogFigures.h"

#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <array>
#include <cmath>

using orv::Str;

namespace {

constexpr int MostShares = 10, MostBars = 20;

QString OtherName()
{
    return Str(29850, "Other");
}

// The largest first. What has less than `least`, or no room, goes into the last one.
QList<ChartPart> MakeShares(QList<ChartPart> parts, double least, double others = 0)
{
    std::ranges::stable_sort(parts, std::greater(), &ChartPart::value);
    while (!parts.isEmpty() && (parts.last().value < least || parts.size() + (others > 0) > MostShares))
        others += parts.takeLast().value;
    if (others > 0)
        parts.push_back({OtherName(), others});
    return parts;
}

QList<ChartPart> MostFrequent(QList<ChartPart> parts)
{
    std::ranges::stable_sort(parts, std::greater(), &ChartPart::value);
    return parts.first(std::min<qsizetype>(parts.size(), MostBars));
}

// Of parts that begin with the largest.
QString NameTheLargest(const QList<ChartPart>& parts)
{
    if (parts.isEmpty())
        return Str(29363, "None");
    const bool isTied = parts.size() > 1 && parts[1].value == parts[0].value && parts[1].name != OtherName();
    return isTied ? Str(29418, "Several") : parts[0].name;
}

double Sum(const QList<ChartPart>& parts)
{
    double sum = 0;
    for (const ChartPart& part : parts)
        sum += part.value;
    return sum;
}

void CountFormats(const CDBBasicFileStatistics& counted, const FindImageFormat& findFormat, CatalogFigures& figures)
{
    using Kind = ImageFormat::Kind;
    std::map<QString, double> formats;
    double raw = 0;
    for (const auto& [type, count] : counted.byFileType)
        figures.others += type == FolderItemType ? 0 : count;
    for (const auto& [type, count] : counted.byImageType) {
        const auto format = findFormat(type);
        if (!format || count == 0)
            continue;
        (format->kind == Kind::Video          ? figures.videos
                : format->kind == Kind::Other ? figures.others
                                              : figures.pictures)
            += count;
        if (format->kind == Kind::Raw)
            raw += count;
        else if (format->kind == Kind::Picture)
            formats[format->name] += count;
    }
    QList<ChartPart> parts;
    for (const auto& [name, count] : formats)
        parts.push_back({name, count});
    if (raw > 0)
        parts.push_back({QStringLiteral("RAW"), raw});
    if (figures.videos > 0)
        parts.push_back({Str(29849, "Video"), static_cast<double>(figures.videos)});
    figures.formats = MakeShares(parts, Sum(parts) / 200);
    figures.commonFormat = NameTheLargest(figures.formats);
}

// Sounds have neither depth nor size.
void CountPixels(const CDBBasicFileStatistics& counted, const FindImageFormat& findFormat, CatalogFigures& figures)
{
    constexpr std::array usual{8, 16, 24, 32, 48, 64};
    const auto isSeen = [&](int64_t type) {
        const auto format = findFormat(type);
        return format && format->kind != ImageFormat::Kind::Other;
    };
    std::map<int, double> depths;
    double others = 0, all = 0;
    for (const auto& [key, count] : counted.byDepth) {
        const auto& [type, bits] = key;
        if (bits <= 0 || !isSeen(type))
            continue;
        all += count;
        (std::ranges::count(usual, bits) ? depths[bits] : others) += count;
    }
    QList<ChartPart> parts;
    for (const auto& [bits, count] : depths)
        parts.push_back({Str(283000, "%1 bit").arg(bits), count});
    figures.depths = MakeShares(parts, std::round(all / 100), others);

    std::map<std::pair<int, int>, double> sizes; // by height, then width
    for (const auto& [key, count] : counted.bySize) {
        const auto& [type, width, height] = key;
        if (isSeen(type))
            sizes[{height, width}] += count;
    }
    parts.clear();
    for (const auto& [size, count] : sizes)
        parts.push_back({Str(283001, "%1 × %2").arg(size.second).arg(size.first), count});
    figures.sizes = MostFrequent(parts);
    figures.commonSize = NameTheLargest(figures.sizes);
}

void CountCameras(const CDBBasicFileStatistics& counted, CatalogFigures& figures)
{
    QList<ChartPart> parts;
    for (const auto& [name, count] : counted.byCamera)
        parts.push_back({name, static_cast<double>(count)});
    figures.cameraCount = static_cast<uint32_t>(parts.size());
    figures.cameras = MakeShares(parts, Sum(parts) / 100);
    figures.commonCamera = NameTheLargest(figures.cameras);

    parts.clear();
    std::map<QString, int> speeds;
    for (const auto& [speed, count] : counted.bySpeed)
        if (speed > 0 && count > 0) {
            parts.push_back({Str(29355, "ISO %1").arg(speed), static_cast<double>(count)});
            speeds[parts.last().name] = speed;
        }
    figures.speeds = MostFrequent(parts);
    figures.commonSpeed = NameTheLargest(figures.speeds);
    std::ranges::sort(figures.speeds, {}, [&](const ChartPart& part) { return speeds.at(part.name); });
}

} // namespace

CatalogFigures MakeCatalogFigures(const CDBBasicFileStatistics& counted, const FindImageFormat& findFormat)
{
    const auto folders = counted.byFileType.find(FolderItemType); // also those of discs
    CatalogFigures figures{.files = counted.total - (folders == counted.byFileType.end() ? 0 : folders->second),
        .missingFiles = counted.orphanFiles,
        .missingFolders = counted.orphanFolders,
        .thumbnails = counted.withThumbnail,
        .localFolders = counted.localFolders,
        .remoteFolders = counted.remoteFolders,
        .removableFolders = counted.removableFolders,
        .lastBackup = counted.lastBackup};
    CountFormats(counted, findFormat, figures);
    CountPixels(counted, findFormat, figures);
    CountCameras(counted, figures);
    return figures;
}
