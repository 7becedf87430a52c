// CChannelMap: shows one quality of the colours as a grey picture; masks are made of it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

// Numbers as stored settings hold them.
enum class ChannelMode {
    None = 0, // gives no picture
    Red,
    Green,
    Blue,
    Hue,
    Saturation,
    Lightness,
    Cyan,
    Magenta,
    Yellow,
    Black,
    LabLightness,
    LabA,       // from green to red; middle grey is neither
    LabB,       // from blue to yellow
    LabAAmount, // how far from neither
    LabBAmount,
    Edges,
};

struct CChannelMapParams : CFilterParamsOf<CChannelMapParams> {
    ChannelMode m_channel = ChannelMode::None;

    [[nodiscard]] FieldList Fields() override { return {{"Channel", m_channel, 0, int(ChannelMode::Edges)}}; }
};

class CChannelMap : public CImageFilter {
public:
    CChannelMap();
    [[nodiscard]] int GetNameID() const override { return 8905; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
