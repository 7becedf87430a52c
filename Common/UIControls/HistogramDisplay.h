// HistogramDisplay: the tones of a picture as areas, one for each channel; of two pictures when they are compared.
//
// A person may drag over a range of tones.
#pragma once

#include "Common/PImage/ImageHistogram.h"
#include "Common/ThemeLib/CThemedControl.h"

#include <array>
#include <optional>

// What a levels adjustment does to the tones, all 0 to 255.
struct LevelsCurve {
    double gamma = 1;
    int inputBlack = 0, inputWhite = 255;
    int outputBlack = 0, outputWhite = 255;
};

class HistogramDisplay : public CThemedControl {
    Q_OBJECT

public:
    explicit HistogramDisplay(QWidget* parent = nullptr);

    void SetHistogram(const orv::ImageHistogram& histogram);
    void Clear();                                       // an empty area; without data it says "No histogram"
    void SetCompared(const orv::ImageHistogram& other); // drawn behind, in darker colours; without data: none
    void SetChannels(bool red, bool green, bool blue, bool luminance);
    void SetLevels(const std::optional<LevelsCurve>& levels);
    // A strip below the tones, from black to the colour of the channel that is worked on.
    void SetStrip(std::optional<orv::ImageHistogram::Channel> channel);
    [[nodiscard]] const orv::ImageHistogram& GetHistogram() const { return m_histogram; }

    // With the keyboard, the arrows move the range and with Shift its end.
    void EnableRangeSelection(bool enable);
    [[nodiscard]] int GetSelectionStart() const { return std::min(m_from, m_to); }
    [[nodiscard]] int GetSelectionEnd() const { return std::max(m_from, m_to); }

    // For others that show tones behind something of their own.
    using Channels = std::array<bool, orv::ImageHistogram::ChannelCount>;
    static void PaintTones(
        QPainter& painter, const QRectF& area, const orv::ImageHistogram& histogram, const Channels& channels);

    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override { return {256, 108}; }

Q_SIGNALS:
    void SelectionChanged(int from, int to); // 0 to 255
    void PointerMoved(int tone);             // -1: it has left

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QRectF Area() const;
    [[nodiscard]] int ToneAt(double x) const;

    orv::ImageHistogram m_histogram, m_compared;
    Channels m_channels{true, true, true, false};
    std::optional<LevelsCurve> m_levels;
    std::optional<orv::ImageHistogram::Channel> m_strip;
    bool m_isCleared = false;
    bool m_selects = false;
    int m_from = 0, m_to = 0; // equal: nothing is selected
};
