// CPrinterSettingsDlg: the printer, its paper and what else it lets people choose.
//
// The print service is asked on a worker. Without a printer the paper of the country stands in, and a new queue is
// listed when it comes.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Print/Dialog/CPrintForm.h"
#include "Products/Mirell/Print/Printer/IPrintService.h"
#include "Products/Mirell/Print/Run/PrintRun.h"

#include <QTimer>

class CPropsGroup;
class QLabel;
class QPushButton;
class QRadioButton;

class CPrinterSettingsDlg : public CPrintForm {
    Q_OBJECT

public:
    explicit CPrinterSettingsDlg(CPrintSession& session);
    ~CPrinterSettingsDlg() override;

    [[nodiscard]] CPropsGroup* GetOptionsGroup() const { return m_optionsGroup; } // the printer's own settings
    [[nodiscard]] bool HasPrinter() const { return !m_queues.empty(); }
    [[nodiscard]] bool IsReady() const { return m_isReady; } // it is known what the printer can do
    [[nodiscard]] QString GetProblem() const;                // why the chosen one prints nothing now
    [[nodiscard]] PrintTicket GetTicket() const;
    [[nodiscard]] std::optional<PageRange> GetRange(); // none: the person was told why

    void LookAgain(); // for queues, and what the chosen one can do

Q_SIGNALS:
    void PrinterChanged();

private:
    void AddPaper();
    void AddQuality();
    void AddRange();
    void ShowQueues(const std::vector<PrintQueue>& queues, const QString& problem);
    void ShowFacts(const PrinterFacts& facts);
    void ShowOptions();
    void ChoosePrinter();
    void ChoosePaper();
    void AskForResolutions();
    void ListResolutions();
    [[nodiscard]] const PrintQueue* GetQueue() const;
    [[nodiscard]] std::map<QString, QString>& Chosen() const { return m_session.setup.page.options; }

    std::vector<PrintQueue> m_queues;
    PrinterFacts m_facts;
    PrintPaper m_paper;
    bool m_isReady = false;

    QComboBox *m_printers, *m_papers, *m_directions, *m_resolutions, *m_filters;
    CMirellNumericEdit* m_copies;
    QWidget* m_missing; // what to do without a printer
    QLabel *m_whyMissing, *m_problem;
    QRadioButton *m_allPages, *m_somePages;
    CMirellNumericEdit *m_from, *m_to;
    CPropsGroup* m_optionsGroup;
    QWidget* m_options = nullptr;

    QTimer m_lookAgain;
    orv::UiPort m_port{this};
    std::shared_ptr<orv::CancellableTaskRunner> m_runner = std::make_shared<orv::CancellableTaskRunner>();
};
