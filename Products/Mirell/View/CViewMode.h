// CViewMode: the first sub-mode of the View window. It shows a picture as it is, and has the next ones ready.
#pragma once

#include "Common/Settings/CViewerOptions.h"
#include "Common/Utils/LockedRefPtr.h"
#include "Products/Mirell/PictureView/CHeldKeys.h"
#include "Products/Mirell/PictureView/CReadAhead.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QElapsedTimer>
#include <QTimer>

class CHistogramBar;
class CImageViewWnd;
class CMagnifyBar;
class CPageView;
class CViewerStatus;
class CViewModeToolbar;

namespace orv {
enum class ZoomMode;
}

// A context menu with only what can be done now.
void ShowViewerMenu(CModeFrameWnd& frame, const QString& list, QPoint globalPosition);

class CViewMode final
    : public CViewerFeature
    , public IViewerSubMode {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    static constexpr uint32_t ColourOptions = 0x20000; // among the changes of settings

    explicit CViewMode(IViewerHost& host);
    ~CViewMode() override;

    [[nodiscard]] CImageViewWnd& View() const { return *m_view; }
    [[nodiscard]] CViewModeToolbar& ToolBar() const { return *m_toolBar; }
    [[nodiscard]] bool HasPages() const;
    [[nodiscard]] bool IsReadingAhead(const DirEntryRefCountPtr& entry) const { return m_readAhead.IsLoading(entry); }
    void ShowForNow(std::shared_ptr<orv::Image> image); // instead of the picture, until the person goes on
    void ChooseRawRendering();                          // the camera's, as far as people want it
    void SetPlaying(std::optional<StepKind> kind);      // the window goes on by itself in this order, or no more

    bool CanOpen(const DirEntryRefCountPtr& /*entry*/) const override { return true; }
    void Enter(AppMode from, const orv::CDIBPtr& shown) override;
    void Load(const DirEntryRefCountPtr& entry) override;
    void Leave() override;
    void ConfirmLeave(LeaveReason reason, std::function<void(bool)> answer) override;
    void FileChanged(FileChange change) override;
    bool TakeKey(const QKeyEvent& event) override;
    void ShowContextMenu(QPoint globalPosition) override;
    void ShowStatus() override;
    orv::CDIBPtr GetPixels() const override;
    std::shared_ptr<orv::Image> GetShownForNow() const override;
    QWidget* Canvas() override;

    void OnLayoutChanged() override;
    void OnOptionsUpdated(uint64_t changes) override;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    // CViewMode.cpp: the picture, its pages and its panes
    void ConnectView();
    void ConnectListing();
    void CreateBar();
    void CreatePanes();
    void ShowFullScreen(bool fullScreen);
    void TakePageCommands();
    void ShowStandIn(const DirEntryRefCountPtr& entry);
    void SearchSoonForFaces();
    void ReadAhead();
    void OnPageChanged();
    void UpdatePageView();
    [[nodiscard]] QString DescribeProblem() const; // of a picture that is damaged or gone

    // ViewModeDisplay.cpp: zoom, colours, background
    void TakeZoomCommands();
    void TakeDisplayCommands();
    void ApplyFitting();
    void ApplyOptions();
    void TakeBackgroundCommands();
    void LoadBackgroundImage();
    void ApplyZoomMode(); // to a new picture
    void RestorePanPosition();
    void AskForZoom();
    void StepZoom(int direction, std::optional<QPointF> position = {});
    void TellZoom();

    // ViewModeInput.cpp
    void TakeHeldCommands();
    bool TakeArrow(const QKeyEvent& event);
    void KeyboardPanStep();
    void BeginDragImage();
    void GoToList();

    const orv::LockedRefPtr<orv::CViewerOptions> m_options;
    CImageViewWnd* const m_view;
    CViewModeToolbar* m_toolBar = nullptr;
    CViewerStatus* m_status = nullptr;
    CHistogramBar* m_histogram = nullptr;
    CMagnifyBar* m_magnifier = nullptr;
    CPageView* m_pages = nullptr;

    bool m_isEntered = false;
    bool m_wasFullScreen = false;
    bool m_showsForNow = false;
    DirEntryRefCountPtr m_shown; // while going back to it may use what is decoded
    std::optional<StepKind> m_playing;

    orv::ZoomMode m_zoomMode{}; // that the next picture begins with
    bool m_isZoomLocked = false;
    bool m_awaitsPanPosition = false; // until the size of a new picture is known

    CHeldKeys m_heldKeys;
    QPoint m_heldNavigation; // -1 to 1 on each axis
    QTimer m_panTimer;
    QElapsedTimer m_sincePanStep;
    bool m_holdsFullPath = false;

    orv::UiPort m_port{this};
    orv::CThreadStore m_standInThreads;
    CReadAhead m_readAhead{m_port};
};
