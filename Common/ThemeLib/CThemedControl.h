// CThemedControl: base of all controls that paint themselves.
//
// It repaints when the pointer comes or goes, when the focus, the enabled state or the theme changes, and draws
// the focus ring when the control was reached by keyboard. A derived control paints in PaintControl with the
// colours of Look.h, and has an accessible name: give it with setAccessibleName(Str(n)).
#pragma once

#include <QWidget>

class QPainter;

class CThemedControl : public QWidget {
    Q_OBJECT
public:
    explicit CThemedControl(QWidget* parent = nullptr);

    [[nodiscard]] bool IsHovered() const { return isEnabled() && underMouse(); }
    // True when the focus should be seen: the user works with the keyboard.
    [[nodiscard]] bool ShowsFocus() const;
    [[nodiscard]] virtual QString GetValueText() const { return {}; } // as a screen reader says it

protected:
    void ShowNewValue(); // repaints, and tells screen readers
    virtual void PaintControl(QPainter& painter) = 0;
    // The ring's place, in the control's coordinates; an empty one draws none.
    [[nodiscard]] virtual QRectF FocusRect() const { return rect(); }
    // For what was made from colours and is kept, such as prepared pictures.
    virtual void OnThemeChanged() { }

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
};
