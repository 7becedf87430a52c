#include "Products/Mirell/FileOperations/FollowFolder.h"

#include "Products/Mirell/Places/CFavoritesTree.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"

void FollowFolder(const QString& from, const QString& to)
{
    if (const auto followed = CFavoritesTree::FollowMove(from, to); !followed) // the pane shows it as gone
        qWarning("a favourite stays behind: %s", followed.error().message.c_str());
    if (const auto followed = FollowMoveInSavedSearches(from, to); !followed)
        qWarning("a saved search looks in a folder that has moved: %s", followed.error().message.c_str());
}
