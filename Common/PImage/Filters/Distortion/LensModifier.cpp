#include "Common/PImage/Filters/Distortion/LensModifier.h"

namespace orv {

namespace {

class CLensModifier : public CLensFunModWrapper {
public:
    explicit CLensModifier(AutoLensCorrectionParams profile)
        : m_profile(std::move(profile))
    {
        if (!m_profile.m_doDistortion)
            m_profile.m_distortionModel = Distortion::None;
        SetPerChannel(m_profile.m_doTCA);
    }

    bool Prepare(QSize size) override
    {
        if (!(m_profile.m_autoScale > 0) || (m_profile.m_distortionModel == Distortion::None && !m_isPerChannel))
            return false;
        m_centre = QPointF(size.width() - 1, size.height() - 1) / 2;
        m_perPixel = m_profile.m_autoScale / std::max(std::hypot(m_centre.x(), m_centre.y()), 1.0);
        double low = 0.25, high = 2;
        for (int i = 0; i < 24; ++i) {
            m_zoom = (low + high) / 2;
            (StaysInside() ? low : high) = m_zoom;
        }
        m_zoom = low;
        return StaysInside();
    }

    void MapPixels(QPoint first, std::span<ChannelPlaces> places) const override
    {
        for (ChannelPlaces& from : places) {
            const QPointF green = Bent(first - m_centre);
            const double radius = m_isPerChannel ? RadiusOf(green) : 0;
            from = {m_centre + green * SizeOfColour(0, radius), m_centre + green,
                m_centre + green * SizeOfColour(1, radius)};
            ++first.rx();
        }
    }

    [[nodiscard]] bool IsPerChannel() const override { return m_isPerChannel; }
    void SetPerChannel(bool on) override { m_isPerChannel = on && m_profile.m_tcaModel != Fringes::None; }

private:
    using Distortion = AutoLensCorrectionParams::DistortionModel;
    using Fringes = AutoLensCorrectionParams::TCAModel;

    [[nodiscard]] double RadiusOf(QPointF place) const
    {
        return std::sqrt(QPointF::dotProduct(place, place)) * m_perPixel;
    }

    // How much farther out than an ideal lens this one draws a point.
    [[nodiscard]] double Stretch(double r) const
    {
        const auto& [a, b, c] = m_profile.m_distortionTerms;
        switch (m_profile.m_distortionModel) {
        case Distortion::Poly3:
            return 1 - a + a * r * r;
        case Distortion::Poly5:
            return 1 + (a + b * r * r) * r * r;
        case Distortion::PTLens:
            return ((a * r + b) * r + c) * r + 1 - a - b - c;
        default:
            return 1;
        }
    }

    // From the centre, both.
    [[nodiscard]] QPointF Bent(QPointF place) const
    {
        const double radius = RadiusOf(place) * m_zoom;
        double stretch = Stretch(radius);
        for (int i = 0; m_profile.m_reverse && i < 8; ++i)
            stretch = Stretch(radius / stretch);
        return place * (m_profile.m_reverse ? m_zoom / stretch : m_zoom * stretch);
    }

    // Of red (0) or blue (1), against green.
    [[nodiscard]] double SizeOfColour(size_t colour, double r) const
    {
        if (!m_isPerChannel)
            return 1;
        const auto& terms = m_profile.m_tcaTerms;
        const double size = terms[colour]
            + (m_profile.m_tcaModel == Fringes::Poly3 ? (terms[2 + colour] + terms[4 + colour] * r) * r : 0);
        return size > 0.5 && size < 2 ? (m_profile.m_reverse ? 1 / size : size) : 1;
    }

    // A quarter of the edge tells it for all.
    [[nodiscard]] bool StaysInside() const
    {
        constexpr int steps = 16;
        for (int i = 0; i <= steps; ++i)
            for (const QPointF edge :
                {QPointF(m_centre.x() * i / steps, m_centre.y()), {m_centre.x(), m_centre.y() * i / steps}})
                if (const QPointF from = Bent(edge);
                    !(from.x() >= 0 && from.y() >= 0 && from.x() <= m_centre.x() && from.y() <= m_centre.y()))
                    return false;
        return true;
    }

    AutoLensCorrectionParams m_profile;
    bool m_isPerChannel = false;
    QPointF m_centre;
    double m_perPixel = 0, m_zoom = 1;
};

} // namespace

std::shared_ptr<CLensFunModWrapper> CreateLensModifier(const AutoLensCorrectionParams& profile)
{
    return std::make_shared<CLensModifier>(profile);
}

} // namespace orv
