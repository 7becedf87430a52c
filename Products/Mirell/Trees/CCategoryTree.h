// CCategoryTree: what a catalog knows to sort pictures by, as a tree: categories, keywords, people, ratings, colour
// labels, the properties that pictures bring along, and a few questions that people ask often.
//
// Properties are read when somebody opens their field: the catalog has to look at all pictures for them.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"
#include "Products/Mirell/ViewFilter/CatalogSelection.h"

class CCategoryTree : public CBaseCategoryTree {
    Q_OBJECT

public:
    explicit CCategoryTree(CDataManager& data, QObject* parent = nullptr);
    ~CCategoryTree() override;
    [[nodiscard]] static CatalogBranches ReadCatalog(CDataManager& dataManager);
    [[nodiscard]] static CatalogTreeItem SavedSearchItem(const QString& name);

    // The texts that name the headings.
    static constexpr int Categories = orv::TextId(1389, "Categories"), Keywords = orv::TextId(18079, "Keywords"),
                         SavedSearches = orv::TextId(123031, "Saved searches");
    static constexpr int Ratings = orv::TextId(124002, "Ratings"), Labels = orv::TextId(124003, "Labels"),
                         People = orv::TextId(1209, "People"), Specials = orv::TextId(124062, "Special items"),
                         Properties = orv::TextId(124070, "Automatic categories");
    static constexpr int Headings[]
        = {Categories, Keywords, People, Ratings, Labels, Properties, SavedSearches, Specials};

    // Between rows and what the view filter understands.
    [[nodiscard]] CatalogSelection ToSelection(const QModelIndexList& rows) const;
    [[nodiscard]] QModelIndexList ToRows(const CatalogSelection& selection) const;

    void ReadPropertiesOf(const CatalogSelection& selection); // those that nobody has opened yet
    void ReadAgainWhenOpened(const QModelIndex& field);       // there may be new ones by then

    bool hasChildren(const QModelIndex& parent) const override;
    bool canFetchMore(const QModelIndex& parent) const override;
    void fetchMore(const QModelIndex& parent) override;

Q_SIGNALS:
    void PropertiesRead();

private:
    void ReadProperties(int field);

    CDataManager& m_data;
    std::set<int> m_readFields; // or about to be
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
