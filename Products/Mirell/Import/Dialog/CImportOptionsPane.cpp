#include "Products/Mirell/Import/Dialog/CImportOptionsPane.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CChip.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/ToolPresets.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/SmallWork.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"
#include "Products/Mirell/Devices/IImportController.h"
#include "Products/Mirell/Import/Dialog/CFolderField.h"
#include "Products/Mirell/Import/Dialog/CImportMetadataDialog.h"
#include "Products/Mirell/Import/Dialog/CRenameTemplatesEditorDlg.h"
#include "Products/Mirell/Import/KnownCard.h"
#include "Products/Mirell/Import/Run/CImportPlanner.h"
#include "Products/Mirell/MetadataPresets/CMetadataPresetsMainDlg.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRegularExpressionValidator>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;
using Subfolders = ImportSettings::Subfolders;

namespace {

constexpr int LabelWidth = 98, Indent = 24;
enum MetadataEntry { NoMetadata, OwnMetadata, PresetMetadata, ManagePresets };

// Each kind of subfolders has names or formats of its own, which the settings keep.
QString GetFormatHistory(Subfolders kind)
{
    switch (kind) {
    case Subfolders::OneName:
        return u"ImportSubfolderFormatOneByName"_s;
    case Subfolders::ImportDay:
        return u"ImportSubfolderFormatOneByDate"_s;
    case Subfolders::PictureDay:
        return u"ImportSubFolderFormatByDate"_s;
    default:
        return u"ImportSubfolderFormatManyByDate"_s;
    }
}

QString HistoryKey()
{
    return QString::fromUtf16(orv::ApplicationKeyPath);
}

QWidget* InOneLine(std::initializer_list<QWidget*> parts)
{
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    row->setContentsMargins({});
    row->setSpacing(Look::Step);
    for (QWidget* part : parts)
        row->addWidget(part, qobject_cast<QToolButton*>(part) ? 0 : 1);
    line->setFocusProxy(*parts.begin());
    return line;
}

CFormPage* AddForm(CPropsGroup* group)
{
    auto* form = new CFormPage(LabelWidth);
    group->Body()->setSpacing(Look::RowGap);
    group->Body()->addWidget(form);
    return form;
}

QComboBox* Choice(const QStringList& texts = {})
{
    auto* list = new QComboBox;
    list->addItems(texts);
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    return list;
}

QLabel* ExampleNote()
{
    QLabel* note = Note({});
    note->setWordWrap(false);
    return note;
}

CMetadataPreset::Value& KeywordsOf(CMetadataPreset& preset)
{
    const auto fields = CMetadataPreset::GetFields();
    return preset
        .values[size_t(std::ranges::find(fields, MDSF_DB_KEYWORDS, &CMetadataPreset::Field::tag) - fields.begin())];
}

QString DescribeRule(const DeletionRule& rule)
{
    switch (rule.which) {
    case DeletionRule::Which::All:
        break;
    case DeletionRule::Which::Pictures:
        return Str(263075, "Only pictures, no videos or sounds");
    case DeletionRule::Which::OlderThan:
        return Str(263076, "Only pictures from before %1")
            .arg(orv::FormatDateTime(QDate::fromString(rule.limit, Qt::ISODate).startOfDay(), orv::DateTimePart::Date));
    case DeletionRule::Which::UntilPercentFree:
        return Str(263077, "Only the oldest, until %1 % are free").arg(rule.number);
    case DeletionRule::Which::UntilRoomFor:
        return Str(263078, "Only the oldest, until %1 more pictures fit").arg(rule.number);
    }
    return {};
}

QStringList SplitKeywords(const QString& text)
{
    QStringList keywords;
    for (const QString& part : QString(text).replace(u';', u',').split(u','))
        if (const QString keyword = part.trimmed(); !keyword.isEmpty() && keyword != u"*") // the picture's own stay
            keywords << keyword;
    return keywords;
}

} // namespace

