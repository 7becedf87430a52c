// COnlineFolderTreeCtrl: the tree of the online folders, with a menu of what can be done there.
#pragma once

#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

class COnlineFolderTreeCtrl final : public CFolderTreeCtrl {
public:
    using CFolderTreeCtrl::CFolderTreeCtrl;

protected:
    [[nodiscard]] QString GetMenuList() const override { return QStringLiteral("OnOnlineFolder"); }
};
