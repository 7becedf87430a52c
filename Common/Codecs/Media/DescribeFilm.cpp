#include "Common/Codecs/Media/DescribeFilm.h"

#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <fmt/format.h>

extern "C" {
#include <libavformat/avformat.h>
}

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <ctime>

namespace orv {

namespace {

enum MediaKey {
    Duration = 61441,
    FrameRate,
    Channels,
    SampleRate,
    BitsPerSample,
    Artist = 61696,
    Title,
    Album,
    Comment,
    Year
};

std::string Tag(const AVFormatContext& film, const char* name)
{
    const AVDictionaryEntry* entry = av_dict_get(film.metadata, name, nullptr, 0);
    return entry ? entry->value : "";
}

ExifEdit TextEntry(uint16_t directory, uint16_t tag, const std::string& text)
{
    return {directory, tag, 2, uint32_t(text.size() + 1), {text.c_str(), text.c_str() + text.size() + 1}};
}

// "2019:12:20 17:08:34" in the time of the place. Some cameras tell it; the others' world time is taken for ours.
std::string DateTaken(const AVFormatContext& film)
{
    std::string text = Tag(film, "com.apple.quicktime.creationdate");
    std::tm time{};
    if (!strptime(text.c_str(), "%Y-%m-%dT%H:%M:%S", &time)) {
        text = Tag(film, "creation_time");
        if (!strptime(text.c_str(), "%Y-%m-%dT%H:%M:%S", &time))
            return {};
        const std::time_t seconds = timegm(&time);
        localtime_r(&seconds, &time);
    }
    std::array<char, 20> date{};
    std::strftime(date.data(), date.size(), "%Y:%m:%d %H:%M:%S", &time);
    return time.tm_year > 70 ? date.data() : ""; // cameras without a clock begin in 1904 or 1970
}

// Degrees, minutes and seconds, each as a fraction.
ExifEdit AngleEntry(uint16_t tag, double degrees)
{
    const auto seconds = uint32_t(std::lround(std::abs(degrees) * 360'000)); // hundredths
    const std::array<uint32_t, 6> parts{seconds / 360'000, 1, seconds / 6000 % 60, 1, seconds % 6000, 100};
    std::vector<uint8_t> bytes(sizeof parts);
    std::memcpy(bytes.data(), parts.data(), sizeof parts);
    return {0x8825, tag, 5, 3, std::move(bytes)};
}

} // namespace

std::vector<uint8_t> MakeFilmExif(AVFormatContext& film)
{
    std::vector<ExifEdit> entries;
    const auto add = [&](uint16_t directory, uint16_t tag, const std::string& text) {
        if (!text.empty())
            entries.push_back(TextEntry(directory, tag, text));
    };
    add(0, ExifTag::Make, Tag(film, "com.apple.quicktime.make"));
    add(0, ExifTag::Model, Tag(film, "com.apple.quicktime.model"));
    add(0x8769, ExifTag::DateTimeOriginal, DateTaken(film));

    // "+52.5200+013.4050/"
    std::string place = Tag(film, "com.apple.quicktime.location.ISO6709");
    if (place.empty())
        place = Tag(film, "location");
    char* rest = nullptr;
    const double latitude = std::strtod(place.c_str(), &rest), longitude = std::strtod(rest, nullptr);
    if (std::abs(latitude) <= 90 && std::abs(longitude) <= 180 && (latitude != 0 || longitude != 0)) {
        entries.push_back(TextEntry(0x8825, 1, latitude < 0 ? "S" : "N"));
        entries.push_back(AngleEntry(2, latitude));
        entries.push_back(TextEntry(0x8825, 3, longitude < 0 ? "W" : "E"));
        entries.push_back(AngleEntry(4, longitude));
    }
    std::vector<uint8_t> block;
    return !entries.empty() && EditExifBlock(block, entries) ? block : std::vector<uint8_t>();
}

std::string DescribeFilm(AVFormatContext& film, int videoStream)
{
    std::string lines;
    const auto add = [&](MediaKey key, std::string text) {
        std::ranges::replace(text, '\n', ' ');
        if (!text.empty())
            lines += fmt::format("{}={}\n", int(key), text);
    };
    if (film.duration > 0) {
        const int64_t seconds = (film.duration + AV_TIME_BASE / 2) / AV_TIME_BASE;
        add(Duration, fmt::format("{}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60));
    }
    const AVStream* const video = videoStream < 0 ? nullptr : film.streams[videoStream];
    if (video && !(video->disposition & AV_DISPOSITION_ATTACHED_PIC) && video->avg_frame_rate.num > 0
        && video->avg_frame_rate.den > 0)
        add(FrameRate, fmt::format("{:.4g}", av_q2d(video->avg_frame_rate)));

    const int sound = av_find_best_stream(&film, AVMEDIA_TYPE_AUDIO, -1, videoStream, nullptr, 0);
    if (sound >= 0) {
        const AVCodecParameters& audio = *film.streams[sound]->codecpar;
        add(Channels, std::to_string(audio.ch_layout.nb_channels));
        add(SampleRate, std::to_string(audio.sample_rate));
        if (audio.bits_per_coded_sample > 0)
            add(BitsPerSample, std::to_string(audio.bits_per_coded_sample));
    }
    add(Artist, Tag(film, "artist"));
    add(Title, Tag(film, "title"));
    add(Album, Tag(film, "album"));
    add(Comment, Tag(film, "comment"));
    const std::string date = Tag(film, "date");
    add(Year, (date.empty() ? Tag(film, "creation_time") : date).substr(0, 4));
    return lines;
}

} // namespace orv
