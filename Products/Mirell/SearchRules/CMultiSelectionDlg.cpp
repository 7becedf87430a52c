#include "Products/Mirell/SearchRules/CMultiSelectionDlg.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/SearchField.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLineEdit>
#include <QListWidget>
#include <QVBoxLayout>

#include <algorithm>

CMultiSelectionDlg::CMultiSelectionDlg(QWidget* owner, const QString& title)
    : CMirellDialog(owner, title, 360)
    , m_list(new QListWidget)
{
    auto* filter = new QLineEdit;
    filter->setPlaceholderText(orv::Str(123012, "Find"));
    filter->setAccessibleName(orv::Str(123012, "Find"));
    filter->setClearButtonEnabled(true);
    m_list->setMinimumHeight(300);
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setSortingEnabled(true);
    m_list->setAccessibleName(title);
    Body()->addWidget(filter);
    Body()->addWidget(m_list, 1);
    SetAction(orv::Str(125002, "Choose"));
    FilterByField(*m_list, *filter);
    connect(filter, &QLineEdit::returnPressed, this, [this, filter] { // a name and Enter are enough for one
        const auto found = m_list->findItems(filter->text(), Qt::MatchStartsWith)
            + m_list->findItems(filter->text(), Qt::MatchContains);
        if (!filter->text().isEmpty() && !found.isEmpty())
            found[0]->setCheckState(Qt::Checked);
    });
}

void CMultiSelectionDlg::AddItem(int64_t id, const QString& name)
{
    auto* item = new QListWidgetItem(name, m_list);
    item->setData(Qt::UserRole, static_cast<qlonglong>(id));
    item->setCheckState(Qt::Unchecked);
}

void CMultiSelectionDlg::SetChosen(const std::vector<int64_t>& ids)
{
    for (int i = 0; i < m_list->count(); ++i) {
        QListWidgetItem* item = m_list->item(i);
        item->setCheckState(
            std::ranges::count(ids, item->data(Qt::UserRole).toLongLong()) > 0 ? Qt::Checked : Qt::Unchecked);
    }
}

std::vector<int64_t> CMultiSelectionDlg::GetChosen() const
{
    std::vector<int64_t> ids;
    for (int i = 0; i < m_list->count(); ++i)
        if (m_list->item(i)->checkState() == Qt::Checked)
            ids.push_back(m_list->item(i)->data(Qt::UserRole).toLongLong());
    return ids;
}
