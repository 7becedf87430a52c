// CFavoritesTreeBar: the pane with the folders that a person wants at hand.
#pragma once

#include "Products/Mirell/Trees/CFolderTreeBar.h"
#include "Products/Mirell/Trees/Commands.h"

class CFavoritesTreeBar : public CFolderTreeBar {
    Q_OBJECT

public:
    explicit CFavoritesTreeBar(IBrowser& browser)
        : CFolderTreeBar(browser, Cmd::FavoritesPane, QStringLiteral("Favorites"))
    {
    }

private:
    CFolderTreeCtrl* MakeTree() override;
};
