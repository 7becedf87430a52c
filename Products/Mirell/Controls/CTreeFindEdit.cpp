#include "Products/Mirell/Controls/CTreeFindEdit.h"

#include "Common/ThemeLib/Controls/SearchField.h"

#include <QKeyEvent>
#include <QTimer>

namespace {

// The name itself, before one that begins with the text, before the others.
int RateMatch(const QString& name, const QString& text)
{
    return name.startsWith(text, Qt::CaseInsensitive) + (name.size() == text.size());
}

} // namespace

CTreeFindEdit::CTreeFindEdit(CBaseTreeCtrl& tree, const QString& prompt)
    : m_tree(tree)
{
    MakeSearchField(*this, prompt);
    connect(this, &QLineEdit::textChanged, this, &CTreeFindEdit::Filter);

    auto* again = new QTimer(this); // once for all the changes of one reading
    again->setSingleShot(true);
    connect(again, &QTimer::timeout, this, &CTreeFindEdit::FilterChangedTree);
    connect(tree.model(), &QAbstractItemModel::dataChanged, again, qOverload<>(&QTimer::start));
}

std::optional<TreeState> CTreeFindEdit::GetUnfilteredState() const
{
    if (m_tree.model()->rowCount() == 0)
        return {};
    return m_unfiltered ? m_unfiltered : m_tree.GetState();
}

void CTreeFindEdit::LetThrough(const QString& name)
{
    if (!name.contains(text().trimmed(), Qt::CaseInsensitive))
        clear();
}

// What people closed, and where they scrolled to, stays.
void CTreeFindEdit::FilterChangedTree()
{
    QModelIndex best;
    if (m_unfiltered)
        ShowMatches({}, text().trimmed(), best);
}

void CTreeFindEdit::Filter()
{
    const QString wanted = text().trimmed();
    m_tree.ShowCurrent(hasFocus() && !wanted.isEmpty());
    if (!m_unfiltered && wanted.isEmpty())
        return;
    if (!m_unfiltered)
        m_unfiltered = m_tree.GetState();
    m_tree.collapseAll(); // rows that are out of sight are hidden without a new layout
    QModelIndex best;
    ShowMatches({}, wanted, best);
    if (wanted.isEmpty()) {
        TreeState before = *std::exchange(m_unfiltered, {});
        const QModelIndexList selected = m_tree.selectionModel()->selectedIndexes();
        if (!selected.isEmpty())
            before.topItem.clear(); // what was found stays in sight
        m_tree.RestoreState(before);
        for (const QModelIndex& item : selected)
            m_tree.scrollTo(item);
        return;
    }
    m_tree.expandAll();
    m_tree.scrollToTop();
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
        const bool matches
            = text.isEmpty() || (name.contains(text, Qt::CaseInsensitive) && item.flags() & Qt::ItemIsSelectable);
        if (matches && (!best.isValid() || RateMatch(name, text) > RateMatch(best.data().toString(), text)))
            best = item;
        const bool isShown = ShowMatches(item, text, best) || matches;
        if (m_tree.isRowHidden(row, parent) == isShown)
            m_tree.setRowHidden(row, parent, !isShown);
        any |= isShown;
    }
    return any;
}

void CTreeFindEdit::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    m_tree.ShowCurrent(false);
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
