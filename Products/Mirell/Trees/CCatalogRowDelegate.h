// CCatalogRowDelegate: a row of the catalog's trees: the item, and at the right end its keys and how many pictures it
// has.
#pragma once

#include "Products/Mirell/Controls/CTickingDelegate.h"

class CBaseCategoryTree;
class CPictureCounts;

class CCatalogRowDelegate : public CTickingDelegate {
public:
    CCatalogRowDelegate(const CBaseCategoryTree& tree, CPictureCounts& counts, const QWidget& frame, QObject* parent);

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

    // A button at the end of each item that pictures can be given.
    void ShowAssignButtons(bool show) { m_hasButtons = show; }
    [[nodiscard]] bool IsOnAssignButton(const QModelIndex& index, const QRect& row, QPoint point) const;

private:
    const CBaseCategoryTree& m_tree;
    CPictureCounts& m_counts;
    const QWidget& m_frame;
    bool m_hasButtons = false;
};
