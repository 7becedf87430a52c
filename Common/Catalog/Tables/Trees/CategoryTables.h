// Categories: trees of names in which people sort their pictures.
#pragma once

#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Catalog/Tables/Trees/CDBTreeTable.h"

class CDBCategoryRootTable : public CDBTreeRootTable<CDBCategoryRootRec, &CDBCategoryRootRec::CAT_ROOTID> {
public:
    explicit CDBCategoryRootTable(CDBConnectionCore& core);

private:
    CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags) override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override { return MatchText(source, "NAME", id); }
};

class CDBCategoryTable : public CDBTreeTable<CDBCategoryRec, &CDBCategoryRec::CAT_ID> {
public:
    explicit CDBCategoryTable(CDBConnectionCore& core);

    CatalogResult GetTopCategory(int64_t rootID, CDBCategoryRec& category);
    CatalogResult MoveTree(int64_t id, int64_t newRootID, int64_t newParentID);

    // The category that the path names, made with its tree when it is missing and `create` is set.
    CatalogResult FindOrCreateByPath(const QString& path, bool create, int32_t icon, bool& created, int64_t& id);

    CatalogResult ExportToXML(std::vector<CXMLCategory>& elements);
    CatalogResult ImportFromXML(
        const std::vector<CXMLCategory>& elements, uint32_t flags, CDBProgress* progress = nullptr);

private:
    CatalogResult ImportChildrenFromXML(
        const std::vector<CXMLCategory>& elements, uint32_t flags, const CDBCategoryRec& parent);
    CatalogResult ImportTree(const CXMLCategory& element, uint32_t flags);
    CatalogResult DeleteReferences(int64_t id) override;
    void Changed() override;
    [[nodiscard]] CDBAssetLinkTable& Links() const override;
    [[nodiscard]] uint32_t UnusedFlag() const override { return MergeFlag::UnusedCategories; }
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
};
