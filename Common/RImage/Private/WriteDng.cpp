// The file begins as a plain TIFF file of the thumbnail, which takes its metadata as every other does. Then the preview
// and the sensor's values are put behind it, and a first directory that names them.
#include "Common/RImage/Private/WriteDng.h"

#include "Common/Metadata/Sidecar.h"
#include "Common/MetadataBlocks/DngOpcodes.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"
#include "Common/PImage/Geometry.h"
#include "Common/PImage/Scaling.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/CSensorReader.h"
#include "Common/RImage/Private/PageForEncoder.h"

#include <QtEndian>

#include <cstring>

namespace orv {

namespace {

static_assert(std::endian::native == std::endian::little, "values are written as they lie in memory");

enum Tag : uint16_t {
    Kind = 254,
    Width = 256,
    Height,
    Bits,
    Compression,
    Photometric = 262,
    StripOffsets = 273,
    Orientation,
    Samples = 277,
    RowsPerStrip,
    StripBytes,
    Planar = 284,
    SubDirectories = 330,
    PatternSize = 33421,
    Pattern,
    DngVersion = 50706,
    BackwardVersion,
    CameraName,
    WhiteLevel = 50717,
    ColourMatrix1 = 50721,
    AsShotNeutral = 50728,
    BaselineExposure = 50730,
    Illuminant1 = 50778
};
enum Type : uint16_t { Byte = 1, Text, Short, Long, Fraction, Undefined = 7, SignedFraction = 10 };
enum : uint32_t {
    MainPicture = 0,
    Preview = 1,
    Uncompressed = 1,
    Jpeg = 7,
    Rgb = 2,
    YCbCr = 6,
    Cfa = 32803,
    LinearRaw = 34892
};

// Answers where they lie.
uint32_t Append(QByteArray& file, QByteArrayView bytes)
{
    file.append(file.size() % 2, 0).append(bytes);
    return uint32_t(file.size() - bytes.size());
}

template<typename Value>
QByteArrayView BytesOf(std::span<const Value> values)
{
    return {reinterpret_cast<const char*>(values.data()), qsizetype(values.size_bytes())};
}

// Its long values go into the file at once, itself with Write.
class CDirectory {
public:
    explicit CDirectory(QByteArray& file)
        : m_file(file)
    {
    }

    void ReadFirst()
    {
        const char* first = m_file.constData() + qFromLittleEndian<uint32_t>(m_file.constData() + 4);
        for (size_t i = 0; i < qFromLittleEndian<uint16_t>(first); ++i) {
            const auto entry = qFromUnaligned<Entry>(first + 2 + i * sizeof(Entry));
            m_entries[entry.tag] = entry;
        }
    }

    void SetBytes(uint16_t tag, Type type, QByteArrayView bytes, qsizetype perValue = 1)
    {
        Entry& entry = m_entries[tag] = {tag, type, uint32_t(bytes.size() / perValue), 0};
        if (bytes.size() > 4)
            entry.value = Append(m_file, bytes);
        else
            std::memcpy(&entry.value, bytes.data(), size_t(bytes.size()));
    }
    void SetShorts(uint16_t tag, const std::vector<uint16_t>& values)
    {
        SetBytes(tag, Short, BytesOf(std::span(values)), 2);
    }
    void SetLongs(uint16_t tag, const std::vector<uint32_t>& values)
    {
        SetBytes(tag, Long, BytesOf(std::span(values)), 4);
    }
    void SetFractions(uint16_t tag, Type type, const std::vector<double>& values)
    {
        constexpr int32_t parts = 1'000'000;
        std::vector<int32_t> pairs;
        for (const double value : values)
            pairs.insert(pairs.end(), {int32_t(std::lround(value * parts)), parts});
        SetBytes(tag, type, BytesOf<int32_t>(pairs), 8);
    }

    struct Picture {
        uint32_t kind;
        QSize size;
        uint16_t samples, bits, compression, photometric;
    };
    void SetPicture(const Picture& picture, QByteArrayView strip)
    {
        const auto width = uint32_t(picture.size.width()), height = uint32_t(picture.size.height());
        for (const auto& [tag, value] : {std::pair{Kind, picture.kind}, {Width, width}, {Height, height},
                 {RowsPerStrip, height}, {StripOffsets, Append(m_file, strip)}, {StripBytes, uint32_t(strip.size())}})
            SetLongs(tag, {value});
        SetShorts(Bits, std::vector(picture.samples, picture.bits));
        SetShorts(Samples, {picture.samples});
        SetShorts(Compression, {picture.compression});
        SetShorts(Photometric, {picture.photometric});
        SetShorts(Planar, {1});
    }

