// CJpegWriter: the library that makes JPEG files, with its callbacks.
#pragma once

#include "Common/Codecs/CEncoder.h"
#include "Common/Codecs/CErrorExit.h"

#include <jpeglib.h>

#include <cstdio>
#include <vector>

namespace orv {

class CJpegWriter : public CErrorExit {
public:
    explicit CJpegWriter(const orv_output& output)
        : m_writer(output)
        , m_buffer(256 << 10)
    {
        info.err = jpeg_std_error(&m_error);
        m_error.error_exit = [](j_common_ptr common) { Self(common).Leave(ORV_E_FAIL); };
        m_error.output_message = [](j_common_ptr) {};
        jpeg_create_compress(&info);
        info.client_data = this;
        m_target.init_destination = [](j_compress_ptr library) { Self(library).Rewind(); };
        m_target.empty_output_buffer = [](j_compress_ptr library) { return Self(library).Flush(0); };
        m_target.term_destination
            = [](j_compress_ptr library) { Self(library).Flush(Self(library).m_target.free_in_buffer); };
        info.dest = &m_target;
    }
    ~CJpegWriter() { jpeg_destroy_compress(&info); }
    CJpegWriter(const CJpegWriter&) = delete;
    CJpegWriter& operator=(const CJpegWriter&) = delete;

    jpeg_compress_struct info{};

private:
    template<typename Common>
    static CJpegWriter& Self(Common common)
    {
        return *static_cast<CJpegWriter*>(common->client_data);
    }

    void Rewind()
    {
        m_target.next_output_byte = m_buffer.data();
        m_target.free_in_buffer = m_buffer.size();
    }

    boolean Flush(size_t free)
    {
        if (!m_writer.Write(m_buffer.data(), m_buffer.size() - free))
            Leave(ORV_E_SPACE);
        Rewind();
        return TRUE;
    }

    CWriter m_writer;
    std::vector<uint8_t> m_buffer;
    jpeg_error_mgr m_error{};
    jpeg_destination_mgr m_target{};
};

} // namespace orv
