// Categories and keywords to the elements of an exchange document and back.
#include "Common/Catalog/Records/CDBProgress.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"

using enum CatalogResult;

// --- Keywords

CatalogResult CDBKeywordTable::ExportToXML(std::vector<CXMLKeyword>& elements)
{
    return ExportChildrenToXML(0, elements);
}

CatalogResult CDBKeywordTable::ImportFromXML(
    const std::vector<CXMLKeyword>& elements, uint32_t flags, CDBProgress* progress)
{
    for (const CXMLKeyword& element : elements) {
        if (progress && !progress->Step())
            return Cancelled;
        CATALOG_TRY(ImportTree(element, flags, 0));
    }
    return Success;
}

CatalogResult CDBKeywordTable::ImportTree(const CXMLKeyword& element, uint32_t flags, int64_t parentID)
{
    CDBKeywordRec keyword{.PRNT_ID = parentID};
    CATALOG_TRY(ImportElement(element, flags, keyword));
    for (const CXMLKeyword& child : element.children)
        CATALOG_TRY(ImportTree(child, flags, keyword.KW_ID));
    return Success;
}

// --- Categories

CatalogResult CDBCategoryTable::ExportToXML(std::vector<CXMLCategory>& elements)
{
    const size_t first = elements.size();
    CATALOG_TRY(ExportChildrenToXML(0, elements));
    for (CXMLCategory& element : std::span(elements).subspan(first)) {
        CDBCategoryRootRec root;
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBCategoryRootTable>().FindRecordByName(element.Name, root)));
        element.IconID = root.ICON_ID;
    }
    return Success;
}

CatalogResult CDBCategoryTable::ImportFromXML(
    const std::vector<CXMLCategory>& elements, uint32_t flags, CDBProgress* progress)
{
    for (const CXMLCategory& element : elements) {
        if (progress && !progress->Step())
            return Cancelled;
        CATALOG_TRY(ImportTree(element, flags));
    }
    return Success;
}

CatalogResult CDBCategoryTable::ImportTree(const CXMLCategory& element, uint32_t flags)
{
    auto& roots = Tables().Get<CDBCategoryRootTable>();
    int64_t present = 0;
    CATALOG_TRY(FindChildByName(0, element.Name, present));
    CDBCategoryRootRec root{.NAME = element.Name, .ICON_ID = element.IconID};
    if (present == 0)
        CATALOG_TRY(roots.FindOrCreate(root, true));
    CDBCategoryRec top{.CAT_ROOTID = root.CAT_ROOTID};
    CATALOG_TRY(ImportElement(element, flags, top));
    if (present != 0 && !(flags & MergeFlag::KeepMatches)) { // a root is called like its top category
        CATALOG_TRY(roots.GetRecord(top.CAT_ROOTID, root));
        root.NAME = top.NAME;
        if (element.IconID > 0)
            root.ICON_ID = element.IconID;
        CATALOG_TRY(roots.EditRecord(root));
    }
    return ImportChildrenFromXML(element.children, flags, top);
}

CatalogResult CDBCategoryTable::ImportChildrenFromXML(
    const std::vector<CXMLCategory>& elements, uint32_t flags, const CDBCategoryRec& parent)
{
    for (const CXMLCategory& element : elements) {
        if (element.Attributes & NotExchangedAttribute)
            continue;
        CDBCategoryRec category{.CAT_ROOTID = parent.CAT_ROOTID, .PRNT_ID = parent.CAT_ID};
        CATALOG_TRY(ImportElement(element, flags, category));
        CATALOG_TRY(ImportChildrenFromXML(element.children, flags, category));
    }
    return Success;
}
