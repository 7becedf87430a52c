// CFavoritesTreeBar: the pane with the folders that a person wants at hand.
#pragma once

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Trees/CFolderTreeBar.h"

class CFavoritesTreeBar : public CFolderTreeBar {
    Q_OBJECT

public:
    static constexpr int Id = 1997;
    explicit CFavoritesTreeBar(IBrowser& browser)
        : CFolderTreeBar(browser, orv::TextId(1550, "Favourites"), Id, QStringLiteral("Favorites"))
    {
    }

private:
    CFolderTreeCtrl* MakeTree() override;
};
