// CPresetKeys: keys that run a batch preset on what a window has chosen. The presets' manager keeps them, for Manage
// and View apart.
#pragma once

#include "Common/Presets/CORVPreset.h"
#include "Products/Mirell/Batch/BatchLauncher.h"

#include <QObject>

class CORVKeyboardCustomize;
class QMenu;

class CPresetKeys final : public QObject {
public:
    using Entries = std::function<CDirRefTable(BatchTakes takes)>;
    CPresetKeys(IBrowser& browser, orv::PresetFrame kind, Entries entries);
    ~CPresetKeys() override;

    void SetActive(bool isActive); // a window may leave the mode that they are for
    void OfferIn(CORVKeyboardCustomize& page);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Read();
    void Set(const orv::PresetPtr& preset, const QKeySequence& keys);

    IBrowser& m_browser;
    const orv::PresetFrame m_kind;
    const Entries m_entries;
    bool m_isActive = false;
    std::unique_ptr<QMenu> m_presets; // never shown: its items are those that the keys trigger
};
