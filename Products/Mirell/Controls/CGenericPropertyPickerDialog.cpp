#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"

#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QShortcut>
#include <QSignalBlocker>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

CGenericPropertyPickerDialog::CGenericPropertyPickerDialog(QWidget* owner, const QString& title, const Offers& offers,
    const Fields& current, const std::optional<Fields>& usual)
    : CMultiplePropertyPickerDialog(owner, title, offers)
    , m_chosen(new QListWidget)
    , m_column(new QVBoxLayout)
    , m_up(IconButton(u"arrow-up"_s, Str(125003, "Move up")))
    , m_down(IconButton(u"arrow-down"_s, Str(125004, "Move down")))
    , m_remove(IconButton(u"x-lg"_s, Str(123027, "Remove"), 28, 12))
{
    m_chosen->setAccessibleName(Str(1385, "Chosen properties"));
    m_chosen->setProperty(StyleMark::Framed, true);
    m_chosen->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_chosen->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_chosen->setTextElideMode(Qt::ElideLeft); // the field's own name stands last
    m_chosen->setDragDropMode(QAbstractItemView::InternalMove);
    auto* head = new QHBoxLayout;
    head->setSpacing(2);
    head->addWidget(Heading(Str(1385, "Chosen properties")), 1);
    if (usual) {
        QToolButton* reset = IconButton(u"arrow-return-left"_s, Str(125005, "Back to the usual ones"));
        connect(reset, &QToolButton::clicked, this, [this, usual] {
            m_lineCounts.clear();
            Show(*usual);
        });
        head->addWidget(reset);
    }
    for (QToolButton* button : {m_up, m_down, m_remove})
        head->addWidget(button);
    m_column->addLayout(head);
    m_column->addWidget(m_chosen, 1);
    AddBeside(m_column);
    resize(720, height());

    connect(m_up, &QToolButton::clicked, this, [this] { Move(-1); });
    connect(m_down, &QToolButton::clicked, this, [this] { Move(+1); });
    connect(m_remove, &QToolButton::clicked, this, &CGenericPropertyPickerDialog::RemoveSelected);
    connect(m_chosen, &QListWidget::itemDoubleClicked, this, &CGenericPropertyPickerDialog::RemoveSelected,
        Qt::QueuedConnection);
    connect(m_chosen, &QListWidget::itemSelectionChanged, this, &CGenericPropertyPickerDialog::UpdateButtons);
    connect(m_chosen->model(), &QAbstractItemModel::rowsMoved, this, &CGenericPropertyPickerDialog::UpdateButtons);
    new QShortcut(
        QKeySequence::Delete, m_chosen, this, [this] { RemoveSelected(); }, Qt::WidgetShortcut);
    Show(current);
}

void CGenericPropertyPickerDialog::Show(const Fields& fields)
{
    SetFields(fields);
    m_chosen->clear();
    for (const METADATA_TAG field : fields)
        if (field >= 0 && field < MetadataTagCount && m_fields.FindField(GetFieldInfo(field).group, field))
            Insert(field);
    OnFieldsChanged();
}

// Behind the one that is selected. With its groups: several have a field "Keywords".
void CGenericPropertyPickerDialog::Insert(METADATA_TAG field)
{
    auto* item = new QListWidgetItem(u"%1: %2"_s.arg(m_fields.FindGroupNode(GetFieldInfo(field).group)->path,
        CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName()));
    item->setData(Qt::UserRole, field);
    const int selected = GetSingleRow();
    m_chosen->insertItem(selected >= 0 ? selected + 1 : m_chosen->count(), item);
    m_chosen->setCurrentItem(item, QItemSelectionModel::ClearAndSelect);
}

int CGenericPropertyPickerDialog::GetSingleRow() const
{
    const QList<QListWidgetItem*> selected = m_chosen->selectedItems();
    return selected.size() == 1 ? m_chosen->row(selected[0]) : -1;
}

CGenericPropertyPickerDialog::Fields CGenericPropertyPickerDialog::GetOrderedFields() const
{
    Fields fields;
    for (int row = 0; row < m_chosen->count(); ++row)
        fields.push_back(m_chosen->item(row)->data(Qt::UserRole).toInt());
    return fields;
}

void CGenericPropertyPickerDialog::AskForLineCounts(const LineCounts& counts)
{
    constexpr int most = 9;
    m_lineCounts = counts;
    m_lines = new CMirellIntegerEdit(1, most, 1);
    auto* const label = new QLabel(Str(222322, "&Lines for the selected property"));
    label->setBuddy(m_lines);
    auto* const foot = new QHBoxLayout;
    foot->addWidget(label, 1);
    foot->addWidget(m_lines);
    m_column->addLayout(foot);
    connect(m_lines, &CMirellIntegerEdit::valueChanged, this, [this] {
        for (const QListWidgetItem* item : m_chosen->selectedItems())
            m_lineCounts[item->data(Qt::UserRole).toInt()] = m_lines->value();
    });
    UpdateButtons();
}

int CGenericPropertyPickerDialog::GetLineCount(METADATA_TAG field) const
{
    const auto found = m_lineCounts.find(field);
    return found == m_lineCounts.end() ? 1 : found->second;
}

// None at all is a choice, too.
void CGenericPropertyPickerDialog::OnFieldsChanged()
{
    const Fields ticked = GetFields(), listed = GetOrderedFields();
    for (int row = m_chosen->count() - 1; row >= 0; --row)
        if (std::ranges::count(ticked, listed[static_cast<size_t>(row)]) == 0)
            delete m_chosen->takeItem(row);
    for (const METADATA_TAG field : ticked)
        if (std::ranges::count(listed, field) == 0)
            Insert(field);
    GetActionButton().setEnabled(true);
    UpdateButtons();
}

void CGenericPropertyPickerDialog::Move(int by)
{
    const int row = GetSingleRow();
    m_chosen->insertItem(row + by, m_chosen->takeItem(row));
    m_chosen->setCurrentRow(row + by, QItemSelectionModel::ClearAndSelect);
}

void CGenericPropertyPickerDialog::RemoveSelected()
{
    Fields rest = GetOrderedFields();
    for (const QListWidgetItem* item : m_chosen->selectedItems())
        std::erase(rest, item->data(Qt::UserRole).toInt());
    SetFields(rest);
    m_chosen->setCurrentItem(m_chosen->currentItem(), QItemSelectionModel::ClearAndSelect); // the one that moved up
}

void CGenericPropertyPickerDialog::UpdateButtons()
{
    const int row = GetSingleRow();
    m_up->setEnabled(row > 0);
    m_down->setEnabled(row >= 0 && row + 1 < m_chosen->count());
    m_remove->setEnabled(!m_chosen->selectedItems().isEmpty());
    if (m_lines) {
        const QSignalBlocker quiet(m_lines);
        m_lines->setEnabled(row >= 0);
        m_lines->setValue(row >= 0 ? GetLineCount(m_chosen->item(row)->data(Qt::UserRole).toInt()) : 1);
    }
}
