// IOnlineBrowseView: what the Online window shows beside the service's pages: this computer's folders, and the online
// ones next to them.
#pragma once

#include "Products/Mirell/Shell/Modes.h"

#include <QStringList>

#include <functional>
#include <memory>

class CModeFrameWnd;
class CommandTarget;
class COnlineAccountInfo;
class QWidget;

class IOnlineBrowseView {
public:
    virtual ~IOnlineBrowseView() = default;

    [[nodiscard]] virtual QWidget* Widget() = 0;             // belongs to the window
    [[nodiscard]] virtual CommandTarget& Commands() = 0;     // asked before the window while this is seen
    [[nodiscard]] virtual QStringList GetStatusFacts() = 0;  // the window asks again with every update of its commands
    virtual void TakeOver(const ModeHandOver& handOver) = 0; // the window is entered
    virtual ModeHandOver GetHandOver() = 0;                  // it is left
};

// Filled by the view's Join function.
using OnlineBrowseViewMaker = std::function<std::unique_ptr<IOnlineBrowseView>(CModeFrameWnd&, COnlineAccountInfo&)>;
inline OnlineBrowseViewMaker s_makeOnlineBrowseView;
