#include "Common/UIControls/Presets/CPresetControl.h"

#include "Common/Presets/CORVPreset.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int NameRole = Qt::UserRole, EntryRole = Qt::UserRole + 1;
constexpr QChar ModifiedMark = u'*';

bool IsSameName(const QString& one, const QString& other)
{
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

enum class Changes { Keep, Drop, SaveAsNew, Save };

// An empty name: they are changes to none of the saved presets.
Changes AskAboutChanges(QWidget* owner, const QString& name)
{
    CMirellDialog dialog(owner, Str(41047, "Save preset"), 520);
    dialog.Body()->addWidget(
        new QLabel(name.isEmpty() ? Str(133110, "Save these values as a preset?")
                                  : Str(133111, "Save the changes to the preset “%1”?").arg(name)));
    const auto button = [&dialog](const QString& text, Changes answer, ButtonKind kind = ButtonKind::Normal) {
        QPushButton* const made = PushButton(text, kind);
        QObject::connect(made, &QPushButton::clicked, &dialog, [&dialog, answer] { dialog.done(int(answer)); });
        return made;
    };
    QPushButton* const keep = button(Str(17421, "Cancel"), Changes::Keep);
    QPushButton* const drop = button(Str(133112, "Drop them"), Changes::Drop);
    if (name.isEmpty())
        dialog.SetButtons(
            {nullptr, keep, drop, button(Str(133109, "Save as new…"), Changes::SaveAsNew, ButtonKind::Default)});
    else
        dialog.SetButtons({nullptr, keep, drop, button(Str(133109, "Save as new…"), Changes::SaveAsNew),
            button(Str(143217, "Save"), Changes::Save, ButtonKind::Default)});
    return Changes(dialog.exec());
}

} // namespace

CPresetControl::CPresetControl(std::unique_ptr<IPresetStore> store, Owner owner, PresetControlOptions options)
    : m_pStore(std::move(store))
    , m_owner(std::move(owner))
    , m_options(std::move(options))
    , m_pList(new QComboBox)
    , m_pDelete(IconButton(u"trash3"_s, Str(41048, "Delete preset")))
{
    m_pList->setAccessibleName(Str(32822, "Preset"));
    m_pList->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    QToolButton* save = IconButton(u"save"_s, Str(41047, "Save preset"));
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(2);
    row->addWidget(m_pList, 1);
    row->addWidget(save);
    row->addWidget(m_pDelete);
    save->setVisible(m_options.canSave);
    m_pDelete->setVisible(m_options.canDelete);
    connect(m_pList, &QComboBox::activated, this, &CPresetControl::OnActivated);
    connect(save, &QToolButton::clicked, this, &CPresetControl::Save);
    connect(m_pDelete, &QToolButton::clicked, this, &CPresetControl::Delete);
    Fill();
    Select(Find(Entry::Default));
    m_pStore->Watch(this, [this] { FollowStore(); });
}

void CPresetControl::Fill()
{
    const auto add = [this](const QString& name, Entry entry) {
        m_pList->addItem(name, name);
        m_pList->setItemData(m_pList->count() - 1, int(entry), EntryRole);
    };
    m_pList->clear();
    QStringList names = m_pStore->GetNames();
    names.sort(Qt::CaseInsensitive);
    for (const QString& name : names)
        add(name, Entry::Preset);
    const bool hasLastUsed = m_options.hasLastUsed && !m_pStore->Load({}).isEmpty();
    if (!names.isEmpty() && (hasLastUsed || m_options.hasDefault || !m_options.commands.empty()))
        m_pList->insertSeparator(m_pList->count());
    if (hasLastUsed)
        add(Str(32823, "Last used"), Entry::LastUsed);
    if (m_options.hasDefault)
        add(Str(41321, "Default"), Entry::Default);
    for (const PresetControlOptions::Command& command : m_options.commands)
        add(command.text, Entry::Command);
}

// What a person has changed here stays, whatever another window did to the preset.
void CPresetControl::FollowStore()
{
    const int current = m_pList->currentIndex();
    const Entry entry = EntryAt(current);
    const QString name = NameAt(current), chosen = m_chosenValues;
    const bool isModified = m_owner.read() != chosen;
    Fill();
    const int now = Find(entry, name);
    if (now >= 0 && entry == Entry::Preset && !isModified && m_pStore->Load(name) != chosen)
        return Choose(now);
    Select(now);
    m_chosenValues = chosen;
    RefreshModifiedMark();
}

CPresetControl::Entry CPresetControl::EntryAt(int index) const
{
    return Entry(m_pList->itemData(index, EntryRole).toInt());
}

QString CPresetControl::NameAt(int index) const
{
    return m_pList->itemData(index, NameRole).toString();
}

int CPresetControl::Find(Entry entry, const QString& name) const
{
    for (int index = 0; index < m_pList->count(); ++index)
        if (EntryAt(index) == entry && (entry != Entry::Preset || IsSameName(NameAt(index), name)))
            return index;
    return -1;
}

