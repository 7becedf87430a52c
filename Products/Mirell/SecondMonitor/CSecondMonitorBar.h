// CSecondMonitorBar: the window on another screen. It shows the chosen picture large, or all thumbnails.
//
// The program has one. It follows the window of Manage, View or Media that was used last, and leaves the keyboard to
// that one. It covers its screen until people double-click it; then it is a window like any other. Where it was and
// whether it was open is remembered; a screen that goes takes it away, and one that comes brings it back.
#pragma once

#include "Common/Utils/RegKey.h"

#include <QPointer>
#include <QWidget>

#include <memory>

class CModeFrameWnd;
class CPreviewCtrl;
class CSecondMonitorFLController;
class IApplication;
class IBrowser;

class CSecondMonitorBar : public QWidget {
    Q_OBJECT

public:
    enum class Mode { Picture, Thumbnails };

    explicit CSecondMonitorBar(IApplication& application);
    ~CSecondMonitorBar() override;

    [[nodiscard]] static bool HasSecondMonitor();
    [[nodiscard]] bool IsShown(Mode mode) const { return isVisible() && m_mode == mode; }
    void Show(Mode mode, CModeFrameWnd& frame); // beside this window
    void Hide();                                // until people want it again

protected:
    bool eventFilter(QObject* object, QEvent* event) override; // of the followed window
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void moveEvent(QMoveEvent* event) override;

private:
    void FollowUsedWindow();
    void Follow(CModeFrameWnd* frame); // null: nobody
    void MakeContent();
    void DropContent();
    void ShowIfEnabled();
    void ShowOnOtherScreen();
    void LeaveScreenOf(const CModeFrameWnd& frame, QScreen* instead = nullptr);
    void ToggleWholeScreen();
    void ShowMenu(QPoint globalPosition);
    void KeepPlace();

    IApplication& m_application;
    const orv::RegKey m_settings;
    Mode m_mode = Mode::Picture;
    QPointer<CModeFrameWnd> m_frame;
    QPointer<QScreen> m_screenOfFrame;
    CPreviewCtrl* m_preview = nullptr; // one of these two while it is seen
    std::unique_ptr<CSecondMonitorFLController> m_thumbnails;
    bool m_isPlacing = false;
};
