// CBatchProcessProgress2: the wizard's page that runs the batch process and shows how far it is.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/BatchProcess/Wizard/BatchProcessRun.h"

#include <QElapsedTimer>

class QLabel;
class QProgressBar;

class CBatchProcessProgress2 final
    : public CMirellPropertyPage
    , public ILongWork {
    Q_OBJECT

public:
    CBatchProcessProgress2(BatchProcessRun& run, BatchReport& report);
    ~CBatchProcessProgress2() override;

    [[nodiscard]] bool IsComplete() const override { return !m_isRunning; }
    [[nodiscard]] bool CanGoBack() const override { return false; }
    void OnSetActive() override;
    bool OnQueryCancel() override;
    [[nodiscard]] QString GetWorkInHand() const override;

private:
    class Host;

    void Finish(const BatchReport& report);
    void ShowFiles(int done, int total);
    void ShowPictures(const QImage& before, const QImage& after);

    BatchProcessRun& m_run;
    BatchReport& m_report;
    QProgressBar *m_files, *m_steps;
    QLabel *m_left, *m_file, *m_step, *m_time, *m_before, *m_after;
    QElapsedTimer m_since; // the first picture
    int m_doneBefore = 0;
    bool m_isRunning = false, m_isStopping = false;
    std::atomic<bool> m_isNoted = false;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last: the run ends first
};
