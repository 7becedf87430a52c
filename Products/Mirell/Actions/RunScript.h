// RunScript: plays an action on files, and saves them as its options say. On any thread but the window's.
//
// Every file that was skipped or failed is in the report with its reason, and the others go on. Batch/Pipeline says
// what becomes of names that are taken, of originals and of what is replaced.
#pragma once

#include "Common/ZozuDez/Actions/RunOnDocument.h"
#include "Products/Mirell/Actions/ActionOptions.h"
#include "Products/Mirell/Batch/Pipeline/RunBatch.h"

class IDirEntry;

[[nodiscard]] BatchReport RunScript(CDataManager& dataManager, const orv::ActionScriptPtr& script,
    const CDirRefTable& pictures, const ActionOptions& options, IBatchHost& host);
// The same for whoever runs the job himself.
[[nodiscard]] BatchJob MakeActionJob(CDataManager& dataManager, const orv::ActionScriptPtr& script,
    const CDirRefTable& pictures, const ActionOptions& options);
// As a step of another job.
[[nodiscard]] BatchStep MakeActionStep(const orv::ActionScriptPtr& script);
// On a picture in memory, which may tell how it was taken. A failure is a sentence for people. `moved`: where its
// points are then.
[[nodiscard]] orv::Result<orv::CDIBPtr> PlayOnPixels(const orv::CActionScript& script, orv::CDIBPtr pixels,
    const orv::ScriptRun& run, const std::optional<orv::CameraSettings>& camera = {}, QTransform* moved = nullptr);

// Why it can't play on a picture with these layers: a sentence each. Nothing: it can.
[[nodiscard]] QStringList DescribeObstacles(const orv::CActionScript& script, const std::vector<int>& layerKinds);
