// CViewerFeature: something that the View window can do in some of its sub-modes.
//
//     class CLayerCommands : public CViewerFeature {
//     public:
//         static constexpr AppMode SubModes[] = {AppMode::Edit};
//         explicit CLayerCommands(IViewerHost& host);      // takes commands, adds panes, listens to the listing
//     };
//     void JoinEdit() { AddViewerFeature<CLayerCommands>(); }
//
// Each window makes its own when one of these sub-modes is first entered. Commands go to the sub-mode, then to its
// features in the order of their lines, then to the window. View/CViewerMarks.h is a small one to imitate.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/SubModes/CViewerListing.h"
#include "Products/Mirell/SubModes/IViewerHost.h"

class CORVKeyboardCustomize;

class CViewerFeature
    : public QObject
    , public CommandTarget {
public:
    explicit CViewerFeature(IViewerHost& host)
        : m_host(host)
    {
    }

    virtual void OnActive(bool /*isActive*/) { } // the window has come to one of its sub-modes, or leaves them
    virtual void OnLayoutChanged() { }           // while it is active: another layout, or into or out of full screen
    virtual void OnOptionsUpdated(uint64_t /*changes*/) { }
    virtual void OfferKeys(CORVKeyboardCustomize&) { } // of what isn't a command

protected:
    [[nodiscard]] CViewerListing& Listing() const { return m_host.Listing(); }
    [[nodiscard]] CModeFrameWnd& Frame() const { return *m_host.GetFrameWnd(); }

    IViewerHost& m_host;
};

struct ViewerFeatureInfo {
    std::type_index type;
    std::vector<AppMode> subModes;
    bool isSubMode;
    std::function<std::unique_ptr<CViewerFeature>(IViewerHost&)> make;
};
void AddViewerFeature(ViewerFeatureInfo feature);
[[nodiscard]] const std::vector<ViewerFeatureInfo>& GetViewerFeatures();

// Also for a sub-mode, which every window offers from then on.
template<class Feature>
void AddViewerFeature()
{
    AddViewerFeature({typeid(Feature), {std::begin(Feature::SubModes), std::end(Feature::SubModes)},
        std::is_base_of_v<IViewerSubMode, Feature>, [](IViewerHost& host) { return std::make_unique<Feature>(host); }});
}
