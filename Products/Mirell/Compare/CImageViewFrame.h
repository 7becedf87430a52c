// CImageViewFrame: a plain window to look at pictures one by one. It is as large as its picture, and holds up the
// window that opened it.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QDialog>

class QToolButton;

namespace orv {
class COptions;
class ImageView;
} // namespace orv

class CImageViewFrame : public QDialog {
    Q_OBJECT

public:
    CImageViewFrame(const CDirRefTable& files, orv::COptions& options, QWidget* owner); // begins with the first

protected:
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* view, QEvent* event) override;

private:
    enum class AtEnd { Stay, Wrap };
    void Step(int direction, AtEnd atEnd);
    void StepPage(int direction);
    void StepZoom(int direction);
    void ShowActualSize();
    void ToggleFullScreen();
    void Load();
    void OnPageChanged();
    void FitToPicture();
    void UpdateBar();

    const CDirRefTable m_files;
    int m_current = 0;
    orv::ImageView* m_view;
    QWidget* m_bar;
    QToolButton *m_previous, *m_next, *m_previousPage, *m_nextPage;
    bool m_awaitsSize = false;
};
