// CMirellSpinControlAndSlider: one line of an adjustment panel - caption, slider, number.
//
// The number can be typed, and stepped with the arrow keys. It gets its box only under the pointer.
#pragma once

#include <QWidget>

class CMirellFancySlider;
class QLineEdit;

class CMirellSpinControlAndSlider : public QWidget {
    Q_OBJECT

public:
    struct Range {
        double least = 0, greatest = 100, standard = 0;
        int decimals = 0;
        QString unit = {}; // stands behind the number
    };
    CMirellSpinControlAndSlider(const QString& caption, const Range& range, QWidget* parent = nullptr);

    [[nodiscard]] CMirellFancySlider* Slider() const { return m_slider; }
    void SetValue(double value); // without news
    [[nodiscard]] double GetValue() const;

    // All lines of a panel share these columns.
    static constexpr int CaptionWidth = 92, NumberWidth = 52;

Q_SIGNALS:
    void ValueChanging(double value); // while the mouse drags
    void ValueChanged(double value);

protected:
    void changeEvent(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void ShowNumber();
    void TakeNumber();

    CMirellFancySlider* m_slider;
    QLineEdit* m_number;
    int m_decimals;
    QString m_unit;
};
