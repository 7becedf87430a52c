// CD2DEffectDenoise: removes a sensor's noise, that of brightness and that of colour apart, fine grain and blotches.
//
// Inputs 1 and 2, if set, are grey masks: how much of the change in brightness and in colour each pixel gets.
// The full and the half size are denoised with each tile; the coarser levels once, on a copy of a quarter the size.
#pragma once

#include "Common/PImage/Effects/Detail/CSurroundEffect.h"

namespace orv {

class CD2DEffectDenoise : public CSurroundEffect {
public:
    // The numbers stand in layered files.
    enum class Method { LocalStatistics = 0, NonLocalMeans = 1, Frequencies = 2 };

    void SetLumaSigma(float sigma) { m_luma.sigma = ClampProperty(sigma, 0, 1); }
    void SetColorSigma(float sigma) { m_colour.sigma = ClampProperty(sigma, 0, 1); }
    void SetLumaStrength(float strength) { m_luma.strength = ClampProperty(strength, 0, 1); }
    void SetColorStrength(float strength) { m_colour.strength = ClampProperty(strength, 0, 1); }
    void SetNoiseRange(float range) { m_noiseRange = ClampProperty(range, 0, 1); } // how far into the lights it goes
    void SetNoiseScale(float scale) { m_noiseScale = ClampProperty(scale, 0, 1); } // how coarse it is
    void SetScale(float scale) { m_scale = ClampProperty(scale, 0, 1); }           // of the rendering
    void SetMethod(Method method) { m_method = method; }

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    struct Amount {
        float sigma = 0.5F, strength = 1;
        [[nodiscard]] bool IsNeutral() const { return sigma == 0 || strength == 0; }
    };

    [[nodiscard]] bool Prepare(const Progress& progress) override;
    [[nodiscard]] const Amount& AmountOf(size_t channel) const { return channel == 0 ? m_luma : m_colour; }
    [[nodiscard]] bool IsNeutral() const { return m_scale == 0 || (m_luma.IsNeutral() && m_colour.IsNeutral()); }

    [[nodiscard]] CPlane DenoiseLevel(
        size_t channel, int level, const CPlane& noisy, const CPlane& luma, const QRect& area) const;
    [[nodiscard]] CPlane DenoiseCoarse(size_t channel, int level, const CPlane& noisy, const CPlane& luma) const;
    [[nodiscard]] CPlane DenoiseFine(size_t channel, const CPlane& noisy, const CPlane& luma, const QRect& area) const;

    Amount m_luma, m_colour;
    float m_noiseRange = 0.5F, m_noiseScale = 0.5F, m_scale = 1;
    Method m_method = Method::Frequencies;

    Planes m_cleanQuarter; // Y, Cb, Cr
};

} // namespace orv
