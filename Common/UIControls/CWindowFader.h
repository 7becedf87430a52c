// CWindowFader: lets a window's content come up out of one colour, so that one sees it was read again.
//
//     new CWindowFader(list, Look::Canvas());     // deletes itself
#pragma once

#include <QVariantAnimation>
#include <QWidget>

class CWindowFader : public QWidget {
    Q_OBJECT

public:
    CWindowFader(QWidget* covered, const QColor& colour, int durationMs = 200);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QVariantAnimation m_colour;
};
