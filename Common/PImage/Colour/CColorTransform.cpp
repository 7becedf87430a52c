#include "Common/PImage/Colour/CColorTransform.h"

#include <lcms2.h>

#include <array>
#include <cstdlib>

namespace orv {

namespace {

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;

Profile Open(const QByteArray& bytes)
{
    return {bytes.isEmpty() ? cmsCreate_sRGBProfile()
                            : cmsOpenProfileFromMem(bytes.constData(), cmsUInt32Number(bytes.size())),
        cmsCloseProfile};
}

// Most pictures carry some edition of sRGB; treating them as such spares the work for each pixel.
bool ChangesColours(cmsHTRANSFORM transform)
{
    constexpr std::array<uint8_t, 4 * 7> samples{0, 0, 0, 0, 255, 255, 255, 0, 128, 128, 128, 0, 30, 40, 220, 0, 40,
        200, 40, 0, 220, 60, 30, 0, 120, 160, 200, 0};
    std::array<uint8_t, samples.size()> changed = samples;
    cmsDoTransform(transform, samples.data(), changed.data(), samples.size() / 4);
    for (size_t i = 0; i < samples.size(); ++i)
        if (std::abs(samples[i] - changed[i]) > 2)
            return true;
    return false;
}

} // namespace

std::shared_ptr<const CColorTransform> CColorTransform::Make(const QByteArray& picture, const QByteArray& screen)
{
    if (picture == screen)
        return {};
    const Profile from = Open(picture), to = Open(screen);
    if (!from || !to || cmsGetColorSpace(from.get()) != cmsSigRgbData || cmsGetColorSpace(to.get()) != cmsSigRgbData)
        return {};
    const cmsHTRANSFORM transform = cmsCreateTransform(from.get(), TYPE_BGRA_8, to.get(), TYPE_BGRA_8,
        INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOCACHE | cmsFLAGS_BLACKPOINTCOMPENSATION | cmsFLAGS_COPY_ALPHA);
    if (!transform)
        return {};
    std::shared_ptr<const CColorTransform> made(new CColorTransform(transform));
    return ChangesColours(transform) ? made : nullptr;
}

CColorTransform::~CColorTransform()
{
    cmsDeleteTransform(m_transform);
}

void CColorTransform::Apply(uint8_t* pixels, int count) const
{
    cmsDoTransform(m_transform, pixels, pixels, cmsUInt32Number(count));
}

} // namespace orv
