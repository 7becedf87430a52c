#include "Common/RImage/RotateImageFile.h"

#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/MetadataBlocks/CTiffJoiner.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Geometry.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/CScratchFile.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDateTime>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

// Every turning is a mirroring, left to right, or none, and then some quarters clockwise.
struct Steps {
    bool isMirrored;
    int quarters;
};
constexpr std::array<Steps, 8> s_steps{
    {{false, 0}, {true, 0}, {true, 2}, {true, 3}, {true, 1}, {false, 1}, {false, 2}, {false, 3}}}; // by Turning

Turning Combine(Turning first, Turning second)
{
    const Steps a = s_steps[size_t(first)], b = s_steps[size_t(second)];
    const Steps both{a.isMirrored != b.isMirrored, (b.quarters + (b.isMirrored ? 4 - a.quarters : a.quarters)) % 4};
    const auto found = std::ranges::find_if(
        s_steps, [&](Steps each) { return each.isMirrored == both.isMirrored && each.quarters == both.quarters; });
    return Turning(found - s_steps.begin());
}

// What makes stored pixels of an EXIF orientation upright.
constexpr std::array<Turning, 9> s_makesUpright{Turning::None, Turning::None, Turning::Mirror, Turning::Around,
    Turning::Flip, Turning::Transpose, Turning::Right, Turning::Transverse, Turning::Left};

// The orientation of the picture that people then see.
uint16_t TurnedOrientation(uint32_t orientation, Turning turning)
{
    const Turning old = orientation < s_makesUpright.size() ? s_makesUpright[orientation] : Turning::None;
    const auto* found = std::find(s_makesUpright.begin() + 1, s_makesUpright.end(), Combine(old, turning));
    return uint16_t(found - s_makesUpright.begin());
}

// The small picture of the camera, which lay as the pixels did.
QByteArray TurnThumbnail(const QByteArray& exif, uint16_t orientation)
{
    constexpr size_t MaxExifInJpeg = 65000;
    std::vector<uint8_t> block(exif.begin(), exif.end());
    const auto old = FindExifThumbnail(block);
    if (old.empty())
        return exif;
    Image image(std::make_shared<MemoryImageSource>(QString(), QByteArrayView(old).toByteArray()));
    QByteArray jpeg;
    const bool isTurned = image.Decode({})
        && EncodeDIBToBuffer(TurnDIB(image.GetDisplayDIB(), s_makesUpright[orientation]), FormatId("JPG"), jpeg)
            == PlugInOk
        && ReplaceExifThumbnail(block, {reinterpret_cast<const uint8_t*>(jpeg.data()), size_t(jpeg.size())})
        && block.size() <= MaxExifInJpeg;
    return isTurned ? QByteArrayView(block).toByteArray() : ExifForNewPixels(exif);
}

void StampExif(ExifMetadata& changes)
{
    const QDateTime now = QDateTime::currentDateTime();
    changes.Add(ExifMetadataItem::Text(ExifTag::Software, Str(1034, "MirellDesk")));
    changes.Add(ExifMetadataItem::Text(ExifTag::DateTime, now.toString(u"yyyy:MM:dd HH:mm:ss"_s)));
    changes.Add(ExifMetadataItem::Text(ExifTag::SubSecTime, QString::number(now.time().msec())));
}

// The faces that we have marked lie on the picture that people see.
OrvMetadata TurnOwnRegions(const CMetadataList& list, Turning turning)
{
    const OrvMetadata own = list.HasKind(MetadataKind::Xmp) ? list.GetOwn() : OrvMetadata();
    const OrvMetadataItem* const item = own.FindItem(OwnKey::Regions);
    CRegions regions = CRegions::Parse(item ? item->GetText() : QString(), CRegions::Kind::Own);
    OrvMetadata turned;
    if (turning != Turning::None && regions.IsValid()) {
        regions.Turn(TurnedOrientation(1, turning));
        turned.Set(OwnKey::Regions, regions.ToText());
    }
    return turned;
}

// What the metadata must say of pixels that had this orientation, and have been made upright or not. The resolutions of
// a TIFF file are among them, and have been turned with the pixels. `turning`: of what people see.
std::shared_ptr<CMetadataList> Describe(
    CMetadataList list, uint16_t orientation, bool isMadeUpright, Turning turning, bool isStamped, bool isTiff)
{
    const ExifMetadata old = list.GetExif();
    const auto exif = list.FindItem(MetadataKind::Exif);
    ExifMetadata changes;
    if (!isMadeUpright || old.FindItem(ExifTag::Orientation))
        changes.Add(ExifMetadataItem::Short(ExifTag::Orientation, isMadeUpright ? 1 : orientation));
    const auto exchange = [&](uint16_t across, uint16_t down) {
        const ExifMetadataItem *width = old.FindItem(across), *height = old.FindItem(down);
        if (!width || !height || width->bytes == height->bytes)
            return;
        ExifMetadataItem newWidth = *height, newHeight = *width;
        newWidth.tag = across;
        newHeight.tag = down;
        changes.Add(newWidth);
        changes.Add(newHeight);
    };
    if (isMadeUpright && orientation >= 5) {
        exchange(ExifTag::PixelXDimension, ExifTag::PixelYDimension);
        if (!isTiff)
            exchange(ExifTag::XResolution, ExifTag::YResolution);
    }
    if (isStamped && exif)
        StampExif(changes);
    if (isMadeUpright && exif)
        list.Add(std::make_shared<CMetadataItem>(MetadataKind::Exif, TurnThumbnail(exif->Bytes(), orientation)));
    const OrvMetadata own = TurnOwnRegions(list, turning);
    const MetadataChanges wanted{.exif = changes.IsEmpty() ? nullptr : &changes, .own = own.IsEmpty() ? nullptr : &own};
    const NativeMetadata native{.exif = true, .iptc = true, .xmp = true};
    if (auto built = BuildMetadataList(&list, wanted, native))
        return built;
    list.RemoveKind(MetadataKind::Xmp); // it is damaged, and stays as it is
    return BuildMetadataList(&list, {.exif = wanted.exif}, native);
}

