// CTButton: a button of a picture frame. It has three pictures and no look of its own.
#pragma once

#include "reel/FrameThemes.h"

#include <QAbstractButton>

class CTButton : public QAbstractButton {
    Q_OBJECT
public:
    CTButton(const QString& tip, QWidget* frame);

    void SetImages(const ButtonImages& images);
    void SetOpacity(double opacity);
    QSize sizeHint() const override { return m_images.normal.size(); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    ButtonImages m_images;
    double m_opacity = 1;
};
