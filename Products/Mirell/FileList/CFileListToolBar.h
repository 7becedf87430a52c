// CFileListToolBar: above the file list, for who wants them at hand: the menus that filter, group, sort, show and
// select.
#pragma once

#include <QToolBar>

class CModeFrameWnd;

class CFileListToolBar : public QToolBar {
    Q_OBJECT

public:
    CFileListToolBar(CModeFrameWnd& frame, QWidget* parent);

protected:
    void showEvent(QShowEvent* event) override;

private:
    CModeFrameWnd& m_frame;
};
