#include "Common/RImage/RotateImageFile.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/MetadataBlocks/CTiffJoiner.h"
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

// Copies the pages of a TIFF file, each with its mark turned by its own number of quarters.
int MarkPages(int from, int to, const std::vector<int>& quarters)
{
    CTiffJoiner joiner(SinkOfFile(to));
    for (uint32_t page = 0; page < quarters.size(); ++page) {
        const auto turned = [by = quarters[page]](uint32_t old) { return TurnedOrientation(old, by); };
        errno = 0;
        if (const MetaResult result = joiner.AddPage(SourceOfFile(from), page, {.orientation = turned});
            result != MetaResult::Ok)
            return result == MetaResult::Io ? ToPlugInError({"write", errno}) : int(PlugInUnsupported);
    }
    return PlugInOk;
}

// `byPage`: quarters for each page. Where the samples can't be turned, or not all alike, the marks change instead.
int TurnSamples(const QString& path, const IE_PlugIn& encoder, const std::vector<int>& byPage,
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
    const uint16_t orientation = TurnedOrientation(summary ? uint32_t(summary->orientation) : 1, byPage.front());
    const CScratchFile scratch(path);
    const bool areAlike = std::ranges::min(byPage) == std::ranges::max(byPage);
    int result = areAlike
        ? encoder.Transform(source.Descriptor(), scratch.Descriptor(), s_makesUpright[orientation], progress)
        : PlugInUnsupported;
    const bool marks = result == PlugInUnsupported && std::ranges::max(byPage) != 0;
    if (result == PlugInOk) {
        result = PutInPlace(file, scratch.Descriptor(), orientation, true);
    } else if (marks && byPage.size() == 1) {
        result = PutInPlace(file, source.Descriptor(), orientation, false);
    } else if (marks) {
        const CScratchFile marked(path);
        result = MarkPages(source.Descriptor(), marked.Descriptor(), byPage);
        if (result == PlugInOk)
            result = PutInPlace(file, marked.Descriptor(), orientation, false);
    } else if (const Result<> tried = result == PlugInCantWrite ? file.Write(QByteArray(1 << 20, 0)) : Result<>();
               !tried) {
        result = ToPlugInError(tried.error()); // the helper doesn't say why
    }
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

int RotateTiffPage(const QString& path, int page, int degrees)
{
    Image image(path);
    if (!image.CanOpen())
        return image.GetLastError();
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(FormatId("TIFF"));
    if (!encoder || image.GetFormatID() != FormatId("TIFF") || IsCameraFile(path))
        return PlugInNoFormat;
    if (degrees % 90 != 0 || page < 0 || page >= image.GetPageCount())
        return PlugInWrongArgument;
    std::vector<int> byPage(size_t(image.GetPageCount()));
    byPage[size_t(page)] = (degrees / 90 % 4 + 4) % 4;
    return TurnSamples(path, *encoder, byPage, nullptr, {});
}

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
        const std::vector<int> byPage(size_t(std::max(image.GetPageCount(), 1)), quarters);
        return TurnSamples(path, *encoder, byPage, originals, progress);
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
