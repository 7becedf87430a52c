// CCanvasFeature: what Edit and Develop do alike with their canvases: zoom, held keys, display options, the pointer.
#pragma once

#include "Products/Mirell/PictureView/CHeldKeys.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

namespace orv {
class CEditDIBView;
class CViewTabManager;
} // namespace orv

class CCanvasFeature : public CViewerFeature {
public:
    void OnActive(bool isActive) override;
    void OnOptionsUpdated(uint64_t changes) override;
    void ResetZoom(); // before another picture

protected:
    CCanvasFeature(IViewerHost& host, orv::CViewTabManager& canvas);

    void OnHeld(int id, const std::function<void(bool isHeld)>& set); // a command that lasts while its key is down
    virtual void ShowStatus() = 0;
    // What stands in the status bar before and after the picture's size.
    [[nodiscard]] QStringList GetFileFacts() const;
    [[nodiscard]] QStringList GetViewFacts(bool isModified) const;
    void ShowFacts(const QStringList& facts);

    orv::CViewTabManager& m_canvas;
    orv::CEditDIBView& m_view;

private:
    void TakeZoomCommands();
    void TakeDisplayCommands();

    CHeldKeys m_heldKeys;
    bool m_keepsZoom = false;
    bool m_holdsFullPath = false;
    bool m_isUnsaved = false;
    std::optional<QPoint> m_pointer;
};
