// CViewSaving: saving the picture that View shows, also with another colour depth, or the one of the clipboard.
#pragma once

#include "Common/PImage/PixelFormat.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class CImageViewWnd;

namespace orv {
struct SaveAsParams;
}

class CViewSaving final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CViewSaving(IViewerHost& host);

    void SaveClipboardImage(const QImage& picture);

private:
    [[nodiscard]] bool CanSave() const;
    void SaveImage(bool silent);
    void Save(orv::SaveAsParams& params);
    void TakeDepthCommands();
    void ChangeDepth(orv::PixelFormat format); // and asks where to save the result

    CImageViewWnd& m_view;
    bool m_isSaving = false;
    DirEntryRefCountPtr m_lastSaved;
};
