// CStainedGlass: uneven panes of one colour each, with lead between them.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CStainedGlassParams : CFilterParamsOf<CStainedGlassParams> {
    int m_chunkSize = 35; // thousandths of the width and of the height
    int m_randomSeed = 1;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"ChunkSize", m_chunkSize, 0, 1000}, {"RandomSeed", m_randomSeed}};
    }
};

class CStainedGlass : public CImageFilter {
public:
    CStainedGlass();
    [[nodiscard]] int GetNameID() const override { return 8189; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