CImportOptionsPane::CImportOptionsPane(
    CDataManager& dataManager, const ImportSource& source, const PlaceholderStyle& placeholders)
    : m_data(dataManager)
    , m_source(source)
    , m_templates(orv::COptions().Get<orv::CAcquireOptions>()->GetRenameTemplates())
    , m_placeholders(std::make_unique<PlaceholderStyle>(placeholders))
{
    m_defaults.destination = orv::GetKnownFolder(orv::KnownFolder::Pictures);
    m_defaults.apartFolder = u"RAW"_s;
    m_settings = m_defaults;
    CPropsGroup* const presets = MakePresets();
    const std::vector groups{presets, MakePlaces(), MakeNames(), MakeMetadata(), MakeAfterwards(), MakeMore()};
    m_ofCardNote = Note({});
    const auto showPreset = [this] {
        m_ofCardNote->hide();
        m_templateIsGone->hide();
        m_isWithoutSourceFolders = false;
        // What was set for the card holds for presets that have no rule.
        m_rule = m_ruleOfCard;
        if (!m_settings.deletion.SparesAny())
            m_settings.deletion = m_rule;
        ShowSettings();
    };
    // Before they stand in the pane: Tab follows the order in which controls come there.
    m_presets = MakePresetControl(orv::CORVPreset::PRESET_IMPORT, m_settings, showPreset, m_defaults);
    presets->Body()->setSpacing(Look::RowGap);
    presets->Body()->addWidget(m_presets);
    presets->Body()->addWidget(m_ofCardNote);
    SetGroups(groups);
    for (size_t i = 0; i < groups.size(); ++i)
        groups[i]->RememberOpen(u"Import"_s, i + 1 < groups.size());
    m_presets->SelectLastUsed();
    if (m_source.kind == ImportSource::Kind::Folder && m_settings.deletesOriginals) {
        m_settings.deletesOriginals = false; // it was wanted of a card
        ShowSettings();
    }
}

CImportOptionsPane::~CImportOptionsPane()
{
    m_port.Close();
    LeaveSmallWork(m_naming); // the card may not answer any more
}

void CImportOptionsPane::Begin(const KnownCard& card)
{
    m_lastUsed = m_settings.ToJson();
    const QString title = Str(263074, "As set for “%1”").arg(card.name);
    if (card.place) {
        const Subfolders kind = card.place->hasDateFolders ? Subfolders::PictureDay : Subfolders::None;
        if (std::exchange(m_settings.subfolders, kind) != kind)
            m_settings.subfolder.clear();
        m_settings.destination = card.place->folder;
    }
    if (card.names)
        m_settings.renames = !card.names->text.isEmpty();
    if (card.names && m_settings.renames) {
        const auto known = std::ranges::find_if(m_templates, [&](const auto& each) {
            return each.second.text == card.names->text && each.second.skipVideo == card.names->skipVideo;
        });
        QString name = known == m_templates.end() ? title : known->first;
        if (known == m_templates.end()) {
            for (int n = 2; m_templates.contains(name); ++n) // as the card was set before; a preset may need it
                name = u"%1 (%2)"_s.arg(title, QString::number(n));
            m_templates[name] = {.name = name, .text = card.names->text, .skipVideo = card.names->skipVideo};
            // Until a preset names it, it is of this window alone.
            const auto keep = [this, name](orv::PresetChange, const orv::PresetPtr&) {
                if (m_settings.renameTemplate == name)
                    StoreTemplates();
            };
            orv::CORVPresetManager::Instance().Subscribe(orv::CORVPreset::PRESET_IMPORT, this, keep);
        }
        m_settings.renameTemplate = name;
    }
    m_settings.turnsUpright = card.turnsUpright.value_or(m_settings.turnsUpright);
    if (card.deletes) {
        m_settings.deletesOriginals = *card.deletes;
        m_settings.deletion = m_rule = m_ruleOfCard = card.deletion;
    }
    m_ofCardNote->setText(title);
    m_ofCardNote->show();
    ShowSettings();
    m_ofCard = m_settings.ToJson();
}

CPropsGroup* CImportOptionsPane::MakePresets()
{
    return new CPropsGroup(Str(32822, "Preset"), CPropsGroup::Style::Panel);
}

