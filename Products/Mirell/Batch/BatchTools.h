// What the tools of this folder share.
#pragma once

#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Pipeline/BatchJob.h"
#include "Products/Mirell/Shell/IBrowser.h"

// With progress, and the log afterwards, which a person may not want to see while all goes well.
void RunBatchJob(const BatchCall& call, const BatchJob& job, const QString& title,
    orv::Option<bool> orv::CBatchOperationsOptions::*hidesLog);

void JoinConvert();
void JoinResize();
