// CFullScreenPreview: a picture alone on the whole screen, until a key or a click. It fades in and out.
#pragma once

#include "Common/ZozuDez/View/CLayerView.h"

namespace orv {

class CFullScreenPreview final : public CLayerView {
    Q_OBJECT

public:
    // On that view's screen and in its colours. It deletes itself.
    static void ShowImage(const CDIBPtr& image, CLayerView& over);

protected:
    void PaintOverlays(QPainter& painter, const QRect& area) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    explicit CFullScreenPreview(CLayerView& over);
    void FadeOut();

    QVariantAnimation m_fade; // of a black cover
};

} // namespace orv