CPropsGroup* CImportOptionsPane::MakePlaces()
{
    auto* group = new CPropsGroup(Str(263050, "Where to"), CPropsGroup::Style::Panel);
    m_destination = new CFolderField(u"ImportDestinationFolder"_s, Str(263051, "Folder"), Str(1015, "Choose a folder"));
    m_subfolders
        = Choice({Str(21455, "None"), Str(21458, "One folder with a name"), Str(21456, "One folder by import date"),
            Str(229, "Nested folders by import date"), Str(21457, "Nested folders by the date of each file"),
            Str(22363, "One folder per day by the date of each file")});
    if (m_source.kind != ImportSource::Kind::Device)
        m_subfolders->addItem(Str(221, "Same folders as the source"));
    CFormPage* form = AddForm(group);
    form->AddRow(Str(263051, "Folder"), m_destination);
    form->AddRow(Str(263052, "Subfolders"), m_subfolders);

    m_subfolder = Choice();
    LetType(*m_subfolder);
    m_folderExample = ExampleNote();
    CFormPage* names = AddForm(group);
    m_folderRow = names;
    names->AddRow(Str(263053, "Name them"), m_subfolder);
    names->AddRow({}, m_folderExample);

    m_keepsBackup = new QCheckBox(Str(263054, "Keep a second copy"));
    m_backup = new CFolderField(
        u"ImportBackupFolder"_s, m_keepsBackup->text(), Str(263059, "Choose where the second copies go"));
    group->Body()->addWidget(m_keepsBackup, 0, Qt::AlignLeft);
    group->Body()->addWidget(m_backup);

    connect(m_destination, &CFolderField::Edited, this, [this] {
        m_settings.destination = m_destination->Get();
        OnChanged();
    });
    connect(m_subfolders, &QComboBox::activated, this, [this](int kind) {
        m_settings.subfolders = Subfolders(kind);
        m_isWithoutSourceFolders = false;
        m_settings.subfolder.clear();
        ShowSettings();
    });
    connect(m_subfolder, &QComboBox::editTextChanged, this, [this](const QString& text) {
        m_settings.subfolder = text;
        OnChanged();
    });
    connect(m_keepsBackup, &QCheckBox::clicked, this, [this](bool keeps) {
        if (keeps && m_backup->Get().isEmpty())
            m_backup->Browse();
        m_settings.backup = m_backup->Get();
        m_settings.keepsBackup = keeps && !m_settings.backup.isEmpty();
        ShowSettings();
    });
    connect(m_backup, &CFolderField::Edited, this, [this] {
        m_settings.backup = m_backup->Get();
        OnChanged();
    });
    return group;
}

CPropsGroup* CImportOptionsPane::MakeNames()
{
    auto* group = new CPropsGroup(Str(263055, "File names"), CPropsGroup::Style::Panel);
    m_renames = group->AddSwitch(Str(263056, "Rename the pictures"));
    m_template = Choice();
    QToolButton* edit = IconButton(u"pencil"_s, Str(263030, "Rename templates"));
    m_nameExample = ExampleNote();
    CFormPage* form = AddForm(group);
    form->AddRow(Str(41117, "Template"), InOneLine({m_template, edit}));
    group->Body()->addWidget(m_nameExample);
    m_templateIsGone = Note({});
    m_templateIsGone->hide();
    group->Body()->addWidget(m_templateIsGone);
    m_template->setAccessibleName(Str(41117, "Template"));
    connect(m_renames, &QToolButton::clicked, this, [this](bool renames) {
        m_settings.renames = renames;
        m_settings.renameTemplate = m_template->currentText();
        ShowSettings();
    });
    connect(m_template, &QComboBox::activated, this, [this] {
        m_settings.renameTemplate = m_template->currentText();
        OnChanged();
    });
    connect(edit, &QToolButton::clicked, this, &CImportOptionsPane::EditTemplates);
    return group;
}

CPropsGroup* CImportOptionsPane::MakeMetadata()
{
    auto* group = new CPropsGroup(Str(21599, "Metadata"), CPropsGroup::Style::Panel);
    m_metadata = Choice();
    QToolButton* edit = IconButton(u"pencil"_s, Str(263040, "Metadata for the imported pictures"));
    QToolButton* add = IconButton(u"plus-lg"_s, Str(263057, "Add keywords"), Look::RowHeight, 12);
    m_keywords = new CChipList(add);
    CFormPage* form = AddForm(group);
    form->AddRow(Str(32822, "Preset"), InOneLine({m_metadata, edit}));
    group->Body()->addWidget(m_keywords);
    m_metadata->setAccessibleName(Str(21599, "Metadata"));
    connect(m_metadata, &QComboBox::activated, this, &CImportOptionsPane::OnMetadataChosen);
    connect(edit, &QToolButton::clicked, this, &CImportOptionsPane::EditMetadata);
    connect(add, &QToolButton::clicked, this, [this] {
        if (const auto keyword
            = AskForName(window(), {Str(263057, "Add keywords"), Str(263058, "Keywords"), Str(260018, "Add")}))
            ChangeKeywords([&](QStringList& keywords) {
                for (const QString& each : SplitKeywords(*keyword))
                    if (!keywords.contains(each))
                        keywords << each;
            });
    });
    connect(m_keywords, &CChipList::RemoveClicked, this,
        [this](int index) { ChangeKeywords([index](QStringList& keywords) { keywords.removeAt(index); }); });
    return group;
}

