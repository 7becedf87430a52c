#include "Products/Mirell/CreationWizards/Frame/CTorvelFileList.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/SelectItems/CCXSelectItemsDialog.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/SlideShow/SlideSelection.h"

#include <QHBoxLayout>
#include <QPushButton>

using orv::Str;

CTorvelFileList::CTorvelFileList(IBrowser& browser, Folders folders)
    : CChosenItems(browser, CSelectItemsFileList::Role::ChoiceWithoutRepeats)
    , m_browser(browser)
{
    auto* const add = PushButton(Str(162100, "Add…"));
    connect(add, &QPushButton::clicked, this, &CTorvelFileList::AddFromDialog);
    Buttons()->insertWidget(0, add);
    setTabOrder(List().GetListCtrl(), add); // also for Tab the first button
    List().GetListCtrl()->SetEmptyMessage(Str(266003, "Add pictures, or drag them here."));

    const bool isBasketUsed = browser.GetActivePane() == FocusPaneId::ImageBasket;
    const CDirRefTable selected = browser.GetEntries(isBasketUsed ? EntrySource::ImageBasket : EntrySource::FileList);
    if (folders == Folders::LeftOut || selected.Filter(&IDirEntry::IsFolder).IsEmpty()) {
        Add(selected);
        return;
    }
    m_runner.Run([this, port = m_port, selected](const std::stop_token& stop) {
        constexpr int WithFolders = 5;
        port.Post([this, stop, found = CollectSlideEntries(WithFolders, {.chosen = selected}, stop)] {
            if (stop.stop_requested())
                return;
            Add(found.files);
            if (!found.missing.isEmpty())
                MirellMessageBox(window(), found.missing);
        });
    });
}

CTorvelFileList::~CTorvelFileList()
{
    m_port.Close();
}

void CTorvelFileList::Replace(const CDirRefTable& pictures)
{
    m_runner.Cancel();
    List().GetListCtrl()->SelectAll();
    List().RemoveSelected();
    Add(pictures);
}

void CTorvelFileList::AddFromDialog()
{
    CCXSelectItemsDialog dialog({}, m_browser, window());
    if (dialog.RunAndCollect())
        Add(dialog.GetChosenEntries());
}
