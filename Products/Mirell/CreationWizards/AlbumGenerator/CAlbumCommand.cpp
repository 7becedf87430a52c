#include "Products/Mirell/CreationWizards/AlbumGenerator/CAlbumCommand.h"

#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorPropertySheet.h"
#include "Products/Mirell/CreationWizards/Commands.h"

CAlbumCommand::CAlbumCommand(IManageHost& host)
{
    On(
        Cmd::CreateAlbum, [&host] { CreateWebAlbum(host, host.GetEntries(EntrySource::ItemSelection)); },
        [&host](CmdUI& ui) {
            const FocusPaneId pane = host.GetActivePane();
            ui.enabled = (pane == FocusPaneId::FileList || pane == FocusPaneId::ImageBasket)
                && host.GetSelectionProperties(EntrySource::ItemSelection).hasPictures;
        });
}