CPropsGroup* CImportOptionsPane::MakeAfterwards()
{
    auto* group = new CPropsGroup(Str(263060, "Afterwards"), CPropsGroup::Style::Panel);
    m_turns = new QCheckBox(Str(263061, "Turn pictures upright"));
    m_deletes = new QCheckBox(m_source.kind == ImportSource::Kind::Folder ? Str(263063, "Delete from the old folder")
            : m_source.kind == ImportSource::Kind::Device                 ? Str(265014, "Delete from the camera")
                                                                          : Str(263062, "Delete from the card"));
    m_deletes->setEnabled(m_source.kind != ImportSource::Kind::Disc);
    m_followsRule = new QCheckBox;
    group->Body()->setSpacing(Look::RowGap);
    group->Body()->addWidget(m_turns, 0, Qt::AlignLeft);
    group->Body()->addWidget(m_deletes, 0, Qt::AlignLeft);
    auto* const rule = new QHBoxLayout;
    rule->setContentsMargins(Indent, 0, 0, 0);
    rule->addWidget(m_followsRule, 0, Qt::AlignLeft);
    group->Body()->addLayout(rule);
    connect(m_turns, &QCheckBox::clicked, this, [this](bool isOn) {
        m_settings.turnsUpright = isOn;
        OnChanged();
    });
    connect(m_deletes, &QCheckBox::clicked, this, [this](bool isOn) {
        m_settings.deletesOriginals = isOn;
        ShowSettings();
    });
    connect(m_followsRule, &QCheckBox::clicked, this, [this](bool isOn) {
        m_settings.deletion = isOn ? m_rule : DeletionRule();
        OnChanged();
    });
    return group;
}

CPropsGroup* CImportOptionsPane::MakeMore()
{
    auto* group = new CPropsGroup(Str(263064, "Camera files and dates"), CPropsGroup::Style::Panel);
    m_apart = Choice({Str(263066, "Nothing"), Str(263067, "JPEG files"), Str(263068, "Camera files (RAW)")});
    m_apartFolder = Choice();
    LetType(*m_apartFolder);
    m_apartFolder->addItems({u"RAW"_s, u"JPEG"_s});
    m_date = Choice({Str(263070, "When it was taken"), Str(263071, "Date of the file"), Str(263072, "This date")});
    m_fixedDate = new CDBDateTimeCtrl;
    m_fixedDate->ShowAsField();
    CFormPage* form = AddForm(group);
    form->AddRow(Str(263065, "Keep apart"), m_apart);
    CFormPage* folder = AddForm(group);
    m_apartRow = folder;
    folder->AddRow(Str(263051, "Folder"), m_apartFolder);
    CFormPage* dates = AddForm(group);
    dates->AddRow(Str(263069, "Catalog date"), m_date);
    group->Body()->addWidget(m_fixedDate);
    connect(m_apart, &QComboBox::activated, this, [this](int chosen) {
        m_settings.apart = ImportSettings::Apart(chosen);
        const bool isJpeg = m_settings.apart == ImportSettings::Apart::Jpeg;
        if (m_settings.apartFolder == (isJpeg ? u"RAW"_s : u"JPEG"_s)) // the name of the others
            m_settings.apartFolder = isJpeg ? u"JPEG"_s : u"RAW"_s;
        ShowSettings();
    });
    connect(m_apartFolder, &QComboBox::editTextChanged, this, [this](const QString& text) {
        m_settings.apartFolder = text;
        OnChanged();
    });
    connect(m_date, &QComboBox::activated, this, [this](int chosen) {
        m_settings.catalogDate = ImportSettings::CatalogDate(chosen);
        if (m_settings.fixedDate.isEmpty())
            m_settings.fixedDate = QDateTime::currentDateTime().toString(u"yyyy-MM-ddTHH:mm:00"_s);
        ShowSettings();
    });
    connect(m_fixedDate, &CDBDateTimeCtrl::TimeChanged, this, [this] {
        m_settings.fixedDate = FormatIsoDate(m_fixedDate->GetTime());
        OnChanged();
    });
    return group;
}

