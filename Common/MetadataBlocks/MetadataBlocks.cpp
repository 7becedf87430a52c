#include "Common/MetadataBlocks/MetadataBlocks.h"

#include "Common/MetadataBlocks/IsWritable.h"
#include "Common/MetadataBlocks/Private/TiffDirectories.h"

namespace orv {

using namespace blocks;

namespace {

struct Format {
    ReadBlocks* read = nullptr;
    WriteBlocks* write = nullptr;
    unsigned writable = 0; // kinds, as bits
};
constexpr unsigned ExifXmpIcc = 1U << kExif | 1U << kXmp | 1U << kIcc;
constexpr unsigned WithIptc = ExifXmpIcc | 1U << kIptc, WithComment = ExifXmpIcc | 1U << kComment;

Format Recognise(CBlockReader& file)
{
    Bytes head;
    if (!file.Read(0, std::min<uint64_t>(16, file.Total()), head) || head.size() < 8)
        return {};
    if (head[0] == 0xFF && head[1] == 0xD8 && head[2] == 0xFF)
        return {ReadJpegBlocks, WriteJpegBlocks, WithIptc | WithComment | 1U << kAudio};
    if (StartsWith(head, "\x89PNG\r\n\x1a\n"))
        return {ReadPngBlocks, WritePngBlocks, WithComment};
    if (head.size() >= 12 && StartsWith(head, "RIFF") && std::memcmp(&head[8], "WEBP", 4) == 0)
        return {ReadWebpBlocks, WriteWebpBlocks, ExifXmpIcc};
    if (head.size() >= 12 && std::memcmp(&head[4], "ftypcrx ", 8) == 0)
        return {ReadCr3Blocks, nullptr, 0};
    if (head.size() >= 12 && std::memcmp(&head[4], "jP  \r\n\x87\n", 8) == 0)
        return {ReadJp2Blocks, nullptr, 0};
    if (StartsWith(head, "ORVC"))
        return {ReadOrvcBlocks, WriteOrvcBlocks, WithIptc | WithComment};
    if (StartsWith(head, "FUJIFILM"))
        return {ReadRafBlocks, nullptr, 0};
    if (StartsWith(head, "II") || StartsWith(head, "MM"))
        return {ReadTiffBlocks, WriteTiffBlocks, WithIptc};
    return {};
}

} // namespace

MetaResult ReadMetaBlocks(const ByteSource& source, unsigned which, std::vector<MetaBlock>& blocks)
{
    blocks.clear();
    CBlockReader file(source);
    const Format format = Recognise(file);
    return format.read ? format.read(file, which, blocks) : MetaResult::Format;
}

bool IsWritable(const ByteSource& source)
{
    CBlockReader file(source);
    const Format format = Recognise(file);
    return format.writable && !(format.write == WriteTiffBlocks && IsCameraFile(file));
}

unsigned WritableKinds(const ByteSource& source)
{
    if (!IsWritable(source))
        return 0;
    CBlockReader file(source);
    const Format format = Recognise(file);
    // PNG has no place of its own for datasets. Where others have put some, they are kept up to date.
    std::vector<MetaBlock> datasets;
    if (format.read == ReadPngBlocks)
        (void)ReadPngBlocks(file, 1U << kIptc, datasets);
    return format.writable | (datasets.empty() ? 0 : 1U << kIptc);
}

MetaResult WriteMetaBlocks(
    const ByteSource& source, const ByteSink& sink, const std::vector<MetaBlock>& blocks, unsigned changed)
{
    CBlockReader file(source);
    const Format format = Recognise(file);
    if (!format.write)
        return MetaResult::Format;
    CBlockWriter writer(sink);
    const MetaResult result = format.write(file, writer, blocks, changed);
    return result == MetaResult::Ok ? writer.Outcome() : result;
}

MetaResult CopyBytes(const ByteSource& source, const ByteSink& sink)
{
    CBlockReader file(source);
    CBlockWriter writer(sink);
    writer.Copy(file, 0, source.total);
    return writer.Outcome();
}

ByteSource StartingAtTiffDirectory(ByteSource file, uint64_t directory)
{
    uint8_t header[8] = {};
    if (file.readAt(0, header, 8) != 8 || Load16(header + 2, header[0] == 'M') != 42)
        return file;
    Bytes pointer;
    Append32(pointer, static_cast<uint32_t>(directory), header[0] == 'M');
    const uint64_t total = file.total;
    return Planned(std::move(file), {{{4, std::move(pointer)}}, total, {}});
}

} // namespace orv
