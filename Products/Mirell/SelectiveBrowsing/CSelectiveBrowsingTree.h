// CSelectiveBrowsingTree: all that files have to fit while selections are combined. A click on one of these selects the
// files of the list that fit it.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"

class IManageHost;
class QStandardItem;
class QStandardItemModel;

class CSelectiveBrowsingTree
    : public CBaseTreeCtrl
    , public CommandTarget {
    Q_OBJECT

public:
    CSelectiveBrowsingTree(IManageHost& host, QWidget* parent);

    void ShowSelection();

protected:
    void ShowContextMenu(QPoint globalPosition) override;

private:
    void TakeCommands();
    void AddParts(QStandardItem& section, int parts);
    void SelectFiles(const QModelIndex& row);
    void Remove(const QModelIndex& row);
    [[nodiscard]] const FilterPart* GetPart(const QModelIndex& row) const; // also one of several; null: a section

    IManageHost& m_host;
    QStandardItemModel* m_model;
    std::vector<FilterPart> m_parts;
};
