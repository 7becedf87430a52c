// CCrop: cuts a rectangle out of a picture of any format, to the bit.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/AnchorPositioningParams.h"

namespace orv {

struct CCropParams : CFilterParamsOf<CCropParams> {
    QRect m_cropRect; // counted from the top left; it must lie inside the picture
    // How a recorded crop finds its place on other pictures; the filter reads none of these.
    QRect m_fullRect;
    bool m_maintainAspectRatio = false;
    bool m_keepsImageAspect = false; // it is each picture's own then
    std::optional<AnchorPositioningParams> m_anchor;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Crop", m_cropRect}, {"Full", m_fullRect}, {"MaintainAspectRatio", m_maintainAspectRatio},
            {"AnchorPositioningParams", m_anchor}, Unstored(m_keepsImageAspect)};
    }
};

class CCrop : public CImageFilter {
public:
    CCrop();
    [[nodiscard]] int GetNameID() const override { return 8206; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
