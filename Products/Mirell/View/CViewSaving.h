// CViewSaving: saving the picture that View shows, also with another colour depth or its automatic levels, or the one
// of the clipboard.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"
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
    [[nodiscard]] bool CanSaveChanged() const;           // with other pixels
    [[nodiscard]] bool ConfirmLeave(LeaveReason reason); // asks whether the levels that are shown shall be saved

private:
    struct Change {
        QString title, failure; // the latter with the picture's name
        std::function<orv::CDIBPtr(const orv::CDIBPtr&, const orv::Progress&)> make;
    };

    [[nodiscard]] bool CanSave() const;
    [[nodiscard]] bool ShowsLevels() const;
    void SaveImage(bool silent);
    DirEntryRefCountPtr Save(orv::SaveAsParams& params);
    // Of all pixels; asks where to save the result, or this part of it.
    DirEntryRefCountPtr SaveChanged(const Change& change, const QRect& part = {});
    DirEntryRefCountPtr SaveLevels(const QRect& part = {});
    void Show(const DirEntryRefCountPtr& saved);
    void TakeDepthCommands();

    CImageViewWnd& m_view;
    bool m_isSaving = false;
    DirEntryRefCountPtr m_lastSaved;
};
