#include "Common/MetadataBlocks/OrvcBlocks.h"

#include "Common/MetadataBlocks/Private/Bytes.h"

#include <zlib.h>

#include <algorithm>
#include <array>

namespace orv {

using namespace blocks;

namespace {

constexpr uint64_t FileHeadSize = 16, BlockHeadSize = 20, EntrySize = BlockHeadSize + 8;
constexpr size_t MostBlocks = 1 << 20;

uint64_t Load64(const uint8_t* at)
{
    return Load32(at, false) | uint64_t(Load32(at + 4, false)) << 32;
}

void Append64(Bytes& to, uint64_t value)
{
    Append32(to, uint32_t(value), false);
    Append32(to, uint32_t(value >> 32), false);
}

OrvcBlock BlockOf(const uint8_t* head, uint64_t place)
{
    return {OrvcType(Load32(head, false)), Load32(head + 4, false), Load64(head + 8), Load32(head + 16, false),
        place + BlockHeadSize};
}

bool ReadAll(const ByteSource& source, uint64_t offset, std::span<uint8_t> to)
{
    for (int64_t count = 0; !to.empty(); offset += uint64_t(count), to = to.subspan(size_t(count)))
        if (count = source.readAt(offset, to.data(), to.size()); count <= 0)
            return false;
    return true;
}

bool LiesWithin(const OrvcBlock& block, uint64_t from, uint64_t end)
{
    return block.offset >= from + BlockHeadSize && block.offset <= end && block.length <= end - block.offset;
}

std::optional<OrvcBlock> ReadHead(const ByteSource& source, uint64_t place)
{
    std::array<uint8_t, BlockHeadSize> head{};
    if (place >= source.total || !ReadAll(source, place, head)
        || !LiesWithin(BlockOf(head.data(), place), FileHeadSize, source.total))
        return {};
    return BlockOf(head.data(), place);
}

bool ReadIndex(const ByteSource& source, std::vector<OrvcBlock>& blocks)
{
    std::array<uint8_t, 8> place{};
    const auto index
        = ReadAll(source, source.total - place.size(), place) ? ReadHead(source, Load64(place.data())) : std::nullopt;
    Bytes entries;
    if (!index || index->type != OrvcType::Index || !ReadOrvcBlock(source, *index, MostBlocks * EntrySize, entries))
        return false;
    uint64_t end = FileHeadSize;
    for (size_t at = 0; at + EntrySize <= entries.size(); at += EntrySize) {
        blocks.push_back(BlockOf(&entries[at], Load64(&entries[at + BlockHeadSize])));
        if (!LiesWithin(blocks.back(), end, index->offset))
            return false;
        end = blocks.back().offset + blocks.back().length;
    }
    return true;
}

} // namespace

std::optional<OrvcType> OrvcTypeOf(unsigned metaBlockKind)
{
    constexpr std::array names{
        OrvcName("EXIF"), OrvcName("IPTC"), OrvcName("XMP "), OrvcName("ICCP"), OrvcName("TEXT")};
    return metaBlockKind - kExif < names.size() ? std::optional(OrvcType(names[metaBlockKind - kExif])) : std::nullopt;
}

uint32_t OrvcChecksum(std::span<const uint8_t> data)
{
    return uint32_t(crc32_z(0, data.data(), data.size()));
}

MetaResult ReadOrvcContents(const ByteSource& source, OrvcContents& contents)
{
    contents = {};
    std::array<uint8_t, FileHeadSize> head{};
    if (!ReadAll(source, 0, head) || Load32(head.data(), false) != OrvcName("ORVC"))
        return MetaResult::Format;
    if (Load32(&head[4], false) > OrvcVersion)
        return MetaResult::Unsupported;
    if (ReadIndex(source, contents.blocks))
        return MetaResult::Ok;

    contents.blocks.clear();
    for (uint64_t place = FileHeadSize; place < source.total && !contents.isCut;) {
        const std::optional<OrvcBlock> block = ReadHead(source, place);
        contents.isCut = !block || contents.blocks.size() == MostBlocks;
        if (contents.isCut || block->type == OrvcType::Index)
            break;
        contents.blocks.push_back(*block);
        place = block->offset + block->length;
    }
    return MetaResult::Ok;
}

bool ReadOrvcBlock(const ByteSource& source, const OrvcBlock& block, uint64_t limit, std::vector<uint8_t>& data)
{
    data.resize(block.length <= limit ? block.length : 0);
    return block.length <= limit && ReadAll(source, block.offset, data) && OrvcChecksum(data) == block.checksum;
}

COrvcWriter::COrvcWriter(ByteSink sink)
    : m_sink(std::move(sink))
{
    Bytes head;
    Append(head, "ORVC");
    Append32(head, OrvcVersion, false);
    Append64(head, 0);
    Write(head);
}

void COrvcWriter::Write(std::span<const uint8_t> bytes)
{
    m_isWell = m_isWell
        && (bytes.empty() || m_sink.writeAt(m_position, bytes.data(), bytes.size()) == int64_t(bytes.size()));
    m_position += bytes.size();
}

void COrvcWriter::Begin(OrvcBlock block)
{
    Bytes head;
    Append32(head, uint32_t(block.type), false);
    Append32(head, block.page, false);
    Append64(head, block.length);
    Append32(head, block.checksum, false);
    Append(m_index, head);
    Append64(m_index, m_position);
    Write(head);
}

bool COrvcWriter::Add(OrvcType type, uint32_t page, std::span<const uint8_t> data, uint32_t checksum)
{
    Begin({type, page, data.size(), checksum});
    Write(data);
    return m_isWell;
}

bool COrvcWriter::Copy(const ByteSource& source, const OrvcBlock& block)
{
    Begin(block);
    Bytes piece;
    for (uint64_t done = 0; m_isWell && done < block.length; done += piece.size()) {
        piece.resize(std::min<uint64_t>(block.length - done, 1 << 20));
        m_isWell = ReadAll(source, block.offset + done, piece);
        Write(piece);
    }
    return m_isWell;
}

bool COrvcWriter::Finish()
{
    Bytes place;
    Append64(place, m_position);
    Add(OrvcType::Index, 0, Bytes(m_index));
    Write(place);
    return m_isWell;
}

MetaResult blocks::ReadOrvcBlocks(CBlockReader& file, unsigned which, std::vector<MetaBlock>& found)
{
    OrvcContents contents;
    const MetaResult result = ReadOrvcContents(file.Source(), contents);
    for (const OrvcBlock& block : contents.blocks)
        for (unsigned kind = kExif; kind <= kComment; ++kind)
            if (Bytes bytes; block.type == OrvcTypeOf(kind) && Wants(which, kind) && !FindBlock(found, kind)
                && ReadOrvcBlock(file.Source(), block, MaxBlock, bytes))
                found.push_back({kind, std::move(bytes)});
    return result;
}

MetaResult blocks::WriteOrvcBlocks(
    CBlockReader& file, CBlockWriter& to, const std::vector<MetaBlock>& given, unsigned changed)
{
    OrvcContents contents;
    if (const MetaResult result = ReadOrvcContents(file.Source(), contents); result != MetaResult::Ok)
        return result;
    if (contents.isCut || contents.blocks.empty()) // what is left of it may yet be saved by somebody
        return MetaResult::Damaged;

    COrvcWriter writer(to.Sink());
    writer.Copy(file.Source(), contents.blocks.front()); // the preview
    for (unsigned kind = kExif; kind <= kComment; ++kind)
        if (const MetaBlock* block = Wants(changed, kind) ? FindBlock(given, kind) : nullptr)
            writer.Add(*OrvcTypeOf(kind), 0, block->bytes);
    for (const OrvcBlock& block : std::span(contents.blocks).subspan(1)) {
        bool isReplaced = false;
        for (unsigned kind = kExif; kind <= kComment; ++kind)
            isReplaced |= Wants(changed, kind) && block.type == OrvcTypeOf(kind);
        if (!isReplaced)
            writer.Copy(file.Source(), block);
    }
    return writer.Finish() ? MetaResult::Ok : MetaResult::Io;
}

} // namespace orv
