// The dialogs for collections that find their pictures by rules.
#pragma once

#include "Products/Mirell/SearchRules/CSearchProperty.h"
#include "Products/Mirell/Trees/CCollectionCreateDlg.h"

class CSearchAdvancedDlg;

// The rules of one collection, as people change them.
class CCollectionQueryListView : public QWidget {
    Q_OBJECT

public:
    CCollectionQueryListView(CDataManager& dataManager, const std::vector<CDBQueryPhraseRec>& rules, QWidget* parent);

    [[nodiscard]] std::vector<CDBQueryPhraseRec> GetRules() const; // as the catalog keeps them
    [[nodiscard]] bool IsComplete() const;                         // there are rules, and each has a value that fits

Q_SIGNALS:
    void Changed();

private:
    CDataManager& m_dataManager;
    CSearchAdvancedDlg* m_rules;
    std::vector<CDBQueryPhraseRec> m_unknown; // can't be shown, and stay as they are
};

class CCollectionSmartCreateDlg : public CCollectionCreateDlg {
    Q_OBJECT

public:
    CCollectionSmartCreateDlg(QWidget* owner, CDataManager& data, const CatalogBranches& collections, int64_t near);

    [[nodiscard]] std::vector<CDBQueryPhraseRec> GetRules() const { return m_rules->GetRules(); }

private:
    [[nodiscard]] bool IsComplete() const override { return CItemNameDlg::IsComplete() && m_rules->IsComplete(); }

    CCollectionQueryListView* m_rules;
};

class CCollectionSmartEditDlg : public CItemNameDlg {
    Q_OBJECT

public:
    CCollectionSmartEditDlg(QWidget* owner, CDataManager& data, const CatalogBranches& collections,
        const CatalogTreeItem& item, int64_t parentId, const std::vector<CDBQueryPhraseRec>& rules);

    [[nodiscard]] std::vector<CDBQueryPhraseRec> GetRules() const { return m_rules->GetRules(); }

private:
    [[nodiscard]] bool IsComplete() const override { return CItemNameDlg::IsComplete() && m_rules->IsComplete(); }

    CCollectionQueryListView* m_rules;
};
