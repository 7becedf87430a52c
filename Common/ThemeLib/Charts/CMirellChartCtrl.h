// CMirellChartCtrl: base of the charts. It keeps the numbers, and tells about the part under the pointer in a tip.
//
// The arrow keys go from part to part.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

struct ChartPart {
    QString name;
    double value = 0;
};

class CMirellChartCtrl : public CThemedControl {
    Q_OBJECT

public:
    void SetTitle(const QString& title); // above it; in the middle while there is nothing to show
    void SetUnit(const QString& singular, const QString& plural); // what is counted: "picture", "pictures"
    void SetParts(QList<ChartPart> parts);
    [[nodiscard]] const QList<ChartPart>& Parts() const { return m_parts; }

    [[nodiscard]] QString GetTip(int part) const;
    [[nodiscard]] QString GetValueText() const override;

protected:
    explicit CMirellChartCtrl(QWidget* parent);

    virtual void PaintChart(QPainter& painter) = 0;
    [[nodiscard]] virtual int PartAt(QPointF place) const = 0; // -1: none
    [[nodiscard]] virtual QString GetTipTitle(int part) const { return m_parts[part].name; }
    virtual void OnPartsChanged() { }
    virtual void Reveal(int /*part*/) { }

    [[nodiscard]] QRectF Area() const; // below the title
    [[nodiscard]] int Hot() const { return m_hot; }
    [[nodiscard]] QString UnitOf(double value) const { return value == 1 ? m_singular : m_plural; }
    [[nodiscard]] static QString Number(double value);

    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void PaintControl(QPainter& painter) final;
    void SetHot(int part);

    QString m_title, m_singular, m_plural;
    QList<ChartPart> m_parts;
    int m_hot = -1; // under the pointer, or reached by keys
};
