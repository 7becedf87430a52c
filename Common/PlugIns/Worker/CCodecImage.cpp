#include "Common/PlugIns/Worker/CCodecImage.h"

#include "Common/PlugIns/Worker/Protocol.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>

namespace orv {

namespace {

int64_t ReadSource(void* context, uint64_t offset, void* to, uint64_t count)
{
    const auto& source = *static_cast<const CodecSource*>(context);
    if (offset >= source.size)
        return 0;
    count = std::min(count, source.size - offset);
    if (source.data) {
        std::memcpy(to, source.data + offset, size_t(count));
        return int64_t(count);
    }
    // Never mapped: a file that shrinks while it is read then ends early instead of killing us.
    return pread(source.file, to, size_t(count), off_t(source.offset + offset));
}

} // namespace

CCodecImage::CCodecImage(CModules& modules, std::vector<std::string> files, CodecSource source)
    : m_modules(modules)
    , m_files(std::move(files))
    , m_source(std::move(source))
{
    m_input.size = sizeof m_input;
    m_input.name = m_source.name.c_str();
    m_input.data = m_source.data;
    m_input.total = m_source.size;
    m_input.read_at = ReadSource;
    m_input.ctx = &m_source;
}

CCodecImage::~CCodecImage()
{
    End();
    if (m_image)
        m_table->close(m_image);
}

int CCodecImage::OpenWith(const std::string& file)
{
    m_table = m_modules.Load(file).decoder;
    return m_table->open(&m_input, &m_image);
}

int CCodecImage::Open(CModules& modules, std::span<const std::string> files, const CodecSource& source,
    std::unique_ptr<CCodecImage>& image, const std::function<void(size_t)>& chosen)
{
    std::unique_ptr<CCodecImage> opened(new CCodecImage(modules, {files.begin(), files.end()}, source));
    std::array<uint8_t, 4096> head{};
    const int64_t count = ReadSource(&opened->m_source, 0, head.data(), head.size());
    if (count <= 0)
        return count == 0 ? ORV_E_DAMAGED : ORV_E_IO;

    // Modules that know the bytes, in order; then those that only know the name. The first error of one that knew
    // them says more than a later "not mine".
    int result = ORV_E_FORMAT;
    std::vector<size_t> byName;
    const auto tryModule = [&](size_t index) {
        const int answer = opened->OpenWith(files[index]);
        if (answer != ORV_OK && result == ORV_E_FORMAT)
            result = answer;
        return answer == ORV_OK;
    };
    const auto finish = [&] {
        image = std::move(opened);
        return ORV_OK;
    };
    for (size_t i = 0; i < files.size(); ++i) {
        if (chosen)
            chosen(i);
        const orv_decoder* table = modules.Load(files[i]).decoder;
        const int match = table ? table->probe(head.data(), size_t(count), source.name.c_str()) : 0;
        if (match == 2 && tryModule(i))
            return finish();
        if (match == 1)
            byName.push_back(i);
    }
    for (const size_t i : byName) {
        if (chosen)
            chosen(i);
        if (tryModule(i))
            return finish();
    }
    return result;
}

int CCodecImage::GetImageInfo(orv_image_info& info) const
{
    info.size = sizeof info;
    return m_table->image_info(m_image, &info);
}

int CCodecImage::GetPageInfo(uint32_t page, orv_page_info& info) const
{
    info.size = sizeof info;
    return m_table->page_info(m_image, page, &info);
}

int CCodecImage::GetBlobs(uint32_t page, uint32_t kinds, orv_blob_sink sink, void* ctx) const
{
    return m_table->blobs(m_image, page, kinds, sink, ctx);
}

int CCodecImage::Begin(const orv_decode& what, bool preview, orv_frame& frame, uint32_t& orientation)
{
    End();
    frame = {};
    frame.size = sizeof frame;
    orientation = 1;
    return preview ? BeginPreview(what, frame, orientation) : m_table->begin(m_image, &what, &frame);
}

int CCodecImage::BeginPreview(const orv_decode& what, orv_frame& frame, uint32_t& orientation)
{
    orv_preview preview{};
    preview.size = sizeof preview;
    if (const int result = m_table->preview(m_image, uint32_t(what.page), what.want_width, what.want_height, &preview))
        return result;
    orientation = preview.orientation;

    if (preview.code == 0) {
        if (!preview.data || BitsOfFormat(preview.format) == 0)
            return ORV_E_DAMAGED;
        m_pixels = preview;
        m_isPixelPreview = true;
        frame.width = preview.width;
        frame.height = preview.height;
        frame.format = preview.format;
        frame.reduction = -1;
        return ORV_OK;
    }

    CodecSource source = m_source;
    source.name = "preview";
    if (preview.data)
        source.data = static_cast<const uint8_t*>(preview.data);
    else if (preview.offset >= m_source.size || preview.length > m_source.size - preview.offset)
        return ORV_E_DAMAGED;
    else if (source.data)
        source.data += preview.offset;
    else
        source.offset += preview.offset;
    source.size = preview.length;
    if (const int result = Open(m_modules, m_files, source, m_inner))
        return result;
    orv_decode inner = what;
    inner.page = 0;
    return m_inner->m_table->begin(m_inner->m_image, &inner, &frame);
}

int CCodecImage::Rows(void* to, int64_t stride, uint32_t count, uint32_t& done)
{
    if (m_inner)
        return m_inner->Rows(to, stride, count, done);
    if (!m_isPixelPreview)
        return m_table->rows(m_image, to, stride, count, &done);

    const size_t bytes = (size_t(m_pixels.width) * BitsOfFormat(m_pixels.format) + 7) / 8;
    for (done = 0; done < count && m_rowsDone < m_pixels.height; ++done, ++m_rowsDone)
        std::memcpy(static_cast<uint8_t*>(to) + stride * int64_t(done),
            static_cast<const uint8_t*>(m_pixels.data) + m_pixels.stride * int64_t(m_rowsDone), bytes);
    return ORV_OK;
}

void CCodecImage::End()
{
    if (m_image && !m_inner && !m_isPixelPreview)
        m_table->end(m_image);
    m_inner.reset();
    m_isPixelPreview = false;
    m_rowsDone = 0;
}

} // namespace orv
