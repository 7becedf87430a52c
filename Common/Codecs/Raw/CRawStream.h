// CRawStream: the bytes of a decoder as the RAW library reads them, often one at a time.
#pragma once

#include "Common/Codecs/CInput.h"

#include <libraw/libraw.h>

#include <vector>

namespace orv {

class CRawStream : public LibRaw_abstract_datastream {
public:
    explicit CRawStream(const CInput& input)
        : m_input(input)
        , m_buffer(64 << 10)
    {
    }

    int valid() override { return 1; }
    int read(void* to, size_t size, size_t count) override;
    int seek(INT64 offset, int from) override;
    INT64 tell() override { return m_position; }
    INT64 size() override { return INT64(m_input.Size()); }
    int get_char() override;
    char* gets(char* to, int size) override;
    int scanf_one(const char* format, void* value) override;
    int eof() override { return m_position >= size(); }
#if !LIBRAW_COMPILE_CHECK_VERSION_NOTLESS(0, 21) || defined(LIBRAW_OLD_VIDEO_SUPPORT)
    void* make_jas_stream() override
    {
        return nullptr;
    }
#endif
    int jpeg_src(void* jpeg) override;

    // Those that were asked for beyond the end.
    [[nodiscard]] INT64 GetMissingBytes() const
    {
        return m_missing;
    }
    void ForgetMissingBytes()
    {
        m_missing = 0;
    }

private:
    size_t Copy(void* to, size_t count);

    const CInput& m_input;
    std::vector<uint8_t> m_buffer, m_jpegBuffer;
    INT64 m_position = 0, m_missing = 0;
    INT64 m_bufferStart = 0;
    size_t m_filled = 0;
};

} // namespace orv
