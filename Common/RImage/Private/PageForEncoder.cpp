#include "Common/RImage/Private/PageForEncoder.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/ReduceColours.h"
#include "Common/PImage/Convert.h"

namespace orv {

namespace {

constexpr uint16_t OrientationTag = 274, ResolutionTag = 282, ResolutionUnitTag = 296, WidthTag = 40962,
                   HeightTag = 40963, UserCommentTag = 37510;
constexpr size_t MaxExifInJpeg = 65527;

bool IsGray(int format)
{
    return format == FormatGray8 || format == FormatGray16;
}

QSize DotsPerInch(const CDIB& dib)
{
    return QSize(dib.GetHeader().xPelsPerMeter, dib.GetHeader().yPelsPerMeter) * 0.0254;
}

// The cheapest format that loses nothing, else the first.
PixelFormat ChooseFormat(const CDIB& dib, bool hasAlpha, const std::vector<int>& taken)
{
    std::vector<PixelFormat> wishes;
    if (dib.Is16BitPerChannel())
        wishes = IsGray(dib.GetPixelFormat()) ? std::vector{FormatGray16, FormatRGBA64, FormatGray8}
                                              : std::vector{FormatRGBA64};
    else if (IsGray(dib.GetPixelFormat()))
        wishes = {FormatGray8};
    if (hasAlpha)
        wishes.push_back(FormatBGRA32);
    wishes.insert(wishes.end(), {FormatBGR24, FormatBGRA32, FormatPalette8, FormatGray8});
    for (const PixelFormat wish : wishes)
        if (std::ranges::find(taken, int(wish)) != taken.end())
            return wish;
    return FormatNone;
}

ExifMetadata ChangesOfExif(const PageToSave& page, const CMetadataList& list, bool holdsComment)
{
    const auto block = list.FindItem(MetadataKind::Exif);
    const ExifMetadata stored = block ? ExifMetadata::Parse(block->Bytes()) : ExifMetadata();
    const ExifMetadata valid = list.GetExif();
    ExifMetadata changes;
    if (block) // what a sidecar has corrected
        for (const ExifMetadataItem& item : valid)
            if (const ExifMetadataItem* old = stored.FindItem(item.tag); !old || old->bytes != item.bytes)
                changes.Add(item);
    if (valid.FindItem(OrientationTag) || page.orientation != 1)
        changes.Add(ExifMetadataItem::Short(OrientationTag, uint16_t(page.orientation)));
    if (valid.FindItem(WidthTag)) {
        changes.Add(ExifMetadataItem::Long(WidthTag, uint32_t(page.pixels->GetWidth())));
        changes.Add(ExifMetadataItem::Long(HeightTag, uint32_t(page.pixels->GetHeight())));
    }
    if (const QSize dpi = DotsPerInch(*page.pixels); block && !valid.FindItem(ResolutionTag) && !dpi.isEmpty()) {
        changes.Add(ExifMetadataItem::Fraction(ResolutionTag, uint32_t(dpi.width()), 1));
        changes.Add(ExifMetadataItem::Fraction(ResolutionTag + 1, uint32_t(dpi.height()), 1));
        changes.Add(ExifMetadataItem::Short(ResolutionUnitTag, 2)); // inches
    }
    ExifMetadataItem comment(UserCommentTag, TiffType::Undefined);
    if (!holdsComment && !list.GetComment().isEmpty() && valid.GetText(UserCommentTag).trimmed().isEmpty()
        && comment.SetFromText(list.GetComment()))
        changes.Add(comment);
    return changes;
}

// Camera files have more than a JPEG segment holds: the longest entries, the makers' own, stay behind.
void ShortenExif(std::vector<uint8_t>& block)
{
    std::vector<ExifEdit> entries;
    uint32_t makerId = 0;
    if (block.size() <= MaxExifInJpeg || !ReadExifEntries(block, entries, makerId))
        return;
    std::ranges::stable_sort(entries, {}, [](const ExifEdit& entry) { return entry.bytes.size(); });
    for (; block.size() > MaxExifInJpeg && !entries.empty(); entries.pop_back()) {
        block.clear();
        (void)EditExifBlock(block, entries); // a new block takes everything
    }
}

// A profile of greys says nothing about colours, nor the other way round.
bool FitsPixels(const std::vector<uint8_t>& profile, PixelFormat pixels)
{
    return profile.size() > 20 && std::memcmp(&profile[16], IsGray(pixels) ? "GRAY" : "RGB ", 4) == 0;
}

} // namespace

PageForEncoder::PageForEncoder(const PageToSave& page, const std::vector<int>& takenFormats)
    : pixels(page.pixels)
{
    const bool hasAlpha = pixels->HasAlpha() // a layer keeps its alpha, whatever that is
        && (!page.description.isEmpty() || (!IP_IsOpaque(pixels) && !IP_IsFullyTransparent(pixels)));
    const PixelFormat format = ChooseFormat(*pixels, hasAlpha, takenFormats);
    const bool keepsAlpha = hasAlpha && (format == FormatBGRA32 || format == FormatRGBA64);

    int transparent = -1;
    if (format == FormatPalette8) {
        const ReducedPicture reduced = ReduceColours(pixels);
        pixels = reduced.dib;
        transparent = reduced.transparent;
    } else {
        if (hasAlpha && !keepsAlpha)
            pixels = IP_FlattenAlphaOnWhite(pixels);
        pixels = IP_ConvertPixelFormat(pixels, format);
    }
    if (pixels.IsEmpty())
        return;

    record.size = sizeof record;
    record.flags = keepsAlpha || transparent >= 0 ? 1 : 0;
    record.width = uint32_t(pixels->GetWidth());
    record.height = uint32_t(pixels->GetHeight());
    record.format = uint32_t(format);
    record.stride = -int64_t(pixels->GetStride()); // the top row is the last one
    record.pixels = pixels->GetScanLine(pixels->GetHeight() - 1);
    record.delay_ms = uint32_t(page.delayMs);
    record.loops = uint32_t(page.loops);
    record.dpi_x = uint32_t(DotsPerInch(*page.pixels).width());
    record.dpi_y = uint32_t(DotsPerInch(*page.pixels).height());
    if (format == FormatPalette8) {
        record.colours = uint32_t(pixels->GetColorCount());
        for (uint32_t i = 0; i < record.colours; ++i) {
            const ColorQuad& colour = pixels->GetColorTable()[i];
            record.palette[i] = (int(i) == transparent ? 0 : 0xFF000000) | uint32_t(colour.red) << 16
                | uint32_t(colour.green) << 8 | colour.blue;
        }
    }
}

std::vector<MetaBlock> BlocksForEncoder(
    const PageToSave& page, const PlugInFormat& format, const std::vector<int>& takenFormats)
{
    const auto holds = [&format](unsigned kind) { return (format.nativeBlobs >> kind & 1) != 0; };
    CMetadataList list = page.metadata ? *page.metadata : CMetadataList();
    if (const auto item = list.FindItem(MetadataKind::Exif))
        list.Add(std::make_shared<CMetadataItem>(MetadataKind::Exif, ExifForNewPixels(item->Bytes())));

    // In the new file the XMP packet counts as the newer one: it has to say what the IPTC data says.
    const ExifMetadata exif = ChangesOfExif(page, list, holds(kComment));
    const IptcMetadata iptc = list.HasKind(MetadataKind::Iptc) ? list.GetIptc() : IptcMetadata();
    const MetadataChanges changes{.exif = exif.IsEmpty() ? nullptr : &exif, .iptc = iptc.IsEmpty() ? nullptr : &iptc};
    const NativeMetadata native{.exif = true, .iptc = holds(kIptc), .xmp = true};
    auto built = BuildMetadataList(&list, changes, native);
    if (!built) { // the packet is damaged; it goes along as it is
        const auto packet = list.FindItem(MetadataKind::Xmp);
        list.RemoveKind(MetadataKind::Xmp);
        built = BuildMetadataList(&list, changes, native);
        if (built && packet && !built->HasKind(MetadataKind::Xmp))
            built->Add(packet);
    }

    std::vector<MetaBlock> blocks = built ? built->ToBlocks() : list.ToBlocks();
    std::erase_if(blocks, [&](const MetaBlock& block) {
        return !holds(block.kind)
            || (block.kind == kIcc && !FitsPixels(block.bytes, ChooseFormat(*page.pixels, false, takenFormats)));
    });
    for (MetaBlock& block : blocks)
        if (block.kind == kExif && format.code == FormatId("JPG"))
            ShortenExif(block.bytes);
    return blocks;
}

} // namespace orv
