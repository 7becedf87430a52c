// CMirellChartBarCtrl: counts as bars, over a scale of five even steps. Names that have no room are thinned out.
#pragma once

#include "Common/ThemeLib/Charts/CMirellChartCtrl.h"

class CMirellChartBarCtrl : public CMirellChartCtrl {
    Q_OBJECT

public:
    explicit CMirellChartBarCtrl(QWidget* parent = nullptr);

    // The scale holds at least this count, so that it stays while people page through years. 0: as the bars need.
    void FitScale(double largest);

    struct Scale {
        double step, greatest;
    };
    [[nodiscard]] Scale GetScale() const;

    QSize sizeHint() const override { return {480, 260}; }
    QSize minimumSizeHint() const override { return {200, 140}; }

protected:
    void PaintChart(QPainter& painter) override;
    [[nodiscard]] int PartAt(QPointF place) const override;

private:
    [[nodiscard]] QRectF Plot() const;
    void PaintNames(QPainter& painter) const;

    double m_largest = 0;
};
