// CImportWizard: adds what another catalog knows, also one of an earlier version, or a text that was exported.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Maintenance/Engine/ExchangeRun.h"

class CFormPage;
class QCheckBox;
class QLineEdit;

class CImportWizard : public CMirellWizard {
    Q_OBJECT

public:
    CImportWizard(QWidget* owner, CDatabaseAccess& database);
    ~CImportWizard() override { m_port.Close(); }

    [[nodiscard]] bool HasImported() const { return m_report.isDone; } // the program has to start again

private:
    void AddSourcePage();
    void AddWorkPage();
    void AddFinishPage();

    void Browse();
    void OfferOldCatalogs(const QStringList& folders);
    [[nodiscard]] QString GetSource() const; // the folder of a catalog, or the file of a text
    [[nodiscard]] bool CheckSource();

    CDatabaseAccess& m_database;
    ImportChoice m_choice;
    ExchangeReport m_report;

    QLineEdit* m_file = nullptr;
    CFormPage* m_source = nullptr;
    QCheckBox *m_takesUnused = nullptr, *m_optimises = nullptr, *m_readsAgain = nullptr;

    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_search; // for old catalogs
};
