#include "Products/Mirell/Shell/Broadcasts.h"

#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"

#include <QApplication>
#include <QWidget>

void BroadcastDirEntriesReplaced(const CDirRefTable& entries)
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        auto* browser = dynamic_cast<IBrowser*>(window);
        if (!browser || !browser->GetFileListController())
            continue;
        browser->GetFileListController()->RedrawEntries(entries, IFileList::Picture::Changed);
        browser->OnDirEntriesChanged(entries);
    }
}
