// CPPTWizard: makes a presentation of pictures, or adds them to one.
#pragma once

#include "Products/Mirell/CreationWizards/Frame/CCreationWizard.h"
#include "Products/Mirell/CreationWizards/Presentation/CPowerPoint.h"

class CPlaceField;
class CSlidePreview;
class CSlideShowTextPage;
class QTabWidget;

class CPPTWizard : public CCreationWizard {
    Q_OBJECT

public:
    explicit CPPTWizard(IBrowser& browser);

private:
    void AddSlidesPage();
    void AddTextsPage();
    void ShowTexts(); // as many as the slides have
    void TakeTexts();
    [[nodiscard]] CResultPage::Result Build(CWorkPage::Host& host) const;

    CPowerPoint m_presentation;
    CTorvelFileList* m_pictures;
    CPlaceField* m_output = nullptr;
    QTabWidget* m_tabs = nullptr;
    CSlideShowTextPage *m_title = nullptr, *m_caption = nullptr, *m_notes = nullptr;
    CSlidePreview* m_preview = nullptr;
};
