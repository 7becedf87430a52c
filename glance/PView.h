// PView: the picture in the middle of the small viewer. It pages through the other pictures of the folder.
//
// PViewCommands.cpp has what touches files: saving, renaming, deleting, copying. User-interface thread only.
#pragma once

#include "Common/Platform/Volumes.h"
#include "glance/CFEntryTable.h"
#include "glance/GlancerSettings.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/PictureView/CReadAhead.h"

struct FileOperationOwner;

class PView : public CImageViewWnd {
    Q_OBJECT
public:
    PView(const GlancerSettings& settings, QWidget* parent);
    ~PView() override;

    void ApplySettings(); // also to the picture that is shown

    // The image may be on its way already, from before there was a window.
    void Open(const QString& path, std::shared_ptr<orv::Image> image = {});
    void Close(); // shows nothing

    [[nodiscard]] const CFEntryTable& GetList() const { return m_list; }
    [[nodiscard]] const DirEntryRefCountPtr& GetEntry() const { return m_list.GetCurrent(); }
    [[nodiscard]] bool HasPicture() const { return !GetPage().nativeSize.isEmpty(); } // also while its pixels come
    [[nodiscard]] bool HasFile() const { return GetEntry() && !m_list.IsCurrentGone(); }

    // All of these wait for the folder when it isn't known yet.
    [[nodiscard]] bool CanStep(int direction) const;
    void Step(int direction);
    void StepRound(int direction); // from the last picture to the first, and back
    void GoToEnd(int direction);

    [[nodiscard]] bool CanStepPage(int direction) const;
    void GoToPage(int page);
    void Reload();

    void ZoomStep(int direction, std::optional<QPointF> fixed = {});
    void SetUsualZoom(orv::ZoomMode mode); // fitted or actual size, for the following pictures too
    [[nodiscard]] orv::ZoomMode GetUsualZoom() const { return m_usualZoom; }

    // Turns what is seen. The file follows when the person says so; ConfirmLeaveImage asks, and answers false to stay.
    [[nodiscard]] bool CanRotate() const;
    void Rotate(int degrees);
    [[nodiscard]] bool ConfirmLeaveImage();
    bool SaveImageAs();

    void RenameCurrentFile();
    void DeleteCurrentFile(); // to the trash with what belongs to it; the next picture takes its place
    void CopyToClipboard();   // all pixels, of the selection when there is one

Q_SIGNALS:
    void StatusChanged(); // another picture, place in the folder, fact or zoom
    void Emptied();       // no picture is left, and the person has been told

protected:
    bool event(QEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void Pinch(double factor, QPointF position);
    void WhenListed(std::function<void()> step);
    void NavigateTo(int index);
    void Show(CReadAhead::Picture ready);
    void ReadAhead();
    void ShowState();
    void OnListed();
    void OnFileChanged(const DirEntryRefCountPtr& entry);
    void OnVolumeRemoved(const QString& mountPoint);
    void CloseWithMessage(const QString& text, const QString& title);

    [[nodiscard]] bool SaveTurn();
    [[nodiscard]] bool SaveImage(bool asksForName);
    void OnSavedInPlace();
    [[nodiscard]] FileOperationOwner AsOwner();
    void AskForNewName(const DirEntryRefCountPtr& entry, const QString& proposal);
    void OnDeleted(const DirEntryRefCountPtr& entry);

    const GlancerSettings& m_settings;
    orv::COptions m_options; // of the main program: what is asked before files are deleted
    CFEntryTable m_list;
    std::vector<std::function<void()>> m_waitingSteps;
    int m_direction = 1; // in which the person goes
    orv::ZoomMode m_usualZoom = orv::ZoomMode::FitWindow;
    double m_pinched = 1; // since the last step of the zoom
    QString m_lastSaveFolder;
    bool m_isDeleting = false;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    CReadAhead m_readAhead;
    orv::CVolumeWatch m_volumes;
};
