#include "Products/Mirell/Batch/BatchPresets.h"

#include "Common/UIControls/Presets/PresetDialogs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"

#include <QMenu>

using namespace orv;

namespace {

std::vector<BatchPresetTool> s_tools;

} // namespace

void AddBatchPresetTool(BatchPresetTool tool)
{
    s_tools.push_back(std::move(tool));
}

std::vector<PresetPtr> GetBatchPresets()
{
    CORVPresetManager& manager = CORVPresetManager::Instance();
    std::vector<PresetPtr> presets;
    for (const BatchPresetTool& tool : s_tools)
        for (const PresetPtr& preset : manager.GetPresets(tool.type))
            if (preset->GetName() != CORVPresetManager::GetLastUsedName())
                presets.push_back(preset);
    return presets;
}

void FillBatchPresetMenu(QMenu& menu, IBrowser& browser, PresetFrame frame, const CSelectionProperties& selection,
    const std::function<CDirRefTable(BatchTakes takes)>& entries)
{
    menu.clear();
    for (const BatchPresetTool& tool : s_tools) {
        const auto run = [&browser, tool, entries](const PresetPtr& preset) {
            RunBatchTool(
                browser, entries(tool.takes), tool.takes, [&](const BatchCall& call) { tool.run(call, *preset); });
        };
        auto* presets = new QMenu(&menu);
        if (!FillPresetMenu(presets, nullptr, tool.type, frame, run)) {
            delete presets;
            continue;
        }
        presets->setTitle(CORVPresetManager::Instance().GetPresets(tool.type).front()->GetTypeDisplayName());
        presets->setEnabled(IsOffered(tool.takes, selection));
        menu.addMenu(presets);
    }
    if (menu.isEmpty())
        menu.addAction(Str(133074, "Save a preset in the window of a batch tool"))->setEnabled(false);
}
