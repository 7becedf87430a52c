// CFreeAngleRotate: turns a picture by any angle, onto a canvas that holds all of it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Pixels/CSampler.h"

#include <span>

namespace orv {

struct CFreeAngleRotateParams : CFilterParamsOf<CFreeAngleRotateParams> {
    double m_angle = 0; // degrees, clockwise
    Interpolation m_interpolation = Interpolation::Bicubic;
    ColorQuad m_backgroundColor;
    bool m_transparentBackground = false;
    bool m_blendEdges = false; // the picture fades into the background (bicubic only)
    // For a piece of a large picture: its size, and where the source lies in it. All count from the top left.
    bool m_usePieceOfSource = false;
    QRect m_sourceRect;
    QSize m_virtualSourceSize;
    bool m_useOutputRect = false; // only this part of the turned picture is made
    QRect m_outputRect;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Angle", m_angle, -3600, 3600}, Unstored(m_interpolation), {"Color", m_backgroundColor},
            {"Transparent", m_transparentBackground}, Unstored(m_blendEdges), Unstored(m_usePieceOfSource),
            Unstored(m_sourceRect), Unstored(m_virtualSourceSize), Unstored(m_useOutputRect), Unstored(m_outputRect)};
    }
};

class CFreeAngleRotate : public CImageFilter {
public:
    CFreeAngleRotate();
    [[nodiscard]] int GetNameID() const override { return 8151; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

[[nodiscard]] QSize GetRotatedSize(QSize size, double degrees);
// Points of a picture of this size to their places in the turned one, counted from the top left.
void RotatePointsForAngle(QSize size, double degrees, std::span<QPoint> points);

} // namespace orv
