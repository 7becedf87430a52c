#include "Common/RImage/Private/PageForEncoder.h"

#include "Common/Metadata/CRegions.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/ReduceColours.h"
#include "Common/PImage/Convert.h"
#include "Common/RImage/OutputPage.h"

#include <QtEndian>

namespace orv {

namespace {

constexpr size_t MaxExifInJpeg = 65527;

bool IsGray(int format)
{
    return format == FormatGray8 || format == FormatGray16;
}

QSize DotsPerInch(const CDIB& dib)
{
    return QSize(dib.GetHeader().xPelsPerMeter, dib.GetHeader().yPelsPerMeter) * 0.0254;
}

bool Takes(const std::vector<int>& taken, int format)
{
    return std::ranges::find(taken, format) != taken.end();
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
        if (Takes(taken, wish))
            return wish;
    return FormatNone;
}

struct Indexed {
    CDIBPtr dib;                   // empty: the picture has too many colours
    std::vector<uint32_t> palette; // 0xAARRGGBB
};

// Every colour exactly, in their order: black comes before white.
Indexed WithExactPalette(const CDIBPtr& source, int bits)
{
    const CDIBPtr pixels = IP_ConvertPixelFormat(source, FormatBGRA32);
    if (pixels.IsEmpty())
        return {};
    const auto colourAt
        = [&](int x, int line) { return qFromLittleEndian<uint32_t>(pixels->GetScanLine(line) + 4 * x) | 0xFF000000; };
    std::vector<uint32_t> palette;
    for (int line = 0; line < pixels->GetHeight(); ++line)
        for (int x = 0; x < pixels->GetWidth(); ++x) {
            const uint32_t colour = colourAt(x, line);
            if (const auto at = std::ranges::lower_bound(palette, colour); at == palette.end() || *at != colour)
                palette.insert(at, colour);
            if (palette.size() > size_t(1) << bits)
                return {};
        }
    const CDIBPtr dib = CDIBFactory::GetInstance()->GetDIB(pixels->GetWidth(), pixels->GetHeight(), bits);
    for (int line = 0; dib && line < pixels->GetHeight(); ++line) {
        uint8_t* row = dib->GetScanLine(line);
        std::fill_n(row, dib->GetStride(), 0);
        for (int x = 0; x < pixels->GetWidth(); ++x) {
            const auto index = std::ranges::lower_bound(palette, colourAt(x, line)) - palette.begin();
            row[x * bits / 8] |= uint8_t(index << (8 - bits - x * bits % 8));
        }
    }
    return {dib, palette};
}

// Of a picture that has a palette, or had one in its file and still has so few colours.
Indexed AsIndexed(const PageToSave& page, bool hasAlpha, const std::vector<int>& taken)
{
    const CDIB& dib = *page.pixels;
    const int bits = dib.GetBitCount();
    const bool isGray = IsGray(dib.GetPixelFormat());
    if (bits <= 8 && !isGray && Takes(taken, 128 + bits)) {
        Indexed own{page.pixels, {}};
        for (const ColorQuad& colour : std::span(dib.GetColorTable(), size_t(dib.GetColorCount())))
            own.palette.push_back(0xFF000000 | uint32_t(colour.red) << 16 | uint32_t(colour.green) << 8 | colour.blue);
        return own;
    }
    const bool needsPalette = !Takes(taken, FormatBGR24) && !isGray;
    const bool hadPalette = page.storedBits > 0 && page.storedBits <= (isGray ? 1 : 8);
    if (hasAlpha || dib.Is16BitPerChannel() || !(needsPalette || hadPalette))
        return {};
    for (const int fewest : {1, 4, 8})
        if ((fewest >= page.storedBits || fewest == 8) && Takes(taken, 128 + fewest))
            return WithExactPalette(page.pixels, fewest);
    return {};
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
    if (valid.FindItem(ExifTag::Orientation) || page.orientation != 1)
        changes.Add(ExifMetadataItem::Short(ExifTag::Orientation, uint16_t(page.orientation)));
    if (valid.FindItem(ExifTag::PixelXDimension)) {
        changes.Add(ExifMetadataItem::Long(ExifTag::PixelXDimension, uint32_t(page.pixels->GetWidth())));
        changes.Add(ExifMetadataItem::Long(ExifTag::PixelYDimension, uint32_t(page.pixels->GetHeight())));
    }
    const QSize dpi = DotsPerInch(*page.pixels);
    const bool mayBeTurned = dpi.width() != dpi.height(); // since the entries were true
    if (block && !dpi.isEmpty() && (mayBeTurned || !valid.FindItem(ExifTag::XResolution)))
        SetResolution(changes, dpi);
    ExifMetadataItem comment(ExifTag::UserComment, TiffType::Undefined);
    if (!holdsComment && !list.GetComment().isEmpty() && valid.GetText(ExifTag::UserComment).trimmed().isEmpty()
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
    const bool hasAlpha
        = pixels->HasAlpha() && (!page.description.isEmpty() || !IP_IsOpaque(pixels)); // a layer keeps it
    const Indexed indexed = AsIndexed(page, hasAlpha, takenFormats);
    const int format = indexed.dib ? 128 + indexed.dib->GetBitCount() : ChooseFormat(*pixels, hasAlpha, takenFormats);
    const bool keepsAlpha = hasAlpha && (format == FormatBGRA32 || format == FormatRGBA64);

    int transparent = -1;
    if (indexed.dib) {
        pixels = indexed.dib;
    } else if (format == FormatPalette8) {
        const ReducedPicture reduced = ReduceColours(pixels);
        pixels = reduced.dib;
        transparent = reduced.transparent;
    } else {
        pixels = IP_ConvertOverWhite(pixels, PixelFormat(format));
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
    if (indexed.dib) {
        record.colours = uint32_t(indexed.palette.size());
        std::ranges::copy(indexed.palette, record.palette);
    } else if (format == FormatPalette8) {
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

    if (page.orientation == 1)
        TurnForeignRegions(list, list.GetExif().GetInteger(ExifTag::Orientation, 1),
            page.pixels->GetWidth() > page.pixels->GetHeight());

    const ExifMetadata exif = ChangesOfExif(page, list, holds(kComment));
    // The packet takes over what has no other place in the new file; IPTC data what a sidecar has corrected. Else both
    // stay as they are, even where they differ.
    const auto sidecar = std::dynamic_pointer_cast<const CXmpMetadataItem>(list.FindItem(MetadataKind::Xmp));
    const bool isCorrected = sidecar && sidecar->GetRank() == CXmpMetadataItem::Rank::Newest;
    const IptcMetadata iptc
        = list.HasKind(MetadataKind::Iptc) && (isCorrected || !holds(kIptc)) ? list.GetIptc() : IptcMetadata();
    // New pixels show the develop settings already: nobody may apply them again.
    OrvMetadata own;
    const OrvMetadata before = list.HasKind(MetadataKind::Xmp) ? list.GetOwn() : OrvMetadata();
    for (const OwnKey key : {OwnKey::DevelopSettings, OwnKey::DevelopSettingsUsed, OwnKey::Snapshots})
        if (before.FindItem(key))
            own.Set(key, QStringList());
    const MetadataChanges changes{.exif = exif.IsEmpty() ? nullptr : &exif,
        .iptc = iptc.IsEmpty() ? nullptr : &iptc,
        .own = own.IsEmpty() ? nullptr : &own};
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
