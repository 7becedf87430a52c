// IViewerHost: the View window, as its sub-modes and features know it.
//
// Status bar, actions, workers and the port are those of GetFrameWnd(), the film strip is GetFileListController(),
// and the one selected entry is the listing's current one.
#pragma once

#include "Products/Mirell/Chrome/IModeInterface.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/SubModes/ViewerLayout.h"

#include <typeindex>

class CMirellDockingControlBar;
class CMirellToolBar;
class CViewerFeature;
class CViewerListing;
class IViewerSubMode;
class QImage;
class QToolBar;

class IViewerHost : public IBrowser {
public:
    [[nodiscard]] virtual CViewerListing& Listing() = 0;
    virtual void Step(int direction) = 0;                         // through the listing; at its end the person is told
    [[nodiscard]] virtual QImage GetCurrentThumbnail() const = 0; // null unless the film strip has it

    [[nodiscard]] virtual AppMode GetSubMode() const = 0;
    [[nodiscard]] virtual IViewerSubMode& SubMode() = 0; // its canvas and pixels
    // Another feature of this window, which is made now unless it is there; it goes after the one whose constructor
    // asks.
    template<class Feature>
    [[nodiscard]] Feature& Get()
    {
        return static_cast<Feature&>(GetFeature(typeid(Feature)));
    }

    // All three pass the listing's gate, so they may happen later or never.
    virtual void SwitchTo(AppMode mode) = 0; // a sub-mode, or another window of the group
    virtual void EndSubMode() = 0;           // back to the mode from which Edit or Develop was entered
    virtual void CloseViewer() = 0;          // back to Manage, or the end when it is alone
    virtual void SetFullScreen(bool fullScreen) = 0;

    // The window owns what it is given, and shows it only in these layouts. A pane that is added again gets more
    // places.
    virtual void AddPane(CMirellDockingControlBar* pane, std::initializer_list<ViewerPanePlace> places) = 0;
    virtual void AddBar(QToolBar* bar, ViewerLayouts layouts, Qt::ToolBarArea side = Qt::TopToolBarArea) = 0;
    virtual void AddOverlay(QWidget* overlay, ViewerLayouts layouts) = 0; // lies over the canvas, as large as that
    virtual void AddStatusControl(QWidget* control, ViewerLayouts layouts) = 0;
    virtual void UseLayout(ViewerLayout layout) = 0; // each sub-mode begins with its own
    virtual void Customize(CMirellToolBar& bar) = 0; // the dialog for its buttons and the sub-mode's keys

protected:
    ~IViewerHost() = default;
    [[nodiscard]] virtual CViewerFeature& GetFeature(std::type_index type) = 0;
};