void CImportOptionsPane::ShowSettings()
{
    if (m_source.kind == ImportSource::Kind::Disc)
        m_settings.deletesOriginals = false;
    // A camera's folders aren't offered. What was chosen for cards comes back with the next one.
    if (m_source.kind == ImportSource::Kind::Device && m_settings.subfolders == Subfolders::AsOnSource) {
        m_settings.subfolders = Subfolders::None;
        m_isWithoutSourceFolders = true;
    }
    if (m_settings.destination.isEmpty())
        m_settings.destination = m_defaults.destination;
    m_destination->Set(m_settings.destination);
    m_subfolders->setCurrentIndex(int(m_settings.subfolders));
    ShowFormats();
    m_keepsBackup->setChecked(m_settings.keepsBackup);
    m_backup->Set(m_settings.backup);
    m_backup->setVisible(m_settings.keepsBackup);

    ListTemplates();
    m_renames->setChecked(m_settings.renames);
    m_template->setEnabled(m_settings.renames);
    ListMetadataPresets();

    m_turns->setChecked(m_settings.turnsUpright);
    m_deletes->setChecked(m_settings.deletesOriginals);
    if (m_settings.deletion.SparesAny())
        m_rule = m_settings.deletion;
    m_followsRule->setText(DescribeRule(m_rule));
    m_followsRule->setVisible(m_rule.SparesAny());
    m_followsRule->setEnabled(m_settings.deletesOriginals);
    m_followsRule->setChecked(m_settings.deletion.SparesAny());
    const QSignalBlocker quiet[] = {QSignalBlocker(m_apartFolder), QSignalBlocker(m_fixedDate)};
    m_apart->setCurrentIndex(int(m_settings.apart));
    m_apartFolder->setEditText(m_settings.apartFolder);
    m_apartRow->setVisible(m_settings.apart != ImportSettings::Apart::Nothing);
    m_date->setCurrentIndex(int(m_settings.catalogDate));
    m_fixedDate->SetTime(ParseMetadataDate(m_settings.fixedDate));
    m_fixedDate->setVisible(m_settings.catalogDate == ImportSettings::CatalogDate::Fixed);
    OnChanged();
}

void CImportOptionsPane::ShowFormats()
{
    const Subfolders kind = m_settings.subfolders;
    m_folderRow->setVisible(m_settings.HasSubfolderText());
    if (!m_settings.HasSubfolderText())
        return;
    const QSignalBlocker quiet(m_subfolder);
    m_subfolder->clear();
    if (!orv::FillComboFromRegistryList(*m_subfolder, HistoryKey(), GetFormatHistory(kind))
        && kind != Subfolders::OneName)
        m_subfolder->addItems((kind == Subfolders::ImportDayNested || kind == Subfolders::PictureDayNested
                ? Str(21460, "yyyy/MM/dd;yyyy/MM;yyyy/MMMM;yyyy/yyyy-MM-dd")
                : Str(21459, "yyyy-MM-dd;yyyyMMdd;yyyy MMMM d;d MMMM yyyy"))
                                  .split(u';'));
    // What no disk takes can't be typed, nor letters that mean nothing in a date.
    m_subfolder->setValidator(new QRegularExpressionValidator(
        QRegularExpression(m_settings.HasDateFolders() ? u"[yYmMdD /,._-]{0,250}"_s : uR"([^\\:*?"<>|]{0,250})"_s),
        m_subfolder));
    if (m_settings.subfolder.isEmpty())
        m_settings.subfolder = m_subfolder->itemText(0);
    m_subfolder->setEditText(m_settings.subfolder);
    m_subfolder->setToolTip(
        m_settings.HasDateFolders() ? Str(263073, "y is the year, M the month, d the day.") : QString());
}

void CImportOptionsPane::OnChanged()
{
    if (m_presets)
        m_presets->RefreshModifiedMark();
    ShowKeywords();
    ShowExamples();
}

// ---- Names

