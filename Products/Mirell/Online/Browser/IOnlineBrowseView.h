// IOnlineBrowseView: what the Online window shows beside the service's pages: this computer's folders, and the online
// ones next to them.
#pragma once

#include "Products/Mirell/Shell/Modes.h"

#include <QList>

#include <functional>
#include <memory>
#include <vector>

class CModeFrameWnd;
class CommandTarget;
class COnlineAccountInfo;
class IBrowser;
class QAction;
class QWidget;

class IOnlineBrowseView {
public:
    virtual ~IOnlineBrowseView() = default;

    [[nodiscard]] virtual QWidget* Widget() = 0;                    // belongs to the window
    [[nodiscard]] virtual CommandTarget& Commands() = 0;            // asked before the window while this is seen
    [[nodiscard]] virtual QList<QAction*> GetMenus() = 0;           // stand in the window's menu bar meanwhile
    [[nodiscard]] virtual std::vector<IBrowser*> GetBrowsers() = 0; // get the news that the window gets
    virtual void TakeOver(const ModeHandOver& handOver) = 0;        // the window is entered
    virtual void SwitchTo(AppMode mode) = 0;                        // with what is chosen here
};

// Filled by the view's Join function.
using OnlineBrowseViewMaker = std::function<std::unique_ptr<IOnlineBrowseView>(CModeFrameWnd&, COnlineAccountInfo&)>;
inline OnlineBrowseViewMaker s_makeOnlineBrowseView;
