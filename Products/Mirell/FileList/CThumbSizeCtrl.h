// CThumbSizeCtrl: the slider for the size of the file list's thumbnails. It stands in the window's status bar, and goes
// while the list shows none.
#pragma once

#include <QWidget>

class CFileListControllerBase;
class QSlider;

class CThumbSizeCtrl : public QWidget {
    Q_OBJECT

public:
    CThumbSizeCtrl(CFileListControllerBase& list, QWidget* parent);

private:
    void UpdateFromList();

    CFileListControllerBase& m_list;
    QSlider* m_slider;
};
