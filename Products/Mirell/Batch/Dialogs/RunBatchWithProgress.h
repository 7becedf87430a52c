// Runs a batch while a window shows how far it is, asks its questions and cancels it.
#pragma once

#include "Products/Mirell/Batch/Dialogs/CBatchProcessFinishLog.h"
#include "Products/Mirell/Batch/Pipeline/RunBatch.h"

[[nodiscard]] BatchReport RunBatchWithProgress(QWidget* owner, const QString& title, CDataManager& dataManager,
    const BatchJob& job, const BatchRunner& run = RunBatch);
// The same window for other work on many files.
[[nodiscard]] BatchReport RunWithProgress(
    QWidget* owner, const QString& title, const std::function<BatchReport(IBatchHost& host)>& work);

// The question that a run asks about one file. Closing it is a No.
[[nodiscard]] BatchAnswer AskYesNoAll(
    QWidget* owner, const QString& what, const BatchQuestion& question, const QString& title = {});

// Afterwards: the log, and first why the whole run had to end, if it had.
struct HideLogOption {
    bool isHidden = false;                            // while all goes well
    std::function<void(bool isHidden)> remember = {}; // none: it isn't offered
};
void ShowBatchLog(QWidget* owner, const BatchReport& report, const QString& title = {}, const HideLogOption& hide = {});
