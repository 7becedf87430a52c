#include "Products/Mirell/MetadataPresets/CMetadataPresetsMainDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScrollArea>
#include <QSignalBlocker>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;
using Kind = CMetadataPreset::Field::Kind;

namespace {

constexpr qint64 LargestDocument = 1 << 20;

class CPresetStore final : public IPresetStore {
public:
    [[nodiscard]] QStringList GetNames() const override { return CMetadataPresets::GetNames(); }
    [[nodiscard]] QString Load(const QString& name) const override
    {
        return name.isEmpty() ? QString() : QString::fromUtf8(CMetadataPresets::Load(name).ToDocument());
    }
    bool Save(const QString& name, const QString& values) override
    {
        const auto preset = CMetadataPreset::FromDocument(values.toUtf8());
        return preset && CMetadataPresets::Save(name, *preset);
    }
    bool Remove(const QString& name) override { return CMetadataPresets::Remove(name); }
};

QString ChooseFile(QWidget* owner, bool isNew)
{
    const QString folder = orv::ToDisplayName(orv::CGlobalOptions::GetMetadataPresetsFolder());
    (void)orv::CreateFolders(orv::CGlobalOptions::GetMetadataPresetsFolder());
    const QString kinds = Str(260130, "XML files (*.xml)");
    const QString chosen = isNew ? QFileDialog::getSaveFileName(owner, Str(260131, "Export preset"), folder, kinds)
                                 : QFileDialog::getOpenFileName(owner, Str(260132, "Import preset"), folder, kinds);
    return chosen.isEmpty() ? QString() : orv::FromFileBytes(QFile::encodeName(chosen).toStdString());
}

} // namespace

CMetadataPresetsMainDlg::CMetadataPresetsMainDlg(QWidget* owner, const CDataManager& dataManager, const QString& action)
    : CMirellDialog(owner, Str(260133, "Metadata presets"), 620)
{
    QToolButton* more = IconButton(u"three-dots"_s, Str(22299, "More commands"));
    auto* line = new QHBoxLayout;
    Body()->addLayout(line);
    Body()->addWidget(MakeFields(dataManager), 1);
    m_presets = new CPresetControl(std::make_unique<CPresetStore>(),
        {[this] { return QString::fromUtf8(m_preset.ToDocument()); },
            [this](const QString& text) {
                const auto read
                    = text.isEmpty() ? std::optional(CMetadataPreset()) : CMetadataPreset::FromDocument(text.toUtf8());
                m_preset = read.value_or(CMetadataPreset());
                ShowPreset();
                return read.has_value();
            },
            [this] { return SettleChanges(); }});
    line->addWidget(m_presets, 1);
    line->addWidget(more);
    connect(more, &QToolButton::clicked, this, [this, more] { ShowMenu(more); });
    SetAction(action.isEmpty() ? Str(260134, "Choose") : action);
    ShowPreset();
}

QWidget* CMetadataPresetsMainDlg::MakeFields(const CDataManager& dataManager)
{
    auto* form = new CFormPage(170);
    const auto fields = CMetadataPreset::GetFields();
    for (const FieldGroupInfo& group : GetMetadataGroups()) {
        bool isNamed = false;
        for (size_t i = 0; i < fields.size(); ++i) {
            const FieldInfo& info = GetFieldInfo(fields[i].tag);
            if (info.group != group.group)
                continue;
            if (!std::exchange(isNamed, true))
                form->AddHeading(Str(group.text));
            form->AddRow(Str(info.text), MakeField(i, dataManager));
        }
    }
    form->setContentsMargins(0, 0, Look::PaneMargin, 0);
    auto* scroll = new QScrollArea;
    scroll->setWidget(form);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setMinimumHeight(420);
    return scroll;
}

