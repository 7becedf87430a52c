// CItemNameDlg: base of the dialogs that name a category, a keyword or a collection. It doesn't close on a name that
// isn't allowed or that another item of the same parent has. The caller then has the catalog make the change.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/CatalogItems/CatalogBranch.h"

class QLineEdit;

// Says what is wrong, if anything. An item may keep its old name, also in other letters.
[[nodiscard]] bool CheckItemName(QWidget* owner, CatalogKind kind, const QString& name, const CatalogBranches& siblings,
    const QString& oldName = {});

class CItemNameDlg : public CMirellDialog {
    Q_OBJECT

public:
    // The item is one of the branches, or a new one (id 0) that proposes its name.
    CItemNameDlg(QWidget* owner, const QString& title, const QString& action, CatalogBranches branches,
        const CatalogTreeItem& item, int64_t parentId, int width = 440);

    [[nodiscard]] virtual CatalogTreeItem GetItem() const;
    [[nodiscard]] virtual int64_t GetParentId() const { return m_parentId; }

    void accept() override;

protected:
    [[nodiscard]] const CatalogBranches& GetBranches() const { return m_branches; }
    [[nodiscard]] CFormPage& Form() const { return *m_form; }
    [[nodiscard]] virtual bool IsComplete() const;
    void UpdateButtons();

private:
    const CatalogBranches m_branches;
    const CatalogTreeItem m_item;
    const int64_t m_parentId;
    CFormPage* m_form;
    QLineEdit* m_name;
    QPushButton* m_action;
};
