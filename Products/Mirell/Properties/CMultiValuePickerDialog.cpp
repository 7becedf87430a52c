#include "Products/Mirell/Properties/CMultiValuePickerDialog.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/SearchField.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int IdRole = Qt::UserRole; // 0: only these pictures have it so far

} // namespace

CMultiValuePickerDialog::CMultiValuePickerDialog(QWidget* owner, CDataManager& dataManager, METADATA_TAG field,
    const QStringList& values, const QStringList& partial)
    : CMirellDialog(owner, Str(GetFieldInfo(field).text), 420)
    , m_dataManager(dataManager)
    , m_field(field)
    , m_filter(new QLineEdit)
    , m_list(new QListWidget)
    , m_rename(IconButton(u"pencil"_s, Str(59135, "Rename this value")))
    , m_delete(IconButton(u"trash3"_s, Str(59136, "Delete this value from the list")))
{
    MakeSearchField(*m_filter, Str(59137, "Find or add a value"));
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setMinimumHeight(320);
    m_list->setAccessibleName(windowTitle());
    QToolButton* add = IconButton(u"plus-lg"_s, Str(59138, "Add a value"));
    auto* tools = new QHBoxLayout;
    tools->addWidget(m_filter, 1);
    for (QToolButton* tool : {add, m_rename, m_delete})
        tools->addWidget(tool);
    Body()->addLayout(tools);
    Body()->addWidget(m_list, 1);
    if (!partial.isEmpty())
        Body()->addWidget(Note(
            Str(59139, "A filled box: only some of the selected files have the value. Click it to give it to all.")));
    SetAction(Str(125002, "Choose"));

    const auto stateOf = [&](const QString& text) {
        return partial.contains(text) ? Qt::PartiallyChecked : values.contains(text) ? Qt::Checked : Qt::Unchecked;
    };
    for (const CDBLookupListItemRec& item : dataManager.GetFieldDefinition(field).GetLookupItems())
        Add(item.VALUE, item.LLITEM_ID, stateOf(item.VALUE));
    for (const QString& value : values)
        if (!Find(value))
            Add(value, 0, stateOf(value));
    m_list->sortItems();

    FilterByField(*m_list, *m_filter);
    connect(add, &QToolButton::clicked, this, &CMultiValuePickerDialog::AddNew);
    connect(m_rename, &QToolButton::clicked, this, &CMultiValuePickerDialog::Rename);
    connect(m_delete, &QToolButton::clicked, this, &CMultiValuePickerDialog::Delete);
    connect(m_list, &QListWidget::currentRowChanged, this, &CMultiValuePickerDialog::UpdateButtons);
    connect(m_filter, &QLineEdit::textEdited, this, [this] { m_isTypedOpen = true; });
    connect(m_list, &QListWidget::itemChanged, this, [this] { m_isTypedOpen = false; }); // the text has found it
    UpdateButtons();
    m_filter->setFocus();
}

CMultiValuePickerDialog::~CMultiValuePickerDialog()
{
    m_port.Close();
}

QListWidgetItem* CMultiValuePickerDialog::Add(const QString& text, int64_t id, Qt::CheckState state)
{
    auto* item = new QListWidgetItem(text, m_list);
    item->setData(IdRole, QVariant::fromValue(id));
    item->setCheckState(state);
    return item;
}

QListWidgetItem* CMultiValuePickerDialog::Find(const QString& text) const
{
    return m_list->findItems(text, Qt::MatchExactly | Qt::MatchCaseSensitive).value(0);
}

QStringList CMultiValuePickerDialog::GetWithState(Qt::CheckState state) const
{
    QStringList texts;
    for (int i = 0; i < m_list->count(); ++i)
        if (m_list->item(i)->checkState() == state)
            texts += m_list->item(i)->text();
    return texts;
}

QStringList CMultiValuePickerDialog::GetValues() const
{
    return GetWithState(Qt::Checked) + GetPartial();
}

QStringList CMultiValuePickerDialog::GetPartial() const
{
    return GetWithState(Qt::PartiallyChecked);
}

void CMultiValuePickerDialog::UpdateButtons()
{
    const bool isStored = m_list->currentItem() && m_list->currentItem()->data(IdRole).toLongLong() != 0;
    m_rename->setEnabled(isStored);
    m_delete->setEnabled(isStored);
}

std::optional<QString> CMultiValuePickerDialog::AskForValue(
    const QString& title, const QString& present, QString proposal)
{
    const QString action = present.isEmpty() ? Str(59159, "Add") : Str(59160, "Rename");
    while (const auto text
        = AskForName(this, {.title = title, .label = Str(59140, "Value"), .action = action, .name = proposal})) {
        proposal = text->trimmed();
        if (!CMultiValueRichEditCtrl::CanHold(proposal))
            MirellMessageBox(this, Str(1536, "A value can't contain a comma or a semicolon."));
        else if (proposal != present && Find(proposal))
            MirellMessageBox(this, Str(1086, "This value is already in the list."));
        else
            return proposal;
    }
    return {};
}

