// CBaseCategoryTree: base of the trees that a catalog keeps. They are read on a worker; what stays keeps its selection.
#pragma once

#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Trees/CatalogTreeItem.h"
#include "Products/Mirell/Trees/TreeModel.h"

#include <functional>
#include <map>

class CBaseCategoryTree : public TreeModel<CatalogTreeItem> {
    Q_OBJECT

public:
    CBaseCategoryTree(CDataManager& dataManager, QObject* parent);
    ~CBaseCategoryTree() override;

    void Read();

    [[nodiscard]] const CatalogTreeItem& GetItem(const QModelIndex& index) const { return NodeOf(index).item; }
    [[nodiscard]] QModelIndex FindItem(const CatalogTreeItem& item) const;

    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

Q_SIGNALS:
    void ReadDone();
    void RenameWanted(const CatalogTreeItem& item, const QString& name);

protected:
    struct Branch {
        CatalogTreeItem item;
        std::vector<Branch> below = {};
    };
    // On a worker.
    using Reader = std::function<std::vector<Branch>(CDataManager&)>;
    [[nodiscard]] virtual Reader GetReader() const = 0;
    [[nodiscard]] virtual QIcon GetIcon(const CatalogTreeItem& item) const = 0;

    static void SortByName(std::vector<Branch>& branches);

    // Records that name their parents become branches, in the order of names.
    template<class Record, class ToItem>
    [[nodiscard]] static std::vector<Branch> ToBranches(const CollectionClass<Record>& records, ToItem toItem)
    {
        std::map<int64_t, std::vector<CatalogTreeItem>> below; // by parent; 0: the parent isn't among them
        for (const Record& record : records)
            below[records.Contains(record.PRNT_ID) ? record.PRNT_ID : 0].push_back(toItem(record));
        const std::function<std::vector<Branch>(int64_t)> collect = [&](int64_t parent) {
            std::vector<Branch> branches;
            for (const CatalogTreeItem& item : below[parent])
                branches.push_back({item, collect(item.id)});
            SortByName(branches);
            return branches;
        };
        return collect(0);
    }

private:
    void Take(Node& node, const std::vector<Branch>& branches);

    CDataManager& m_dataManager;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // read the catalog
};
