#include "Products/Mirell/Shell/IFileList.h"

#include "Common/ThemeLib/Controls/CTypingAhead.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QApplication>

uint64_t IFileList::GetChoiceIn(IBrowser* window)
{
    const IFileList* const list = window ? window->GetFileListController() : nullptr;
    return list ? list->GetChoice() : 0;
}

void IFileList::SelectResults(const CDirRefTable& results, uint64_t choice)
{
    const auto isAtWork = [&] { // a menu and a text speak of what is selected, too
        return GetChoice() != choice || QApplication::activePopupWidget()
            || CTypingAhead::IsText(QApplication::focusWidget());
    };
    if (!results.IsEmpty() && (GetSelection().IsEmpty() || !isAtWork()))
        SelectWhenListed(results);
}
