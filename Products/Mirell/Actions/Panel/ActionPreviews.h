// What an action makes of the own picture, before anything is done: on a reduced copy, and without any file.
//
// All of these decode or calculate: never on the window's thread.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/ZozuDez/Actions/RunOnDocument.h"

struct ActionSource {
    orv::EditState state; // reduced
    QSize fullSize;       // of the real picture
    QByteArray profile;   // of its colours
    DirEntryRefCountPtr entry;
    bool isOpenInEdit = false;
    std::vector<int> layerKinds; // of the real picture

    [[nodiscard]] std::shared_ptr<const ActionSource> Reduced(QSize box) const; // null without memory
};
using ActionSourcePtr = std::shared_ptr<const ActionSource>;

// Null for what is no picture, and when it was stopped.
[[nodiscard]] ActionSourcePtr LoadActionSource(
    const DirEntryRefCountPtr& entry, QSize box, const orv::Progress& progress = {});
[[nodiscard]] ActionSourcePtr MakeActionSource(
    const orv::EditState& state, const DirEntryRefCountPtr& entry, const QByteArray& profile, QSize box);

struct ActionPreview {
    orv::CDIBPtr picture; // empty: it failed or was stopped
    QStringList problems; // sentences
};
[[nodiscard]] ActionPreview PreviewScript(
    const orv::CActionScript& script, const ActionSource& source, const orv::Progress& progress = {});
// As sharp as the box shows it, also when the action makes the picture smaller.
[[nodiscard]] ActionPreview PreviewInBox(
    const orv::CActionScript& script, const ActionSource& source, QSize box, const orv::Progress& progress);
