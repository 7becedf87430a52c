#include "Products/Mirell/FaceTools/CMirellFaceDetectionBar.h"

#include "Products/Mirell/FaceTools/CFaceDetectionEmbeddedDlg.h"
#include "Products/Mirell/FaceTools/Commands.h"

CMirellFaceDetectionBar::CMirellFaceDetectionBar(
    GetController getController, std::function<void()> search, QWidget* frame)
    : CMirellDockingControlBar(Cmd::FacesPane, frame)
    , m_getController(std::move(getController))
    , m_search(std::move(search))
{
}

void CMirellFaceDetectionBar::OnFirstShow()
{
    setWidget(m_faces = new CFaceDetectionEmbeddedDlg(m_getController(), m_search, this));
    connect(m_faces, &CFaceDetectionEmbeddedDlg::Left, this, &CMirellFaceDetectionBar::Left);
}

void CMirellFaceDetectionBar::EditFirstName()
{
    ShowAndActivate();
    m_faces->EditFirstName();
}
