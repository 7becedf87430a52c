// CCategoryTreeChooserDlg: people choose one category, keyword or collection out of all.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/CatalogItems/CatalogBranch.h"

class CBaseCategoryTree;
class CBaseTreeCtrl;

class CCategoryTreeChooserDlg : public CMirellDialog {
    Q_OBJECT

public:
    using Offers = std::function<bool(const CatalogTreeItem&)>; // the others are seen, and can't be chosen
    CCategoryTreeChooserDlg(QWidget* owner, const QString& title, const QString& action,
        const CatalogBranches& branches, Offers offers = {});

    void AddNote(const QString& text); // what the choice will do
    [[nodiscard]] CatalogTreeItem GetItem() const;

private:
    CBaseCategoryTree* m_tree;
    CBaseTreeCtrl* m_view;
};
