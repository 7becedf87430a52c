#include "Common/Codecs/CToSrgb.h"

#include <lcms2.h>

namespace orv {

struct CToSrgb::Transform {
    cmsHTRANSFORM handle;
    ~Transform() { cmsDeleteTransform(handle); }
};

namespace {

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;

cmsUInt32Number InputFormat(InkColours colours)
{
    switch (colours) {
    case InkColours::Cmyk:
        return TYPE_CMYK_8;
    case InkColours::CmykInverted:
        return TYPE_CMYK_8_REV;
    case InkColours::Lab:
        return TYPE_Lab_8;
    default:
        return TYPE_Lab_16;
    }
}

} // namespace

CToSrgb::CToSrgb(InkColours colours, std::span<const uint8_t> profile)
    : m_colours(colours)
{
    const bool lab = colours == InkColours::Lab || colours == InkColours::Lab16;
    const Profile from(lab    ? cmsCreateLab4Profile(nullptr)
            : profile.empty() ? nullptr
                              : cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size())),
        cmsCloseProfile);
    if (!from || (!lab && cmsGetColorSpace(from.get()) != cmsSigCmykData))
        return;
    const Profile srgb(cmsCreate_sRGBProfile(), cmsCloseProfile);
    if (cmsHTRANSFORM transform = cmsCreateTransform(
            from.get(), InputFormat(colours), srgb.get(), TYPE_BGR_8, INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOCACHE))
        m_transform.reset(new Transform{transform});
}

CToSrgb::~CToSrgb() = default;

void CToSrgb::ConvertRow(const uint8_t* from, uint8_t* to, uint32_t pixels) const
{
    if (m_transform)
        cmsDoTransform(m_transform->handle, from, to, pixels);
    else
        CmykRowToRgb(from, to, pixels, m_colours == InkColours::CmykInverted);
}

void CmykRowToRgb(const uint8_t* from, uint8_t* to, uint32_t count, bool inverted, bool planar)
{
    const uint8_t flip = inverted ? 255 : 0;
    const size_t pixel = planar ? 1 : 4, ink = planar ? count : 1;
    for (uint32_t i = 0; i < count; ++i, from += pixel, to += 3) {
        const int black = from[3 * ink] ^ flip;
        const auto light = [&](int value) { return uint8_t(255 - (black + (255 - black) * value / 255)); };
        to[0] = light(from[2 * ink] ^ flip);
        to[1] = light(from[ink] ^ flip);
        to[2] = light(from[0] ^ flip);
    }
}

} // namespace orv