// Copies the file into place, with its metadata telling the new state.
int PutInPlace(CFileReplacement& file, int from, uint16_t orientation, bool isMadeUpright, Turning turning,
    const TurnFileParams& params)
{
    const ByteSource source = SourceOfFile(from);
    std::vector<MetaBlock> before;
    (void)ReadMetaBlocks(source, 1U << kExif | 1U << kXmp, before);
    CMetadataList old(before);
    if (PictureSize size; isMadeUpright && ReadPictureSize(source, size))
        TurnForeignRegions(old, orientation, size.width > size.height);
    QByteArray start(2, 0);
    const bool isTiff = source.readAt(0, start.data(), 2) == 2 && (start == "II" || start == "MM");
    const auto list = Describe(std::move(old), orientation, isMadeUpright, turning, params.stampsExif, isTiff);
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
    const bool isNew = params.existing == ImageSaver::Existing::Fail;
    const Result<> done = file.Commit(isNew ? IfThere::Fail : IfThere::Replace);
    return done ? int(PlugInOk) : ToPlugInError(done.error());
}

// Copies the pages of a TIFF file, each with its mark turned in its own way.
int MarkPages(int from, int to, const std::vector<Turning>& byPage)
{
    CTiffJoiner joiner(SinkOfFile(to));
    for (uint32_t page = 0; page < byPage.size(); ++page) {
        const auto turned = [by = byPage[page]](uint32_t old) { return TurnedOrientation(old, by); };
        errno = 0;
        if (const MetaResult result = joiner.AddPage(SourceOfFile(from), page, {.orientation = turned});
            result != MetaResult::Ok)
            return result == MetaResult::Io ? ToPlugInError({"write", errno}) : int(PlugInUnsupported);
    }
    return PlugInOk;
}

// Where the samples can't be turned, or not all pages alike, the marks change instead.
int TurnSamples(
    const QString& path, const IE_PlugIn& encoder, const std::vector<Turning>& byPage, const TurnFileParams& params)
{
    using Links = CFileReplacement::Links;
    const bool isOther = !params.target.isEmpty();
    const QString& target = isOther ? params.target : path;
    // First: from now on it notices when others change the file.
    CFileReplacement file(target, params.existing == ImageSaver::Existing::Change ? Links::Follow : Links::Replace);
    if (!isOther && IsReadOnly(path))
        return PlugInCantWrite;
    if (const Result<> opened = file.Open(); !opened)
        return ToPlugInError(opened.error());
    if (params.originals || params.beforeReplacing)
        file.BeforeRename([&] {
            const Result<> kept = params.originals ? params.originals->KeepOriginal(path) : Result<>();
            return kept && params.beforeReplacing ? params.beforeReplacing() : kept;
        });
    FileImageSource source(path);
    if (!source.Open())
        return PlugInSourceFailed;

    const auto summary = ReadPictureSummary(path);
    const uint16_t orientation = TurnedOrientation(summary ? uint32_t(summary->orientation) : 1, byPage.front());
    const CScratchFile scratch(target);
    const bool areAlike = std::ranges::all_of(byPage, [&](Turning each) { return each == byPage.front(); });
    const Turning turning = areAlike ? byPage.front() : Turning::None;
    int result = areAlike
        ? encoder.Transform(source.Descriptor(), scratch.Descriptor(), s_makesUpright[orientation], params.progress)
        : PlugInUnsupported;
    const bool marks = result == PlugInUnsupported && !params.mayEncodeAgain
        && std::ranges::any_of(byPage, [](Turning each) { return each != Turning::None; });
    if (result == PlugInOk) {
        result = PutInPlace(file, scratch.Descriptor(), orientation, true, turning, params);
    } else if (marks && byPage.size() == 1) {
        result = PutInPlace(file, source.Descriptor(), orientation, false, turning, params);
    } else if (marks) {
        const CScratchFile marked(target);
        result = MarkPages(source.Descriptor(), marked.Descriptor(), byPage);
        if (result == PlugInOk)
            result = PutInPlace(file, marked.Descriptor(), orientation, false, turning, params);
    } else if (const Result<> tried = result == PlugInCantWrite ? file.Write(QByteArray(1 << 20, 0)) : Result<>();
               !tried) {
        result = ToPlugInError(tried.error()); // the helper doesn't say why
    }
    if (result == PlugInOk && params.originals)
        params.originals->OnReplaced(path);
    return result;
}

