// Faces join the program: their commands in Manage, and what View shows of them.
#include "Common/Faces/FaceEntries.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FaceTools/Commands.h"
#include "Products/Mirell/FaceTools/CViewerFaces.h"
#include "Products/Mirell/FaceTools/FaceCommands.h"
#include "Products/Mirell/FaceTools/FacePages.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"

namespace {

class CFacesInManage final : public IManageFeature {
public:
    explicit CFacesInManage(IManageHost& host)
    {
        for (const int command : {Cmd::FindFacesAgain, Cmd::RecognizeFacesAgain, Cmd::RemoveFacesOfFiles,
                 Cmd::ReadOwnFaceRegions, Cmd::ReadForeignFaceRegions, Cmd::EmbedFaceNames})
            On(
                command,
                [&host, command] {
                    RunFaceCommand(command, *host.GetFrameWnd(), host.GetEntries(EntrySource::ItemSelection));
                },
                [&host](CmdUI& ui) {
                    const CSelectionProperties selection = host.GetSelectionProperties(EntrySource::ItemSelection);
                    ui.enabled = selection.hasImages && selection.hasFileSystemItems;
                });
        On(
            Cmd::CancelFaceWork, [] { Service<CPeopleService>()->CancelDetection(); },
            [](CmdUI& ui) {
                auto* const service = Service<CPeopleService>();
                ui.enabled = service && service->People()->GetProgress().waiting > 0;
            });
    }
};

} // namespace

void JoinFaceTools()
{
    AddManageFeature<CFacesInManage>();
    AddViewerFeature<CViewerFaces>();
    AddFaceOptionsPages();
}
