// IManageFeature: something that the Manage window can do, in a folder of its own. CSoundFeature is the one to imitate.
//
// Every Manage window makes one of each, once it has its list and filter. The constructor takes the feature's commands
// with On(…) and adds its panes; it runs before the first paint, so whatever costs time waits for its first use. The
// feature goes after the window's panes, and before list and filter.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Shell/IManageHost.h"

#include <QObject>

class CORVKeyboardCustomize;

class IManageFeature
    : public QObject
    , public CommandTarget {
public:
    virtual void OnStarted() { } // the window has asked for its first folder

    // Before the file list gets a command: for one that means something else in what is shown. Like OnCmdMsg.
    virtual bool InterceptCommand(int /*id*/, CmdUI*) { return false; }
    // A click on a sign of a thumbnail. False: not mine.
    virtual bool OnOverlayIconClicked(const DirEntryRefCountPtr&, OverlayKind, bool /*isSelected*/) { return false; }
    virtual void OfferKeys(CORVKeyboardCustomize&) { } // of what isn't a command

    virtual void SetPaused(bool) { }                       // its jobs and watches, around IManageHost::RunPaused
    [[nodiscard]] virtual bool MayClose() { return true; } // the window; it may ask the person
};

using ManageFeatureFactory = std::unique_ptr<IManageFeature> (*)(IManageHost&);

inline std::vector<ManageFeatureFactory>& ManageFeatures()
{
    static std::vector<ManageFeatureFactory> s_features;
    return s_features;
}

// From the feature's Join function: see Features.def.
template<class Feature>
void AddManageFeature()
{
    ManageFeatures().push_back(
        [](IManageHost& host) -> std::unique_ptr<IManageFeature> { return std::make_unique<Feature>(host); });
}
