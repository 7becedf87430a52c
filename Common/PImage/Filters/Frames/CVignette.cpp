#include "Common/PImage/Filters/Frames/CVignette.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Artistic/CDauber.h"
#include "Common/PImage/Filters/Artistic/CPixelate.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Blur/CRadialBlur.h"
#include "Common/PImage/Filters/Blur/CZoomBlur.h"
#include "Common/PImage/Filters/Colour/CHSL.h"
#include "Common/PImage/Filters/Distortion/CRadialWaves.h"
#include "Common/PImage/Filters/Distortion/CRipple.h"
#include "Common/PImage/Filters/Edges/CCrayonDrawing.h"
#include "Common/PImage/Filters/Edges/CGlowingEdges.h"
#include "Common/PImage/Filters/Edges/CSobel.h"
#include "Common/PImage/Filters/Looks/COld.h"
#include "Common/PImage/Filters/Nature/CClouds.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/MaskPainter.h"

namespace orv {

namespace {

struct Shape {
    Shape(const CDIB& picture, const CVignetteParams& wanted)
        : feather(wanted.m_transitionRadius * 0.0005 * picture.GetDiagonal())
        , isRound(wanted.m_round)
    {
        const double side = wanted.m_clearRadius * 0.001 * picture.GetDiagonal(),
                     longer = side * (1000 + std::abs(wanted.m_stretch)) * 0.001;
        box.setSize(wanted.m_stretch < 0 ? QSizeF(longer, side) : QSizeF(side, longer));
        box.moveCenter(PlaceIn(picture, wanted.m_horizontalPos, wanted.m_verticalPos));
    }

    void Draw(CMaskPainter& painter, double grown = 0) const
    {
        const QRectF drawn = box.adjusted(-grown, -grown, grown, grown);
        if (drawn.isValid())
            isRound ? painter->drawEllipse(drawn) : painter->drawRect(drawn);
    }

    QRectF box;
    double feather;
    bool isRound;
};

// How much of the picture shows. A wide feather is made small and enlarged: it has no detail.
class CShapeMask {
public:
    CShapeMask(const Shape& shape, QSize size, const Progress& progress)
        : m_width(size.width())
        , m_step(std::max(int(shape.feather / 24), 1))
        , m_margin(int(shape.feather / m_step) + 2)
    {
        const CDIBPtr sharp
            = FilledGray(QSize(size.width() / m_step, size.height() / m_step) + QSize(2, 2) * (m_margin + 1), 0);
        if (!sharp)
            return;
        {
            CMaskPainter painter(*sharp);
            painter->translate(m_margin + 0.5, m_margin + 0.5);
            painter->scale(1.0 / m_step, 1.0 / m_step);
            shape.Draw(painter);
        }
        m_pMask = Blurred(IP_ConvertPixelFormat(sharp, FormatGray16), shape.feather / m_step, progress);
    }

    explicit operator bool() const { return bool(m_pMask); }

