// CCatalogRowDelegate: a row of the catalog's trees: the item, and at the right end its keys and how many pictures it
// has.
#pragma once

#include <QStyledItemDelegate>

class CBaseCategoryTree;
class CPictureCounts;

class CCatalogRowDelegate : public QStyledItemDelegate {
public:
    CCatalogRowDelegate(const CBaseCategoryTree& tree, CPictureCounts& counts, const QWidget& frame, QObject* parent);

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

protected:
    // In a tree with StyleMark::Ticking, what is selected has its box ticked instead of a bar.
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override;

private:
    const CBaseCategoryTree& m_tree;
    CPictureCounts& m_counts;
    const QWidget& m_frame;
};
