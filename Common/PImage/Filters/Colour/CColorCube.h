// CColorCube: sends every colour through a function that the caller brings.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

class IColorTransform {
public:
    virtual ~IColorTransform() = default;
    // Red, green and blue of 16 bits; `from` may be `to`. Several threads call it at a time.
    virtual void Transform(const uint16_t* from, uint16_t* to) const = 0;
};

struct CColorCubeParams : CFilterParamsOf<CColorCubeParams> {
    const IColorTransform* m_pCube = nullptr; // the caller's

    [[nodiscard]] FieldList Fields() override { return {Unstored(m_pCube)}; }
};

class CColorCube : public CImageFilter {
public:
    CColorCube();
    [[nodiscard]] int GetNameID() const override { return 8239; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
