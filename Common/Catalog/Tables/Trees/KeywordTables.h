// Keywords: one tree without roots of its own; every keyword without a parent stands at the top.
#pragma once

#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Catalog/Tables/Trees/CDBTreeTable.h"

class CDBKeywordTable : public CDBTreeTable<CDBKeywordRec, &CDBKeywordRec::KW_ID> {
public:
    explicit CDBKeywordTable(CDBConnectionCore& core);

    CatalogResult MoveTree(int64_t id, int64_t newParentID);
    CatalogResult FindOrCreateByPath(const QString& path, bool create, bool& created, int64_t& id);

    CatalogResult ExportToXML(std::vector<CXMLKeyword>& elements);
    CatalogResult ImportFromXML(
        const std::vector<CXMLKeyword>& elements, uint32_t flags, CDBProgress* progress = nullptr);

private:
    CatalogResult ImportTree(const CXMLKeyword& element, uint32_t flags, int64_t parentID);
    CatalogResult DeleteReferences(int64_t id) override;
    void Changed() override;
    [[nodiscard]] CDBAssetLinkTable& Links() const override;
    [[nodiscard]] uint32_t UnusedFlag() const override { return MergeFlag::UnusedKeywords; }
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
};
