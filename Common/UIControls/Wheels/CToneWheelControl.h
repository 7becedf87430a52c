// CToneWheelControl: three tone wheels, for highlights, midtones and shadows, one above the other.
#pragma once

#include "Common/UIControls/Wheels/CToneWheel.h"

class CToneWheelControl : public QWidget {
    Q_OBJECT

public:
    enum Range { Shadows, Midtones, Highlights };
    using Tones = std::array<WheelTone, 3>; // by Range

    explicit CToneWheelControl(Qt::Orientation orientation = Qt::Vertical, QWidget* parent = nullptr);

    [[nodiscard]] CToneWheel* Wheel(Range range) const { return m_wheels[range]; } // for SetHue and SetMarker

    // Without news.
    void SetTones(const Tones& tones);
    void Reset() { SetTones({}); }
    [[nodiscard]] Tones GetTones() const;
    [[nodiscard]] bool IsNeutral() const;

Q_SIGNALS:
    void Changed(CToneWheelControl::Range range);
    void EditEnded(CToneWheelControl::Range range);

private:
    std::array<CToneWheel*, 3> m_wheels;
};
