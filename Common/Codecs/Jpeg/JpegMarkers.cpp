#include "Common/Codecs/Jpeg/JpegMarkers.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string_view>

namespace orv {

namespace {

using namespace std::literals;

// Most headers end within the first 64 KB; what lies behind is read piece by piece.
class CWindow {
public:
    CWindow(const CInput& input, uint64_t start)
        : m_input(input)
        , m_start(start)
        , m_bytes(input.Read(start, 64 << 10))
    {
    }

    std::vector<uint8_t> Read(uint64_t offset, size_t count) const
    {
        const uint64_t at = offset - m_start;
        if (at + count <= m_bytes.size())
            return {m_bytes.begin() + ptrdiff_t(at), m_bytes.begin() + ptrdiff_t(at + count)};
        return m_input.Read(offset, count);
    }

private:
    const CInput& m_input;
    uint64_t m_start;
    std::vector<uint8_t> m_bytes;
};

bool StartsWith(const std::vector<uint8_t>& bytes, std::string_view text)
{
    return bytes.size() >= text.size() && std::memcmp(bytes.data(), text.data(), text.size()) == 0;
}

bool IsFrameHeader(uint8_t marker)
{
    return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

// The list of the file's FlashPix streams: does it name a sound that isn't empty?
bool NamesSound(const std::vector<uint8_t>& segment)
{
    constexpr auto name = "/\0A\0u\0d\0i\0o\0 \0S\0t\0r\0e\0a\0m\0"sv;
    constexpr ptrdiff_t sizeBefore = 5;
    const auto found = std::search(segment.begin(), segment.end(), name.begin(), name.end());
    return found != segment.end() && found - segment.begin() > sizeBefore
        && std::any_of(found - sizeBefore, found - 1, [](uint8_t byte) { return byte != 0; });
}

void ReadDensity(const std::vector<uint8_t>& segment, JpegMarkers& markers)
{
    if (segment.size() < 12 || !StartsWith(segment, "JFIF"))
        return;
    const double perInch = segment[7] == 1 ? 1 : segment[7] == 2 ? 2.54 : 0; // else only proportions
    markers.dpiX = uint32_t((segment[8] << 8 | segment[9]) * perInch + 0.5);
    markers.dpiY = uint32_t((segment[10] << 8 | segment[11]) * perInch + 0.5);
}

} // namespace

bool ReadJpegMarkers(const CInput& input, uint64_t start, JpegMarkers& markers)
{
    const CWindow window(input, start);
    std::map<uint8_t, std::vector<uint8_t>> profile;
    bool hasFrame = false; // metadata may follow it
    for (uint64_t at = start + 2;;) {
        const auto head = window.Read(at, 4);
        if (head.size() < 4 || (hasFrame && head[0] != 0xFF))
            break;
        if (head[0] != 0xFF || head[1] == 0xFF) { // fill bytes, or garbage that the library skips too
            ++at;
            continue;
        }
        const uint8_t marker = head[1];
        if (marker == 0xD9 || marker == 0xDA)
            break;
        if (marker == 0 || marker == 1 || (marker >= 0xD0 && marker <= 0xD8)) {
            at += 2;
            continue;
        }
        const size_t length = size_t(head[2]) << 8 | head[3];
        const uint64_t body = at + 4;
        if (length < 2)
            break;
        at += 2 + length;

        if (marker == 0xE0)
            ReadDensity(window.Read(body, std::min<size_t>(length - 2, 12)), markers);
        if (IsFrameHeader(marker) && !hasFrame) {
            const auto frame = window.Read(body, 6);
            if (frame.size() < 6)
                return false;
            markers.bits = frame[0];
            markers.height = uint32_t(frame[1]) << 8 | frame[2];
            markers.width = uint32_t(frame[3]) << 8 | frame[4];
            markers.components = frame[5];
            hasFrame = true;
        }
        if (marker == 0xFE)
            markers.blobs |= 1U << ORV_BLOB_TEXT;
        if (marker != 0xE1 && marker != 0xE2 && marker != 0xED)
            continue;
        if (marker == 0xE2)
            if (const auto start = window.Read(body, std::min<size_t>(length - 2, 7)); StartsWith(start, "FPXR\0"sv)) {
                constexpr uint8_t list = 1; // else a piece of a stream, which may be one of hundreds
                if (start.back() == list && NamesSound(window.Read(body, length - 2)))
                    markers.blobs |= 1U << ORV_BLOB_AUDIO;
                continue;
            }
        auto segment = window.Read(body, length - 2);
        if (StartsWith(segment, "Exif\0\0"sv) && markers.exif.empty()) {
            markers.blobs |= 1U << ORV_BLOB_EXIF;
            segment.erase(segment.begin(), segment.begin() + 6);
            markers.exif = std::move(segment);
            markers.exifOffset = body + 6;
        } else if (StartsWith(segment, "http://ns.adobe.com/xap/"sv))
            markers.blobs |= 1U << ORV_BLOB_XMP;
        else if (StartsWith(segment, "Photoshop 3.0\0"sv))
            markers.blobs |= 1U << ORV_BLOB_IPTC;
        else if (StartsWith(segment, "ICC_PROFILE\0"sv) && segment.size() > 14) {
            markers.blobs |= 1U << ORV_BLOB_ICC;
            profile[segment[12]].assign(segment.begin() + 14, segment.end());
        }
    }
    for (const auto& [number, piece] : profile)
        markers.profile.insert(markers.profile.end(), piece.begin(), piece.end());
    return hasFrame;
}

} // namespace orv
