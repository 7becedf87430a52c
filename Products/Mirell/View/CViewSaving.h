// CViewSaving: saving the picture that View shows, or the one of the clipboard.
#pragma once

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
    void SaveImage(bool silent);
    bool Save(orv::SaveAsParams& params);

    CImageViewWnd& m_view;
    bool m_isSaving = false;
    DirEntryRefCountPtr m_lastSaved;
};
