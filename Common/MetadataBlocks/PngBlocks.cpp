// PNG: metadata lies in chunks, each with its name, size and check sum.
#include "Common/MetadataBlocks/Private/PhotoshopResources.h"
#include "Common/MetadataBlocks/Private/XmpExtension.h"

#include <zlib.h>

#include <algorithm>

using namespace std::string_view_literals;

namespace orv::blocks {

namespace {

constexpr auto XmpKeyword = "XML:com.adobe.xmp"sv, CommentKeyword = "Comment"sv;
// Many programs write blocks as digits into a text: from before the format had chunks for them, or where it has none.
constexpr auto ProfileKeyword = "Raw profile type "sv;
constexpr std::pair<std::string_view, unsigned> s_texts[] = {{XmpKeyword, kXmp}, {CommentKeyword, kComment},
    {"Raw profile type exif", kExif}, {"Raw profile type APP1", kExif}, {"Raw profile type xmp", kXmp},
    {"Raw profile type iptc", kIptc}, {"Raw profile type 8bim", kIptc}};
constexpr auto PlainText = "\0\0\0\0\0"sv; // behind the keyword: not compressed, no language, no translated keyword

struct Chunk {
    std::string name;
    uint64_t start = 0, data = 0, size = 0; // the whole has 12 bytes more than the data
    unsigned kind = 0;
    std::string_view keyword = {}; // of a text that has the kind

