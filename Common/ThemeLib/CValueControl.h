// CValueControl: base of every control that shows one number: sliders, zoom, brightness, angles.
//
// It keeps range, step and default value, snaps to steps, handles the keys and tells screen readers the value.
// A derived control adds its painting, and calls SetValueByUser from its mouse handlers.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

class CValueControl : public CThemedControl {
    Q_OBJECT

public:
    explicit CValueControl(QWidget* parent = nullptr);

    // Sets the value to the default. Page keys move by ten steps, unless told otherwise.
    void SetRange(double least, double greatest, double standard = 0, double step = 1);
    void SetPageStep(double pageStep) { m_pageStep = pageStep; }

    // Announces nothing: only what the user does is news.
    void SetValue(double value);
    [[nodiscard]] double GetValue() const { return m_value; }
    [[nodiscard]] double Least() const { return m_least; }
    [[nodiscard]] double Greatest() const { return m_greatest; }
    [[nodiscard]] double Standard() const { return m_standard; }
    [[nodiscard]] double Step() const { return m_step; }
    [[nodiscard]] virtual QString GetValueText() const; // as a screen reader says it

Q_SIGNALS:
    void ValueChanging(double value); // while the mouse drags
    void ValueChanged(double value);  // when the value has settled

protected:
    enum class Settled { No, Yes };
    void SetValueByUser(double value, Settled settled);

    // The value's place between the ends of the range, 0 to 1; a logarithmic control maps otherwise.
    [[nodiscard]] virtual double ShareOf(double value) const;
    [[nodiscard]] virtual double ValueAt(double share) const;

    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override; // back to the default

private:
    [[nodiscard]] double Snap(double value) const;

    double m_least = 0;
    double m_greatest = 100;
    double m_standard = 0;
    double m_step = 1;
    double m_pageStep = 10;
    double m_value = 0;
    bool m_changing = false; // told as changing, not yet as changed
};
