// RunOnDocument: plays a script on a document, without a window and without a file. On any thread; a run needs no
// other.
//
//     EditState state{.document = document};                 // or the reduced copy for a preview
//     const RunResult result = RunOnDocument(script, state, {.progress = …});
//     if (result.outcome == RunResult::Done) …               // else the state means nothing
//
// In Edit it runs in CDocumentWork, on the state that this hands out: then it is one step of the history, or none.
#pragma once

#include "Common/Threads/Parallel.h"
#include "Common/ZozuDez/Actions/CActionRenderParams.h"
#include "Common/ZozuDez/Actions/CActionScript.h"
#include "Common/ZozuDez/Undo/EditState.h"

namespace orv {

// Which layer the steps work on.
enum class LayerTargeting {
    Selected = 0,      // the selected one; its image or mask, whichever is edited
    SelectedLayer = 1, // the selected one; image or mask as recorded
    Recorded = 2,      // the one with the recorded index
};

struct ScriptRun {
    CActionRenderParams render;
    LayerTargeting targeting = LayerTargeting::Recorded;
    bool isRelative = false;    // what the script adds lies above all layers, and its steps find it there
    bool needsOneLayer = false; // recorded on one picture: several layers are flattened before their pixels change
    CActionScript::RunOptions options;

    // Each may be empty. The two first answer false to stop the run.
    std::function<bool(int step, int count, const QString& name)> stepBegins;
    Progress progress;                                          // of the whole run
    std::function<QString(const QString& text)> formatMetadata; // fills the fields in a text with the picture's data
    // For steps that save; without it they are skipped. Answers what went wrong, for people, or nothing.
    std::function<QString(const EditState& state)> commit;

    // For the kind of script and the picture: a document that is open in Edit, or one from a file.
    [[nodiscard]] static ScriptRun For(const CActionScript& script, bool isOpenInEdit);
};

struct RunResult {
    enum Outcome { Done, Stopped, Failed };
    Outcome outcome = Done;
    QString reason; // for people: the step and what went wrong
};

[[nodiscard]] RunResult RunOnDocument(const CActionScript& script, EditState& state, const ScriptRun& how = {});

} // namespace orv
