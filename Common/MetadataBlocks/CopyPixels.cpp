#include "Common/MetadataBlocks/CopyPixels.h"

#include "Common/MetadataBlocks/Private/TiffDirectories.h"

namespace orv {

using namespace blocks;

namespace {

// Whoever edits the texts of a TIFF file leaves gaps in it, so only its pixels count. Other formats are cut whole.
MetaResult CopyStrips(CBlockReader& file, const TiffDirectories& directories, const ByteSink& sink)
{
    const TiffDirectory& page = directories.list.front();
    CBlockWriter writer(sink);
    for (const auto& [places, lengths] : {std::pair<uint16_t, uint16_t>(273, 279), {324, 325}}) {
        const std::vector<uint32_t> offsets = LoadNumbers(file, page, places, directories.big),
                                    counts = LoadNumbers(file, page, lengths, directories.big);
        for (size_t i = 0; i < std::min(offsets.size(), counts.size()); ++i)
            writer.Copy(file, offsets[i], counts[i]);
    }
    return writer.Position() ? writer.Outcome() : MetaResult::Damaged;
}

} // namespace

MetaResult CopyPixels(const ByteSource& source, const ByteSink& sink)
{
    CBlockReader file(source);
    if (const auto directories = LoadDirectories(file); directories && directories->list.front().next == 0)
        return CopyStrips(file, *directories, sink);
    const unsigned texts = WritableKinds(source) & ~(1U << kIcc); // the profile decides on the colours
    return texts ? WriteMetaBlocks(source, sink, {}, texts) : CopyBytes(source, sink);
}

} // namespace orv
