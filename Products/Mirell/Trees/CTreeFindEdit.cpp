#include "Products/Mirell/Trees/CTreeFindEdit.h"

#include "Common/ThemeLib/Theme.h"

#include <QKeyEvent>
#include <QTimer>

using namespace Qt::StringLiterals;

CTreeFindEdit::CTreeFindEdit(CBaseTreeCtrl& tree, const QString& prompt)
    : m_tree(tree)
{
    setPlaceholderText(prompt);
    setAccessibleName(prompt);
    addAction(ThemeIcon(u"search"_s), LeadingPosition);
    setClearButtonEnabled(true);
    connect(this, &QLineEdit::textChanged, this, &CTreeFindEdit::Filter);

    auto* again = new QTimer(this); // once for all the changes of one reading
    again->setSingleShot(true);
    connect(again, &QTimer::timeout, this, &CTreeFindEdit::Filter);
    connect(tree.model(), &QAbstractItemModel::dataChanged, again, qOverload<>(&QTimer::start));
}

void CTreeFindEdit::Filter()
{
    const QString wanted = text().trimmed();
    if (!m_unfiltered && wanted.isEmpty())
        return;
    if (!m_unfiltered)
        m_unfiltered = m_tree.GetState();
    m_tree.collapseAll(); // rows that are out of sight are hidden without a new layout
    QModelIndex best;
    ShowMatches({}, wanted, best);
    if (wanted.isEmpty()) {
        m_tree.RestoreState(*std::exchange(m_unfiltered, {}));
        for (const QModelIndex& selected : m_tree.selectionModel()->selectedIndexes())
            m_tree.scrollTo(selected);
        return;
    }
    m_tree.expandAll();
    if (hasFocus())
        m_tree.selectionModel()->setCurrentIndex(best,
            m_tree.selectionMode() == QAbstractItemView::SingleSelection ? QItemSelectionModel::ClearAndSelect
                                                                         : QItemSelectionModel::NoUpdate);
}

bool CTreeFindEdit::ShowMatches(const QModelIndex& parent, const QString& text, QModelIndex& best)
{
    bool any = false;
    for (int row = 0; row < m_tree.model()->rowCount(parent); ++row) {
        const QModelIndex item = m_tree.model()->index(row, 0, parent);
        const QString name = item.data().toString();
        const bool matches = name.contains(text, Qt::CaseInsensitive);
        if (matches && (!best.isValid() || name.size() == text.size()))
            best = item;
        const bool isShown = ShowMatches(item, text, best) || matches;
        if (m_tree.isRowHidden(row, parent) == isShown)
            m_tree.setRowHidden(row, parent, !isShown);
        any |= isShown;
    }
    return any;
}

void CTreeFindEdit::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Down)
        m_tree.setFocus();
    else if (event->key() == Qt::Key_Escape && !text().isEmpty())
        clear();
    else
        QLineEdit::keyPressEvent(event);
}