void CImportOptionsPane::ListTemplates()
{
    m_template->clear();
    for (const auto& [name, one] : m_templates)
        m_template->addItem(name);
    const int chosen = m_template->findText(m_settings.renameTemplate);
    if (m_settings.renames) { // a preset may want one that was deleted since: another's names would be a surprise
        m_settings.renames = chosen >= 0;
        m_templateIsGone->setText(Str(263079, "The template “%1” was deleted.").arg(m_settings.renameTemplate));
        m_templateIsGone->setVisible(chosen < 0);
    }
    m_template->setCurrentIndex(std::max(0, chosen));
    m_settings.renameTemplate = m_template->currentText();
}

orv::TRenameTemplate CImportOptionsPane::GetTemplate() const
{
    const auto chosen = m_templates.find(m_settings.renameTemplate);
    return m_settings.renames && chosen != m_templates.end() ? chosen->second : orv::TRenameTemplate();
}

void CImportOptionsPane::EditTemplates()
{
    CRenameTemplatesEditorDlg editor(
        window(), m_templates, m_template->currentText(), [this](const auto& shown) { return PreviewName(shown); });
    if (editor.exec() != QDialog::Accepted)
        return;
    m_templates = editor.GetTemplates();
    m_settings.renameTemplate = editor.GetCurrentName();
    StoreTemplates();
    ShowSettings();
}

void CImportOptionsPane::StoreTemplates()
{
    orv::COptions changes;
    changes.Get<orv::CAcquireOptions>()->SetRenameTemplates(m_templates);
    changes.HandChangesToAll();
}

void CImportOptionsPane::SetSample(const ImportItem* item)
{
    m_sample = item ? std::make_unique<ImportItem>(*item) : nullptr;
    ShowExamples();
}

// The sample's metadata has been read when its example was shown.
QString CImportOptionsPane::PreviewName(const orv::TRenameTemplate& shown) const
{
    if (!m_sample)
        return {};
    const QString name = orv::GetFileNamePart(m_sample->path), stem = orv::ReplaceFileExtension(name, {});
    if (shown.text.isEmpty() || (shown.skipVideo && m_sample->kind != ImportItem::Kind::Picture))
        return name;
    return ReplaceBadNameCharacters(
               ExpandNamePattern(shown.text, stem, 1, Numbering::Numbers, m_sample->entry.Get(), *m_placeholders))
        + name.mid(stem.size());
}

void CImportOptionsPane::ShowExamples()
{
    const bool ofPicture = m_sample
        && (m_settings.subfolders == Subfolders::PictureDay || m_settings.subfolders == Subfolders::PictureDayNested);
    m_folderExample->setVisible(m_settings.HasDateFolders());
    if (!ofPicture)
        m_folderExample->setText(FormatDateFolder(QDate::currentDate(), m_settings.subfolder));
    m_nameExample->setVisible(m_settings.renames && m_sample);
    if (!m_sample || (!m_settings.renames && !ofPicture))
        return;
    m_naming.QuitAll(false);
    m_naming.Start(u"Example of a name"_s,
        [this, port = m_port, sample = *m_sample, shown = GetTemplate(), style = *m_placeholders,
            format = ofPicture ? m_settings.subfolder : QString()](auto& quit) {
            const QString name = orv::GetFileNamePart(sample.path), stem = orv::ReplaceFileExtension(name, {});
            const bool keepsName = shown.skipVideo && sample.kind != ImportItem::Kind::Picture;
            const QString made = keepsName ? stem
                                           : ReplaceBadNameCharacters(ExpandNamePattern(
                                               shown.text, stem, 1, Numbering::Numbers, sample.entry.Get(), style));
            const QString folder = format.isEmpty() ? QString() : FormatDateFolder(GetPictureDay(sample), format);
            port.Post([this, stop = quit.GetStopToken(), text = made + name.mid(stem.size()), folder] {
                if (stop.stop_requested())
                    return;
                m_nameExample->setText(orv::ToDisplayName(text));
                if (!folder.isEmpty())
                    m_folderExample->setText(folder);
            });
        });
}

// ---- Metadata

void CImportOptionsPane::ListMetadataPresets()
{
    m_metadata->clear();
    m_metadata->addItem(Str(21455, "None"), NoMetadata);
    m_metadata->addItem(Str(29857, "Custom metadata"), OwnMetadata);
    m_metadata->insertSeparator(m_metadata->count());
    for (const QString& name : CMetadataPresets::GetNames())
        m_metadata->addItem(name, PresetMetadata);
    m_metadata->insertSeparator(m_metadata->count());
    m_metadata->addItem(Str(22230, "Manage metadata presets…"), ManagePresets);

    if (!CMetadataPresets::Exists(m_settings.metadataPreset))
        m_settings.metadataPreset.clear();
    for (int i = 0; i < m_metadata->count(); ++i)
        if (m_metadata->itemData(i) == PresetMetadata
            && m_metadata->itemText(i).compare(m_settings.metadataPreset, Qt::CaseInsensitive) == 0)
            return m_metadata->setCurrentIndex(i);
    m_metadata->setCurrentIndex(m_metadata->findData(m_settings.ownMetadata.isEmpty() ? NoMetadata : OwnMetadata));
}

