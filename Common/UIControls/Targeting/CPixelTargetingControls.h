// CPixelTargetingControls: chooses pixels by their tone, their colour or by being skin, and shows the mask that gives.
//
// Tones are chosen by five levels or as a range, colours by eight bands or on a wheel. The mask that is shown is made
// of a reduced picture, on a worker. A click on it moves the range or the wheel to the pixel there.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Targeting/PixelTargetingMaskParams.h"
#include "Common/Threads/CancellableTaskRunner.h"

#include <QWidget>

class CBrightnessSelector;
class CColorWheelControl;
class CMirellSpinControlAndSlider;
class QCheckBox;
class QComboBox;
class QTabWidget;

class CPixelTargetingControls : public QWidget {
    Q_OBJECT

public:
    explicit CPixelTargetingControls(const QString& title, QWidget* parent = nullptr);
    ~CPixelTargetingControls() override;

    void SetImage(const orv::CDIBPtr& image);                          // without one no mask is shown
    void ApplySettings(const orv::PixelTargetingMaskParams& settings); // without news
    [[nodiscard]] orv::PixelTargetingMaskParams GetSettings() const;

    // The box by which a person asks to see the mask at work in the picture; its owner does that.
    void ShowOptionControls(bool show);
    void SetOption(bool isOn);
    [[nodiscard]] bool IsOptionChecked() const;

Q_SIGNALS:
    void SettingsChanged();
    void MaskPreviewed(const orv::CDIBPtr& reducedMask); // also when the box is switched

private:
    using Row = CMirellSpinControlAndSlider;
    class Preview;
    struct Source;

    QWidget* MakeTonePage();
    QWidget* MakeColourPage();
    QWidget* MakePage(QComboBox* way, const QStringList& ways, QWidget* first, QWidget* second);
    Row* MakeRow(const QString& caption, int least, int greatest, int standard);
    Row* MakeLevel(const QString& name, const std::string& theme);
    void AimAt(const QColor& colour);
    void OnChanged();
    void MakeMask();

    Preview* m_preview;
    QTabWidget* m_tabs;
    QComboBox *m_toneWay, *m_colourWay;
    std::array<Row*, 5> m_tones{};
    std::array<Row*, 8> m_colours{};
    CBrightnessSelector* m_range;
    CColorWheelControl* m_wheel;
    Row *m_sensitivity = nullptr, *m_radius = nullptr, *m_skin = nullptr, *m_smoothness = nullptr;
    QCheckBox *m_invert, *m_option;

    std::shared_ptr<Source> m_pSource;
    orv::CDIBPtr m_mask;
    bool m_isMaking = false, m_isOutdated = false;
    orv::CancellableTaskRunner m_runner; // last: its tasks post to this object
};
