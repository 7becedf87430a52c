#include "Common/PImage/Filters/Frames/CBorder.h"

#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Colour/CColorize.h"
#include "Common/PImage/Filters/Edges/CEmboss.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Scaling.h"

namespace orv {

namespace {

// Of a mask; black around it.
CDIBPtr Placed(const CDIBPtr& mask, QSize size, QPoint at)
{
    const CDIBPtr placed = mask ? FilledGray(size, 0) : mask;
    if (placed)
        IP_CopyRect(mask, mask->GetRect(), placed, at);
    return placed;
}

CDIBPtr Padded(const CDIBPtr& mask, int by)
{
    return mask ? Placed(mask, mask->GetSize() + QSize(2 * by, 2 * by), {by, by}) : mask;
}

CDIBPtr Cut(const CDIBPtr& picture, const QRect& part)
{
    CCropParams crop;
    crop.m_cropRect = part;
    return CCrop().Apply(picture, crop);
}

// The alpha is laid on like a colour: the card is opaque, and the picture keeps its own.
bool LayOn(
    const CDIBPtr& card, const CDIBPtr& layer, const CDIBPtr& mask, QPoint at, int opacity, const Progress& progress)
{
    const CDIBPtr weights = mask && card->Is16BitPerChannel() ? IP_ConvertPixelFormat(mask, FormatGray16) : mask;
    return layer && weights
        && BlendImageOnto(card, {}, layer, weights,
            {.alphaChannelBlend = AlphaChannelBlend::AllChannels, .addPoint = at, .opacity = opacity}, progress);
}

class CCard {
public:
    CCard(const CDIBPtr& source, const CBorderParams& wanted)
        : m_source(source)
        , m_wanted(wanted)
        , m_size(source->GetSize())
        , m_cardSize(CBorder::GetBorderedSize(m_size, wanted))
    {
        const QMargins margins = CBorder::GetMargins(m_size, wanted);
        m_origin = {margins.left(), margins.top()};
    }

    [[nodiscard]] int Length(int amount, double unit) const
    {
        return std::max(int(amount * std::min(m_size.width(), m_size.height()) * unit), 1);
    }
    [[nodiscard]] int EdgeWidth() const { return Length(m_wanted.m_edgeBlur, 0.004); }

    bool FillBackground()
    {
        m_tint = m_wanted.m_background;
        m_pCard = FilledLike(m_source, m_cardSize, m_tint);
        const CDIBPtr& texture = m_wanted.m_pTextureDIB;
        if (!m_pCard || !m_wanted.m_useTexture)
            return bool(m_pCard);
        if (!texture)
            return false;
        const double scale = m_wanted.m_imageSize.isEmpty() ? m_wanted.m_pixelScale
                                                            : double(m_size.width()) / m_wanted.m_imageSize.width();
        const CDIBPtr flat = IP_ConvertPixelFormat(texture, FormatBGR24),
                      dot = flat ? IP_Resize(flat, {1, 1}, ResizeKind::Average) : flat;
        const CDIBPtr sized = dot && std::abs(1 - scale) > 0.05
            ? IP_Resample(flat, (flat->GetSize() * std::min(scale, 16.0)).expandedTo({1, 1}))
            : flat;
        const CDIBPtr tile = sized && dot ? IP_ConvertPixelFormat(sized, m_pCard->GetPixelFormat()) : CDIBPtr();
        if (!tile)
            return false;
        m_tint = dot->GetPixel(0, 0);
        for (int y = 0; y < m_cardSize.height(); y += tile->GetHeight())
            for (int x = 0; x < m_cardSize.width(); x += tile->GetWidth())
                IP_CopyRect(tile, tile->GetRect(), m_pCard, {x, y});
        return true;
    }

    // Of the picture's size.
    [[nodiscard]] CDIBPtr SharpShape(int inset) const
    {
        if (m_wanted.m_useEdgeShape) {
            const CDIBPtr shape = Gray8Of(m_wanted.m_pEdgeDIB);
            return shape ? IP_Resample(shape, m_size, IPR_BICUBIC) : shape;
        }
        const QSize inner = m_size - QSize(2 * inset, 2 * inset);
        return inner.isEmpty() ? FilledGray(m_size, 0) : Placed(FilledGray(inner, 255), m_size, {inset, inset});
    }

    // Larger by the edge's width all round.
    [[nodiscard]] CDIBPtr SoftShape(const Progress& progress) const
    {
        const bool isSoft = m_wanted.m_edgeBlur > 0;
        const CDIBPtr shape = Padded(SharpShape(isSoft ? EdgeWidth() : 0), EdgeWidth());
        return isSoft ? BlurredWhole(shape, EdgeWidth(), progress) : shape;
    }

    [[nodiscard]] int ShadowRadius() const { return Length(m_wanted.m_dropShadowBlur, 0.002); }

