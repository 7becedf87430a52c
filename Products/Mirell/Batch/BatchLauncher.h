// The batch tools and their commands. A tool joins Manage and View with one line in its Join function:
//
//     AddBatchTool({.manage = Cmd::BatchTurn, .view = Cmd::TurnThisFile, .takes = BatchTakes::Encodable, .run = Turn});
//
// The launcher enables the commands, gathers the pictures, keeps the window out of the tool's way, and tells all
// windows what has changed. Commands are declared and put into menus as usual.
#pragma once

#include "Products/Mirell/Shell/Broadcasts.h"

class CSelectionProperties;
class IBrowser;
struct BatchReport;

enum class BatchTakes {
    Images,      // whatever still picture can be opened: to convert and export
    Encodable,   // of a format that can be written: to change the files themselves
    Files,       // that can be renamed
    Items,       // the same, and folders
    Describable, // what has metadata; folders too
    Processable, // images without layers
    Developable, // the same with one page, unless they would have to be written and are read-only
};

struct BatchCall {
    IBrowser& browser;            // its GetFrameWnd() owns the dialogs
    const CDirRefTable& pictures; // at least one; a link is replaced by what it leads to
    bool isInView;
    FileChanges& changes; // the tool adds what it did
    CDirRefTable leftOut; // still pictures that it doesn't take: its log names them
};
using BatchToolRun = std::function<void(const BatchCall& call)>;

void NameLeftOut(const CDirRefTable& leftOut, BatchReport& report); // of a format or with layers

struct BatchTool {
    int manage = 0, view = 0; // commands; 0: none
    BatchTakes takes = BatchTakes::Images;
    BatchToolRun run;
};
void AddBatchTool(BatchTool tool);

[[nodiscard]] bool Takes(BatchTakes takes, const IDirEntry& entry); // on a worker: it may ask the disk

// For commands with more than one line to them: presets, which run without their dialog.
[[nodiscard]] bool IsOffered(BatchTakes takes, const CSelectionProperties& selection);
void RunBatchTool(IBrowser& browser, const CDirRefTable& chosen, BatchTakes takes, const BatchToolRun& run);