    [[nodiscard]] std::vector<float> Row(int y) const
    {
        const uint16_t *below = RowOf<uint16_t>(*m_pMask, y / m_step + m_margin) + m_margin,
                       *above = RowOf<uint16_t>(*m_pMask, y / m_step + m_margin + 1) + m_margin;
        const auto at = [&, part = float(y % m_step) / float(m_step)](int column) {
            return (float(below[column]) + float(above[column] - below[column]) * part) / 65535;
        };
        std::vector<float> row(size_t(m_width + m_step));
        float* to = row.data();
        for (int column = 0; column * m_step < m_width; ++column) {
            const float first = at(column), rise = (at(column + 1) - first) / float(m_step);
            for (int i = 0; i < m_step; ++i)
                *to++ = first + rise * float(i);
        }
        return row;
    }

private:
    int m_width, m_step, m_margin;
    CDIBPtr m_pMask;
};

// Two soft lines, where the feather begins and ends.
CDIBPtr MakeOutline(const Shape& shape, QSize size)
{
    const CDIBPtr lines = FilledGray(size, 0);
    if (lines) {
        CMaskPainter painter(*lines);
        painter->setBrush(Qt::NoBrush);
        painter->setPen(Qt::white);
        shape.Draw(painter, shape.feather / 2);
        shape.Draw(painter, -shape.feather / 2);
    }
    return BlurredWhole(lines, 3);
}

} // namespace

int VignetteBlurInPixels(int percent, QSize wholePicture)
{
    return std::max(int(percent * 0.0004 * std::hypot(wholePicture.width(), wholePicture.height()) + 0.5), 1);
}

CVignette::CVignette()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CVignette::MakeBackground(const CDIBPtr& source, const CVignetteParams& wanted)
{
    // The effect with these of its settings, and the vignette's centre if it has one.
    const auto made = [&]<typename Params>(CImageFilter&& effect, Params params,
                          std::initializer_list<std::pair<std::string_view, double>> numbers) {
        params.m_progress = PartOf(wanted, 0, 0.7);
        params.m_pixelScale = wanted.m_pixelScale;
        params.SetNumber("HorizontalPos", wanted.m_horizontalPos);
        params.SetNumber("VerticalPos", wanted.m_verticalPos);
        for (const auto& [key, number] : numbers)
            params.SetNumber(key, number);
        return Intermediate(source, effect, params);
    };
    const double strength = wanted.m_setting1;
    using enum VignetteBackground;
    switch (wanted.m_operation) {
    case Color:
        break;
    case Grey:
        return made(CHSL(), CHSLParams(), {{"Saturation", -100}});
    case Blur:
        return made(CGaussianBlur(), CGaussianBlurParams(), {{"Radius", strength}, {"IntegerRadius", 1}});
    case Clouds:
        return made(CClouds(), CCloudParams(),
            {{"Octaves", 8}, {"Persistence", 0.78}, {"NoiseScale", 0.015}, {"Cover", strength}, {"Sharpness", 0.98}});
    case Edges:
        return made(CSobel(), CSobelParams(), {});
    case RadialWaves:
        return made(CRadialWaves(), CRadialWavesParams(),
            {{"Amplitude", strength}, {"Wavelength", 430}, {"LightStrength", 40}});
    case RadialBlur:
        return made(CRadialBlur(), CRadialBlurParams(), {{"Angle", strength}});
    case ZoomBlur:
        return made(CZoomBlur(), CZoomBlurParams(), {{"Intensity", strength}});
    case Crayon:
        return made(CCrayonDrawing(), CCrayonDrawingParams(), {});
    case Dauber:
        return made(CDauber(), CDauberParams(), {{"Intensity", strength}});
    case Pixelate:
        return made(CPixelate(), CPixelateParams(), {{"HorizontalWidth", strength}});
    case Old:
        return made(COld(), COldParams(), {{"Age", strength}});
    case GlowingEdges:
        return made(CGlowingEdges(), CGlowingEdgesParams(), {{"Intensity", strength}});
    case Ripple:
        return made(CRipple(), CRippleParams(), {{"Wavelength", strength}, {"UseOriginalColor", 0}});
    }
    return {};
}

CDIBPtr CVignette::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CVignetteParams>(params);
    const bool hasEffect = wanted.m_operation != VignetteBackground::Color;
    const CDIBPtr background = MakeBackground(source, wanted);
    if (source->GetBitCount() < 24 || (hasEffect && !background))
        return {};
    const Shape shape(*source, wanted);
    const CShapeMask mask(shape, source->GetSize(), PartOf(params, 0.7, 0.8));
    const CDIBPtr outline = wanted.m_outline ? MakeOutline(shape, source->GetSize()) : CDIBPtr();
    if (!mask || (wanted.m_outline && !outline))
        return {};
    return WithSamples(*source, [&]<typename Sample>(Sample) {
        constexpr int most = Sample(~0);
        return MakeRows(*source, StepOf<ProgressOnly>(params, 0.8, 1), [&](int y, uint8_t* row) {
            const int channels = source->GetChannelCount(), step = hasEffect ? channels : 0;
            std::array<Sample, 4> plain{0, 0, 0, most};
            StoreRgb(ToRgb(wanted.m_color, most), plain.data());
            const Sample *from = RowOf<Sample>(*source, y),
                         *behind = hasEffect ? RowOf<Sample>(*background, y) : plain.data();
            const uint8_t* lines = outline ? outline->GetScanLine(y) : nullptr;
            const std::vector<float> shown = mask.Row(y);
            auto* to = reinterpret_cast<Sample*>(row);
            for (size_t x = 0, width = size_t(source->GetWidth()); x < width;
                 ++x, from += channels, behind += step, to += channels) {
                const Rgb colour = Mix(LoadRgb(behind), LoadRgb(from), shown[x]);
                StoreRgb(lines ? Mix(colour, {most, most, most}, std::min(float(lines[x]) / 96, 1.0F)) : colour, to);
                if (channels == 4)
                    to[3] = wanted.m_keepsAlpha
                        ? from[3]
                        : Sample(float(behind[3]) + float(from[3] - behind[3]) * shown[x] + 0.5F);
            }
        });
    });
}

} // namespace orv