    [[nodiscard]] uint32_t Write()
    {
        const auto count = uint16_t(m_entries.size());
        const uint32_t place = Append(m_file, BytesOf<uint16_t>({&count, 1}));
        for (const auto& [tag, entry] : m_entries)
            m_file.append(BytesOf<Entry>({&entry, 1}));
        m_file.append(4, 0); // no directory follows
        return place;
    }
    void WriteAsFirst()
    {
        const uint32_t place = Write();
        qToLittleEndian(place, m_file.data() + 4);
    }

private:
    struct Entry {
        uint16_t tag, type;
        uint32_t count, value;
    };

    QByteArray& m_file;
    std::map<uint16_t, Entry> m_entries;
};

QByteArray ThumbnailFile(const CDIBPtr& preview)
{
    const QSize size = FitSize(256, 256, preview->GetWidth(), preview->GetHeight());
    const CDIBPtr small = IP_Resize(preview, size, ResizeKind::Average);
    QByteArray pixels, file("II*\0\0\0\0\0", 8);
    for (int i = 0; i < size.width() * size.height(); ++i) {
        const ColorQuad pixel = small ? small->GetPixel(i % size.width(), i / size.width()) : ColorQuad();
        pixels.append(char(pixel.red)).append(char(pixel.green)).append(char(pixel.blue));
    }
    CDirectory directory(file);
    directory.SetPicture({MainPicture, size, 3, 8, Uncompressed, Rgb}, pixels);
    directory.WriteAsFirst();
    return file;
}

bool AddMetadata(QByteArray& file, const PageToSave& page)
{
    const PlugInFormat* tiff = PlugInManager::GetInstance().FindSaveFormat(FormatId("TIFF"));
    if (!tiff)
        return false;
    const QByteArray bare = std::exchange(file, {});
    const auto read = [&](uint64_t offset, void* to, uint64_t count) {
        const QByteArray part = bare.mid(qsizetype(offset), qsizetype(count));
        std::memcpy(to, part.constData(), size_t(part.size()));
        return int64_t(part.size());
    };
    const auto write = [&](uint64_t offset, const void* from, uint64_t count) {
        file.resize(std::max(file.size(), qsizetype(offset + count)), 0);
        std::memcpy(file.data() + offset, from, count);
        return int64_t(count);
    };
    std::vector<MetaBlock> blocks = BlocksForEncoder(page, *tiff, {FormatBGR24});
    std::erase_if(blocks, [](const MetaBlock& block) { return block.kind > kXmp; });
    return WriteMetaBlocks({read, uint64_t(bare.size())}, {write}, blocks, 1U << kExif | 1U << kIptc | 1U << kXmp)
        == MetaResult::Ok;
}

uint32_t AddSensor(QByteArray& file, const CDIBPtr& values, const RAWRenderSettings& raw)
{
    const bool isMosaic = values->GetPixelFormat() == FormatGray16;
    const auto samples = uint16_t(isMosaic ? 1 : raw.channelCount);
    std::vector<uint16_t> strip;
    strip.reserve(size_t(values->GetWidth()) * size_t(values->GetHeight()) * samples);
    for (int y = values->GetHeight() - 1; y >= 0; --y) {
        const auto* row = reinterpret_cast<const uint16_t*>(values->GetScanLine(y));
        if (isMosaic)
            strip.insert(strip.end(), row, row + values->GetWidth());
        for (int x = 0; !isMosaic && x < values->GetWidth(); ++x)
            strip.insert(strip.end(), row + 4 * x, row + 4 * x + samples);
    }

    CDirectory directory(file);
    directory.SetPicture(
        {MainPicture, values->GetSize(), samples, 16, Uncompressed, uint16_t(isMosaic ? Cfa : LinearRaw)},
        BytesOf<uint16_t>(strip));
    directory.SetLongs(WhiteLevel, std::vector(samples, uint32_t(raw.whiteLevel)));
    if (isMosaic) {
        const uint16_t side = Mosaic{values, raw.pattern}.IsBayer() ? 2 : Mosaic::s_period;
        QByteArray colours;
        for (size_t y = 0; y < side; ++y)
            colours.append(BytesOf(std::span(raw.pattern[y]).first(side)));
        directory.SetShorts(PatternSize, {side, side});
        directory.SetBytes(Pattern, Byte, colours);
    }
    if (const LensWarp& lens = raw.params.m_warp; !lens.planes.empty()) {
        WarpRectilinear warp{{}, {lens.centre.x(), lens.centre.y()}};
        for (const auto& [radial, tangential] : lens.planes)
            warp.planes.push_back({radial[0], radial[1], radial[2], radial[3], tangential[0], tangential[1]});
        directory.SetBytes(OpcodeList3Tag, Undefined, BytesOf<uint8_t>(MakeOpcodeList(warp)));
    }
    return directory.Write();
}

void DescribeColours(CDirectory& first, const RAWRenderSettings& raw)
{
    first.SetFractions(BaselineExposure, SignedFraction, {raw.params.m_exposure});
    if (raw.channelCount == 1)
        return;
    uint16_t count = 0;
    for (const CameraProfile::Calibration& calibration : raw.params.m_profile.calibrations)
        if (!calibration.colorMatrix.empty()) {
            first.SetFractions(ColourMatrix1 + count, SignedFraction, calibration.colorMatrix);
            first.SetShorts(Illuminant1 + count++, {uint16_t(calibration.illuminant)});
        }
    std::vector<double> neutral;
    for (size_t c = 0; c < size_t(raw.channelCount); ++c)
        neutral.push_back(1 / raw.asShotMultipliers[c]);
    first.SetFractions(AsShotNeutral, Fraction, neutral);
}

int MakeDng(Image& image, bool keepMetadata, const PlugInProgress& progress, QByteArray& file)
{
    DecodeParams params;
    params.mode = DecodeMode::RawForDng;
    params.rawForDevelop = true;
    params.progress = progress;
    if (!image.Decode(params) || !image.GetRAWRenderParams())
        return image.GetLastError() ? image.GetLastError() : int(PlugInUnsupported);
    const CDIBPtr values = image.GetDisplayDIB();
    const auto raw = image.GetRAWRenderParams();
    uint16_t orientation = 8;
    while (orientation > 1 && OrientationOfExif(orientation) != raw->orientation)
        --orientation;

    params = {};
    params.mode = DecodeMode::RawPreview;
    params.progress = [&](int, int) { return !progress || progress(1, 2); };
    if (!image.Decode(params))
        return image.GetLastError();
    const int turn = (360 - raw->orientation.degrees) % 360; // previews lie as the sensor does
    const CDIBPtr preview = turn ? IP_Rotate90(image.GetDisplayDIB(), turn) : image.GetDisplayDIB();
    QByteArray jpeg;
    if (const int error = preview ? EncodeDIBToBuffer(preview, FormatId("JPG"), jpeg) : int(PlugInNoMemory))
        return error;

    file = ThumbnailFile(preview);
    if (keepMetadata && !AddMetadata(file, {values, image.GetMetadataList(), orientation}))
        return PlugInUnsupported;
    CDirectory first(file), second(file);
    first.ReadFirst();
    second.SetPicture({Preview, preview->GetSize(), 3, 8, Jpeg, YCbCr}, jpeg);
    const uint32_t ofPreview = second.Write();
    first.SetLongs(SubDirectories, {AddSensor(file, values, *raw), ofPreview});
    first.SetLongs(Kind, {Preview}); // only now: metadata is never written into what looks like a camera's file
    first.SetShorts(Orientation, {orientation});
    first.SetBytes(DngVersion, Byte, QByteArrayView("\1\4\0\0", 4));
    first.SetBytes(BackwardVersion, Byte, QByteArrayView("\1\3\0\0", 4));
    constexpr uint16_t Model = 272;
    const QString model = image.GetExifMetadata().GetText(Model).trimmed();
    first.SetBytes(CameraName, Text, (model.isEmpty() ? "Camera" : model.toUtf8()).append('\0'));
    DescribeColours(first, *raw);
    first.WriteAsFirst();
    return file.size() > std::numeric_limits<int32_t>::max() ? PlugInNoMemory : PlugInOk;
}

} // namespace

int WriteDng(Image& source, const DngTarget& target, const PlugInProgress& progress)
{
    const QString settings = source.CanOpen() ? source.GetDevelopSettings() : QString();
    const std::shared_ptr<Image> image = source.OpenAgain();
    image->SetDevelopSettings(QStringLiteral(""));
    QByteArray bytes;
    if (const int error = MakeDng(*image, target.keepMetadata, progress, bytes))
        return error;

    CFileReplacement file(target.path, CFileReplacement::Links::Replace);
    if (target.beforeReplacing)
        file.BeforeRename(target.beforeReplacing);
    Result<> done = file.Open();
    if (done)
        done = file.Write(bytes);
    if (done)
        done = file.Commit();
    // Beside its source, and with its name, it mostly shares that one's sidecar.
    const QString sidecar = SidecarPathFor(target.path);
    const bool isShared = sidecar == SidecarPathFor(source.GetSourceName()) && FileExists(sidecar);
    if (done && !settings.isEmpty() && !isShared) {
        OrvMetadata own;
        own.Set(OwnKey::DevelopSettings, settings);
        done = WriteSidecar(target.path, {.own = &own});
    }
    return done ? PlugInOk : ToPlugInError(done.error());
}

} // namespace orv