QWidget* CMetadataPresetsMainDlg::MakeField(size_t index, const CDataManager& dataManager)
{
    const CMetadataPreset::Field& field = CMetadataPreset::GetFields()[index];
    // Another preset brings other values: nobody may hold on to these.
    const auto value = [this, index]() -> CMetadataPreset::Value& { return m_preset.values[index]; };
    const CMetadataFieldDefn& definition = dataManager.GetFieldDefinition(field.tag);
    const auto changed = [this] { m_presets->RefreshModifiedMark(); };
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    row->setContentsMargins({});

    if (field.kind == Kind::Choice) {
        auto* list = new QComboBox;
        for (const CDBLookupListItemRec& item : definition.GetLookupItems())
            list->addItem(item.VALUE, item.VALUE);
        list->addItem(Str(349, "(leave as it is)"), u"*"_s);
        list->addItem(Str(4048, "(clear the field)"), QString());
        list->setAccessibleName(definition.GetDisplayName());
        row->addWidget(list);
        connect(list, &QComboBox::activated, this, [value, list, changed] {
            value().text = list->currentData().toString();
            changed();
        });
        m_showField.emplace_back([value, list] {
            const int known = list->findData(value().text, Qt::UserRole, Qt::MatchFixedString);
            list->setCurrentIndex(known >= 0 ? known : list->count() - 2);
        });
    } else if (field.kind == Kind::Date) {
        auto* isDated = new QCheckBox;
        auto* date = new CDBDateTimeCtrl;
        date->ShowAsField();
        date->ShowSeconds();
        for (QWidget* control : std::initializer_list<QWidget*>{isDated, date})
            control->setAccessibleName(definition.GetDisplayName());
        row->addWidget(isDated);
        row->addWidget(date, 1);
        connect(isDated, &QCheckBox::clicked, this, [value, date, changed](bool isOn) {
            value().isDated = isOn;
            date->setEnabled(isOn);
            changed();
        });
        connect(date, &CDBDateTimeCtrl::TimeChanged, this, [value, date, changed] {
            value().date = date->GetTime();
            changed();
        });
        m_showField.emplace_back([value, isDated, date] {
            const QDateTime now = QDateTime::currentDateTime();
            if (value().date == orv::FileTime::None)
                value().date
                    = orv::ToFileTime(QDateTime(now.date(), QTime(now.time().hour(), now.time().minute()), Qt::UTC));
            isDated->setChecked(value().isDated);
            date->setEnabled(value().isDated);
            date->SetTime(value().date);
        });
    } else {
        auto* text = new QLineEdit;
        text->setMaxLength(field.maxLength);
        text->setAccessibleName(definition.GetDisplayName());
        QToolButton* more = IconButton(u"three-dots"_s, Str(260010, "What else could stand here"));
        row->addWidget(text, 1);
        row->addWidget(more);
        connect(text, &QLineEdit::textChanged, this, [value, changed](const QString& typed) {
            value().text = typed.trimmed();
            changed();
        });
        connect(more, &QToolButton::clicked, this, [this, text, more] {
            QMenu menu;
            menu.addAction(Str(260014, "Insert properties…"), this, [this, text] {
                CMultiplePropertyPickerDialog picker(
                    this, Str(1376, "Insert properties"), [](const FieldInfo&) { return true; });
                if (picker.exec() == QDialog::Accepted)
                    text->insert(GetFieldPlaceholders(picker.GetFields()));
            });
            menu.addAction(Str(260135, "Insert a number that counts up"), this, [text] { text->insert(u"<1>"_s); });
            menu.exec(more->mapToGlobal(QPoint(0, more->height())));
        });
        m_showField.emplace_back([value, text] {
            if (text->text().trimmed() != value().text)
                text->setText(value().text);
        });
    }
    return line;
}

void CMetadataPresetsMainDlg::ShowPreset()
{
    const CMetadataPreset shown = m_preset; // the controls tell of every step
    for (const auto& show : m_showField)
        show();
    for (size_t i = 0; i < shown.values.size(); ++i)
        if (CMetadataPreset::GetFields()[i].kind == Kind::Text)
            m_preset.values[i] = shown.values[i];
}

void CMetadataPresetsMainDlg::ShowMenu(QWidget* button)
{
    QMenu menu;
    QMenu* usual = menu.addMenu(Str(260136, "Begin with"));
    const QString chosen = CMetadataPresets::GetDefault();
    const auto add = [&](const QString& text, const QString& name, bool isChosen) {
        QAction* action = usual->addAction(
            QString(text).replace(u'&', u"&&"_s), this, [name] { CMetadataPresets::SetDefault(name); });
        action->setCheckable(true);
        action->setChecked(isChosen);
    };
    add(Str(22211, "No preset"), {}, !CMetadataPresets::Exists(chosen));
    for (const QString& name : CMetadataPresets::GetNames())
        add(name, name, name.compare(chosen, Qt::CaseInsensitive) == 0);
    menu.addAction(Str(260137, "Import…"), this, &CMetadataPresetsMainDlg::Import);
    menu.addAction(Str(260138, "Export…"), this, &CMetadataPresetsMainDlg::Export);
    menu.exec(button->mapToGlobal(QPoint(0, button->height())));
}

bool CMetadataPresetsMainDlg::MayLoseChanges()
{
    return !m_presets->IsModified()
        || MirellMessageBox(this, Str(22805, "The changes to the preset aren't saved yet."), MessageButtons::OkCancel,
               MessageIcon::Warning, {.action = Str(260139, "Continue"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

void CMetadataPresetsMainDlg::Import()
{
    const QString path = ChooseFile(this, false);
    if (path.isEmpty() || !MayLoseChanges())
        return;
    const auto document = orv::ReadWholeFile(path, LargestDocument);
    const auto read = document ? CMetadataPreset::FromDocument(*document, m_preset) : std::nullopt;
    if (!read) {
        MirellMessageBox(this, Str(22804, "The preset can't be imported from “%1”.").arg(orv::ToDisplayName(path)));
        return;
    }
    m_preset = *read;
    ShowPreset();
    m_presets->RefreshModifiedMark();
}

void CMetadataPresetsMainDlg::Export()
{
    const QString path = ChooseFile(this, true);
    if (!path.isEmpty() && !orv::ReplaceFile(path, m_preset.ToDocument()))
        MirellMessageBox(this, Str(22803, "The preset can't be exported to “%1”.").arg(orv::ToDisplayName(path)));
}

QString CMetadataPresetsMainDlg::GetChosenPresetName() const
{
    return m_presets->GetPresetName();
}

bool CMetadataPresetsMainDlg::SettleChanges()
{
    if (!m_presets->IsModified())
        return true;
    const QString name = m_presets->GetPresetName();
    const MessageAnswer answer
        = MirellMessageBox(this, Str(260140, "Save the changes to the preset?"), MessageButtons::YesNoCancel,
            MessageIcon::Question, {.action = Str(260031, "Save"), .refusal = Str(260141, "Don't save")});
    if (answer != MessageAnswer::Yes)
        return answer == MessageAnswer::No;
    return name.isEmpty() ? m_presets->Save() : m_presets->Store(name);
}

void CMetadataPresetsMainDlg::accept()
{
    if (SettleChanges())
        CMirellDialog::accept();
}
