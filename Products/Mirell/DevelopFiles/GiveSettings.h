// Develop settings for pictures that aren't open: whatever a person does to one or to hundreds of them in one go.
//
// Camera files only get their settings, which takes a moment; their developed variants follow in the background. Any
// other picture is developed at once, and its original kept.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Threads/Parallel.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/DevelopMode/MergeSettings.h"

class QWidget;

// To be stored with other settings: the picture shows none of them any more.
[[nodiscard]] QStringList GetUnmarkedSnapshots(const IDirEntry& picture);

struct SettingsWork {
    QString title; // also names the step in the log
    CDirRefTable pictures;
    // On several threads; two pictures that share a sidecar come one after the other. BatchSkips: nothing was to do.
    std::function<orv::Result<>(const DirEntryRefCountPtr& picture, const orv::Progress& progress)> change;
};
// With progress that can be cancelled: what was reached stays. Nobody develops in the background meanwhile.
[[nodiscard]] BatchReport ChangeSettings(QWidget* owner, const SettingsWork& work);

// Asks before the work of Edit is replaced, where there is any. The report is empty when it was called off.
[[nodiscard]] BatchReport GiveSettings(
    QWidget* owner, const QString& title, const CDirRefTable& pictures, const GivenSettings& given);
// They are as they came from the camera again. Asks.
[[nodiscard]] BatchReport TakeSettingsBack(QWidget* owner, const CDirRefTable& pictures);
