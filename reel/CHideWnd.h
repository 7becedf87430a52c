// CHideWnd: owns the picture frames, their icon beside the clock, and what they share. The program ends with the last
// frame.
#pragma once

#include "Common/DesktopParts/DesktopParts.h"
#include "Common/Messaging/CReceiverProcessManager.h"
#include "Common/Threads/UiPort.h"
#include "reel/FramePlacement.h"
#include "reel/FrameSettings.h"
#include "reel/FrameThemes.h"

class CTFrameWnd;
class QWidget;

class CHideWnd : public QObject {
    Q_OBJECT
public:
    // `waitsForFolder`: another program has started this one, and will say what the first frame shows.
    CHideWnd(CFrameThemes themes, bool waitsForFolder);
    ~CHideWnd() override;

    static constexpr qsizetype MostFrames = 16;
    [[nodiscard]] bool HasRoom() const { return m_frames.size() < MostFrames; }
    [[nodiscard]] const QList<CTFrameWnd*>& GetFrames() const { return m_frames; }
    CTFrameWnd* CreateFrame(const QString& folder = {}); // without one: that of the settings. Null: there is no room
    bool ShowFolder(const QString& folder);              // for other programs. False when it can't be now
    void BringToTop();
    void ActivateBeside(CTFrameWnd* frame, int way); // the desktop's own list of windows has no frames
    void OnFrameClosed(CTFrameWnd* frame);
    void Destroy(); // ends the program

    void ShowAbout(QWidget* owner);
    void FollowTheme(); // of the main program, before menus and dialogs: it may have changed since

    [[nodiscard]] FrameSettings& GetSettings() { return m_settings; }
    [[nodiscard]] const CFrameThemes& GetThemes() const { return m_themes; }
    [[nodiscard]] Monitors GetMonitors() const;
    [[nodiscard]] bool HasCompositor() const; // see-through parts are seen through

private:
    void Listen();
    void ShowTrayIcon();
    void OnDisplayChange();
    bool BringDialogToFront(); // false when none is open

    FrameSettings m_settings;
    const CFrameThemes m_themes;
    QList<CTFrameWnd*> m_frames;
    bool m_waitsForFolder;
    orv::CDesktopJobWatch m_compositor{"_NET_WM_CM"};
    orv::UiPort m_port{this};
    orv::CReceiverProcessManager m_fromMain, m_fromLaterStarts;
};