void CImportOptionsPane::OnMetadataChosen()
{
    switch (m_metadata->currentData().toInt()) {
    case NoMetadata:
        m_settings.metadataPreset.clear();
        m_settings.ownMetadata.clear();
        break;
    case OwnMetadata:
        return EditMetadata();
    case PresetMetadata:
        m_settings.metadataPreset = m_metadata->currentText();
        break;
    case ManagePresets: {
        CMetadataPresetsMainDlg dialog(window(), m_data);
        if (dialog.exec() == QDialog::Accepted && !dialog.GetChosenPresetName().isEmpty())
            m_settings.metadataPreset = dialog.GetChosenPresetName();
        break;
    }
    }
    ShowSettings();
}

void CImportOptionsPane::EditMetadata()
{
    const ImportMetadata before = ImportMetadata::Of(m_settings, m_data.GetCatalogPath());
    CImportMetadataDialog dialog(window(), m_data, before);
    if (dialog.exec() == QDialog::Accepted && dialog.GetMetadata() != before) {
        m_settings.metadataPreset.clear();
        m_settings.ownMetadata = dialog.GetMetadata().ToText(m_data.GetCatalogPath());
    }
    ShowSettings();
}

void CImportOptionsPane::ShowKeywords()
{
    ImportMetadata metadata = ImportMetadata::Of(m_settings, m_data.GetCatalogPath());
    std::vector<CChipList::Item> chips;
    for (const QString& keyword : SplitKeywords(KeywordsOf(metadata.fields).text))
        chips.push_back({keyword});
    m_keywords->SetItems(chips);
}

void CImportOptionsPane::ChangeKeywords(const std::function<void(QStringList&)>& change)
{
    ImportMetadata metadata = ImportMetadata::Of(m_settings, m_data.GetCatalogPath());
    QStringList keywords = SplitKeywords(KeywordsOf(metadata.fields).text);
    change(keywords);
    KeywordsOf(metadata.fields).text = keywords.isEmpty() ? u"*"_s : keywords.join(u", "_s);
    m_settings.metadataPreset.clear();
    m_settings.ownMetadata = metadata.ToText(m_data.GetCatalogPath());
    ShowSettings();
}

void CImportOptionsPane::StoreLastUsed()
{
    if (m_settings.HasSubfolderText()) {
        const QSignalBlocker quiet(m_subfolder);
        orv::SaveComboHistoryToRegistry(*m_subfolder, m_settings.subfolder, HistoryKey(),
            GetFormatHistory(m_settings.subfolders), {.mostEntries = 10});
    }
    // What one card brought, and nobody has changed, isn't wanted of the next.
    const ImportSettings now = m_settings;
    if (m_isWithoutSourceFolders && m_settings.subfolders == Subfolders::None)
        m_settings.subfolders = Subfolders::AsOnSource;
    QJsonObject lastUsed = m_settings.ToJson();
    const auto isOfCard = [&](const QString& key) { return lastUsed.value(key) == m_ofCard.value(key); };
    // These go together: a date's format is no name, and who deletes by a rule doesn't delete all.
    const QStringList pairs[] = {{u"Subfolders"_s, u"Subfolder"_s}, {u"DeletesOriginals"_s, u"Deletion"_s}};
    const auto wasChanged = [&](const QString& key) {
        const auto* const pair
            = std::ranges::find_if(pairs, [&](const QStringList& each) { return each.contains(key); });
        return pair == std::end(pairs) ? !isOfCard(key) : !std::ranges::all_of(*pair, isOfCard);
    };
    for (auto value = m_lastUsed.begin(); value != m_lastUsed.end(); ++value)
        if (!wasChanged(value.key()))
            lastUsed[value.key()] = value.value();
    static_cast<void>(m_settings.FromJson(lastUsed));
    m_presets->StoreLastUsed();
    m_settings = now;
}
