// CViewerFaces: the faces of the shown picture in the View window: over the picture, in their pane, and the commands.
//
// As long as nobody looks at faces, none are read.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

class CFaceDetectionController;
class CFaceDetectionOverlayTool;
class CImageViewWnd;
class CMirellFaceDetectionBar;
class CMirellStatusBarAnimation;

class CViewerFaces final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewerFaces(IViewerHost& host);
    ~CViewerFaces() override;

    void OnActive(bool isActive) override;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    CFaceDetectionController& GetController();
    [[nodiscard]] bool ShowsFaces() const;
    void SetShowsFaces(bool on);
    void SetFaceTool(bool on);
    void TakeFileCommands();
    void FollowPicture();
    void TellRefusal(const DirEntryRefCountPtr& entry);
    void ShowStoring(int changes);

    CMirellFaceDetectionBar* m_pane;
    QPointer<CMirellStatusBarAnimation> m_storing;          // the status bar's, from the first look on
    std::unique_ptr<CFaceDetectionController> m_controller; // from the first look on
    QPointer<CImageViewWnd> m_view;
    QPointer<CFaceDetectionOverlayTool> m_overlay;
    bool m_isActive = false, m_isTelling = false;
};
