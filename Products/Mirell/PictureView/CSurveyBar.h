// CSurveyBar: the navigator, a pane with the whole picture in small and the zoom.
#pragma once

#include "Common/ThemeLib/Controls/CZoomSlider.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/PictureView/Commands.h"

namespace orv {
class ImageView;
}

// Shows and sets the zoom of the view, which keeps the keyboard unless a number is being typed.
CZoomSlider* MakeZoomSlider(orv::ImageView& view, CZoomSlider::List list, QWidget* parent);

class CSurveyBar : public CMirellDockingControlBar {
    Q_OBJECT
public:
    static constexpr int Id = Cmd::NavigatorPane;

    CSurveyBar(orv::ImageView& view, QWidget* frame);

private:
    void OnFirstShow() override;

    orv::ImageView& m_view;
};
