// The wizards that make something of pictures, one line each.
#include "Products/Mirell/CreationWizards/AlbumGenerator/CAlbumCommand.h"
#include "Products/Mirell/CreationWizards/Commands.h"
#include "Products/Mirell/CreationWizards/Pdf/PDFWizard.h"
#include "Products/Mirell/CreationWizards/Presentation/CPPTWizard.h"
#include "Products/Mirell/CreationWizards/ScreenSaver/CTorvelDlg.h"
#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoWizard.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SlideShow/SaverPictures.h"

namespace {

template<int Command, typename Wizard>
struct CCreationCommand : IManageFeature {
    explicit CCreationCommand(IManageHost& host)
    {
        On(Command, [&host] { Wizard(host).exec(); });
    }
};

void ForgetSaverPictures(const CFileOperation::IsHidden& isHidden)
{
    auto pictures = ReadSaverPictures();
    if (!pictures
        || (std::erase_if(*pictures, [&](const SaverPicture& picture) { return isHidden(picture.path); }) > 0
            && !WriteSaverPictures(*pictures)))
        qWarning("the screen saver's list tells of the private folder");
}

} // namespace

void JoinCreationWizards()
{
    CFileOperation::s_forgetters.push_back(ForgetSaverPictures);
    AddManageFeature<CAlbumCommand>();
    AddManageFeature<CCreationCommand<Cmd::CreateSlideShow, CGaldenoWizard>>();
    AddManageFeature<CCreationCommand<Cmd::ChooseScreenSaver, CTorvelDlg>>();
    AddManageFeature<CCreationCommand<Cmd::CreatePdf, PDFWizard>>();
    AddManageFeature<CCreationCommand<Cmd::CreatePresentation, CPPTWizard>>();
}
