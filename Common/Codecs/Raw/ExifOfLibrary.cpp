#include "Common/Codecs/Raw/ExifOfLibrary.h"

#include "Common/MetadataBlocks/ExifTags.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <ctime>

namespace orv {

MetaBlock ExifOfLibrary(const libraw_data_t& file, const CInput& input, uint32_t orientation)
{
    constexpr uint16_t First = 0, Exif = 0x8769;
    std::vector<ExifEdit> entries;
    const auto add
        = [&entries](uint16_t directory, uint16_t tag, uint16_t type, size_t count, const void* value, size_t size) {
              const auto* bytes = static_cast<const uint8_t*>(value);
              entries.push_back({directory, tag, type, uint32_t(count), {bytes, bytes + size}});
          };
    const auto addText = [&add](uint16_t directory, uint16_t tag, const auto& field) {
        if (const std::string text(field, strnlen(field, sizeof field)); !text.empty())
            add(directory, tag, 2, text.size() + 1, text.c_str(), text.size() + 1);
    };
    const auto addShort = [&add](uint16_t directory, uint16_t tag, double value) {
        if (const auto number = uint16_t(value >= 1 && value <= 65535 ? value : 0))
            add(directory, tag, 3, 1, &number, 2);
    };
    const auto addFraction = [&add](uint16_t tag, double value) {
        if (!(value > 1e-6 && value < 1e6))
            return;
        const bool isShort = value < 0.3; // times are written as 1/250
        const uint32_t parts[]{
            isShort ? 1 : uint32_t(std::lround(value * 10)), isShort ? uint32_t(std::lround(1 / value)) : 10};
        add(Exif, tag, 5, 1, parts, 8);
    };

    addText(First, ExifTag::Make, file.idata.make);
    // The library takes the maker out of the model, where the JPEGs of the same camera have it.
    constexpr std::string_view Canon = "Canon";
    char model[sizeof file.idata.model + Canon.size() + 1];
    std::snprintf(model, sizeof model, "%s%s", file.idata.make == Canon ? "Canon " : "", file.idata.model);
    addText(First, ExifTag::Model, model);
    addShort(First, ExifTag::Orientation, orientation);
    addFraction(ExifTag::ExposureTime, file.other.shutter);
    addFraction(ExifTag::FNumber, file.other.aperture);
    addShort(Exif, ExifTag::IsoSpeedRatings, file.other.iso_speed);
    addFraction(ExifTag::FocalLength, file.other.focal_len);
    addText(Exif, ExifTag::LensModel, file.lens.Lens);
    // Canon's files before CR2 count the seconds of the camera's own clock. Of other dates, the library makes a time of
    // this computer's zone.
    constexpr std::string_view OldCanon = "HEAPCCDR";
    const auto toClock = std::ranges::equal(input.Read(6, OldCanon.size()), OldCanon) ? gmtime_r : localtime_r;
    char date[20]{};
    if (tm local{}; file.other.timestamp > 0 && toClock(&file.other.timestamp, &local)
        && std::strftime(date, sizeof date, "%Y:%m:%d %H:%M:%S", &local))
        addText(Exif, ExifTag::DateTimeOriginal, date);

    MetaBlock block{kExif, {}};
    (void)EditExifBlock(block.bytes, entries); // a new block takes everything
    return block;
}

} // namespace orv