void CPresetControl::Select(int index)
{
    for (int other = 0; other < m_pList->count(); ++other)
        m_pList->setItemText(other, NameAt(other));
    m_pList->setCurrentIndex(index);
    m_chosen = index;
    m_pDelete->setEnabled(index >= 0 && EntryAt(index) == Entry::Preset);
    m_chosenValues = m_owner.read();
}

void CPresetControl::OnActivated(int index)
{
    const Entry entry = EntryAt(index);
    const QString name = NameAt(index);
    if (entry == Entry::Command) {
        m_pList->setCurrentIndex(m_chosen);
        const auto& commands = m_options.commands;
        if (const auto it = std::ranges::find(commands, name, &PresetControlOptions::Command::text);
            it != commands.end())
            it->run();
        return;
    }
    m_pList->setCurrentIndex(m_chosen); // until it is decided
    if (LetGoOfChanges())
        Choose(Find(entry, name)); // saving may have moved it
}

bool CPresetControl::LetGoOfChanges()
{
    if (!IsModified())
        return true;
    if (m_owner.mayReplace)
        return m_owner.mayReplace();
    if (!m_options.asksAboutChanges)
        return true;
    const QString name = GetPresetName();
    switch (AskAboutChanges(this, name)) {
    case Changes::Keep:
        return false;
    case Changes::Drop:
        return true;
    case Changes::SaveAsNew:
        return Save();
    case Changes::Save:
        return Store(name);
    }
    return false;
}

void CPresetControl::Choose(int index)
{
    const Entry entry = index < 0 ? Entry::Default : EntryAt(index);
    const QString name = NameAt(index);
    const bool isGood = m_owner.apply(
        entry == Entry::Default ? QString() : m_pStore->Load(entry == Entry::Preset ? name : QString()));
    Select(index); // also a damaged one, so that it can be deleted
    if (!isGood && entry == Entry::Preset)
        MirellMessageBox(
            this, Str(143214, "The preset “%1” is damaged and can't be used. Delete it, or save it anew.").arg(name));
}

void CPresetControl::SelectLastUsed()
{
    const int last = Find(Entry::LastUsed);
    Choose(last >= 0 ? last : Find(Entry::Default));
}

void CPresetControl::SelectDefault()
{
    Choose(Find(Entry::Default));
}

void CPresetControl::SelectPreset(const QString& name)
{
    if (const int index = Find(Entry::Preset, name); index >= 0)
        Choose(index);
}

void CPresetControl::StoreLastUsed()
{
    m_pStore->Save({}, m_owner.read()); // a convenience: its loss is worth no message
    Fill();
    Select(Find(Find(Entry::LastUsed) >= 0 ? Entry::LastUsed : Entry::Default));
}

void CPresetControl::RefreshModifiedMark()
{
    const int index = m_pList->currentIndex();
    if (index >= 0 && EntryAt(index) == Entry::Preset)
        m_pList->setItemText(index, m_owner.read() == m_chosenValues ? NameAt(index) : NameAt(index) + ModifiedMark);
}

QString CPresetControl::GetPresetName() const
{
    const int index = m_pList->currentIndex();
    return index >= 0 && EntryAt(index) == Entry::Preset ? NameAt(index) : QString();
}

bool CPresetControl::Store(const QString& name)
{
    if (!m_pStore->Save(name, m_owner.read())) {
        MirellMessageBox(this,
            Str(143215, "The preset “%1” couldn't be changed. Check that your home folder has room and can be written.")
                .arg(name));
        return false;
    }
    Fill();
    Select(Find(Entry::Preset, name));
    return true;
}

bool CPresetControl::Save()
{
    const int current = m_pList->currentIndex();
    QString proposal = EntryAt(current) == Entry::Preset ? NameAt(current) : QString();
    const QPointer<QWidget> alive(this);
    while (const std::optional<QString> name = AskForName(this,
               {.title = Str(41047, "Save preset"),
                   .label = Str(143216, "Name"),
                   .action = Str(143217, "Save"),
                   .name = proposal,
                   .refused = orv::CORVPreset::s_refusedCharacters.toString()})) {
        if (!alive)
            return false;
        proposal = *name;
        if (IsSameName(*name, Str(32823, "Last used")) || IsSameName(*name, Str(41321, "Default"))
            || name->endsWith(ModifiedMark) || m_pStore->IsReserved(*name))
            MirellMessageBox(this, Str(32964, "This name can't be used for a preset."));
        else if (Find(Entry::Preset, *name) < 0
            || MirellMessageBox(this, Str(41049, "There is already a preset with this name."), MessageButtons::OkCancel,
                   MessageIcon::Question, {.action = Str(123414, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
                == MessageAnswer::Ok) {
            return Store(*name);
        }
    }
    return false;
}

void CPresetControl::Delete()
{
    const QString name = NameAt(m_pList->currentIndex());
    if (MirellMessageBox(this, Str(32653, "Delete the preset “%1”?").arg(name), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(25832, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    if (!m_pStore->Remove(name)) {
        MirellMessageBox(this,
            Str(143215, "The preset “%1” couldn't be changed. Check that your home folder has room and can be written.")
                .arg(name));
        return;
    }
    Fill();
    Choose(m_pList->count() > 0 && EntryAt(0) != Entry::Command ? 0 : -1);
}
