// CDuplicatesWizard: finds duplicates, lets people decide about each, and carries that out.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/Duplicates/Engine/DuplicateActions.h"

class CDuplicatesWizard : public CMirellWizard {
    Q_OBJECT

public:
    CDuplicatesWizard(QWidget* owner, CDataManager& data, const FinderItems& chosen);

private:
    CDFinder m_finder;
    DuplicateReport m_report;
};
