#include "Common/Codecs/Tiff/CTiffFile.h"

#include <algorithm>
#include <utility>

namespace orv {

namespace {

// A damaged file can ask for gigabytes by a single number.
constexpr tmsize_t MaxAllocation = 1 << 30;

int Quiet(TIFF*, void*, const char*, const char*, va_list)
{
    return 1;
}

} // namespace

struct CTiffFile::Stream {
    const CInput* input = nullptr;
    const orv_output* output = nullptr;
    uint64_t position = 0, size = 0;
    bool failed = false;

    tmsize_t Read(void* to, tmsize_t count)
    {
        int64_t got = 0;
        if (input)
            got = int64_t(input->ReadAt(position, to, size_t(count)));
        else
            got = output->read_at(output->ctx, position, to, uint64_t(count));
        position += uint64_t(std::max<int64_t>(got, 0));
        return tmsize_t(got);
    }

    tmsize_t Write(const void* from, tmsize_t count)
    {
        if (!output || output->write_at(output->ctx, position, from, uint64_t(count)) != count) {
            failed = true;
            return 0;
        }
        position += uint64_t(count);
        size = std::max(size, position);
        return count;
    }

    toff_t Seek(toff_t offset, int from)
    {
        position = from == SEEK_SET ? offset : from == SEEK_CUR ? position + offset : size + offset;
        return position;
    }

    TIFF* Open(const char* mode)
    {
        const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(
            TIFFOpenOptionsAlloc(), TIFFOpenOptionsFree);
        TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), MaxAllocation);
        TIFFOpenOptionsSetErrorHandlerExtR(options.get(), Quiet, nullptr);
        TIFFOpenOptionsSetWarningHandlerExtR(options.get(), Quiet, nullptr);
        return TIFFClientOpenExt(
            "picture", mode, this,
            [](thandle_t stream, void* to, tmsize_t count) { return static_cast<Stream*>(stream)->Read(to, count); },
            [](thandle_t stream, void* from, tmsize_t count) {
                return static_cast<Stream*>(stream)->Write(from, count);
            },
            [](thandle_t stream, toff_t offset, int whence) {
                return static_cast<Stream*>(stream)->Seek(offset, whence);
            },
            [](thandle_t) { return 0; }, [](thandle_t stream) { return toff_t(static_cast<Stream*>(stream)->size); },
            nullptr, nullptr, options.get());
    }
};

CTiffFile::CTiffFile(const CInput& input)
    : m_stream(std::make_unique<Stream>(Stream{&input, nullptr, 0, input.Size()}))
    , m_tiff(m_stream->Open("rm"))
{
}

CTiffFile::CTiffFile(const orv_output& output)
    : m_stream(std::make_unique<Stream>(Stream{nullptr, &output}))
    , m_tiff(m_stream->Open(output.flags & ORV_OUT_BIG_ENDIAN ? "wb" : "wl"))
{
}

CTiffFile::~CTiffFile()
{
    (void)Close();
}

bool CTiffFile::Close()
{
    if (m_tiff)
        TIFFClose(std::exchange(m_tiff, nullptr));
    return !m_stream->failed;
}

} // namespace orv
