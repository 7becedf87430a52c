// CMirellColorButton: shows a colour, and lets people choose another one when it is pressed.
#pragma once

#include <QPushButton>

class CMirellColorButton : public QPushButton {
    Q_OBJECT
public:
    CMirellColorButton(const QString& name, const QColor& colour); // the name says what is coloured

    [[nodiscard]] QColor GetColor() const { return m_colour; }

Q_SIGNALS:
    void ColorChanged();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QColor m_colour;
};
