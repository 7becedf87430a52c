// CCrop: cuts a rectangle out of a picture of any format, to the bit.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CCropParams : CFilterParamsOf<CCropParams> {
    QRect m_cropRect; // counted from the top left; it must lie inside the picture

    [[nodiscard]] auto Settings() const { return std::tie(m_cropRect); }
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
