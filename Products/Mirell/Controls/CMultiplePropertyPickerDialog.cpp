#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QTreeWidgetItemIterator>

#include <map>

using orv::Str;

namespace {

constexpr int s_tagRole = Qt::UserRole;

// What the program keeps for itself.
constexpr METADATA_TAG s_hidden[] = {16, 25, 29, 30, 33, 34, 35, 38, 39, 40, 41, 42, 43, 44, 103, 104};

} // namespace

CMultiplePropertyPickerDialog::CMultiplePropertyPickerDialog(QWidget* owner, const QString& title, const Offers& offers)
    : CMirellDialog(owner, title, 420)
    , m_columns(new QHBoxLayout)
    , m_filter(new QLineEdit(this))
    , m_tree(new QTreeWidget(this))
    , m_action(nullptr)
{
    m_filter->setPlaceholderText(Str(125001));
    m_filter->setAccessibleName(Str(125001));
    m_filter->setClearButtonEnabled(true);
    m_tree->setHeaderHidden(true);
    m_tree->setProperty(StyleMark::Framed, true);
    m_tree->setMinimumHeight(380);
    m_tree->setAccessibleName(title);
    auto* column = new QVBoxLayout;
    Body()->addLayout(m_columns, 1);
    AddBeside(column);
    column->addWidget(m_filter);
    column->addWidget(m_tree, 1);
    m_action = SetAction(Str(125002));
    Fill(offers);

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

void CMultiplePropertyPickerDialog::Fill(const Offers& offers)
{
    std::map<int, QTreeWidgetItem*> groups;
    const std::function<QTreeWidgetItem*(int)> obtainGroup = [&](int number) -> QTreeWidgetItem* {
        if (const auto known = groups.find(number); known != groups.end())
            return known->second;
        for (const FieldGroupInfo& group : GetMetadataGroups()) {
            if (group.group != number)
                continue;
            QTreeWidgetItem* const parent = group.parent > 0 ? obtainGroup(group.parent) : nullptr;
            auto* item = parent ? new QTreeWidgetItem(parent) : new QTreeWidgetItem(m_tree);
            item->setText(0, Str(group.text));
            item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
            return groups[number] = item;
        }
        return nullptr;
    };
    for (const FieldInfo& field : GetMetadataFields()) {
        if (field.group < 0 || std::ranges::count(s_hidden, field.tag) > 0 || !offers(field))
            continue;
        QTreeWidgetItem* const group = obtainGroup(field.group);
        if (!group)
            continue;
        auto* item = new QTreeWidgetItem(group);
        item->setText(0, CMetadataFieldDefn::GetBuiltIn(field.tag).GetDisplayName());
        item->setData(0, s_tagRole, field.tag);
        item->setCheckState(0, Qt::Unchecked);
    }
    m_tree->sortItems(0, Qt::AscendingOrder);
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

    // The shortest name that has the text is the likeliest.
    QTreeWidgetItem* best = nullptr;
    ForEachField([&](QTreeWidgetItem& item, METADATA_TAG) {
        if (!text.isEmpty() && item.text(0).contains(text, Qt::CaseInsensitive)
            && (!best || item.text(0).size() < best->text(0).size()))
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