    bool DrawShadow(const CDIBPtr& shadow)
    {
        const double distance = (m_size.width() + m_size.height()) * m_wanted.m_dropShadowDistance * 0.05,
                     angle = (m_wanted.m_dropShadowAngle - 90) * Degree;
        const QPoint at = m_origin + QPoint(int(-std::sin(angle) * distance), int(std::cos(angle) * distance))
            - QPoint(1, 1) * (EdgeWidth() + ShadowRadius());
        return shadow
            && LayOn(m_pCard, FilledLike(m_pCard, shadow->GetSize(), {}), shadow, at, m_wanted.m_dropShadowOpacity,
                PartOf(m_wanted, 0.6, 0.8));
    }

    [[nodiscard]] int BevelRadius() const { return Length(m_wanted.m_bevelSize, 0.001); }

    // `hill` is the blurred shape, larger by the bevel's radius all round. Answers where the picture shows: on its top.
    [[nodiscard]] CDIBPtr DrawBevel(const CDIBPtr& shape, const CDIBPtr& hill)
    {
        auto light = StepOf<CEmbossParams>(m_wanted, 0.5, 0.6);
        light.m_azimuth = m_wanted.m_dropShadowAngle;
        light.m_elevation = std::clamp(int((m_wanted.m_dropShadowDistance - 0.1) * 100), 0, 100);
        light.m_weight
            = qRound(float(m_wanted.m_bevelStrength) * m_wanted.m_pixelScale); // a preview's slope is steeper
        const QRect inner(QPoint(BevelRadius(), BevelRadius()), m_size);
        CDIBPtr relief = Cut(CEmboss().Apply(hill, light), inner);
        if (m_wanted.m_coloredBevel) {
            const Hsl tone = RGBToHSL(ToRgb(m_tint), 255);
            auto tint = StepOf<CColorizeParams>(m_wanted, 0.6, 0.7);
            tint.m_hue = int(tone.hue * 100);
            tint.m_saturation = int(tone.saturation * 100);
            relief = CColorize().Apply(relief, tint);
        }
        const CDIBPtr heights = Cut(hill, inner);
        if (!heights || !LayOn(m_pCard, relief, shape, m_origin, 100, PartOf(m_wanted, 0.7, 0.8)))
            return {};
        return MakeRows(*heights, ProgressOnly(), [&](int y, uint8_t* to) {
            std::transform(heights->GetScanLine(y), heights->GetScanLine(y) + m_size.width(), to,
                [](uint8_t height) { return height >= 254 ? 255 : 0; });
        });
    }

    [[nodiscard]] CDIBPtr WithPicture(const CDIBPtr& mask)
    {
        return LayOn(m_pCard, m_source, mask, m_origin, 100, PartOf(m_wanted, 0.8, 1)) ? m_pCard : CDIBPtr();
    }

private:
    const CDIBPtr& m_source;
    const CBorderParams& m_wanted;
    QSize m_size, m_cardSize;
    QPoint m_origin; // of the picture, from the top left
    CDIBPtr m_pCard;
    ColorQuad m_tint;
};

} // namespace

QMargins CBorder::GetMargins(QSize size, const CBorderParams& params)
{
    const auto pixels
        = [&](int margin) { return int(std::clamp(margin, 0, 10000) * 0.000165 * (size.width() + size.height())); };
    return {pixels(params.m_leftMargin), pixels(params.m_topMargin), pixels(params.m_rightMargin),
        pixels(params.m_bottomMargin)};
}

CBorder::CBorder()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

QSize CBorder::GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const
{
    return GetBorderedSize(source->GetSize(), static_cast<const CBorderParams&>(params));
}

CDIBPtr CBorder::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CBorderParams>(params);
    CCard card(source, wanted);
    if (source->GetBitCount() < 24 || !card.FillBackground())
        return {};
    // The masks don't depend on the picture's pixels.
    const auto kept = [&, maker = wanted.m_useEdgeShape ? wanted.m_pEdgeDIB : CDIBPtr()](
                          std::string_view name, int length, const std::function<CDIBPtr()>& make) {
        return Intermediate(maker, name,
            {double(wanted.m_useEdgeShape), double(source->GetWidth()), double(source->GetHeight()),
                double(wanted.m_edgeBlur), double(length)},
            make);
    };
    if (wanted.m_borderMode == BorderMode::Bevel) {
        const CDIBPtr shape = kept("shape", 0, [&] { return card.SharpShape(0); });
        const int radius = card.BevelRadius();
        return card.WithPicture(card.DrawBevel(shape, kept("hill", radius, [&] {
            return BlurredWhole(Padded(shape, radius), radius, PartOf(params, 0.1, 0.5));
        })));
    }
    const CDIBPtr shape = kept("edge", 0, [&] { return card.SoftShape(PartOf(params, 0.1, 0.3)); });
    const int radius = card.ShadowRadius();
    if (wanted.m_borderMode == BorderMode::DropShadow && !card.DrawShadow(kept("shadow", radius, [&] {
            return BlurredWhole(Padded(shape, radius), radius, PartOf(params, 0.3, 0.6));
        })))
        return {};
    return card.WithPicture(Cut(shape, {QPoint(card.EdgeWidth(), card.EdgeWidth()), source->GetSize()}));
}

} // namespace orv
