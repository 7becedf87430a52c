// CStripCommands: settings for the pictures that are selected in Develop's film strip. The one that is open gets them
// as a step that can be undone, the others in their files. Keys of presets act on the open one alone.
#pragma once

#include "Products/Mirell/Batch/CPresetKeys.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

class QMenu;

class CStripCommands final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Develop};
    explicit CStripCommands(IViewerHost& host);

    void OnActive(bool isActive) override { m_keys.SetActive(isActive); }
    void OfferKeys(CORVKeyboardCustomize& page) override { m_keys.OfferIn(page); }

private:
    [[nodiscard]] CDirRefTable GetSelection() const;
    [[nodiscard]] CDirRefTable GetOthers() const; // than the open one
    void Copy();
    void Change(const QString& name, const std::function<BatchReport(const CDirRefTable& others)>& change,
        const std::function<void()>& changeCurrent);
    void Give(const QString& text, const QString& name);
    void Reset();
    void FillPresets(QMenu& menu);
    [[nodiscard]] CPresetKeys::Presets GetKeyPresets();

    CPresetKeys m_keys;
};
