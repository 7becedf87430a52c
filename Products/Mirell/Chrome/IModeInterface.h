// IModeInterface: how the program, the window groups and the other frames of a group talk to a mode's frame
// without knowing its class.
#pragma once

class CMirellMenuCaptionBar;
class CMirellModeToolBar;
class CModeFrameWnd;

namespace orv {
class COptions;
}

// The modes as groups and settings store them.
enum class AppMode { None = -1, Manage, View, Edit, Develop, Online, Media, Dashboard, People };

class IModeInterface {
public:
    virtual CModeFrameWnd* GetFrameWnd() = 0;
    virtual orv::COptions* GetOptions() = 0; // all frames of a group share one

    virtual CMirellModeToolBar* GetModeToolBar() = 0;
    virtual CMirellMenuCaptionBar* GetMenuCaptionBar() = 0;

    // Builds the frame's bars and panes on first use; a frame that is left for another mode is only hidden.
    virtual void Activate() = 0;
    [[nodiscard]] virtual bool IsActivated() const = 0;

protected:
    ~IModeInterface() = default;
};
