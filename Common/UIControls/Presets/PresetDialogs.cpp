#include "Common/UIControls/Presets/PresetDialogs.h"

#include "Common/Presets/CDevelopPreset.h"
#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QBoxLayout>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QShortcut>
#include <QStyledItemDelegate>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int s_entryRole = Qt::UserRole;

QLineEdit* MakeNameEdit(QWidget* parent = nullptr)
{
    return new CMirellAlphanumericEdit(
        {.maxChars = CORVPreset::s_longestName, .refused = CORVPreset::s_refusedCharacters.toString()}, parent);
}

// Hands what was typed to the dialog, which decides whether the list takes it.
class NameDelegate : public QStyledItemDelegate {
public:
    NameDelegate(QObject* parent, std::function<void(int, const QString&)> renamed)
        : QStyledItemDelegate(parent)
        , m_renamed(std::move(renamed))
    {
    }
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex&) const override
    {
        return MakeNameEdit(parent);
    }
    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override
    {
        m_renamed(index.row(), static_cast<QLineEdit*>(editor)->text().trimmed());
    }

private:
    std::function<void(int, const QString&)> m_renamed;
};

} // namespace

bool ReportPresetResult(QWidget* owner, PresetResult result, const QString& name)
{
    if (Succeeded(result))
        return true;
    const QString text = result == PresetResult::NameTaken ? Str(61153, "There is already a preset with this name.")
        : result == PresetResult::CantDelete ? Str(127012, "The preset “%1” couldn't be deleted.").arg(name)
        : result == PresetResult::NotFound   ? Str(127013, "The preset “%1” couldn't be renamed.").arg(name)
        : result == PresetResult::CantWrite  ? Str(127011, "“%1” couldn't be saved.").arg(name)
                                             : Str(127014, "The preset “%1” can't be read.").arg(name);
    MirellMessageBox(owner, text);
    return false;
}

CPresetOrCategoryDlg::CPresetOrCategoryDlg(QWidget* owner, Purpose purpose, QStringList takenNames, const QString& name)
    : CMirellDialog(owner,
        purpose == Purpose::NewCategory          ? Str(29654, "New category")
            : purpose == Purpose::RenameCategory ? Str(61158, "Rename category")
                                                 : Str(61155, "Rename preset"),
        420)
    , m_purpose(purpose)
    , m_takenNames(std::move(takenNames))
    , m_name(MakeNameEdit())
{
    m_takenNames.removeIf([&](const QString& taken) { return taken.compare(name, Qt::CaseInsensitive) == 0; });
    m_name->setText(name);
    auto* form = new CFormPage(80);
    form->AddRow(Str(120132, "Name"), m_name);
    Body()->addWidget(form);
    QPushButton* action = SetAction(purpose == Purpose::NewCategory ? Str(124010, "Create") : Str(41318, "Rename"));
    const auto update = [=, this] { action->setEnabled(!GetName().isEmpty() && GetName() != name); };
    connect(m_name, &QLineEdit::textChanged, this, update);
    update();
}

QString CPresetOrCategoryDlg::GetName() const
{
    return m_name->text().trimmed();
}

void CPresetOrCategoryDlg::accept()
{
    if (m_takenNames.contains(GetName(), Qt::CaseInsensitive))
        MirellMessageBox(this,
            m_purpose == Purpose::RenamePreset ? Str(61159, "There is already a preset with this name.")
                                               : Str(61154, "There is already a category with this name."));
    else
        CMirellDialog::accept();
}

CManagePresetsDialog::CManagePresetsDialog(QWidget* owner, const QStringList& names)
    : CMirellDialog(owner, Str(127015, "Manage presets"), 440)
    , m_list(new QListWidget)
{
    for (const QString& name : names) {
        auto* item = new QListWidgetItem(name, m_list);
        item->setFlags(item->flags() | Qt::ItemIsEditable);
        item->setData(s_entryRole, int(m_entries.size()));
        m_entries.push_back({name});
    }
    m_list->setAccessibleName(Str(127015, "Manage presets"));
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setMinimumHeight(240);
    m_list->setItemDelegate(new NameDelegate(this, [this](int row, const QString& name) { Rename(row, name); }));
    Body()->addWidget(m_list);

    auto* buttons = new QHBoxLayout;
    const auto add = [&](const QString& text, const std::function<void()>& pressed) {
        auto* button = new QPushButton(text);
        button->setAutoDefault(false);
        button->setEnabled(false);
        connect(button, &QPushButton::clicked, this, pressed);
        connect(m_list, &QListWidget::currentRowChanged, button, [=](int row) { button->setEnabled(row >= 0); });
        buttons->addWidget(button);
    };
    add(Str(41318, "Rename"), [this] { m_list->editItem(m_list->currentItem()); });
    add(Str(25832, "Delete"), [this] { DeleteCurrent(); });
    buttons->addStretch();
    Body()->addLayout(buttons);
    new QShortcut(
        QKeySequence::Delete, m_list, this, [this] { DeleteCurrent(); }, Qt::WidgetShortcut);

    SetAction(Str(123036, "Save"));
    m_list->setCurrentRow(0);
}

