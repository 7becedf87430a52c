// CLayerPaletteAdjustmentLayerSettings: the controls of one kind of adjustment layer.
//
// They keep no values of their own. A control changes the layer by Apply, and whenever the layer has other settings,
// also by undo, what was given to OnShow runs. SettingsWindows.cpp says which window a kind has.
#pragma once

#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/ImageHistogram.h"
#include "Common/ZozuDez/Layers/LiveControls.h"
#include "Common/ZozuDez/Layers/Settings/CPictureProbe.h"

class QComboBox;

namespace orv {

// A slider for one number of the settings.
struct SliderField {
    QStringView key;
    int label, least, greatest;
    int stepsInOne = 1; // 100 where the settings hold 0 to 1
    TrackGradient track = TrackGradient::None;
};

class CLayerPaletteAdjustmentLayerSettings : public QWidget {
public:
    CLayerPaletteAdjustmentLayerSettings(CEditMgr& session, AdjustmentType type);

    [[nodiscard]] AdjustmentType GetType() const { return m_pDefaults->GetAdjustmentLayerType(); }
    void UpdateFromSettings(uint64_t layer, std::shared_ptr<const CAdjustmentLayerSettings> settings);
    void Reset(); // to the values of a new layer

    // Of what lies below the layer.
    [[nodiscard]] bool NeedsHistogram() const { return m_needsHistogram; }
    void SetHistogram(const ImageHistogram& histogram);

    // For those who build a window

    [[nodiscard]] CEditMgr& Session() const { return m_session; }
    template<typename Kind = CAdjustmentLayerSettings>
    [[nodiscard]] const Kind& Settings() const
    {
        return static_cast<const Kind&>(*m_pSettings);
    }
    [[nodiscard]] double ValueOf(QStringView key) const { return m_pSettings->GetValue(key).value_or(0); }

    // `change` gets a copy of the layer's settings.
    template<typename Kind>
    void Apply(const std::function<void(Kind&)>& change)
    {
        Change([&](CAdjustmentLayerSettings& settings) { change(static_cast<Kind&>(settings)); });
    }
    void ApplyValue(QStringView key, double value);
    void EndEdit(); // of a drag: what follows is another step
    void OnShow(std::function<void()> show) { m_shows.push_back(std::move(show)); }
    void OnEveryChange(std::function<void(CAdjustmentLayerSettings&)> finish) { m_finish = std::move(finish); }

    void Add(QWidget* control, int gapAbove = 0);
    SliderRow* AddSlider(const SliderField& field);
    [[nodiscard]] CPictureProbe* MakeProbe(CPictureProbe::Kind kind, const QString& tip);

    // For windows with a channel, "CurrentChannel", and the histogram of it.
    [[nodiscard]] QComboBox* MakeChannelChoice();
    [[nodiscard]] AdjustmentChannel GetChannel() const;
    [[nodiscard]] ImageHistogram::Channel GetHistogramChannel() const;
    [[nodiscard]] const ImageHistogram& GetHistogram() const { return m_histogram; }

private:
    void Change(const std::function<void(CAdjustmentLayerSettings&)>& change);
    void Commit(const CAdjustmentLayerSettings& settings);
    void Show();

    CEditMgr& m_session;
    const std::shared_ptr<const CAdjustmentLayerSettings> m_pDefaults;
    std::shared_ptr<const CAdjustmentLayerSettings> m_pSettings; // never null, and always of the window's kind
    uint64_t m_layer = 0;
    std::vector<std::function<void()>> m_shows;
    std::function<void(CAdjustmentLayerSettings&)> m_finish;
    bool m_needsHistogram = false;
    ImageHistogram m_histogram;
};

using SettingsWindow = CLayerPaletteAdjustmentLayerSettings;

} // namespace orv
