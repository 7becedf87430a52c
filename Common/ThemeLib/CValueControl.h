// CValueControl: base of every control that shows one number: sliders, zoom, brightness, angles.
//
// It keeps range, step and default value, snaps to steps, handles keys and wheel and tells screen readers the value.
// A right click or a double click brings the default back. A derived control adds its painting, and calls DragTo and
// EndDrag from its mouse handlers.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

class CValueControl : public CThemedControl {
    Q_OBJECT

public:
    explicit CValueControl(QWidget* parent = nullptr);

    // Sets the value to the default. Page keys move by a tenth of the range, unless told otherwise.
    void SetRange(double least, double greatest, double standard = 0, double step = 1);
    void SetLimits(double least, double greatest); // keeps the value, as far as it fits
    void SetStandard(double standard);
    void SetPageStep(double pageStep) { m_pageStep = pageStep; }
    void SetDragStep(double dragStep) { m_dragStep = dragStep; } // the mouse gives multiples of it; keys don't
    void SetResetOnRightClick(bool resets) { m_resetsOnRightClick = resets; }

    // Announces nothing: only what the user does is news. What is no number changes nothing.
    void SetValue(double value);
    [[nodiscard]] double GetValue() const { return m_value; }
    [[nodiscard]] double Least() const { return m_least; }
    [[nodiscard]] double Greatest() const { return m_greatest; }
    [[nodiscard]] double Standard() const { return m_standard; }
    [[nodiscard]] double Step() const { return m_step; }
    [[nodiscard]] double DragStep() const { return m_dragStep; }
    [[nodiscard]] bool ResetsOnRightClick() const { return m_resetsOnRightClick; }
    [[nodiscard]] bool IsAltDown() const { return m_isAltDown; }
    [[nodiscard]] QString GetValueText() const override;

    // In the person's name: snapped to a step, and announced.
    enum class Settled { No, Yes };
    void SetValueByUser(double value, Settled settled);
    void ResetToDefault();
    void TurnWheel(const QWheelEvent& event); // also for one over the control's number

Q_SIGNALS:
    void ValueChanging(double value); // while the mouse drags or a number is typed
    void ValueChanged(double value);  // when the value has settled
    void AltChanged(bool isDown);     // for previews of what a value affects
    void EscapePressed();             // the key goes on to the window
    void PointerMoved();
    void PointerReleased();

protected:
    void DragTo(double value);
    void EndDrag() { SetValueByUser(m_value, Settled::Yes); }

    // The value's place between the ends of the range, 0 to 1; a logarithmic control maps otherwise.
    [[nodiscard]] virtual double ShareOf(double value) const;
    [[nodiscard]] virtual double ValueAt(double share) const;
    // Where the wheel leads; a dial goes round.
    [[nodiscard]] virtual double ValueAfter(double change) const { return m_value + change; }

    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    [[nodiscard]] double Snap(double value) const;
    void SetAltDown(bool isDown);

    double m_least = 0;
    double m_greatest = 100;
    double m_standard = 0;
    double m_step = 1;
    double m_pageStep = 10;
    double m_dragStep = 0; // none
    double m_value = 0;
    int m_wheelRest = 0;     // touch pads send parts of a notch
    bool m_changing = false; // told as changing, not yet as changed
    bool m_resetsOnRightClick = true;
    bool m_isAltDown = false;
};
