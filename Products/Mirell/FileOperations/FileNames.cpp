#include "Products/Mirell/FileOperations/FileNames.h"

#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Places/CFolderTree.h"

#include <climits>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

int FindFault(const QString& name, const QString& oldName)
{
    if (name.isEmpty())
        return TextId(1118, "Enter a name.");
    for (const QChar refused : u"\\/:*?\"<>|"_s)
        if (name.contains(refused) && !oldName.contains(refused))
            return TextId(1119, "A name can't contain any of these characters:");
    if (name == u"." || name == u"..")
        return TextId(604, "“.” and “..” can't be used as names.");
    if (name.lastIndexOf(u'.') == 0 && !oldName.startsWith(u'.')) // nothing but an extension
        return TextId(1118, "Enter a name.");
    return orv::ToFileBytes(name).size() > NAME_MAX ? TextId(120117, "This name is too long. Enter a shorter one.") : 0;
}

} // namespace

bool ValidateFileName(QWidget* owner, const QString& name, const QString& oldName)
{
    const int fault = FindFault(name.trimmed(), oldName);
    if (fault != 0 && owner)
        MirellMessageBox(
            owner, Str(fault), MessageButtons::Ok, MessageIcon::Warning, {.title = Str(1109, "Name not allowed")});
    return fault == 0;
}

bool ConfirmNewExtension(QWidget* owner, const QString& name, const QString& oldName)
{
    const QString extension = orv::GetExtension(oldName);
    return extension.isEmpty() || orv::PathHasExtension(name, extension)
        || MirellMessageBox(owner, Str(18102, "If you change the extension, other programs"), MessageButtons::OkCancel,
               MessageIcon::Warning,
               {.action = Str(120116, "Change it"),
                   .title = Str(18100, "Rename"),
                   .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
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
                MirellMessageBox(
                    owner, Str(120115, "No folder can be made in “%1”.").arg(parent->GetDisplayName(), error));
        });
    });
}
