// CFavoritesTreeBar: the pane with the folders that a person wants at hand.
#pragma once

#include "Products/Mirell/Trees/CFolderTreeBar.h"

class CFavoritesTreeBar : public CFolderTreeBar {
    Q_OBJECT

public:
    static constexpr int Id = 1997;
    explicit CFavoritesTreeBar(IBrowser& browser)
        : CFolderTreeBar(browser, 1550, Id, QStringLiteral("Favorites"))
    {
    }

private:
    CFolderTreeCtrl* MakeTree() override;
};
