#include "Products/Mirell/Batch/CPresetKeys.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchPresets.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"

#include <QEvent>
#include <QMenu>
#include <QTimer>

using namespace orv;

namespace {

CORVPresetManager& Manager()
{
    return CORVPresetManager::Instance();
}

std::vector<PresetPtr> GetBatchPresets()
{
    std::vector<PresetPtr> presets;
    for (const auto type :
        {CORVPreset::PRESET_BATCH_RENAME, CORVPreset::PRESET_BATCH_CONVERT, CORVPreset::PRESET_BATCH_RESIZE})
        for (const PresetPtr& preset : Manager().GetPresets(type))
            if (preset->GetName() != CORVPresetManager::GetLastUsedName())
                presets.push_back(preset);
    return presets;
}

} // namespace

CPresetKeys::CPresetKeys(IManageHost& host)
    : m_host(host)
{
    host.GetFrameWnd()->installEventFilter(this);
}

// Presets may have come, gone and changed their keys in any window.
bool CPresetKeys::eventFilter(QObject* /*watched*/, QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        Read();
    return false;
}

void CPresetKeys::Read()
{
    if (!Manager().IsLoaded())
        return QTimer::singleShot(500, this, &CPresetKeys::Read);
    m_presets.reset();
    const std::vector<PresetPtr> presets = GetBatchPresets();
    if (std::ranges::all_of(
            presets, [](const auto& preset) { return preset->GetShortcuts(PresetFrame::Manage).isEmpty(); }))
        return;
    m_presets = std::make_unique<QMenu>();
    FillBatchPresetMenu(*m_presets, m_host, PresetFrame::Manage, {}, [this](BatchTakes takes) {
        const bool takesFolders = takes == BatchTakes::Items || takes == BatchTakes::Describable;
        return m_host.GetEntries(takesFolders ? EntrySource::Selection : EntrySource::ItemSelection);
    });
    CModeFrameWnd& frame = *m_host.GetFrameWnd();
    for (QAction* item : m_presets->findChildren<QAction*>()) {
        const PresetPtr preset = Manager().FindPresetByCommand(PresetFrame::Manage, item->data().toInt());
        QList<QKeySequence> keys = preset ? preset->GetShortcuts(PresetFrame::Manage) : QList<QKeySequence>();
        // A command keeps its keys: with two users neither would get them.
        keys.removeIf([&](const QKeySequence& each) { return frame.Actions().FindUser(each) != nullptr; });
        if (keys.isEmpty())
            continue;
        item->setText(preset->GetName());
        item->setShortcuts(keys);
        item->setAutoRepeat(false);
        frame.addAction(item);
    }
}

void CPresetKeys::Set(const PresetPtr& preset, const QKeySequence& keys)
{
    CORVPresetManager::Shortcuts table;
    Manager().MergeShortcutsIntoAccelerators(PresetFrame::Manage, table);
    table[preset->GetCommandId(PresetFrame::Manage)] = keys.isEmpty() ? QList<QKeySequence>() : QList{keys};
    if (!Succeeded(Manager().SyncShortcutsFromAccelerators(PresetFrame::Manage, table)))
        qWarning("the keys of presets can't be written");
    Read();
}

void CPresetKeys::OfferKeys(CORVKeyboardCustomize& page)
{
    std::vector<CORVKeyboardCustomize::Other> others;
    for (const PresetPtr& preset : GetBatchPresets())
        others.push_back({preset->GetName(), preset->GetShortcuts(PresetFrame::Manage).value(0),
            [this, preset](const QKeySequence& keys) { Set(preset, keys); }});
    page.AddOthers(Str(264083, "Batch presets"), others, [](const QKeySequence& keys) { return keys.count() == 1; });
}
