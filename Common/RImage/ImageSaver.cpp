#include "Common/RImage/ImageSaver.h"

#include "Common/MetadataBlocks/MetadataBlocks.h"
#include "Common/PImage/Colour/ReduceColours.h"
#include "Common/PImage/Convert.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/CScratchFile.h"
#include "Common/Utils/ResourceLibrary.h"

namespace orv {

namespace {

// The cheapest format that loses nothing, else the first.
PixelFormat ChooseFormat(const CDIB& dib, bool hasAlpha, const std::vector<int>& taken)
{
    const bool gray = dib.GetPixelFormat() == FormatGray8 || dib.GetPixelFormat() == FormatGray16;
    std::vector<PixelFormat> wishes;
    if (dib.Is16BitPerChannel())
        wishes = gray ? std::vector{FormatGray16, FormatRGBA64, FormatGray8} : std::vector{FormatRGBA64};
    else if (gray)
        wishes = {FormatGray8};
    if (hasAlpha)
        wishes.push_back(FormatBGRA32);
    wishes.insert(wishes.end(), {FormatBGR24, FormatBGRA32, FormatPalette8});
    for (const PixelFormat wish : wishes)
        if (std::ranges::find(taken, int(wish)) != taken.end())
            return wish;
    return FormatNone;
}

// Blocks for a file whose pixels are new: upright, and without the old preview.
std::vector<MetaBlock> BlocksFor(const CMetadataList& metadata)
{
    std::vector<MetaBlock> blocks = metadata.ToBlocks();
    for (MetaBlock& block : blocks)
        if (block.kind == kExif) {
            const QByteArray fresh
                = ExifForNewPixels({reinterpret_cast<const char*>(block.bytes.data()), qsizetype(block.bytes.size())});
            block.bytes.assign(fresh.begin(), fresh.end());
            (void)EditExifBlock(block.bytes, {{0, 274, 3, 1, {1, 0}}});
        }
    return blocks;
}

} // namespace

ImageSaver::ImageSaver() = default;
ImageSaver::~ImageSaver() = default;

int ImageSaver::Fail(int error)
{
    return m_error = error;
}

int ImageSaver::Open(uint32_t format, const QString& path, OtherPages others)
{
    if (m_handle)
        return Fail(PlugInWrongState);
    int index = 0;
    m_encoder = PlugInManager::GetInstance().FindEncoder(format, &index);
    if (!m_encoder)
        return Fail(PlugInNoFormat);
    m_path = path;
    m_format = format;
    m_pages = 0;
    if (others == OtherPages::Keep && m_encoder->GetFormats()[size_t(index)].flags & ORV_F_MULTIPAGE) {
        m_old = std::make_unique<Image>(path);
        if (m_old->CanOpen() && m_old->GetPageCount() < 2)
            m_old.reset();
        else if (m_old->GetLastError() != PlugInOk && m_old->GetLastError() != PlugInSourceFailed)
            return Fail(m_old->GetLastError()); // its pages would be lost
    }
    m_scratch = std::make_unique<CScratchFile>(path);
    m_handle = m_encoder->MakeHandle(m_scratch->Descriptor());
    return Fail(!m_handle ? int(PlugInEncoderCrashed) : m_handle->Start(format, 0));
}

int ImageSaver::KeepPagesUpTo(int end)
{
    for (; m_old && m_pages < std::min(end, m_old->GetPageCount());) {
        DecodeParams params;
        params.keepAlpha = params.deepOutput = true;
        if (m_old->SetCurrentPage(m_pages) != PlugInOk || !m_old->Decode(params))
            return Fail(m_old->GetLastError());
        if (const int result = Encode(m_old->GetDisplayDIB(), m_old->GetPageDelay()))
            return result;
        m_old->ClearPage();
    }
    return PlugInOk;
}

int ImageSaver::WritePage(const CDIBPtr& dib, int index, int delayMs)
{
    if (!m_handle || dib.IsEmpty())
        return Fail(dib.IsEmpty() ? PlugInWrongArgument : PlugInWrongState);
    if (index > m_pages)
        if (const int result = KeepPagesUpTo(index))
            return result;
    return Encode(dib, delayMs);
}

int ImageSaver::Encode(const CDIBPtr& dib, int delayMs)
{
    const bool hasAlpha = dib->HasAlpha() && !IP_IsOpaque(dib) && !IP_IsFullyTransparent(dib);
    const PixelFormat format = ChooseFormat(*dib, hasAlpha, m_encoder->GetValidPixelFormats(m_format, m_options));
    const bool keepsAlpha = hasAlpha && (format == FormatBGRA32 || format == FormatRGBA64);

    CDIBPtr pixels = dib;
    int transparent = -1;
    if (format == FormatPalette8) {
        const ReducedPicture reduced = ReduceColours(dib);
        pixels = reduced.dib;
        transparent = reduced.transparent;
    } else {
        if (hasAlpha && !keepsAlpha)
            pixels = IP_FlattenAlphaOnWhite(pixels);
        pixels = IP_ConvertPixelFormat(pixels, format);
    }
    if (pixels.IsEmpty())
        return Fail(PlugInNoMemory);

    orv_page page{};
    page.size = sizeof page;
    page.flags = keepsAlpha || transparent >= 0 ? 1 : 0;
    page.width = uint32_t(pixels->GetWidth());
    page.height = uint32_t(pixels->GetHeight());
    page.format = uint32_t(format);
    page.stride = -int64_t(pixels->GetStride()); // the top row is the last one
    page.pixels = pixels->GetScanLine(pixels->GetHeight() - 1);
    page.delay_ms = uint32_t(delayMs);
    page.dpi_x = uint32_t(std::lround(pixels->GetHeader().xPelsPerMeter * 0.0254));
    page.dpi_y = uint32_t(std::lround(pixels->GetHeader().yPelsPerMeter * 0.0254));
    if (format == FormatPalette8) {
        page.colours = uint32_t(pixels->GetColorCount());
        for (uint32_t i = 0; i < page.colours; ++i) {
            const ColorQuad& colour = pixels->GetColorTable()[i];
            page.palette[i] = (int(i) == transparent ? 0 : 0xFF000000) | uint32_t(colour.red) << 16
                | uint32_t(colour.green) << 8 | colour.blue;
        }
    }
    if (const int result = m_handle->WritePage(page, m_options, m_progress))
        return Fail(result);
    ++m_pages;
    return PlugInOk;
}

int ImageSaver::Close()
{
    if (!m_handle || m_pages == 0)
        return Fail(PlugInWrongState);
    if (m_old)
        if (const int result = KeepPagesUpTo(m_old->GetPageCount()))
            return result;
    const int finished = std::exchange(m_handle, nullptr)->Finish();
    return Fail(finished != PlugInOk ? finished : PutIntoPlace());
}

int ImageSaver::PutIntoPlace()
{
    CFileReplacement file(m_path);
    if (!file.Open())
        return PlugInCantWrite;
    if (m_keepsTimes)
        file.KeepTimes();
    if (m_originals)
        file.BeforeRename([this] { return m_originals->KeepOriginal(m_path); });

    bool written = true;
    const ByteSink sink{[&](uint64_t offset, const void* from, uint64_t count) {
        written = written && bool(file.WriteAt(offset, {static_cast<const char*>(from), qsizetype(count)}));
        return written ? int64_t(count) : int64_t(-1);
    }};
    const ByteSource source = SourceOfFile(m_scratch->Descriptor());
    const std::vector<MetaBlock> blocks = m_metadata ? BlocksFor(*m_metadata) : std::vector<MetaBlock>();
    constexpr unsigned all = 1U << kExif | 1U << kIptc | 1U << kXmp | 1U << kIcc | 1U << kComment;
    const MetaResult result = blocks.empty() ? MetaResult::Format : WriteMetaBlocks(source, sink, blocks, all);
    if (result == MetaResult::Format) { // nothing to add, or nothing that this format could hold
        std::vector<uint8_t> part(1 << 20);
        for (uint64_t at = 0; written && at < source.total; at += part.size()) {
            const int64_t got = source.readAt(at, part.data(), part.size());
            written = got > 0 && sink.writeAt(at, part.data(), uint64_t(got)) > 0;
        }
    } else if (result != MetaResult::Ok)
        return written ? PlugInUnsupported : PlugInCantWrite;
    if (!written || !file.Commit())
        return PlugInCantWrite;
    if (m_originals)
        m_originals->OnReplaced(m_path);
    return PlugInOk;
}

QString ImageSaver::GetErrorText() const
{
    return Str(TextOfPlugInError(m_error));
}

int SaveDIB(const CDIBPtr& dib, uint32_t format, const QString& path, const QByteArray& options,
    std::shared_ptr<const CMetadataList> metadata)
{
    ImageSaver saver;
    saver.SetOptions(options);
    saver.SetMetadata(std::move(metadata));
    if (const int result = saver.Open(format, path))
        return result;
    if (const int result = saver.WritePage(dib))
        return result;
    return saver.Close();
}

} // namespace orv
