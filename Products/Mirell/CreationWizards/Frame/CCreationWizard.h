// CCreationWizard: the frame of the wizards that make something of pictures: a PDF, a presentation, a show, an album.
//
//     m_pictures = AddPicturesPage();
//     AddPage(new CAskingPage(…));
//     AddBuildStep(Str(10350, "Creating the PDF"), {…}, [this](CWorkPage::Host& host) { return Build(host); });
#pragma once

#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/CResultPage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Products/Mirell/CreationWizards/Frame/CTorvelFileList.h"

class CCreationWizard : public CMirellWizard {
    Q_OBJECT

public:
    CCreationWizard(IBrowser& browser, const QString& title, int helpTopic);

protected:
    // Next needs one picture at least, and what `onNext` asks for. `makeSide` makes what stands beside the list:
    // settings of the selected pictures.
    CTorvelFileList* AddPicturesPage(CTorvelFileList::Folders folders = CTorvelFileList::Folders::LeftOut,
        const std::function<QWidget*(CTorvelFileList& pictures)>& makeSide = {}, std::function<bool()> onNext = {});

    // The last step. `build` runs on a worker and answers what came of it; from there the person may go back, change
    // something and build again.
    using Build = std::function<CResultPage::Result(CWorkPage::Host& host)>;
    CResultPage* AddBuildStep(const QString& step, const QStringList& parts, Build build);

    IBrowser& m_browser;

private:
    CResultPage::Result m_result;
};
