// CActionPreviewView: a picture as large as there is room, and nothing else.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

#include <QImage>

class CActionPreviewView final : public CThemedControl {
    Q_OBJECT

public:
    explicit CActionPreviewView(QWidget* parent = nullptr);
    void SetPicture(const QImage& picture); // null: none

Q_SIGNALS:
    void Resized();

protected:
    void PaintControl(QPainter& painter) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    QImage m_picture;
};
