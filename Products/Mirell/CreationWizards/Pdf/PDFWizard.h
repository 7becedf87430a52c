// PDFWizard: makes PDF documents of pictures: a show on the whole screen, one document, or one for each picture.
#pragma once

#include "Products/Mirell/CreationWizards/Frame/CCreationWizard.h"
#include "Products/Mirell/CreationWizards/Pdf/BuildPdf.h"

class CPdfTransitions;
class QButtonGroup;

class PDFWizard : public CCreationWizard {
    Q_OBJECT

public:
    explicit PDFWizard(IBrowser& browser);

private:
    void AddKindPage();
    void AddShowPage();
    void AddDocumentPage(PDFKind kind);
    void AddOutputPage(PDFKind kind, CFormPage* form, std::function<bool()> onNext);

    [[nodiscard]] PDFKind GetKind() const;
    [[nodiscard]] CResultPage::Result Build(CWorkPage::Host& host) const;

    PDFOrder m_order; // what is built; settled when the page before is left
    QButtonGroup* m_kind = nullptr;
    CTorvelFileList* m_pictures = nullptr;
    CPdfTransitions* m_transitions = nullptr;
};
