// RunBatch: carries out a BatchJob. It returns when all is done or cancelled: never on the window's thread.
//
// An output never replaces another one, nor another picture of the job. A picture that is changed itself keeps its
// record, and its original if the person wants originals; any other file that is replaced goes to the trash. A picture
// that is damaged, changes meanwhile or loses pages is neither replaced nor removed.
#pragma once

#include "Products/Mirell/Batch/Pipeline/BatchJob.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/Batch/Pipeline/IBatchHost.h"

[[nodiscard]] BatchReport RunBatch(CDataManager& dataManager, const BatchJob& job, IBatchHost& host);

// That, or what does more around it.
using BatchRunner = std::function<BatchReport(CDataManager& dataManager, const BatchJob& job, IBatchHost& host)>;
