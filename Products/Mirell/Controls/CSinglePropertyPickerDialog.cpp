#include "Products/Mirell/Controls/CSinglePropertyPickerDialog.h"

#include <QPushButton>
#include <QTreeWidget>

namespace {

// What cameras store in their own way, and lists, which have no order.
bool CanBePicked(const FieldInfo& field)
{
    constexpr int firstMakerGroup = 13, lastMakerGroup = 23;
    return (field.group < firstMakerGroup || field.group > lastMakerGroup) && field.tag != MDSF_DB_CATEGORIES
        && field.tag != MDSF_DB_COLLECTIONS;
}

} // namespace

CSinglePropertyPickerDialog::CSinglePropertyPickerDialog(QWidget* owner, const QString& title, const QString& action)
    : CMultiplePropertyPickerDialog(owner, title, CanBePicked)
{
    m_action->setText(action);
    connect(m_tree, &QTreeWidget::itemChanged, this, [this](const QTreeWidgetItem* ticked) {
        if (ticked->checkState(0) != Qt::Checked)
            return;
        for (QTreeWidgetItemIterator item(m_tree, QTreeWidgetItemIterator::Checked); *item; ++item)
            if (*item != ticked)
                (*item)->setCheckState(0, Qt::Unchecked);
    });
}
