// CFullSizePreview: a spot of the picture at its actual size, with the page's filter, while the view shows all of it.
//
// Its place is a frame in the view, which a press there moves. It is rendered only while it is seen.
#pragma once

#include "Common/ZozuDez/View/CLayerView.h"

#include <any>
#include <atomic>

namespace orv {

class CSliderTabFilterPage;

class CFullSizePreview final : public CLayerView {
    Q_OBJECT

public:
    explicit CFullSizePreview(CSliderTabFilterPage& page);
    ~CFullSizePreview() override;

    // For a page's row and its tool.
    static QWidget* Make(CSliderTabFilterPage& page) { return new CFullSizePreview(page); }
    static void Choose(CSliderTabFilterPage& page);

protected:
    bool event(QEvent* event) override;

private:
    void UseFrame();
    void Render();

    CSliderTabFilterPage& m_page;
    const std::shared_ptr<std::any> m_pMemory;  // the filter's, from one run to the next: they follow each other
    std::shared_ptr<std::atomic<bool>> m_pStop; // of the run that there is
    bool m_isOutdated = false;
    QPointF m_centre{0.5, 0.5};
};

} // namespace orv
