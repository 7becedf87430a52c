#include "Common/RImage/RotateImageFile.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Geometry.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/CScratchFile.h"
#include "Common/Utils/FileFormats.h"

namespace orv {

namespace {

using Turning = IE_PlugIn::Turning;

// By EXIF orientation and quarters clockwise: the orientation of the picture that people then see.
uint16_t TurnedOrientation(uint32_t orientation, int quarters)
{
    constexpr std::array<uint16_t, 4> plain{1, 6, 3, 8}, mirrored{2, 7, 4, 5};
    for (const auto& ring : {plain, mirrored})
        for (size_t i = 0; i < 4; ++i)
            if (ring[i] == orientation)
                return ring[(i + size_t(quarters)) % 4];
    return plain[size_t(quarters)];
}

// What makes stored pixels of an orientation upright.
constexpr std::array<Turning, 9> s_makesUpright{Turning::None, Turning::None, Turning::Mirror, Turning::Around,
    Turning::Flip, Turning::Transpose, Turning::Right, Turning::Transverse, Turning::Left};

// The small picture of the camera, which lay as the pixels did.
QByteArray TurnThumbnail(const QByteArray& exif, uint16_t orientation)
{
    constexpr size_t MaxExifInJpeg = 65000;
    constexpr std::array<int, 9> degrees{0, 0, 0, 180, 180, 270, 90, 90, 270}; // after mirroring
    std::vector<uint8_t> block(exif.begin(), exif.end());
    const auto old = FindExifThumbnail(block);
    if (old.empty())
        return exif;
    Image image(std::make_shared<MemoryImageSource>(QString(), QByteArrayView(old).toByteArray()));
    const bool isMirrored = orientation == 2 || orientation == 4 || orientation == 5 || orientation == 7;
    QByteArray jpeg;
    const bool isTurned = image.Decode({})
        && EncodeDIBToBuffer(IP_Rotate90(IP_Flip(image.GetDisplayDIB(), isMirrored, false), degrees[orientation]),
               FormatId("JPG"), jpeg)
            == PlugInOk
        && ReplaceExifThumbnail(block, {reinterpret_cast<const uint8_t*>(jpeg.data()), size_t(jpeg.size())})
        && block.size() <= MaxExifInJpeg;
    return isTurned ? QByteArrayView(block).toByteArray() : ExifForNewPixels(exif);
}

// What the metadata must say of pixels that had this orientation, and have been made upright or not.
std::shared_ptr<CMetadataList> Describe(CMetadataList list, uint16_t orientation, bool isMadeUpright)
{
    constexpr uint16_t OrientationTag = 274, WidthTag = 40962, HeightTag = 40963;
    const ExifMetadata old = list.GetExif();
    const auto exif = list.FindItem(MetadataKind::Exif);
    ExifMetadata changes;
    if (!isMadeUpright || old.FindItem(OrientationTag))
        changes.Add(ExifMetadataItem::Short(OrientationTag, isMadeUpright ? 1 : orientation));
    if (isMadeUpright && orientation >= 5 && old.FindItem(WidthTag) && old.FindItem(HeightTag)) {
        changes.Add(ExifMetadataItem::Long(WidthTag, uint32_t(old.GetInteger(HeightTag, 0))));
        changes.Add(ExifMetadataItem::Long(HeightTag, uint32_t(old.GetInteger(WidthTag, 0))));
    }
    if (isMadeUpright && exif)
        list.Add(std::make_shared<CMetadataItem>(MetadataKind::Exif, TurnThumbnail(exif->Bytes(), orientation)));
    const MetadataChanges wanted{.exif = changes.IsEmpty() ? nullptr : &changes};
    const NativeMetadata native{.exif = true, .iptc = true, .xmp = true};
    if (auto built = BuildMetadataList(&list, wanted, native))
        return built;
    list.RemoveKind(MetadataKind::Xmp); // it is damaged, and stays as it is
    return BuildMetadataList(&list, wanted, native);
}

// Copies the file into place, with its metadata telling the new state.
int PutInPlace(CFileReplacement& file, int from, uint16_t orientation, bool isMadeUpright)
{
    const ByteSource source = SourceOfFile(from);
    std::vector<MetaBlock> before;
    (void)ReadMetaBlocks(source, 1U << kExif | 1U << kXmp, before);
    const auto list = Describe(CMetadataList(before), orientation, isMadeUpright);
    if (!list)
        return PlugInDamaged;
    const std::vector<MetaBlock> blocks = list->ToBlocks();
    unsigned changed = 0;
    for (const MetaBlock& block : blocks)
        if (std::ranges::find(before, block.bytes, &MetaBlock::bytes) == before.end())
            changed |= 1U << block.kind;

    const ByteSink sink = SinkOfFile(file.Descriptor());
    errno = 0;
    if (const MetaResult result = changed ? WriteMetaBlocks(source, sink, blocks, changed) : CopyBytes(source, sink);
        result != MetaResult::Ok)
        return result == MetaResult::Io ? ToPlugInError({"write", errno}) : int(PlugInUnsupported);
    const Result<> done = file.Commit();
    return done ? int(PlugInOk) : ToPlugInError(done.error());
}

// `mayMark`: where the samples can't be turned, the orientation mark may change instead.
int TurnSamples(const QString& path, const IE_PlugIn& encoder, int quarters, bool mayMark,
    IOriginalsController* originals, const PlugInProgress& progress)
{
    CFileReplacement file(path); // first: from now on it notices when others change the file
    if (IsReadOnly(path))
        return PlugInCantWrite;
    if (const Result<> opened = file.Open(); !opened)
        return ToPlugInError(opened.error());
    if (originals)
        file.BeforeRename([&] { return originals->KeepOriginal(path); });
    FileImageSource source(path);
    if (!source.Open())
        return PlugInSourceFailed;

    const auto summary = ReadPictureSummary(path);
    const uint16_t orientation = TurnedOrientation(summary ? uint32_t(summary->orientation) : 1, quarters);
    const CScratchFile scratch(path);
    int result = encoder.Transform(source.Descriptor(), scratch.Descriptor(), s_makesUpright[orientation], progress);
    if (result == PlugInOk)
        result = PutInPlace(file, scratch.Descriptor(), orientation, true);
    else if (result == PlugInUnsupported && quarters != 0 && mayMark)
        result = PutInPlace(file, source.Descriptor(), orientation, false);
    else if (const Result<> tried = result == PlugInCantWrite ? file.Write(QByteArray(1 << 20, 0)) : Result<>(); !tried)
        result = ToPlugInError(tried.error()); // the helper doesn't say why
    if (result == PlugInOk && originals)
        originals->OnReplaced(path);
    return result;
}

// Under whatever name: a file of this format that we would never put metadata into.
bool IsCameraFile(const QString& path)
{
    const auto file = OpenFile(path);
    const QByteArray head = file ? (*file)->peek(4) : QByteArray();
    const bool isTiff = head == QByteArrayView("II*\0", 4) || head == QByteArrayView("MM\0*", 4);
    return IsRawFileName(path) || (isTiff && !WritableKinds(SourceOfFile((*file)->handle())));
}

} // namespace

int RotateImageFile(const QString& path, int degrees, IOriginalsController* originals, const PlugInProgress& progress)
{
    const int quarters = (degrees / 90 % 4 + 4) % 4;
    if (degrees % 90 != 0)
        return PlugInWrongArgument;
    Image image(path);
    if (!image.CanOpen())
        return image.GetLastError();
    if (const auto summary = ReadPictureSummary(path); quarters == 0 && (!summary || summary->orientation <= 1))
        return PlugInOk;
    const uint32_t format = image.GetFormatID();
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(format);
    if (!encoder || IsCameraFile(path))
        return PlugInNoFormat;
    if (format == FormatId("JPG") || format == FormatId("PNG") || format == FormatId("TIFF")) {
        const int result = TurnSamples(path, *encoder, quarters, image.GetPageCount() == 1, originals, progress);
        if (result != PlugInUnsupported || format != FormatId("TIFF"))
            return result;
    }

    ImageSaver saver;
    saver.SetOriginalsController(originals);
    if (const int result = saver.Open(image.GetFormatID(), path))
        return result;
    for (int number = 0; number < image.GetPageCount(); ++number) {
        if (image.SetCurrentPage(number) != PlugInOk || !image.DecodeForSaving(progress))
            return image.GetLastError();
        PageToSave page = PageToSave::Of(image);
        page.pixels = IP_Rotate90(page.pixels, quarters * 90);
        if (const int result = saver.WritePage(page))
            return result;
        image.ClearPage();
    }
    return saver.Close();
}

} // namespace orv