void CMultiValuePickerDialog::AddNew()
{
    m_isTypedOpen = false;
    const auto text = AskForValue(Str(59138, "Add a value"), {}, m_filter->text().trimmed());
    if (!text)
        return;
    m_filter->clear();                 // all rows are seen again
    Tick(*Add(*text, 0, Qt::Checked)); // the catalog learns of it with the pictures
}

void CMultiValuePickerDialog::Tick(QListWidgetItem& item)
{
    item.setCheckState(Qt::Checked);
    m_list->sortItems();
    m_list->setCurrentItem(&item);
}

QListWidgetItem* CMultiValuePickerDialog::FindTyped() const
{
    const QString text = m_filter->text().trimmed();
    QListWidgetItem* const item = Find(text);
    return item ? item : m_list->findItems(text, Qt::MatchFixedString).value(0); // in other capitals
}

bool CMultiValuePickerDialog::TakeTyped()
{
    const QString text = m_filter->text().trimmed();
    QListWidgetItem* const item = FindTyped();
    if (!item && !CMultiValueRichEditCtrl::CanHold(text)) {
        MirellMessageBox(this, Str(1536, "A value can't contain a comma or a semicolon."));
        return false;
    }
    m_filter->clear(); // for the next one; all rows are seen again
    Tick(item ? *item : *Add(text, 0, Qt::Checked));
    return true;
}

// A new value is mostly typed to be added. Where its letters also find others, it may have been typed for these.
bool CMultiValuePickerDialog::SettleTyped()
{
    const QString text = m_filter->text().trimmed();
    const QListWidgetItem* const same = FindTyped();
    if (!m_isTypedOpen || text.isEmpty() || (same && same->checkState() == Qt::Checked))
        return true;
    for (int i = 0; i < m_list->count(); ++i) {
        if (m_list->item(i)->isHidden() || m_list->item(i) == same)
            continue;
        const MessageAnswer answer = MirellMessageBox(this,
            Str(59157, "Add “%1”, too? It stands above the list, but isn't chosen yet.").arg(text),
            MessageButtons::YesNoCancel, MessageIcon::Question,
            {.action = Str(59159, "Add"), .refusal = Str(59158, "Don't add")});
        return answer == MessageAnswer::No || (answer == MessageAnswer::Yes && TakeTyped());
    }
    return TakeTyped();
}

void CMultiValuePickerDialog::accept()
{
    if (SettleTyped())
        CMirellDialog::accept();
}

// A value and Enter are enough to add it; Enter in the empty field chooses.
void CMultiValuePickerDialog::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isEnter && m_filter->hasFocus() && !m_filter->text().trimmed().isEmpty())
        TakeTyped();
    else
        CMirellDialog::keyPressEvent(event);
}

void CMultiValuePickerDialog::Rename()
{
    const QString old = m_list->currentItem()->text();
    const auto text = AskForValue(Str(59135, "Rename this value"), old, old);
    if (!text || *text == old)
        return;
    ChangeCurrent([field = m_field, text = *text](
                      CMetadataHandler& fields, int64_t id) { return fields.RenameLookupListItem(field, id, text); },
        Str(156, "This value is used by files in the catalog and can't be renamed."),
        [text = *text](QListWidgetItem& item) { item.setText(text); });
}

void CMultiValuePickerDialog::Delete()
{
    ChangeCurrent(
        [field = m_field](CMetadataHandler& fields, int64_t id) { return fields.DeleteLookupListItem(field, id); },
        Str(157, "“%1” is used by files in the catalog and can't be deleted.").arg(m_list->currentItem()->text()),
        [](QListWidgetItem& item) { delete &item; });
}

void CMultiValuePickerDialog::ChangeCurrent(const std::function<bool(CMetadataHandler&, int64_t id)>& change,
    const QString& usedText, const std::function<void(QListWidgetItem&)>& done)
{
    QListWidgetItem* const item = m_list->currentItem();
    setEnabled(false); // what is being changed can't be changed again
    m_threads.Start(u"List of values"_s,
        [=, this, port = m_port, &fields = *m_dataManager.GetMetadataHandler(), id = item->data(IdRole).toLongLong()](
            auto&) {
            const CCatalogAnswers answers;
            const bool isDone = change(fields, id);
            const bool isUsed = !isDone && answers.AreComplete() && !fields.IsLookupListItemFree(id);
            port.Post([=, this] {
                setEnabled(true);
                if (isDone)
                    done(*item);
                else
                    MirellMessageBox(this, isUsed ? usedText : Str(59114, "The catalog didn't take the change."));
                UpdateButtons();
            });
        });
}
