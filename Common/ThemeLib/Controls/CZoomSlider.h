// CZoomSlider: zoom out, a slider, zoom in, and a list of percentages, in one row.
//
// Small factors get as much of the track as large ones.
#pragma once

#include "Common/ThemeLib/Controls/CMirellFancySlider.h"

class QComboBox;

class CZoomSliderCtrl : public CMirellFancySlider {
    Q_OBJECT

public:
    using CMirellFancySlider::CMirellFancySlider;

protected:
    [[nodiscard]] double ShareOf(double zoom) const override;
    [[nodiscard]] double ValueAt(double share) const override; // in round numbers
};

class CZoomSlider : public QWidget {
    Q_OBJECT

public:
    enum class List { Shown, Hidden };
    explicit CZoomSlider(QWidget* parent = nullptr, List list = List::Shown);

    void SetRange(int least, int greatest); // in percent
    void SetZoom(double percent);           // without news
    [[nodiscard]] double GetZoom() const { return m_slider->GetValue(); }

Q_SIGNALS:
    void ZoomChanged(double percent);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Step(int direction);
    void TakeTyped(const QString& text);
    void ShowZoom();

    CZoomSliderCtrl* m_slider;
    QComboBox* m_list = nullptr;
};
