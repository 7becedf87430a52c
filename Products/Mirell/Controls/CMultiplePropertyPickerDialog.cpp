#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/SearchField.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QTreeWidgetItemIterator>

using orv::Str;

namespace {

constexpr int s_tagRole = Qt::UserRole;

} // namespace

CMultiplePropertyPickerDialog::CMultiplePropertyPickerDialog(QWidget* owner, const QString& title, const Offers& offers)
    : CMirellDialog(owner, title, 420)
    , m_columns(new QHBoxLayout)
    , m_filter(new QLineEdit(this))
    , m_fields(offers)
    , m_tree(new QTreeWidget(this))
    , m_action(nullptr)
{
    MakeSearchField(*m_filter, Str(125001, "Find a property"));
    m_tree->setHeaderHidden(true);
    m_tree->setProperty(StyleMark::Framed, true);
    m_tree->setMinimumHeight(380);
    m_tree->setAccessibleName(title);
    auto* column = new QVBoxLayout;
    Body()->addLayout(m_columns, 1);
    AddBeside(column);
    column->addWidget(m_filter);
    column->addWidget(m_tree, 1);
    m_action = SetAction(Str(125002, "Choose"));
    Fill(*m_tree->invisibleRootItem(), m_fields.GetRoot());
    m_tree->sortItems(0, Qt::AscendingOrder);

    connect(m_tree, &QTreeWidget::itemChanged, this, [this] { OnFieldsChanged(); });
    connect(m_tree, &QTreeWidget::itemDoubleClicked, this, [](QTreeWidgetItem* item) {
        if (item->flags() & Qt::ItemIsUserCheckable)
            item->setCheckState(0, item->checkState(0) == Qt::Checked ? Qt::Unchecked : Qt::Checked);
    });
    connect(m_filter, &QLineEdit::textChanged, this, &CMultiplePropertyPickerDialog::Filter);
    m_action->setEnabled(false);
    m_filter->setFocus();
}

void CMultiplePropertyPickerDialog::AddBeside(QLayout* column)
{
    m_columns->addLayout(column, 1);
}

void CMultiplePropertyPickerDialog::OnFieldsChanged()
{
    m_action->setEnabled(!GetFields().empty());
}

void CMultiplePropertyPickerDialog::Fill(QTreeWidgetItem& item, const MetadataFieldTree::MetadataFieldTreeNode& group)
{
    for (const FieldInfo* field : group.fields) {
        auto* leaf = new QTreeWidgetItem(&item, {CMetadataFieldDefn::GetBuiltIn(field->tag).GetDisplayName()});
        leaf->setData(0, s_tagRole, field->tag);
        leaf->setCheckState(0, Qt::Unchecked);
    }
    for (const auto& child : group.children) {
        auto* below = new QTreeWidgetItem(&item, {child.name});
        below->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
        Fill(*below, child);
    }
}

template<class Visit>
void CMultiplePropertyPickerDialog::ForEachField(Visit visit) const
{
    for (QTreeWidgetItemIterator item(m_tree); *item; ++item)
        if ((*item)->data(0, s_tagRole).isValid())
            visit(**item, (*item)->data(0, s_tagRole).toInt());
}

// A field is found by its own name or that of its group.
void CMultiplePropertyPickerDialog::Filter(const QString& text)
{
    const std::function<bool(QTreeWidgetItem*, bool)> show = [&](QTreeWidgetItem* item, bool groupMatches) {
        bool matches = groupMatches || item->text(0).contains(text, Qt::CaseInsensitive);
        const bool passesOn = matches && !text.isEmpty();
        for (int i = 0; i < item->childCount(); ++i)
            matches |= show(item->child(i), passesOn);
        item->setHidden(!matches);
        item->setExpanded(matches && !text.isEmpty());
        return matches;
    };
    for (int i = 0; i < m_tree->topLevelItemCount(); ++i)
        show(m_tree->topLevelItem(i), false);

    // The shortest name that has the text is the likeliest; of several "Width", the one that every picture has.
    const auto distance = [](const QTreeWidgetItem& item) {
        return std::pair(item.text(0).size(), GetFieldInfo(item.data(0, s_tagRole).toInt()).group);
    };
    QTreeWidgetItem* best = nullptr;
    ForEachField([&](QTreeWidgetItem& item, METADATA_TAG) {
        if (!text.isEmpty() && item.text(0).contains(text, Qt::CaseInsensitive)
            && (!best || distance(item) < distance(*best)))
            best = &item;
    });
    m_tree->setCurrentItem(best);
}

// A name and Enter are enough for one field.
void CMultiplePropertyPickerDialog::keyPressEvent(QKeyEvent* event)
{
    QTreeWidgetItem* const current = m_tree->currentItem();
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isEnter && current && current->data(0, s_tagRole).isValid() && (m_filter->hasFocus() || GetFields().empty()))
        current->setCheckState(0, Qt::Checked);
    if (event->key() == Qt::Key_Down && m_filter->hasFocus())
        m_tree->setFocus();
    else
        CMirellDialog::keyPressEvent(event);
}

std::vector<METADATA_TAG> CMultiplePropertyPickerDialog::GetFields() const
{
    std::vector<METADATA_TAG> fields;
    ForEachField([&](const QTreeWidgetItem& item, METADATA_TAG field) {
        if (item.checkState(0) == Qt::Checked)
            fields.push_back(field);
    });
    return fields;
}

void CMultiplePropertyPickerDialog::SetFields(const std::vector<METADATA_TAG>& fields)
{
    ForEachField([&](QTreeWidgetItem& item, METADATA_TAG field) {
        const bool chosen = std::find(fields.begin(), fields.end(), field) != fields.end();
        item.setCheckState(0, chosen ? Qt::Checked : Qt::Unchecked);
    });
}
