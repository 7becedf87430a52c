// CExportWizard: saves the catalog, or what it knows of some files, for another machine or person.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/Maintenance/Engine/ExchangeRun.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QRadioButton;

class CExportWizard : public CMirellWizard {
    Q_OBJECT

public:
    CExportWizard(QWidget* owner, CDatabaseAccess& database, const CDirRefTable& selected);

private:
    void AddContentsPage();
    void AddTargetPage();
    void AddWorkPage();
    void AddFinishPage();

    void ShowHints();
    [[nodiscard]] bool CheckTarget();
    [[nodiscard]] ExportChoice GetChoice() const;

    CDatabaseAccess& m_database;
    const CDirRefTable m_selected;
    ExportChoice m_chosen; // while it is written, and afterwards
    ExchangeReport m_report;

    QRadioButton *m_isWhole = nullptr, *m_isSelection = nullptr, *m_isCatalog = nullptr, *m_isText = nullptr;
    std::vector<std::pair<QCheckBox*, uint32_t>> m_parts;
    QLineEdit *m_folder = nullptr, *m_name = nullptr;
    QLabel* m_hint = nullptr;
};
