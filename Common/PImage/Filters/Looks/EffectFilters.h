// Filters that are one effect of the adjustment layers, run over a whole picture.
#pragma once

#include "Common/PImage/Effects/CPixelEffect.h"
#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"

namespace orv {

// The effects, for those who render a part of a picture or several in a row.
[[nodiscard]] std::shared_ptr<CPixelEffect> MakeEffect(const CAddSolidColorParams& params);
[[nodiscard]] std::shared_ptr<CPixelEffect> MakeEffect(const CDehazeParams& params);
[[nodiscard]] std::shared_ptr<CPixelEffect> MakeEffect(const CSkinTuneParams& params);
[[nodiscard]] std::shared_ptr<CPixelEffect> MakeEffect(const CColorLUTParams& params);
[[nodiscard]] std::shared_ptr<CPixelEffect> MakeEffect(const CPhotoEffectParams& params);

template<typename Params, int NameID>
class CEffectFilter : public CImageFilter {
public:
    CEffectFilter()
        : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
    {
    }
    [[nodiscard]] int GetNameID() const override { return NameID; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override
    {
        if (source->GetBitCount() < 24)
            return {};
        const std::shared_ptr<CPixelEffect> effect = MakeEffect(static_cast<const Params&>(params));
        effect->SetInput(0, std::make_shared<CDIBSource>(source));
        return RenderEffectToDIB(*effect, *source, params.ProgressFunction());
    }
};

using CAddColor = CEffectFilter<CAddSolidColorParams, 8226>;
using CDehaze = CEffectFilter<CDehazeParams, 8244>;
using CSkinTune = CEffectFilter<CSkinTuneParams, 8238>;
using CColorLUT = CEffectFilter<CColorLUTParams, 8890>;
using CPhotoEffect = CEffectFilter<CPhotoEffectParams, 8240>;

} // namespace orv
