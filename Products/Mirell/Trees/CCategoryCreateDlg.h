// CCategoryCreateDlg: asks for the name and the place of a new category or keyword.
#pragma once

#include "Products/Mirell/Trees/CItemNameDlg.h"

class QRadioButton;

class CCategoryCreateDlg : public CItemNameDlg {
    Q_OBJECT

public:
    // With a parent (else id 0) people choose between it and the top.
    CCategoryCreateDlg(QWidget* owner, CatalogKind kind, CatalogBranches branches, const CatalogTreeItem& parent);

    [[nodiscard]] int64_t GetParentId() const override;

private:
    QRadioButton* m_atTop = nullptr;
};
