// CSlidePreview: the first slide of a presentation, as it will look.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/CreationWizards/Presentation/CPowerPoint.h"

#include <QWidget>

class CSlidePreview : public QWidget {
    Q_OBJECT

public:
    CSlidePreview();
    ~CSlidePreview() override;

    void Show(const CPowerPoint& presentation);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    class Painter;

    std::shared_ptr<Painter> m_painter; // any thread
    QImage m_slide;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: it ends first
};
