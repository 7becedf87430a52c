// CMagnifyBar: the magnifier, a pane that shows what is under the mouse larger than the view does.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CImageViewWnd;

namespace orv {
class COptions;
}

class CMagnifyBar : public CMirellDockingControlBar {
    Q_OBJECT
public:
    static constexpr int Id = 2313;

    CMagnifyBar(CImageViewWnd& view, orv::COptions& options, QWidget* frame);

private:
    void OnFirstShow() override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    CImageViewWnd& m_view;
    orv::COptions& m_options;
};
