// CTiffFile: the TIFF library over the bytes of a decoder or an encoder.
#pragma once

#include "Common/Codecs/CInput.h"

#include <tiffio.h>

#include <memory>

namespace orv {

class CTiffFile {
public:
    explicit CTiffFile(const CInput& input);
    explicit CTiffFile(const orv_output& output);
    ~CTiffFile();
    CTiffFile(const CTiffFile&) = delete;
    CTiffFile& operator=(const CTiffFile&) = delete;

    [[nodiscard]] TIFF* Get() const { return m_tiff; } // null: no such file
    bool Close();                                      // false when not everything could be written

    // Of the current directory; the library's default when it isn't there.
    template<typename Value>
    [[nodiscard]] Value Field(uint32_t tag) const
    {
        Value value{};
        TIFFGetFieldDefaulted(m_tiff, tag, &value);
        return value;
    }

private:
    struct Stream;
    std::unique_ptr<Stream> m_stream;
    TIFF* m_tiff = nullptr;
};

} // namespace orv
