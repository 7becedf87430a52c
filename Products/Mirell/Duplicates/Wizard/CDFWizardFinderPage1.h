// CDFWizardFinderPage1: where to look for duplicates, and what counts as one. It searches when the person goes on.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/Duplicates/Engine/CDFinder.h"

class CEasyListCtrl;
class QCheckBox;
class QRadioButton;

class CDFWizardFinderPage1 final : public CMirellPropertyPage {
public:
    CDFWizardFinderPage1(CDFinder& finder, const FinderItems& chosen);

    bool OnWizardNext() override;

private:
    void KeepApart(CEasyListCtrl& added, CEasyListCtrl& other, const QString& message);
    void ReadControls();
    [[nodiscard]] bool Search();

    CDFinder& m_finder;
    CEasyListCtrl *m_first, *m_second;
    QRadioButton *m_inOneList, *m_betweenTwo, *m_contents, *m_names;
    QCheckBox* m_imagesOnly;
};
