// WebP: chunks of a RIFF file. Metadata needs the extended header, which names the kinds that are there.
#include "Common/MetadataBlocks/Private/Bytes.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace orv::blocks {

namespace {

struct Chunk {
    std::string name;
    uint64_t start = 0, data = 0, size = 0, end = 0;
};

struct Kind {
    const char* name;
    unsigned kind;
    uint8_t flag; // in the extended header
};
constexpr Kind s_kinds[] = {{"ICCP", kIcc, 0x20}, {"EXIF", kExif, 0x08}, {"XMP ", kXmp, 0x04}};
constexpr uint8_t AlphaFlag = 0x10;

const Kind* KindOf(const Chunk& chunk)
{
    const auto* found = std::find_if(
        std::begin(s_kinds), std::end(s_kinds), [&chunk](const Kind& kind) { return chunk.name == kind.name; });
    return found == std::end(s_kinds) ? nullptr : found;
}

MetaResult ReadChunks(CBlockReader& file, std::vector<Chunk>& chunks)
{
    uint8_t size[4];
    if (!file.Read(4, size, 4))
        return MetaResult::Damaged;
    const uint64_t end = 8 + uint64_t(Load32(size, false));
    if (end > file.Total())
        return MetaResult::Damaged;
    for (uint64_t at = 12; at + 8 <= end;) {
        uint8_t header[8];
        if (!file.Read(at, header, 8))
            return MetaResult::Damaged;
        Chunk chunk{std::string(header, header + 4), at, at + 8, Load32(header + 4, false)};
        chunk.end = std::min(chunk.data + chunk.size + chunk.size % 2, end);
        if (chunk.data + chunk.size > end)
            return MetaResult::Damaged;
        chunks.push_back(chunk);
        at = chunk.end;
    }
    return chunks.empty() ? MetaResult::Damaged : MetaResult::Ok;
}

void AppendChunk(Bytes& to, std::string_view name, const Bytes& data)
{
    Append(to, name);
    Append32(to, static_cast<uint32_t>(data.size()), false);
    Append(to, data);
    if (data.size() % 2)
        to.push_back(0);
}

// The extended header: flags, then width and height less one in 24 bits each.
MetaResult MakeHeader(CBlockReader& file, const Chunk& image, Bytes& header)
{
    uint8_t bytes[10];
    uint32_t width = 0, height = 0;
    header.assign(10, 0);
    if (!file.Read(image.data, bytes, 10))
        return MetaResult::Damaged;
    if (image.name == "VP8L" && bytes[0] == 0x2F) {
        const uint32_t bits = Load32(bytes + 1, false);
        width = bits & 0x3FFF;
        height = bits >> 14 & 0x3FFF;
        header[0] = bits >> 28 & 1 ? AlphaFlag : 0;
    } else if (image.name == "VP8 " && Load16(bytes + 6, false) && Load16(bytes + 8, false)) {
        width = (Load16(bytes + 6, false) & 0x3FFF) - 1U;
        height = (Load16(bytes + 8, false) & 0x3FFF) - 1U;
    } else {
        return MetaResult::Unsupported;
    }
    Store16(&header[4], width, false);
    Store16(&header[7], height, false);
    return MetaResult::Ok;
}

} // namespace

MetaResult ReadWebpBlocks(CBlockReader& file, unsigned which, std::vector<MetaBlock>& blocks)
{
    std::vector<Chunk> chunks;
    const MetaResult result = ReadChunks(file, chunks);
    for (const Chunk& chunk : chunks) {
        const Kind* kind = KindOf(chunk);
        Bytes data;
        if (!kind || !Wants(which, kind->kind) || FindBlock(blocks, kind->kind)
            || !file.Read(chunk.data, chunk.size, data))
            continue;
        if (kind->kind == kExif && StartsWith(data, "Exif\0\0"sv)) // some writers keep the name that JPEG needs
            data.erase(data.begin(), data.begin() + 6);
        if (!data.empty())
            blocks.push_back({kind->kind, std::move(data)});
    }
    return blocks.empty() ? result : MetaResult::Ok;
}

MetaResult WriteWebpBlocks(
    CBlockReader& file, CBlockWriter& writer, const std::vector<MetaBlock>& blocks, unsigned changed)
{
    if (Wants(changed, kComment) && FindBlock(blocks, kComment))
        return MetaResult::Unsupported;
    std::vector<Chunk> chunks;
    if (const MetaResult result = ReadChunks(file, chunks); result != MetaResult::Ok)
        return result;

    Bytes header;
    if (chunks[0].name == "VP8X") {
        if (!file.Read(chunks[0].data, chunks[0].size, header) || header.size() < 10)
            return MetaResult::Damaged;
    } else if (const MetaResult result = MakeHeader(file, chunks[0], header); result != MetaResult::Ok) {
        return result;
    }

    const auto stays = [changed](const Chunk& chunk) {
        const Kind* kind = KindOf(chunk);
        return chunk.name != "VP8X" && !(kind && Wants(changed, kind->kind));
    };
    Bytes profile, behind; // the profile stands before the image, the others behind it
    for (const Kind& kind : s_kinds) {
        if (!Wants(changed, kind.kind))
            continue;
        const auto* block = FindBlock(blocks, kind.kind);
        header[0] = static_cast<uint8_t>(block ? header[0] | kind.flag : header[0] & ~kind.flag);
        if (block)
            AppendChunk(kind.kind == kIcc ? profile : behind, kind.name, block->bytes);
    }
    Bytes first;
    AppendChunk(first, "VP8X", header);
    Append(first, profile);

    uint64_t size = 4 + first.size() + behind.size();
    for (const Chunk& chunk : chunks)
        if (stays(chunk))
            size += chunk.end - chunk.start;
    if (size > UINT32_MAX - 8)
        return MetaResult::Unsupported;

    Bytes riff;
    Append(riff, "RIFF");
    Append32(riff, static_cast<uint32_t>(size), false);
    Append(riff, "WEBP");
    writer.Write(riff);
    writer.Write(first);
    for (const Chunk& chunk : chunks)
        if (stays(chunk))
            writer.Copy(file, chunk.start, chunk.end - chunk.start);
    writer.Write(behind);
    writer.Copy(file, chunks.back().end, file.Total() - chunks.back().end);
    return MetaResult::Ok;
}

} // namespace orv::blocks
