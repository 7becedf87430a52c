// CDFWizardFoundPage2: all that is going to happen, before it does.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/Duplicates/Engine/DuplicateActions.h"

class QLabel;
class QTreeWidget;

class CDFWizardFoundPage2 final : public CMirellPropertyPage {
public:
    CDFWizardFoundPage2(CDFinder& finder, CDataManager& data, DuplicateReport& report);

    void OnSetActive() override;
    bool OnWizardNext() override;

private:
    void FillActionList();

    CDFinder& m_finder;
    CDataManager& m_data;
    DuplicateReport& m_report;
    QLabel* m_summary;
    QTreeWidget* m_actions;
};
