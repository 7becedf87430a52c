// Presets of batch tools run from a menu, without their dialog, in Manage and View:
//
//     AddBatchPresets<CBatchResizeParams>({CORVPreset::PRESET_BATCH_RESIZE, u"Batch Resize"_s, …},
//     BatchTakes::Encodable,
//         [](const BatchCall& call, const CBatchResizeParams& params) { … });
#pragma once

#include "Common/Presets/CToolPreset.h"
#include "Products/Mirell/Batch/BatchLauncher.h"

class QMenu;

struct BatchPresetTool {
    orv::CORVPreset::PresetTypes type;
    BatchTakes takes;
    std::function<void(const BatchCall& call, const orv::CORVPreset& preset)> run;
};
void AddBatchPresetTool(BatchPresetTool tool);               // for presets that are no settings of a batch tool
[[nodiscard]] std::vector<orv::PresetPtr> GetBatchPresets(); // of all tools, without those that were used last

template<class Settings>
void AddBatchPresets(const orv::ToolPresetKind& kind, BatchTakes takes,
    std::function<void(const BatchCall& call, const Settings& settings)> run)
{
    orv::RegisterToolPresets<Settings>(kind);
    AddBatchPresetTool({kind.type, takes, [run = std::move(run)](const BatchCall& call, const orv::CORVPreset& preset) {
                            run(call, static_cast<const orv::CToolPreset&>(preset).Get<Settings>());
                        }});
}

// Those that the selection can take; `entries` are asked for when one is chosen.
void FillBatchPresetMenu(QMenu& menu, IBrowser& browser, orv::PresetFrame frame, const CSelectionProperties& selection,
    const std::function<CDirRefTable(BatchTakes takes)>& entries);
