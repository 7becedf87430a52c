// CSobel: a picture of the edges, bright where a channel changes fast. Its border is black.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSobelParams : CFilterParamsOf<CSobelParams> {
    int m_spacing = 0; // pixels between neighbours; 0: as many as the picture's size asks for

    [[nodiscard]] FieldList Fields() override { return {Unstored(m_spacing)}; }
};

class CSobel : public CImageFilter {
public:
    CSobel();
    [[nodiscard]] int GetNameID() const override { return 8167; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
