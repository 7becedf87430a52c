// CCollectionCreateDlg: asks for the name and the place of a new collection, set or smart collection.
#pragma once

#include "Products/Mirell/Trees/CItemNameDlg.h"

class CCollectionTreeCombo;

class CCollectionCreateDlg : public CItemNameDlg {
    Q_OBJECT

public:
    // The attributes tell the kind. The set that holds `near`, or is it, is proposed as the place.
    CCollectionCreateDlg(
        QWidget* owner, const CatalogBranches& collections, int32_t attributes, int64_t near, int width = 440);

    void OfferSelection(int count); // of pictures that could go into it

    [[nodiscard]] CatalogTreeItem GetItem() const override;
    [[nodiscard]] int64_t GetParentId() const override;
    [[nodiscard]] bool AddsSelection() const;

private:
    CCollectionTreeCombo* m_place;
    QCheckBox* m_isTarget = nullptr;
    QCheckBox* m_addSelection = nullptr;
};