void CManagePresetsDialog::DeleteCurrent()
{
    if (const QListWidgetItem* item = m_list->currentItem()) {
        m_entries[item->data(s_entryRole).toInt()].deleted = true;
        delete item;
    }
}

void CManagePresetsDialog::Rename(int row, const QString& name)
{
    QListWidgetItem* item = m_list->item(row);
    if (name.isEmpty())
        return;
    if (const auto same = m_list->findItems(name, Qt::MatchFixedString); !same.empty() && same[0] != item) {
        // Later: the field that is closing would lose the keyboard to the message, and end a second time.
        QMetaObject::invokeMethod(
            this, [this] { MirellMessageBox(this, Str(61153, "There is already a preset with this name.")); },
            Qt::QueuedConnection);
        return;
    }
    item->setText(name);
    PresetEditEntry& entry = m_entries[item->data(s_entryRole).toInt()];
    entry.newName = name == entry.name ? QString() : name;
}

void ManagePresets(QWidget* owner, CORVPreset::PresetTypes type, CORVPresetManager& manager)
{
    QStringList names = manager.GetPresetNames(type);
    if (CORVPreset::GetCategoryGroup(type) == CORVPreset::CategoryGroup::None)
        names.removeOne(CORVPresetManager::GetBuiltInName());
    CManagePresetsDialog dialog(owner, names);
    if (dialog.exec() != QDialog::Accepted)
        return;

    std::vector<std::pair<PresetPtr, QString>> renames;
    for (const PresetEditEntry& entry : dialog.GetEntries()) {
        const PresetPtr preset = manager.FindPresetByName(entry.name, type);
        if (preset && entry.deleted)
            ReportPresetResult(owner, manager.DeletePreset(preset), entry.name);
        else if (preset && !entry.newName.isEmpty())
            renames.emplace_back(preset, entry.newName);
    }
    for (const auto& [preset, name] : renames) {
        // Two may have exchanged their names: the one that is in the way steps aside until its turn comes.
        const PresetPtr inTheWay = manager.FindPresetByName(name, type);
        if (inTheWay != preset && std::ranges::count(renames, inTheWay, &std::pair<PresetPtr, QString>::first))
            (void)manager.RenamePreset(inTheWay, name + u' ' + inTheWay->GetGuid().left(8));
        ReportPresetResult(owner, manager.RenamePreset(preset, name), preset->GetName());
    }
}

bool FillPresetMenu(QMenu* menu, QAction* before, CORVPreset::PresetTypes type, PresetFrame frame,
    const std::function<void(const PresetPtr&)>& chosen, CORVPresetManager& manager)
{
    std::vector<PresetPtr> presets = manager.GetPresets(type);
    const PresetPtr lastUsed = manager.FindPresetByName(CORVPresetManager::GetLastUsedName(), type);
    const PresetPtr builtIn = CORVPreset::GetCategoryGroup(type) == CORVPreset::CategoryGroup::None
        ? manager.FindPresetByName(CORVPresetManager::GetBuiltInName(), type)
        : nullptr; // Develop has none: a preset of that name is the person's own
    std::erase_if(presets, [&](const PresetPtr& preset) { return preset == builtIn || !preset->GetCommandId(frame); });
    std::ranges::stable_partition(presets, [&](const PresetPtr& preset) { return preset == lastUsed; });
    for (const PresetPtr& preset : presets) {
        if (preset == lastUsed)
            menu->insertSeparator(before);
        QString text = QString(preset->GetName()).replace(u'&', u"&&"_s);
        if (const QList<QKeySequence> keys = preset->GetShortcuts(frame); !keys.empty())
            text += u'\t' + keys[0].toString(QKeySequence::NativeText);
        auto* item = new QAction(text, menu);
        item->setData(preset->GetCommandId(frame));
        if (chosen)
            QObject::connect(item, &QAction::triggered, menu, [=] { chosen(preset); });
        menu->insertAction(before, item);
    }
    return !presets.empty();
}

bool BuildPresetSubmenus(QMenu* menu, PresetFrame frame, CORVPresetManager& manager)
{
    bool any = false;
    for (const CORVPreset::PresetTypes type : manager.GetTypes()) {
        auto submenu = std::make_unique<QMenu>(menu);
        if (!FillPresetMenu(submenu.get(), nullptr, type, frame, {}, manager))
            continue;
        const QString kind = CDevelopPreset::GetKindName(type);
        submenu->setTitle(
            Str(41012, "%1 presets").arg(kind.isEmpty() ? manager.GetPresets(type)[0]->GetTypeDisplayName() : kind));
        menu->addMenu(submenu.release());
        any = true;
    }
    return any;
}
