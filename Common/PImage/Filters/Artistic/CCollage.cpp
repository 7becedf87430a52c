#include "Common/PImage/Filters/Artistic/CCollage.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

struct Print {
    float x, y, cosine, sine; // its centre, and how it is turned
};

// What shows of each at the pixels of a row, as prints are laid in from the topmost down.
struct Shares {
    std::vector<float> beneath, photo, paper;
};

class CHeap {
public:
    CHeap(const CDIB& picture, const CCollageParams& wanted)
        : m_halfWidth(float(picture.GetDiagonal() * (wanted.m_photoSize * 0.003 + 0.05) / 2))
        , m_halfHeight(1.2F * m_halfWidth)
        , m_frame(std::max(m_halfWidth / 10, 2 * wanted.m_pixelScale))
        , m_shadowReach(float(std::max(picture.GetDiagonal() * 0.03, 1.0)))
        , m_sharpness(wanted.m_quality == 2 ? 1 : 1000)
    {
        CDice dice(wanted.m_randomSeed);
        m_prints.resize(
            size_t(std::max(int(wanted.m_numPhotos * std::pow(1.5 - wanted.m_photoSize * 0.01, 2) + 0.5), 1)));
        for (Print& print : m_prints | std::views::reverse) {
            const auto angle = float(dice.Throw(360) * Degree);
            const float cosine = std::cos(angle), sine = std::sin(angle);
            const float wide = m_halfWidth * std::abs(cosine) + m_halfHeight * std::abs(sine),
                        high = m_halfWidth * std::abs(sine) + m_halfHeight * std::abs(cosine);
            print = {float(dice.Between(wide, picture.GetWidth() - double(wide))),
                float(dice.Between(high, picture.GetHeight() - double(high))), cosine, sine};
        }
    }

    [[nodiscard]] Shares Row(int y, int width) const
    {
        Shares shares{
            std::vector<float>(size_t(width), 1), std::vector<float>(size_t(width)), std::vector<float>(size_t(width))};
        const float reach = std::hypot(m_halfWidth, m_halfHeight) + 2 * m_shadowReach;
        for (const Print& print : m_prints) {
            const float up = float(y) - print.y, wide = std::sqrt(std::max(reach * reach - up * up, 0.0F));
            const int first = std::clamp(int(print.x - wide), 0, width),
                      end = std::clamp(int(print.x + wide), 0, width);
            const float* beneath = shares.beneath.data();
            const int open
                = int(std::find_if(beneath + first, beneath + end, [](float share) { return share > 0; }) - beneath);
            Lay(*this, print, up, open, end, shares.beneath.data(), shares.photo.data(), shares.paper.data());
        }
        return shares;
    }

private:
    static void Lay(const CHeap& heap, Print print, float up, int first, int end, float* __restrict beneath,
        float* __restrict photo, float* __restrict paper)
    {
        const float halfWidth = heap.m_halfWidth, halfHeight = heap.m_halfHeight, frame = heap.m_frame,
                    reach = heap.m_shadowReach, drop = reach / 3;
        const auto within = [](float part) { return std::min(std::max(part + 0.5F, 0.0F), 1.0F); };
        const auto covered = [&, sharpness = heap.m_sharpness](float inside) { return within(inside * sharpness); };
        const auto shaded = [&](float inside) {
            const float part = within(inside / (2 * reach));
            return part * part * (3 - 2 * part);
        };
        const float dropAcross = drop * (print.cosine - print.sine), dropAlong = -drop * (print.sine + print.cosine);
        for (int x = first; x < end; ++x) {
            const float across = (float(x) - print.x) * print.cosine + up * print.sine,
                        along = up * print.cosine - (float(x) - print.x) * print.sine;
            const float inside = std::min(halfWidth - std::abs(across), halfHeight - std::abs(along));
            const float card = covered(inside),
                        window = covered(std::min(inside - frame, along + halfHeight - 2.5F * frame));
            photo[x] += beneath[x] * window;
            paper[x] += beneath[x] * (card - window);
            beneath[x] *= (1 - card)
                * (1
                    - shaded(halfWidth - std::abs(across - dropAcross))
                        * shaded(halfHeight - std::abs(along - dropAlong)));
        }
    }

    float m_halfWidth, m_halfHeight, m_frame, m_shadowReach, m_sharpness;
    std::vector<Print> m_prints; // the topmost first
};

} // namespace

CCollage::CCollage()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CCollage::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CCollageParams>(params);
    const CHeap heap(*source, wanted);
    const int most = MostOf(*source);
    return MapPixels(*source, params, [&](int y) {
        return [most, table = ToRgb(wanted.m_bgColor, most), shares = heap.Row(y, source->GetWidth())](
                   int x, Rgb colour) {
            const auto mixed = [&, i = size_t(x)](int own, int ground) {
                return Saturate(
                    float(own) * shares.photo[i] + float(most) * shares.paper[i] + float(ground) * shares.beneath[i],
                    most);
            };
            return Rgb{mixed(colour.red, table.red), mixed(colour.green, table.green), mixed(colour.blue, table.blue)};
        };
    });
}

} // namespace orv
