// CPresetKeys: keys that run a preset on what a window has chosen, such as those of the batch tools. The presets'
// manager keeps them, for each mode apart.
#pragma once

#include "Common/Presets/CORVPreset.h"

#include <QObject>

class CORVKeyboardCustomize;
class IBrowser;
class QMenu;

class CPresetKeys final : public QObject {
public:
    struct Presets {
        QString heading; // above them, in the list of keys
        std::function<std::vector<orv::PresetPtr>()> get;
        std::function<void(QMenu&)> fillMenu; // by FillPresetMenu; its items do the work
    };
    CPresetKeys(IBrowser& browser, orv::PresetFrame kind, Presets presets);
    ~CPresetKeys() override;

    void SetActive(bool isActive); // a window may leave the mode that they are for
    void OfferIn(CORVKeyboardCustomize& page);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Read();
    bool Set(const orv::PresetPtr& preset, const QKeySequence& keys);

    IBrowser& m_browser;
    const orv::PresetFrame m_kind;
    const Presets m_presets;
    bool m_isActive = false;
    std::unique_ptr<QMenu> m_items; // never shown: they are those that the keys trigger
};
