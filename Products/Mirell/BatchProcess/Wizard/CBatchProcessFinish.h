// CBatchProcessFinish: the wizard's last page: what became of the pictures, and what can be done with the results.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/BatchProcess/Wizard/BatchProcessRun.h"

class CFormPage;
class QCheckBox;
class QLabel;
class QPushButton;

class CBatchProcessFinish final : public CMirellPropertyPage {
    Q_OBJECT

public:
    CBatchProcessFinish(BatchProcessRun& run, const BatchReport& report);

    [[nodiscard]] bool CanGoBack() const override { return false; }
    [[nodiscard]] bool CanCancel() const override { return false; }
    void OnSetActive() override;
    bool OnWizardNext() override;

    // For other programs: an image element for each file.
    [[nodiscard]] static QString ToHtml(const QStringList& files);

private:
    BatchProcessRun& m_run;
    const BatchReport& m_report;
    QLabel *m_heading, *m_total, *m_written, *m_skipped, *m_failed, *m_problem;
    QPushButton *m_open, *m_copy;
    QCheckBox* m_showFolder;
};
