// The wizards that make something of pictures, one line each.
#include "Products/Mirell/CreationWizards/AlbumGenerator/CAlbumCommand.h"
#include "Products/Mirell/CreationWizards/Commands.h"
#include "Products/Mirell/CreationWizards/Pdf/PDFWizard.h"
#include "Products/Mirell/CreationWizards/Presentation/CPPTWizard.h"
#include "Products/Mirell/CreationWizards/ScreenSaver/CTorvelDlg.h"
#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoWizard.h"
#include "Products/Mirell/Shell/IManageFeature.h"

namespace {

template<int Command, typename Wizard>
struct CCreationCommand : IManageFeature {
    explicit CCreationCommand(IManageHost& host)
    {
        On(Command, [&host] { Wizard(host).exec(); });
    }
};

} // namespace

void JoinCreationWizards()
{
    AddManageFeature<CAlbumCommand>();
    AddManageFeature<CCreationCommand<Cmd::CreateSlideShow, CGaldenoWizard>>();
    AddManageFeature<CCreationCommand<Cmd::ChooseScreenSaver, CTorvelDlg>>();
    AddManageFeature<CCreationCommand<Cmd::CreatePdf, PDFWizard>>();
    AddManageFeature<CCreationCommand<Cmd::CreatePresentation, CPPTWizard>>();
}
