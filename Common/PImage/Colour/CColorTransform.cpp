#include "Common/PImage/Colour/CColorTransform.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/Platform/Files.h"
#include "Common/Threads/Parallel.h"

#include <lcms2.h>

#include <array>
#include <cstdlib>
#include <mutex>
#include <optional>

namespace orv {

namespace {

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;

Profile Open(const QByteArray& bytes)
{
    return {bytes.isEmpty() ? cmsCreate_sRGBProfile()
                            : cmsOpenProfileFromMem(bytes.constData(), cmsUInt32Number(bytes.size())),
        cmsCloseProfile};
}

bool IsRgb(const Profile& profile)
{
    return profile && cmsGetColorSpace(profile.get()) == cmsSigRgbData;
}

cmsUInt32Number LayoutOf(PixelFormat format)
{
    return format == FormatBGR24 ? TYPE_BGR_8 : format == FormatRGBA64 ? TYPE_RGBA_16 : TYPE_BGRA_8;
}

cmsHTRANSFORM MakeTransform(const ColourRoute& route, cmsUInt32Number layout)
{
    const Profile from = Open(route.from), to = Open(route.to);
    if (!IsRgb(from) || !IsRgb(to))
        return nullptr;
    cmsUInt32Number flags = cmsFLAGS_NOCACHE | cmsFLAGS_BLACKPOINTCOMPENSATION;
    if (T_EXTRA(layout))
        flags |= cmsFLAGS_COPY_ALPHA;
    if (route.proof.isEmpty())
        return cmsCreateTransform(from.get(), layout, to.get(), layout, cmsUInt32Number(route.intent), flags);
    const Profile proof = Open(route.proof);
    if (proof && !route.marksLostColours && cmsGetColorSpace(proof.get()) == cmsSigRgbData
        && cmsIsMatrixShaper(proof.get())) {
        // The way through a matrix and back loses nothing, and so would prove nothing. A table ends at its edges.
        const std::unique_ptr<void, void (*)(cmsHTRANSFORM)> toProof(
            cmsCreateTransform(from.get(), TYPE_RGB_16, proof.get(), TYPE_RGB_16, cmsUInt32Number(route.intent),
                cmsFLAGS_BLACKPOINTCOMPENSATION),
            cmsDeleteTransform);
        const Profile table(
            toProof ? cmsTransform2DeviceLink(toProof.get(), 4.3, cmsFLAGS_FORCE_CLUT) : nullptr, cmsCloseProfile);
        std::array way{table.get(), proof.get(), to.get()};
        return table
            ? cmsCreateMultiprofileTransform(way.data(), 3, layout, layout, INTENT_RELATIVE_COLORIMETRIC, flags)
            : nullptr;
    }
    flags |= cmsFLAGS_SOFTPROOFING | (route.marksLostColours ? cmsFLAGS_GAMUTCHECK : 0);
    return proof ? cmsCreateProofingTransform(from.get(), layout, to.get(), layout, proof.get(),
               cmsUInt32Number(route.intent), INTENT_RELATIVE_COLORIMETRIC, flags)
                 : nullptr;
}

// Most pictures carry some edition of sRGB; treating them as such spares the work for each pixel.
bool ChangesColours(const ColourRoute& route)
{
    if (!route.proof.isEmpty())
        return true;
    const cmsHTRANSFORM transform = MakeTransform(route, TYPE_BGRA_8);
    if (!transform)
        return false;
    constexpr std::array<uint8_t, 4 * 7> samples{0, 0, 0, 0, 255, 255, 255, 0, 128, 128, 128, 0, 30, 40, 220, 0, 40,
        200, 40, 0, 220, 60, 30, 0, 120, 160, 200, 0};
    std::array<uint8_t, samples.size()> changed = samples;
    cmsDoTransform(transform, samples.data(), changed.data(), samples.size() / 4);
    cmsDeleteTransform(transform);
    for (size_t i = 0; i < samples.size(); ++i)
        if (std::abs(samples[i] - changed[i]) > 2)
            return true;
    return false;
}

} // namespace

std::shared_ptr<const CColorTransform> CColorTransform::Make(const ColourRoute& route, PixelFormat format)
{
    if (format == FormatRGB555 || (route.from == route.to && route.proof.isEmpty()) || !ChangesColours(route))
        return {};
    const cmsHTRANSFORM transform = MakeTransform(route, LayoutOf(format));
    return transform ? std::shared_ptr<const CColorTransform>(new CColorTransform(transform)) : nullptr;
}

CColorTransform::~CColorTransform()
{
    cmsDeleteTransform(m_transform);
}

void CColorTransform::Apply(uint8_t* pixels, int count) const
{
    cmsDoTransform(m_transform, pixels, pixels, cmsUInt32Number(count));
}

CDIBPtr CColorTransform::Convert(const CDIBPtr& source) const
{
    if (source->GetBitCount() <= 8) {
        std::vector<ColorQuad> colours(source->GetColorTable(), source->GetColorTable() + source->GetColorCount());
        Apply(reinterpret_cast<uint8_t*>(colours.data()), int(colours.size()));
        const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(
            source->GetWidth(), source->GetHeight(), source->GetBitCount(), int(colours.size()), colours.data());
        if (result)
            std::copy_n(source->GetBits(), source->GetImageBytes(), result->GetBits());
        return result;
    }
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*source, source->GetWidth(), source->GetHeight());
    if (result)
        (void)ParallelRows(source->GetHeight(), 16, [&](int first, int end) {
            for (int y = first; y < end; ++y)
                cmsDoTransform(
                    m_transform, source->GetScanLine(y), result->GetScanLine(y), cmsUInt32Number(source->GetWidth()));
        });
    return result;
}

CDIBPtr ConvertToUsualColours(const CDIBPtr& source, const QByteArray& profile)
{
    if (source.IsEmpty() || source->IsGrayscale() || profile.isEmpty())
        return source;
    struct Kept {
        QByteArray profile;
        PixelFormat format;
        std::shared_ptr<const CColorTransform> transform;
    };
    static std::mutex s_lock;
    static std::optional<Kept> s_last; // the pictures of a folder mostly have the same

    std::shared_ptr<const CColorTransform> transform;
    {
        const std::lock_guard lock(s_lock);
        if (!s_last || s_last->profile != profile || s_last->format != source->GetPixelFormat())
            s_last = Kept{profile, source->GetPixelFormat(),
                CColorTransform::Make({.from = profile, .to = {}}, source->GetPixelFormat())};
        transform = s_last->transform;
    }
    const CDIBPtr result = transform ? transform->Convert(source) : source;
    return result ? result : source;
}

CDIBPtr ConvertDIBBetweenProfiles(const CDIBPtr& source, const ColourRoute& route)
{
    if (source.IsEmpty() || source->IsGrayscale() || source->GetPixelFormat() == FormatRGB555)
        return {};
    if (const auto transform = CColorTransform::Make(route, source->GetPixelFormat()))
        return transform->Convert(source);
    // Of a profile that was cut off, only this tells that it can't be used.
    const std::unique_ptr<void, void (*)(cmsHTRANSFORM)> same(
        MakeTransform(route, LayoutOf(source->GetPixelFormat())), cmsDeleteTransform);
    return same ? source : CDIBPtr();
}

CDIBPtr ConvertDIBBetweenProfiles(const CDIBPtr& source, const QString& fromPath, const QString& toPath, int intent)
{
    const auto from = ReadWholeFile(fromPath), to = ReadWholeFile(toPath);
    return from && to ? ConvertDIBBetweenProfiles(source, {*from, *to, {}, intent}) : CDIBPtr();
}

} // namespace orv
