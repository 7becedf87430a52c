// CFileListToolBar: above the file list, for who wants them at hand: the menus that filter, group, sort, show and
// select, behind the buttons that people put there.
#pragma once

#include "Products/Mirell/Chrome/CMirellToolBar.h"

class CModeFrameWnd;

class CFileListToolBar : public CMirellToolBar {
    Q_OBJECT

public:
    CFileListToolBar(CModeFrameWnd& frame, QWidget* parent);

protected:
    void showEvent(QShowEvent* event) override;

private:
    CModeFrameWnd& m_frame;
    bool m_hasMenus = false;
};
