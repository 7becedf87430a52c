#include "Products/Mirell/Trees/CCollectionCreateDlg.h"

#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Trees/CCollectionTreeCombo.h"

#include <QCheckBox>

using orv::Str;
using orv::TextId;

namespace {

QString DefaultName(int32_t attributes)
{
    return Str(attributes & CollectionAttribute::Set  ? TextId(23411, "New collection set")
            : attributes & CollectionAttribute::Smart ? TextId(23470, "New smart collection")
                                                      : TextId(23403, "New collection"));
}

int64_t FindSetOf(const CatalogBranches& collections, int64_t id)
{
    int64_t set = 0;
    for (const CatalogTreeItem& item : GetWayTo(collections, id)) {
        if (!item.IsSet())
            break;
        set = item.id;
    }
    return set;
}

} // namespace

CCollectionCreateDlg::CCollectionCreateDlg(
    QWidget* owner, const CatalogBranches& collections, int32_t attributes, int64_t near, int width)
    : CItemNameDlg(owner, DefaultName(attributes), Str(124010, "Create"), collections,
        {.kind = CatalogKind::Collection, .name = DefaultName(attributes), .attributes = attributes},
        FindSetOf(collections, near), width)
    , m_place(new CCollectionTreeCombo(collections))
{
    m_place->SelectCollection(CItemNameDlg::GetParentId());
    Form().AddRow(Str(124014, "Place"), m_place);
    if (CItemNameDlg::GetItem().TakesPictures())
        m_isTarget = Form().AddCheck(Str(126005, "Make it the target collection"), true);
}

void CCollectionCreateDlg::OfferSelection(int count)
{
    if (count > 0)
        m_addSelection = Form().AddCheck(Str(124022, "Add the selected pictures"));
}

CatalogTreeItem CCollectionCreateDlg::GetItem() const
{
    CatalogTreeItem item = CItemNameDlg::GetItem();
    if (m_isTarget && m_isTarget->isChecked())
        item.attributes |= CollectionAttribute::Target;
    return item;
}

int64_t CCollectionCreateDlg::GetParentId() const
{
    return m_place->GetCollectionId();
}

bool CCollectionCreateDlg::AddsSelection() const
{
    return m_addSelection && m_addSelection->isChecked();
}