// Whatever is marked in a page that gets new pixels.
std::shared_ptr<const CMetadataList> TurnMarks(const CMetadataList& list, Turning turning, QSize now)
{
    auto turned = std::make_shared<CMetadataList>(list);
    const QSize before = s_steps[size_t(turning)].quarters % 2 ? now.transposed() : now;
    const int stored = list.GetExif().GetInteger(ExifTag::Orientation, 1); // other programs' marks lie as that says
    TurnForeignRegions(*turned, stored, before.width() > before.height());
    ::MoveRegions(*turned, before, now, [turning](FaceRegion& region) {
        CRegions one{.regions = {region}};
        one.Turn(TurnedOrientation(1, turning));
        region = one.regions[0];
        return true;
    });
    TurnForeignRegions(*turned, GetOrientationBack(stored), now.height() > now.width());
    return turned;
}

// Decodes all pages and writes them again.
int EncodeAgain(Image& image, const QString& path, const TurnFileParams& params)
{
    ImageSaver saver;
    saver.SetOriginalsController(params.originals);
    saver.SetExisting(params.existing);
    saver.BeforeReplacing(params.beforeReplacing);
    if (const int result = saver.Open(image.GetFormatID(), params.target.isEmpty() ? path : params.target))
        return result;
    const bool onlyFirst = params.onlyFirstPage && !image.IsAnimated(); // its frames share one canvas
    for (int number = 0; number < image.GetPageCount(); ++number) {
        if (image.SetCurrentPage(number) != PlugInOk || !image.DecodeForSaving(params.progress))
            return image.GetLastError();
        PageToSave page = PageToSave::Of(image);
        if (number == 0 || !onlyFirst)
            page.pixels = TurnDIB(page.pixels, params.turning);
        if (page.pixels && page.metadata && (number == 0 || !onlyFirst))
            page.metadata = TurnMarks(*page.metadata, params.turning, page.pixels->GetSize());
        if (const int result = saver.WritePage(page))
            return result;
        image.ClearPage();
    }
    return saver.Close();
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

Turning TurningOfDegrees(int degrees)
{
    constexpr std::array<Turning, 4> byQuarters{Turning::None, Turning::Right, Turning::Around, Turning::Left};
    return byQuarters[size_t((degrees / 90 % 4 + 4) % 4)];
}

CDIBPtr TurnDIB(const CDIBPtr& picture, Turning turning)
{
    const Steps steps = s_steps[size_t(turning)];
    return IP_Rotate90(IP_Flip(picture, steps.isMirrored, false), steps.quarters * 90);
}

int RotateTiffPage(const QString& path, int page, int degrees, IOriginalsController* originals)
{
    Image image(path);
    if (!image.CanOpen())
        return image.GetLastError();
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(FormatId("TIFF"));
    if (!encoder || image.GetFormatID() != FormatId("TIFF") || IsCameraFile(path))
        return PlugInNoFormat;
    if (degrees % 90 != 0 || page < 0 || page >= image.GetPageCount())
        return PlugInWrongArgument;
    std::vector<Turning> byPage(size_t(image.GetPageCount()));
    byPage[size_t(page)] = TurningOfDegrees(degrees);
    return TurnSamples(path, *encoder, byPage, {.originals = originals});
}

int TurnImageFile(const QString& path, const TurnFileParams& params)
{
    Image image(path);
    if (!image.CanOpen())
        return image.GetLastError();
    if (const auto summary = ReadPictureSummary(path);
        params.turning == Turning::None && (!summary || summary->orientation <= 1))
        return PlugInOk;
    const uint32_t format = image.GetFormatID();
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(format);
    if (!encoder || IsCameraFile(path))
        return PlugInNoFormat;
    if (format == FormatId("JPG") || format == FormatId("PNG") || format == FormatId("TIFF")) {
        std::vector<Turning> byPage(size_t(std::max(image.GetPageCount(), 1)), params.turning);
        if (params.onlyFirstPage)
            std::fill(byPage.begin() + 1, byPage.end(), Turning::None);
        TurnFileParams lossless = params;
        lossless.mayEncodeAgain &= format == FormatId("JPG");
        if (const int result = TurnSamples(path, *encoder, byPage, lossless);
            result != PlugInUnsupported || !lossless.mayEncodeAgain)
            return result;
    }
    return EncodeAgain(image, path, params);
}

int RotateImageFile(const QString& path, int degrees, IOriginalsController* originals, const PlugInProgress& progress)
{
    return degrees % 90 != 0
        ? int(PlugInWrongArgument)
        : TurnImageFile(path, {.turning = TurningOfDegrees(degrees), .originals = originals, .progress = progress});
}

} // namespace orv
