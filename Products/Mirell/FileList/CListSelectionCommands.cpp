#include "Products/Mirell/FileList/CListSelectionCommands.h"

#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/Commands.h"

CListSelectionCommands::CListSelectionCommands(CFileListControllerBase& list)
{
    // The keyboard goes to the list, so that the next command means what was selected.
    const auto onSelect = [this, &list](int command, auto select, QString (*text)(int) = nullptr) {
        On(
            command,
            [&list, select] {
                select();
                list.FocusList();
            },
            [&list, text](CmdUI& ui) {
                ui.enabled = list.GetItemCount() > 0;
                if (text)
                    ui.text = text(ui.id);
            });
    };
    onSelect(Cmd::SelectAll, [&list] { list.GetListCtrl()->SelectAll(); });
    onSelect(Cmd::SelectFiles, [&list] { list.SelectAllFiles(); });
    onSelect(Cmd::SelectPictures, [&list] { list.SelectAllImages(); });
    onSelect(Cmd::InvertSelection, [&list] { list.GetListCtrl()->InvertSelection(); });
    onSelect(Cmd::SelectTagged, [&list] { list.SelectTagged(); });
    onSelect(Cmd::SelectUnrated, [&list] { list.SelectByRating(0); });
    onSelect(Cmd::SelectUnlabelled, [&list] { list.SelectByLabel({}); });
    for (int number = 1; number <= 5; ++number) {
        onSelect(Cmd::SelectRated1 + number - 1, [&list, number] { list.SelectByRating(number); });
        onSelect(
            Cmd::SelectRed + number - 1,
            [&list, number] { list.SelectByLabel(CColorLabelMapper::GetLabelName(number)); },
            [](int id) { return CColorLabelMapper::GetLabelName(id - Cmd::SelectRed + 1); });
    }
    On(
        Cmd::SelectNothing, [&list] { list.GetListCtrl()->DeselectAll(); },
        [&list](CmdUI& ui) { ui.enabled = list.GetSelectedCount() > 0; });
}
