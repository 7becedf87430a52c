// CMirellFaceDetectionBar: the pane of the View window with the faces of the shown picture.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

#include <functional>

class CFaceDetectionController;
class CFaceDetectionEmbeddedDlg;

class CMirellFaceDetectionBar : public CMirellDockingControlBar {
    Q_OBJECT
public:
    using GetController = std::function<CFaceDetectionController&()>; // asked when the pane is first seen
    CMirellFaceDetectionBar(GetController getController, std::function<void()> search, QWidget* frame);

    void EditFirstName();

Q_SIGNALS:
    void Left(); // by Escape: the keyboard goes back to the picture

private:
    void OnFirstShow() override;

    const GetController m_getController;
    const std::function<void()> m_search;
    CFaceDetectionEmbeddedDlg* m_faces = nullptr;
};
