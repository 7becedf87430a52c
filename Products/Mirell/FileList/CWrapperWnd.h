// CWrapperWnd: the middle of the Manage window: the file list with what belongs around it.
//
// Above the list a line tells when it shows a part of the files only; in the film strip the picture stands there,
// large.
#pragma once

#include <QWidget>

class CFileListController;
class CFilterCaptionBar;
class CPreviewCtrl;

class CWrapperWnd : public QWidget {
    Q_OBJECT

public:
    CWrapperWnd(CFileListController& controller, QWidget* parent);

private:
    void RecalcPanes(); // after another style or filter

    CFileListController& m_controller;
    CFilterCaptionBar* m_filterCaption;
    CPreviewCtrl* m_viewPane = nullptr; // made when it is first needed
};
