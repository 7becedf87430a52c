#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"

#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QShortcut>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

CGenericPropertyPickerDialog::CGenericPropertyPickerDialog(QWidget* owner, const QString& title, const Offers& offers,
    const Fields& current, const std::optional<Fields>& usual)
    : CMultiplePropertyPickerDialog(owner, title, offers)
    , m_chosen(new QListWidget)
    , m_up(IconButton(u"arrow-up"_s, Str(125003)))
    , m_down(IconButton(u"arrow-down"_s, Str(125004)))
    , m_remove(IconButton(u"x-lg"_s, Str(123027), 28, 12))
{
    m_chosen->setAccessibleName(Str(1385));
    m_chosen->setProperty(StyleMark::Framed, true);
    m_chosen->setDragDropMode(QAbstractItemView::InternalMove);
    auto* head = new QHBoxLayout;
    head->setSpacing(2);
    head->addWidget(Heading(Str(1385)), 1);
    if (usual) {
        QToolButton* reset = IconButton(u"arrow-counterclockwise"_s, Str(125005));
        connect(reset, &QToolButton::clicked, this, [this, usual] { Show(*usual); });
        head->addWidget(reset);
    }
    for (QToolButton* button : {m_up, m_down, m_remove})
        head->addWidget(button);
    auto* column = new QVBoxLayout;
    column->addLayout(head);
    column->addWidget(m_chosen, 1);
    AddBeside(column);
    resize(720, height());

    connect(m_up, &QToolButton::clicked, this, [this] { Move(-1); });
    connect(m_down, &QToolButton::clicked, this, [this] { Move(+1); });
    connect(m_remove, &QToolButton::clicked, this, &CGenericPropertyPickerDialog::RemoveCurrent);
    connect(m_chosen, &QListWidget::itemDoubleClicked, this, &CGenericPropertyPickerDialog::RemoveCurrent,
        Qt::QueuedConnection);
    connect(m_chosen, &QListWidget::currentRowChanged, this, &CGenericPropertyPickerDialog::UpdateButtons);
    connect(m_chosen->model(), &QAbstractItemModel::rowsMoved, this, &CGenericPropertyPickerDialog::UpdateButtons);
    new QShortcut(
        QKeySequence::Delete, m_chosen, this, [this] { RemoveCurrent(); }, Qt::WidgetShortcut);
    Show(current);
}

void CGenericPropertyPickerDialog::Show(const Fields& fields)
{
    SetFields(fields);
    const Fields offered = GetFields();
    m_chosen->clear();
    for (const METADATA_TAG field : fields)
        if (std::ranges::count(offered, field) > 0)
            Append(field);
    OnFieldsChanged();
}

void CGenericPropertyPickerDialog::Append(METADATA_TAG field)
{
    auto* item = new QListWidgetItem(CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName(), m_chosen);
    item->setData(Qt::UserRole, field);
    m_chosen->setCurrentItem(item);
}

CGenericPropertyPickerDialog::Fields CGenericPropertyPickerDialog::GetOrderedFields() const
{
    Fields fields;
    for (int row = 0; row < m_chosen->count(); ++row)
        fields.push_back(m_chosen->item(row)->data(Qt::UserRole).toInt());
    return fields;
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
            Append(field);
    GetActionButton().setEnabled(true);
    UpdateButtons();
}

void CGenericPropertyPickerDialog::Move(int by)
{
    const int row = m_chosen->currentRow();
    m_chosen->insertItem(row + by, m_chosen->takeItem(row));
    m_chosen->setCurrentRow(row + by);
}

void CGenericPropertyPickerDialog::RemoveCurrent()
{
    if (const QListWidgetItem* item = m_chosen->currentItem()) {
        Fields rest = GetOrderedFields();
        std::erase(rest, item->data(Qt::UserRole).toInt());
        SetFields(rest);
    }
}

void CGenericPropertyPickerDialog::UpdateButtons()
{
    const int row = m_chosen->currentRow();
    m_up->setEnabled(row > 0);
    m_down->setEnabled(row >= 0 && row + 1 < m_chosen->count());
    m_remove->setEnabled(row >= 0);
}
