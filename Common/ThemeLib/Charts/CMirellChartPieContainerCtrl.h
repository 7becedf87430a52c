// CMirellChartPieContainerCtrl: shares as a ring with the sum in its middle, and a legend that scrolls beside it.
#pragma once

#include "Common/ThemeLib/Charts/CMirellChartCtrl.h"

class QScrollBar;

class CMirellChartPieContainerCtrl : public CMirellChartCtrl {
    Q_OBJECT

public:
    explicit CMirellChartPieContainerCtrl(QWidget* parent = nullptr);

    void SetLegendNameWidth(const QString& sample); // longer names are cut

    // The theme has ten; each further ten are lighter.
    [[nodiscard]] static QColor ColorOf(int part);

    QSize sizeHint() const override { return {440, 220}; }
    QSize minimumSizeHint() const override { return {260, 140}; }

protected:
    void PaintChart(QPainter& painter) override;
    [[nodiscard]] int PartAt(QPointF place) const override;
    [[nodiscard]] QString GetTipTitle(int part) const override;
    void OnPartsChanged() override;
    void Reveal(int part) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void RecalcLayout();
    [[nodiscard]] double ShareOf(int part) const { return m_sum > 0 ? Parts()[part].value / m_sum : 0; }
    [[nodiscard]] int RowHeight() const;
    void PaintRing(QPainter& painter) const;
    void PaintLegend(QPainter& painter) const;

    QString m_nameSample;
    double m_sum = 0;
    QRectF m_ring, m_legend;
    QScrollBar* m_scroll; // counts rows
};
