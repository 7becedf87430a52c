// CDocumentPrintDlg: how documents are printed. Several at a time are printed whole.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Print/Documents/OfficeDocuments.h"
#include "Products/Mirell/Print/Printer/PrinterOptions.h"

class CMirellNumericEdit;
class QComboBox;
class QLineEdit;
class QPushButton;
class QRadioButton;

class CDocumentPrintDlg : public CMirellDialog {
    Q_OBJECT

public:
    CDocumentPrintDlg(QWidget* owner, DocumentKind kind, const CDirRefTable& documents);
    ~CDocumentPrintDlg() override;

    [[nodiscard]] PrintTicket GetTicket() const;

private:
    void AskForOptions();
    void LookForPrinters(const QString& wanted);
    void Show(const std::vector<PrintQueue>& queues, const QString& chosen, const PrinterFacts& facts);

    const DocumentKind m_kind;
    std::vector<PrintPaper> m_paperSizes;
    std::vector<PrinterOption> m_options; // of the chosen printer
    ChosenPrinterOptions m_chosen;
    QComboBox* m_printers;
    QPushButton* m_properties;
    QComboBox *m_sides, *m_collates, *m_directions, *m_papers, *m_perSheet;
    CMirellNumericEdit* m_copies;
    QRadioButton *m_all, *m_some;
    QLineEdit* m_pages;
    QPushButton* m_action;

    orv::UiPort m_port{this};
    std::shared_ptr<orv::CancellableTaskRunner> m_runner = std::make_shared<orv::CancellableTaskRunner>();
};
