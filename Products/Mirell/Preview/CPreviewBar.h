// CPreviewBar: the pane with the picture that has the focus in the file list.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CPreviewCtrl;
class IBrowser;

class CPreviewBar : public CMirellDockingControlBar {
    Q_OBJECT

public:
    static constexpr int Id = 2006;
    explicit CPreviewBar(IBrowser& browser);

private:
    void OnFirstShow() override;

    IBrowser& m_browser;
};
