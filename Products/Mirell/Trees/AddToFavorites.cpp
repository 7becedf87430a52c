#include "Products/Mirell/Trees/AddToFavorites.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/FileOperations/FileNames.h"
#include "Products/Mirell/Places/CFavoritesTree.h"
#include "Products/Mirell/Shell/IBrowser.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// Empty: cancelled.
QString AskForGroup(QWidget* owner, const QStringList& groups)
{
    NameQuestion question{Str(120140, "Add to favourites"), Str(120141, "Group"), Str(120142, "Add"),
        groups.value(0, Str(120143, "Best pictures")), {}, groups};
    std::optional<QString> name;
    while ((name = AskForName(owner, question)) && !ValidateFileName(owner, *name))
        question.name = *name;
    return name.value_or(QString());
}

} // namespace

void AddToFavorites(IBrowser& browser, const CDirRefTable& entries, std::function<void()> whenAdded)
{
    CModeFrameWnd* const frame = browser.GetFrameWnd();
    frame->Workers().Start(u"Add favourites"_s, [=, &browser, port = frame->Port()](auto&) {
        QStringList files;
        bool added = true;
        for (const DirEntryRefCountPtr& entry : entries) {
            if (entry->IsFolder())
                added &= CFavoritesTree::AddFavorite(*entry).has_value();
            else
                files.append(entry->GetPath());
        }
        if (!files.isEmpty()) {
            QString name;
            port.Ask([&, groups = CFavoritesTree::ListGroups()] { name = AskForGroup(frame, groups); });
            if (name.isEmpty())
                return;
            const orv::Result<QString> group = CFavoritesTree::MakeGroup(name);
            added &= group.has_value();
            if (group)
                port.Post([&browser, files, path = *group] {
                    CFileOperation::Link(browser, files, browser.GetDataManager()->GetEntryForPath(path));
                });
        }
        port.Post([=] {
            if (added)
                whenAdded();
            else
                MirellMessageBox(frame, Str(124021, "The favourite couldn't be added."));
        });
    });
}
