// CMirellColorButton: shows a colour. Pressing it opens the colour dialog; its arrow, or the Down key, drops down a
// field of colours whose changes count at once (Escape takes them back). In the wizards, which colour texts and
// grounds, pressing it drops down the colours that were used last.
#pragma once

#include <QPushButton>

class CMirellColorButton : public QPushButton {
    Q_OBJECT
public:
    // The name says what is coloured. An invalid colour is "no colour".
    CMirellColorButton(const QString& name, const QColor& colour, QWidget* parent = nullptr);

    void SetColor(const QColor& colour); // without news
    void SetColorAndNotify(const QColor& colour);
    [[nodiscard]] QColor GetColor() const { return m_colour; }

    void SetAutomatic(const QColor& colour, const QString& label = {}); // what is shown for "no colour"
    void UseHuePopup() { m_picksHue = true; }                           // only the hue is chosen, and without a dialog
    void UseRecentColors() { m_offersRecent = true; }
    void ShowPopup();

    QSize sizeHint() const override;

Q_SIGNALS:
    void ColorChanged(const QColor& colour);
    void EditEnded(); // dialog or pop-up has closed with another colour: one step to undo

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QColor ShownColor() const { return m_colour.isValid() ? m_colour : m_automatic; }
    void Pick();
    void PickInDialog();

    QColor m_colour, m_automatic;
    QString m_label;
    bool m_picksHue = false, m_offersRecent = false;
};
