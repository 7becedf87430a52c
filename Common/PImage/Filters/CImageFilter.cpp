#include "Common/PImage/Filters/CImageFilter.h"

#include "Common/PImage/Alpha.h"
#include "Common/PImage/ConversionPlan.h"
#include "Common/PImage/Convert.h"

#include <algorithm>
#include <new>

namespace orv {

CDIBPtr CImageFilter::Apply(const CDIBPtr& source, const CFilterParams& params)
{
    if (source.IsEmpty())
        return {};
    try {
        const PixelFormat format = source->GetPixelFormat();
        const bool isConverted = !SupportsFormat(format, params);
        if (isConverted && !params.m_convertFormat)
            return {};
        const CDIBPtr work = isConverted ? ConvertToSupportedFormat(source, params) : source;
        CDIBPtr result = work ? Run(work, params) : CDIBPtr();
        if (m_alphaMode == AlphaMode::None)
            return result;
        if (result && isConverted)
            result = IP_ConvertPixelFormat(result, format);
        if (result.IsEmpty())
            return {};
        if (source->HasAlpha() && !(work->HasAlpha() && HandlesAlpha(params)))
            RestoreAlpha(source, result, params);
        result->AddFlags(source->GetFlags());
        return result;
    } catch (const std::bad_alloc&) {
        return {};
    }
}

QSize CImageFilter::GetOutputSize(const CDIBPtr& source, const CFilterParams& /*params*/) const
{
    return source->GetSize();
}

bool CImageFilter::SupportsFormat(PixelFormat format, const CFilterParams& /*params*/) const
{
    return std::ranges::find(m_formats, format) != m_formats.end();
}

bool CImageFilter::HandlesAlpha(const CFilterParams& params) const
{
    return SupportsFormat(FormatBGRA32, params) || SupportsFormat(FormatRGBA64, params);
}

CDIBPtr CImageFilter::ConvertToSupportedFormat(const CDIBPtr& source, const CFilterParams& params) const
{
    std::vector<PixelFormat> formats = m_formats;
    std::erase_if(formats, [&](PixelFormat format) { return !SupportsFormat(format, params); });
    return IP_ConvertPixelFormat(source, IP_ChooseBestPixelFormat(source->GetPixelFormat(), formats));
}

void CImageFilter::RestoreAlpha(const CDIBPtr& source, const CDIBPtr& result, const CFilterParams& params)
{
    switch (m_alphaMode) {
    case AlphaMode::Copy:
        IP_CopyAlpha(source, result);
        break;
    case AlphaMode::Filter:
        FilterAlphaChannel(source, result, params);
        break;
    case AlphaMode::Opaque:
        IP_SetConstantAlpha(result, 1);
        break;
    case AlphaMode::None:
        break;
    }
}

bool CImageFilter::FilterAlphaChannel(const CDIBPtr& source, const CDIBPtr& result, const CFilterParams& params)
{
    CDIBPtr alpha = IP_ExtractAlpha(source);
    if (alpha && !SupportsFormat(alpha->GetPixelFormat(), params))
        alpha = ConvertToSupportedFormat(alpha, params);
    const std::unique_ptr<CFilterParams> opaque = params.Clone();
    opaque->SetNumber("Color", 0xFFFFFF); // what moved pixels uncover has a colour: it is no hole
    if (alpha)
        alpha = Run(alpha, *opaque);
    if (alpha && !alpha->IsGrayscale())
        alpha = IP_ConvertPixelFormat(alpha, result->Is16BitPerChannel() ? FormatGray16 : FormatGray8);
    return IP_SetAlphaFromGray(alpha, result);
}

void CImageFilter::EnableCaching(bool on)
{
    m_isCaching = on;
    if (!on)
        FreeCaches();
}

void CImageFilter::FreeCaches()
{
    m_cache.clear();
    m_named.clear();
}

CDIBPtr CImageFilter::Intermediate(const CDIBPtr& source, std::string_view name, const std::vector<double>& numbers,
    const std::function<CDIBPtr()>& make)
{
    if (const auto kept = m_named.find(name); kept != m_named.end()) {
        if (kept->second.source == source && kept->second.numbers == numbers)
            return kept->second.result;
        m_named.erase(kept);
    }
    CDIBPtr result = make();
    if (result && m_isCaching)
        m_named[name] = {source, numbers, result};
    return result;
}

CDIBPtr CImageFilter::Intermediate(const CDIBPtr& source, CImageFilter& filter, const CFilterParams& params)
{
    // Results of another source would never be asked for again.
    std::erase_if(m_cache, [&](const CachedResult& kept) { return !(kept.source == source); });
    for (const CachedResult& kept : m_cache)
        if (kept.params->IsEqual(&params))
            return kept.result;
    // One of each kind: a slider that is dragged would otherwise leave a picture for each of its places.
    std::erase_if(m_cache, [&](const CachedResult& kept) {
        const CFilterParams& earlier = *kept.params;
        return typeid(earlier) == typeid(params);
    });
    CDIBPtr result = filter.Apply(source, params);
    if (result && m_isCaching)
        m_cache.push_back({source, params.Clone(), result});
    return result;
}

} // namespace orv
