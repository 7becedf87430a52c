// CBatchProcessWizard: changes many pictures at once: choose operations on a live preview, then the output, and run.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/BatchProcess/Wizard/BatchProcessRun.h"

struct BatchCall;

class CBatchProcessWizard : public CMirellWizard {
    Q_OBJECT

public:
    CBatchProcessWizard(QWidget* owner, const BatchCall& call);
    ~CBatchProcessWizard() override;

    [[nodiscard]] const FileChanges& GetChanges() const { return m_report.changes; }

private:
    BatchProcessRun m_run;
    BatchReport m_report;
};
