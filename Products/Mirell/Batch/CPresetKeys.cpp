#include "Products/Mirell/Batch/CPresetKeys.h"

#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QEvent>
#include <QMenu>
#include <QTimer>

using namespace orv;

namespace {

CORVPresetManager& Manager()
{
    return CORVPresetManager::Instance();
}

} // namespace

CPresetKeys::CPresetKeys(IBrowser& browser, PresetFrame kind, Presets presets)
    : m_browser(browser)
    , m_kind(kind)
    , m_presets(std::move(presets))
{
    browser.GetFrameWnd()->installEventFilter(this);
}

CPresetKeys::~CPresetKeys() = default;

// Presets may have come, gone and changed their keys in any window.
bool CPresetKeys::eventFilter(QObject* /*watched*/, QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        Read();
    return false;
}

void CPresetKeys::SetActive(bool isActive)
{
    m_isActive = isActive;
    Read();
}

void CPresetKeys::Read()
{
    if (!Manager().IsLoaded())
        return QTimer::singleShot(500, this, &CPresetKeys::Read);
    m_items.reset();
    const std::vector<PresetPtr> presets = m_presets.get();
    if (!m_isActive
        || std::ranges::all_of(presets, [&](const auto& preset) { return preset->GetShortcuts(m_kind).isEmpty(); }))
        return;
    m_items = std::make_unique<QMenu>();
    m_presets.fillMenu(*m_items);
    CModeFrameWnd& frame = *m_browser.GetFrameWnd();
    for (QAction* item : m_items->findChildren<QAction*>()) {
        const PresetPtr preset = Manager().FindPresetByCommand(m_kind, item->data().toInt());
        QList<QKeySequence> keys = preset ? preset->GetShortcuts(m_kind) : QList<QKeySequence>();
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

bool CPresetKeys::Set(const PresetPtr& preset, const QKeySequence& keys)
{
    CORVPresetManager::Shortcuts table;
    Manager().MergeShortcutsIntoAccelerators(m_kind, table);
    table[preset->GetCommandId(m_kind)] = keys.isEmpty() ? QList<QKeySequence>() : QList{keys};
    const bool isStored = Succeeded(Manager().SyncShortcutsFromAccelerators(m_kind, table));
    Read();
    return isStored;
}

void CPresetKeys::OfferIn(CORVKeyboardCustomize& page)
{
    std::vector<CORVKeyboardCustomize::Other> others;
    for (const PresetPtr& preset : m_presets.get())
        others.push_back({CDevelopPreset::GetNameWithKind(*preset), preset->GetShortcuts(m_kind).value(0),
            [this, preset](const QKeySequence& keys) { return Set(preset, keys); }});
    page.AddOthers(m_presets.heading, others, [](const QKeySequence& keys) { return keys.count() == 1; });
}
