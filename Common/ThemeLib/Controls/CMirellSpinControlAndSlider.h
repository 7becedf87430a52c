// CMirellSpinControlAndSlider: one line of an adjustment panel - caption, slider, number.
//
//     auto* row = new CMirellSpinControlAndSlider(caption, {.least = -4, .greatest = 4, .decimals = 2});
//     connect(row, &CMirellSpinControlAndSlider::ValueChanging, …);   // preview
//     connect(row, &CMirellSpinControlAndSlider::ValueChanged, …);    // settled: one step to undo
//
// The number can be typed, and stepped with the arrow keys. It gets its box only under the pointer. A right click
// brings the default back. The track's colours, its response, and news of Alt, Escape and the pointer: see Slider().
#pragma once

#include "Common/ThemeLib/Controls/CMirellFancySlider.h"

class CMirellLabel;
class QLineEdit;

class CMirellSpinControlAndSlider : public QWidget {
    Q_OBJECT

public:
    struct Range {
        double least = 0, greatest = 100, standard = 0;
        int decimals = 0;
        QString unit = {};    // stands behind the number
        double increment = 0; // of the mouse and the spin arrows, when it is coarser than the last decimal
    };
    enum class Style {
        Row,
        RowWithArrows, // for values that are counted
        RowWithoutNumber,
        Upright, // the number below, the caption as its tip: bands of an equaliser, with Slider()->SetChannel
    };
    CMirellSpinControlAndSlider(const QString& caption, const Range& range, QWidget* parent = nullptr);
    CMirellSpinControlAndSlider(const QString& caption, const Range& range, Style style, QWidget* parent = nullptr);

    [[nodiscard]] CMirellFancySlider* Slider() const { return m_slider; }
    void SetCaption(const QString& caption);
    void SetCaptionWidth(int width); // 0: no caption is seen

    // Without news.
    void SetValue(double value);
    void SetRange(const Range& range); // keeps the value, as far as it fits
    [[nodiscard]] double GetValue() const;
    [[nodiscard]] bool IsDefault() const { return m_slider->GetValue() == m_slider->Standard(); }

    // The program's own numbers for the two ends, where they aren't those that people see. All values of this class,
    // set, asked or announced, are then the program's.
    void SetReportedRange(double least, double greatest) { m_reported = {least, greatest}; }

    // All lines of a panel share these columns.
    static constexpr int CaptionWidth = 92, NumberWidth = 58;

Q_SIGNALS:
    void ValueChanging(double value); // while the mouse drags or a number is typed
    void ValueChanged(double value);

protected:
    void changeEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    QLayout* MakeArrows();
    [[nodiscard]] std::optional<double> ReadNumber() const;
    void ShowNumber();
    void FollowTyping();
    void TakeNumber();
    bool TakeKey(QKeyEvent& event);

    CMirellLabel* m_caption;
    CMirellFancySlider* m_slider;
    QLineEdit* m_number;
    int m_decimals = 0;
    QString m_unit;
    std::optional<std::pair<double, double>> m_reported;
    std::optional<double> m_beforeTyping; // while a number is being typed
};
