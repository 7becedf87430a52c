// A list names the streams with their sizes; each further segment holds a piece of one of them. The sound's stream has
// a header, and behind it the whole WAV file.
#include "Common/MetadataBlocks/Private/JpegSound.h"

#include <algorithm>
#include <string>

using namespace std::string_view_literals;

namespace orv::blocks {

namespace {

constexpr auto SoundName = "Audio Stream"sv;
constexpr size_t StreamHeader = 28, PieceHeader = 13, ListHeader = 9, MaxPayload = 65533;
constexpr uint32_t Storage = 0xFFFFFFFF; // a folder of streams, in place of a size
enum Kind : uint8_t { List = 1, Piece = 2 };

struct Entry {
    size_t at = 0, end = 0; // in its payload
    uint32_t size = 0;
    std::string name; // its letters; others are of no interest here
};

uint8_t KindOf(const Bytes& payload)
{
    return payload.size() > FlashPixName.size() + 1 ? payload[FlashPixName.size() + 1] : 0;
}

// As far as the list makes sense.
std::vector<Entry> ReadList(const Bytes& payload)
{
    std::vector<Entry> entries;
    if (KindOf(payload) != List || payload.size() < ListHeader)
        return entries;
    const size_t count = Load16(&payload[7], true);
    for (size_t at = ListHeader; entries.size() < count && at + 7 <= payload.size();) {
        Entry entry{at, at + 5, Load32(&payload[at], true), {}};
        while (entry.end + 2 <= payload.size() && (payload[entry.end] || payload[entry.end + 1])) {
            entry.name += static_cast<char>(payload[entry.end]);
            entry.end += 2;
        }
        entry.end += entry.size == Storage ? 2 + 16 : 2;
        if (entry.end > payload.size())
            break;
        at = entry.end;
        entries.push_back(std::move(entry));
    }
    return entries;
}

bool IsSound(const Entry& entry)
{
    return entry.size != Storage && entry.name.find(SoundName) != std::string::npos;
}

bool IsPieceOf(const Bytes& payload, size_t stream)
{
    return KindOf(payload) == Piece && payload.size() >= PieceHeader && Load16(&payload[7], true) == stream;
}

Bytes MakeEntry(size_t size)
{
    Bytes entry;
    Append32(entry, static_cast<uint32_t>(size), true);
    entry.push_back(0); // what lies where no piece is
    for (const char letter : "/Audio Stream 000000"sv)
        Append16(entry, static_cast<uint8_t>(letter), false);
    Append16(entry, 0, false);
    return entry;
}

Bytes Begin(Kind kind, size_t number)
{
    Bytes payload;
    Append(payload, FlashPixName);
    payload.push_back(0); // the version
    payload.push_back(kind);
    Append16(payload, static_cast<uint32_t>(number), true);
    return payload;
}

void AppendPieces(std::vector<Bytes>& payloads, size_t stream, const Bytes& sound)
{
    Bytes content{0xFE, 0xFF};
    content.resize(StreamHeader);
    Append(content, sound);
    constexpr size_t room = MaxPayload - PieceHeader;
    for (size_t at = 0; at < content.size(); at += room) {
        Bytes payload = Begin(Piece, stream);
        Append32(payload, static_cast<uint32_t>(at), true);
        const auto from = content.begin() + static_cast<ptrdiff_t>(at);
        payload.insert(payload.end(), from, from + static_cast<ptrdiff_t>(std::min(room, content.size() - at)));
        payloads.push_back(std::move(payload));
    }
}

} // namespace

Bytes JoinSound(const std::vector<Bytes>& payloads)
{
    std::vector<Entry> streams;
    for (const Bytes& payload : payloads)
        std::ranges::move(ReadList(payload), std::back_inserter(streams));
    const auto sound = std::ranges::find_if(streams, IsSound);
    if (sound == streams.end() || sound->size > MaxBlock)
        return {};
    Bytes content(sound->size);
    size_t found = 0;
    for (const Bytes& payload : payloads)
        if (IsPieceOf(payload, size_t(sound - streams.begin()))) {
            const size_t at = Load32(&payload[9], true), count = payload.size() - PieceHeader;
            if (at > content.size() || count > content.size() - at)
                return {};
            std::copy(payload.begin() + PieceHeader, payload.end(), content.begin() + static_cast<ptrdiff_t>(at));
            found += count;
        }
    // Not every writer has a header there.
    const size_t start = StartsWith(content, "RIFF") ? 0 : StreamHeader;
    if (found == 0 || content.size() < start + 12 || std::memcmp(&content[start], "RIFF", 4) != 0)
        return {};
    content.erase(content.begin(), content.begin() + static_cast<ptrdiff_t>(start));
    return content;
}

std::optional<std::vector<Bytes>> ReplaceSound(const std::vector<Bytes>& payloads, const Bytes& sound)
{
    std::vector<Bytes> made;
    size_t streams = 0, place = 0; // of the sound among the streams
    std::optional<size_t> list;    // among `made`, where the sound is named or can be
    bool isNamed = false;
    Entry named;
    for (const Bytes& payload : payloads) {
        if (KindOf(payload) != List)
            continue;
        const std::vector<Entry> entries = ReadList(payload);
        if (payload.size() < ListHeader || entries.size() != Load16(&payload[7], true))
            return {};
        if (!isNamed)
            list = made.size();
        if (const auto found = std::ranges::find_if(entries, IsSound); found != entries.end() && !isNamed) {
            isNamed = true;
            named = *found;
            place = streams + size_t(found - entries.begin());
        }
        streams += entries.size();
        made.push_back(payload);
    }
    // The others are known by their place in the list, so a name stays when its sound goes.
    const size_t size = sound.empty() ? 0 : StreamHeader + sound.size();
    if (size > MaxBlock)
        return {};
    if (isNamed)
        Store32(&made[*list][named.at], static_cast<uint32_t>(size), true);
    else if (size > 0) {
        if (!list) {
            list = made.size();
            made.push_back(Begin(List, 0));
        }
        Append(made[*list], MakeEntry(size));
        place = streams++;
        Store16(&made[*list][7], static_cast<uint32_t>(Load16(&made[*list][7], true) + 1), true);
        if (made[*list].size() > MaxPayload)
            return {};
    } else {
        return payloads;
    }
    for (const Bytes& payload : payloads)
        if (KindOf(payload) != List && !IsPieceOf(payload, place))
            made.push_back(payload);
    if (size > 0)
        AppendPieces(made, place, sound);
    else if (streams == 1)
        made.clear();
    return made;
}

} // namespace orv::blocks
