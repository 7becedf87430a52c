// CBurnSizeCtrl: how much of the disc the basket fills.
#pragma once

#include <QWidget>

class CBurnSizeCtrl : public QWidget {
    Q_OBJECT

public:
    explicit CBurnSizeCtrl(QWidget* parent = nullptr);
    void Show(uint64_t bytes, uint64_t discBytes, int files);

    [[nodiscard]] QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    double m_part = 0;
    QString m_text;
};
