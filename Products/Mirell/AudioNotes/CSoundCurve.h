// CSoundCurve: the course of a sound, with the place that is heard and the part that is selected.
//
// A click or the arrow keys choose the place; dragging, or Shift with the keys, selects.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"
#include "Products/Mirell/AudioNotes/CSoundClip.h"

class CSoundCurve : public CThemedControl {
    Q_OBJECT

public:
    explicit CSoundCurve(QWidget* parent = nullptr);

    void Show(const CSoundClip& clip);            // nothing is selected then; the place is the beginning
    void ShowRecording(const CSoundClip& latest); // in place of it, until the next Show

    void SetPosition(int64_t frame);
    [[nodiscard]] int64_t GetPosition() const { return m_position; }
    void Select(const FrameRange& range);
    [[nodiscard]] const FrameRange& GetSelection() const { return m_selection; }

    [[nodiscard]] QString GetValueText() const override;
    [[nodiscard]] QSize sizeHint() const override { return {560, 120}; }

Q_SIGNALS:
    void Moved(); // by the person: another place or selection

protected:
    void PaintControl(QPainter& painter) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Measure();
    [[nodiscard]] int64_t FrameAt(double x) const;
    [[nodiscard]] double XOf(int64_t frame) const;

    CSoundClip m_clip;
    std::vector<std::pair<float, float>> m_peaks; // for each column: least and greatest
    int64_t m_position = 0, m_anchor = 0;
    FrameRange m_selection;
    double m_pressedAt = 0;
    bool m_isRecording = false;
};

[[nodiscard]] QString DescribeTime(double seconds); // "1:02.3"