    [[nodiscard]] bool IsProfile() const { return keyword.starts_with(ProfileKeyword); }
};

void Classify(CBlockReader& file, Chunk& chunk)
{
    if (chunk.name == "eXIf")
        chunk.kind = kExif;
    if (chunk.name == "iCCP")
        chunk.kind = kIcc;
    if (chunk.name != "iTXt" && chunk.name != "tEXt" && chunk.name != "zTXt")
        return;
    constexpr uint64_t LongestKeyword = 79;
    Bytes start;
    if (!file.Read(chunk.data, std::min(chunk.size, LongestKeyword + 1), start))
        return;
    const std::string_view keyword(reinterpret_cast<const char*>(start.data()), start.size());
    for (const auto& [text, kind] : s_texts)
        if (keyword.substr(0, keyword.find('\0')) == text) {
            chunk.kind = kind;
            chunk.keyword = text;
        }
}

MetaResult ReadChunks(CBlockReader& file, std::vector<Chunk>& chunks)
{
    for (uint64_t at = 8;;) {
        uint8_t header[8];
        if (!file.Read(at, header, 8))
            return MetaResult::Damaged;
        Chunk chunk{std::string(header + 4, header + 8), at, at + 8, Load32(header, true)};
        if (chunk.size > file.Total() - chunk.data || file.Total() - chunk.data - chunk.size < 4)
            return MetaResult::Damaged;
        Classify(file, chunk);
        chunks.push_back(chunk);
        if (chunk.name == "IEND")
            return MetaResult::Ok;
        at = chunk.data + chunk.size + 4;
    }
}

Bytes Inflate(const uint8_t* from, size_t count)
{
    Bytes result;
    z_stream stream{};
    if (inflateInit(&stream) != Z_OK)
        return result;
    stream.next_in = const_cast<uint8_t*>(from);
    stream.avail_in = static_cast<unsigned>(count);
    int state = Z_OK;
    while (state == Z_OK && result.size() < MaxBlock) {
        const size_t done = result.size();
        result.resize(done + 65536);
        stream.next_out = &result[done];
        stream.avail_out = 65536;
        state = inflate(&stream, Z_NO_FLUSH);
        result.resize(result.size() - stream.avail_out);
    }
    inflateEnd(&stream);
    return state == Z_STREAM_END ? result : Bytes();
}

Bytes Deflate(const Bytes& from)
{
    uLongf size = compressBound(from.size());
    Bytes result(size);
    if (compress(result.data(), &size, from.data(), from.size()) != Z_OK)
        return {};
    result.resize(size);
    return result;
}

// Behind the keyword: a flag for compression and its method; in iTXt two further texts.
Bytes TextOf(const Chunk& chunk, const Bytes& data)
{
    auto at = std::find(data.begin(), data.end(), 0);
    if (at == data.end())
        return {};
    ++at;
    if (chunk.name == "tEXt")
        return {at, data.end()};
    bool isCompressed = true;
    if (chunk.name == "iTXt") {
        if (data.end() - at < 2)
            return {};
        isCompressed = *at;
        at += 2;
        for (int text = 0; text < 2; ++text) {
            at = std::find(at, data.end(), 0);
            if (at == data.end())
                return {};
            ++at;
        }
    } else if (at != data.end()) {
        ++at;
    }
    const Bytes text(at, data.end());
    return isCompressed ? Inflate(text.data(), text.size()) : text;
}

// A line with a name, one with the length, then the bytes as pairs of digits.
Bytes FromDigits(const Bytes& text)
{
    Bytes bytes;
    int lines = 0, digits = 0;
    for (const uint8_t letter : text) {
        lines += letter == '\n';
        if (lines < 3 || !std::isxdigit(letter))
            continue;
        if (digits++ % 2 == 0)
            bytes.push_back(0);
        bytes.back()
            = static_cast<uint8_t>(bytes.back() << 4 | (letter <= '9' ? letter - '0' : (letter | 32) - 'a' + 10));
    }
    for (const auto head : {"Exif\0\0"sv, "http://ns.adobe.com/xap/1.0/\0"sv}) // of the JPEG file that was converted
        if (StartsWith(bytes, head))
            bytes.erase(bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(head.size()));
    return bytes;
}

Bytes ToDigits(std::string_view name, const Bytes& bytes)
{
    constexpr size_t BytesInLine = 36;
    Bytes text;
    Append(text, '\n' + std::string(name) + '\n' + std::to_string(bytes.size()));
    for (size_t i = 0; i < bytes.size(); ++i) {
        if (i % BytesInLine == 0)
            text.push_back('\n');
        text.push_back(static_cast<uint8_t>("0123456789abcdef"[bytes[i] >> 4]));
        text.push_back(static_cast<uint8_t>("0123456789abcdef"[bytes[i] & 15]));
    }
    text.push_back('\n');
    return text;
}

Bytes ColoursOf(const Bytes& data)
{
    const auto at = std::find(data.begin(), data.end(), 0);
    return data.end() - at > 2 ? Inflate(&*at + 2, static_cast<size_t>(data.end() - at) - 2) : Bytes();
}

// The block without what the format has put around it. Empty when it can't be read.
Bytes ContentOf(CBlockReader& file, const Chunk& chunk)
{
    Bytes data;
    if (!file.Read(chunk.data, chunk.size, data) || chunk.name == "eXIf")
        return data;
    if (chunk.kind == kIcc)
        return ColoursOf(data);
    return chunk.IsProfile() ? FromDigits(TextOf(chunk, data)) : TextOf(chunk, data);
}

// Older converters named packets like EXIF data.
void FindPackets(CBlockReader& file, std::vector<Chunk>& chunks)
{
    for (Chunk& chunk : chunks)
        if (chunk.keyword.ends_with("APP1") && StartsWith(ContentOf(file, chunk), "<"))
            chunk.kind = kXmp;
}

void AppendChunk(Bytes& to, std::string_view name, std::string_view head, const Bytes& data)
{
    if (data.empty())
        return;
    Append32(to, static_cast<uint32_t>(head.size() + data.size()), true);
    const size_t start = to.size();
    Append(to, name);
    Append(to, head);
    Append(to, data);
    Append32(to, static_cast<uint32_t>(crc32(0, &to[start], static_cast<unsigned>(to.size() - start))), true);
}

bool AreResources(const Bytes& content)
{
    return StartsWith(content, "8BIM"sv);
}

// The format has no place of its own for datasets: they stay where and how others have put them.
bool AppendDatasets(CBlockReader& file, const std::vector<Chunk>& chunks, const MetaBlock* iptc, Bytes& made)
{
    const Bytes datasets = iptc ? iptc->bytes : Bytes();
    for (const Chunk& chunk : chunks) {
        if (chunk.kind != kIptc)
            continue;
        const Bytes old = ContentOf(file, chunk);
        const auto content
            = AreResources(old) ? ReplaceIptc(old, {datasets, iptc && iptc->noteOffset != 0}, true) : datasets;
        if (!content)
            return false;
        if (!content->empty())
            AppendChunk(made, "zTXt", std::string(chunk.keyword).append("\0\0"sv),
                Deflate(ToDigits(chunk.keyword.substr(ProfileKeyword.size()), *content)));
    }
    return true;
}

} // namespace

MetaResult ReadPngBlocks(CBlockReader& file, unsigned which, std::vector<MetaBlock>& blocks)
{
    std::vector<Chunk> chunks;
    const MetaResult result = ReadChunks(file, chunks);
    FindPackets(file, chunks);
    std::ranges::stable_partition(chunks, [](const Chunk& chunk) { return !chunk.IsProfile(); });
    Bytes resources, datasets;
    bool isPacketNewer = false;
    for (const Chunk& chunk : chunks) {
        const auto known = std::ranges::find(blocks, chunk.kind, &MetaBlock::kind);
        if (!chunk.kind || !Wants(which, chunk.kind) || (known != blocks.end() && chunk.kind != kXmp))
            continue;
        Bytes content = ContentOf(file, chunk);
        if (content.empty())
            continue;
        if (chunk.kind == kIptc) {
            (AreResources(content) ? resources : datasets) = std::move(content);
        } else if (known != blocks.end()) { // some programs put only what they change into the standard place
            known->bytes = CompleteXmp(known->bytes, content);
            isPacketNewer = true;
        } else {
            blocks.push_back({chunk.kind, std::move(content)});
        }
    }
    if (auto iptc = FindIptc(resources, datasets))
        blocks.push_back({kIptc, std::move(iptc->datasets), iptc->isOlderThanXmp || isPacketNewer});
    return blocks.empty() ? result : MetaResult::Ok;
}

MetaResult WritePngBlocks(
    CBlockReader& file, CBlockWriter& writer, const std::vector<MetaBlock>& blocks, unsigned changed)
{
    std::vector<Chunk> chunks;
    if (const MetaResult result = ReadChunks(file, chunks); result != MetaResult::Ok)
        return result;
    FindPackets(file, chunks);

    Bytes made;
    if (const auto* icc = FindBlock(blocks, kIcc); icc && Wants(changed, kIcc))
        AppendChunk(made, "iCCP", "ICC profile\0\0"sv, Deflate(icc->bytes));
    if (const auto* exif = FindBlock(blocks, kExif); exif && Wants(changed, kExif))
        AppendChunk(made, "eXIf", {}, exif->bytes);
    if (const auto* xmp = FindBlock(blocks, kXmp); xmp && Wants(changed, kXmp))
        AppendChunk(made, "iTXt", std::string(XmpKeyword).append(PlainText), xmp->bytes);
    if (const auto* comment = FindBlock(blocks, kComment); comment && Wants(changed, kComment))
        AppendChunk(made, "iTXt", std::string(CommentKeyword).append(PlainText), comment->bytes);
    if (Wants(changed, kIptc) && !AppendDatasets(file, chunks, FindBlock(blocks, kIptc), made))
        return MetaResult::Unsupported;

    writer.Copy(file, 0, 8);
    for (const Chunk& chunk : chunks) {
        if (!chunk.kind || !Wants(changed, chunk.kind))
            writer.Copy(file, chunk.start, chunk.size + 12);
        if (chunk.name == "IHDR")
            writer.Write(made);
    }
    const uint64_t end = chunks.back().start + chunks.back().size + 12;
    writer.Copy(file, end, file.Total() - end);
    return MetaResult::Ok;
}

} // namespace orv::blocks
