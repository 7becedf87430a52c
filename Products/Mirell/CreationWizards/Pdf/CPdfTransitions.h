// CPdfTransitions: how each picture of a PDF show gives way to the next one: a choice for the selected pictures, and a
// small show of it.
#pragma once

#include "Common/Pdf/PDFExport.h"
#include "Products/Mirell/CreationWizards/Frame/CTorvelFileList.h"

#include <map>

class QComboBox;

class CPdfTransitions : public QWidget {
    Q_OBJECT

public:
    explicit CPdfTransitions(const CTorvelFileList& pictures);
    ~CPdfTransitions() override;

    [[nodiscard]] std::vector<orv::PDFTransition> GetTransitions() const; // of all pictures, in their order

private:
    class Preview;

    [[nodiscard]] CDirRefTable GetMeant() const; // the selected pictures; without any all of them
    void ShowSelection();
    void Choose();

    const CTorvelFileList& m_pictures;
    QComboBox* m_choice;
    Preview* m_preview;
    std::map<QString, int> m_chosen; // by path: rows of the choice
};
