#include "Products/Mirell/FileOperations/FileNames.h"

#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Trees/CFolderTree.h"

#include <QDir>

#include <climits>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

int FindFault(const QString& name, const QString& oldName)
{
    if (name.isEmpty())
        return 1118;
    for (const QChar refused : u"\\/:*?\"<>|"_s)
        if (name.contains(refused) && !oldName.contains(refused))
            return 1119;
    if (name == u"." || name == u"..")
        return 604;
    if (name.lastIndexOf(u'.') == 0 && !oldName.startsWith(u'.')) // nothing but an extension
        return 1118;
    return orv::ToFileBytes(name).size() > NAME_MAX ? 120117 : 0;
}

} // namespace

bool ValidateFileName(QWidget* owner, const QString& name, const QString& oldName)
{
    const int fault = FindFault(name.trimmed(), oldName);
    if (fault != 0 && owner)
        MirellMessageBox(owner, Str(fault), MessageButtons::Ok, MessageIcon::Warning, {.title = Str(1109)});
    return fault == 0;
}

QString ExpandHome(QString path)
{
    return path == u"~" || path.startsWith(u"~/") ? path.replace(0, 1, QDir::homePath()) : path;
}

void MakeNewFolder(QWidget* owner, orv::CThreadStore& threads, const orv::UiPort& port,
    const DirEntryRefCountPtr& parent, std::function<void(const DirEntryRefCountPtr&)> then)
{
    threads.Start(u"New folder"_s, [=](auto&) {
        QString error;
        const DirEntryRefCountPtr folder = CreateNewFolder(parent, &error);
        if (const auto& tell = BrowseHost().OnDirEntriesAdded; tell && folder)
            tell(CDirRefTable({folder})); // the parent may not be watched
        port.Post([=] {
            CFolderTree::RefreshEverywhere(CDirRefTable({parent}));
            if (folder)
                then(folder);
            else
                MirellMessageBox(owner, Str(120115).arg(parent->GetDisplayName(), error));
        });
    });
}
