// CEditDisplay: how Edit shows its picture, and what it tells of it: zoom, colours, histogram and status bar.
#pragma once

#include "Products/Mirell/PictureView/CHeldKeys.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class CEditHost;

namespace orv {
class CEditDIBView;
class CViewTabManager;
} // namespace orv

class CEditDisplay final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};
    explicit CEditDisplay(IViewerHost& host);

    void OnActive(bool isActive) override;
    void OnOptionsUpdated(uint64_t changes) override;

private:
    void TakeZoomCommands();
    void TakeDisplayCommands();
    void AddHistogram();
    void ApplyOptions();
    void ShowStatus();

    CEditHost& m_edit;
    orv::CViewTabManager& m_canvas;
    orv::CEditDIBView& m_view;
    CHeldKeys m_heldKeys;
    bool m_holdsFullPath = false, m_showsOutline = true;
    std::optional<QPoint> m_pointer;
};
