// CCheckBoxFolderTreeCtrl: the folder tree with boxes, for choosing many folders at once.
//
// A tick holds for all that lies below, opened or not, until somebody takes one of those out.
#pragma once

#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Places/CFolderTree.h"

#include <map>

class CTickedFolderTree : public CFolderTree {
    Q_OBJECT

public:
    using CFolderTree::CFolderTree;

    struct Ticked {
        QString folder;
        bool withSubfolders;
        bool operator==(const Ticked&) const = default;
    };
    // A whole branch is one; of others each ticked folder stands by itself. In the tree's order.
    [[nodiscard]] std::vector<Ticked> GetTicked() const;

    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

Q_SIGNALS:
    void TicksChanged();

private:
    [[nodiscard]] bool IsTicked(QString path) const;
    [[nodiscard]] bool HasGaps(const QString& path) const;
    void Visit(const QModelIndex& index, std::vector<Ticked>& found) const;

    std::map<QString, bool> m_ticks; // where a folder differs from the one above it
};

class CCheckBoxFolderTreeCtrl : public CBaseTreeCtrl {
public:
    CCheckBoxFolderTreeCtrl(CTickedFolderTree* tree, const QString& name, QWidget* parent = nullptr);

    void Reveal(const DirEntryRefCountPtr& folder); // at the top of the view, as soon as the disk has answered
};
