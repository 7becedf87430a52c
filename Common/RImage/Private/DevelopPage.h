// The decode of a page that is developed: every sensor's values, and other pictures that have develop settings.
#pragma once

#include "Common/RImage/DecoderSession.h"

namespace orv {

struct DevelopedPage {
    CDIBPtr pixels;
    std::shared_ptr<const RAWRenderSettings> raw; // only with rawForDevelop
};

// 0 or a PlugInError.
int DevelopPage(
    CDecoderHandle& handle, const PageDecodeRequest& request, const orv_page_info& page, DevelopedPage& result);

// Upright, turned and cropped. `orientation` is that of EXIF.
[[nodiscard]] QSize GetDevelopedPageSize(const orv_page_info& page, uint32_t orientation, QStringView settings);

} // namespace orv
