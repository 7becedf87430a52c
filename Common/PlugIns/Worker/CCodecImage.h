// CCodecImage: an image open in a module, by the module's plain functions.
//
// It adds what every caller wants: the decoder that accepts the bytes, and embedded previews as if they were pages.
#pragma once

#include "Common/PlugIns/Worker/CModules.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace orv {

// Encoded bytes: a part of an open file, or memory.
struct CodecSource {
    std::string name;
    int file = -1;
    uint64_t offset = 0; // of the part in the file
    const uint8_t* data = nullptr;
    uint64_t size = 0;
};

class CCodecImage {
public:
    // Tries these modules, what the bytes say before what the name says. `chosen` follows while it tries, so that
    // it tells whose fault a crash was.
    static int Open(CModules& modules, std::span<const std::string> files, const CodecSource& source,
        std::unique_ptr<CCodecImage>& image, const std::function<void(size_t)>& chosen = {});
    ~CCodecImage();

    int GetImageInfo(orv_image_info& info) const;
    int GetPageInfo(uint32_t page, orv_page_info& info) const;
    int GetBlobs(uint32_t page, uint32_t kinds, orv_blob_sink sink, void* ctx) const;

    // With `preview`, the picture inside the file instead of the main one.
    int Begin(const orv_decode& what, bool preview, orv_frame& frame, uint32_t& orientation);
    int Rows(void* to, int64_t stride, uint32_t count, uint32_t& done);
    void End();

private:
    CCodecImage(CModules& modules, std::vector<std::string> files, CodecSource source);

    int OpenWith(const std::string& file);
    int BeginPreview(const orv_decode& what, orv_frame& frame, uint32_t& orientation);

    CModules& m_modules;
    std::vector<std::string> m_files;
    CodecSource m_source;
    orv_input m_input{};
    const orv_decoder* m_table = nullptr;
    void* m_image = nullptr;

    std::unique_ptr<CCodecImage> m_inner; // an encoded preview
    orv_preview m_pixels{};               // a plain one
    uint32_t m_rowsDone = 0;
    bool m_isPixelPreview = false;
};

} // namespace orv
