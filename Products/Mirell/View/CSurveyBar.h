// CSurveyBar: the navigator, a pane with the whole picture in small and the zoom.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

namespace orv {
class ImageView;
}

class CSurveyBar : public CMirellDockingControlBar {
    Q_OBJECT
public:
    static constexpr int Id = 2314;

    CSurveyBar(orv::ImageView& view, QWidget* frame);

private:
    void OnFirstShow() override;

    orv::ImageView& m_view;
};
