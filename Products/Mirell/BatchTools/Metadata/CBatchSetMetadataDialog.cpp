#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadataDialog.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/BatchTools/Metadata/CFieldRow.h"
#include "Products/Mirell/BatchTools/Metadata/CMetadataPreviewModel.h"
#include "Products/Mirell/BatchTools/Tools.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QSignalBlocker>
#include <QTabWidget>
#include <QTreeView>

using orv::Str;

namespace {

constexpr int LabelWidth = 170;
constexpr int MostCatalogValues = 400; // a longer menu is no help

// The settings know the pages by these.
constexpr int OptionsPage = 4615;
constexpr std::pair<SetField::Page, int> PageNumbers[]
    = {{SetField::Page::Catalog, 4616}, {SetField::Page::Exif, 4617}, {SetField::Page::IptcContent, 4619},
        {SetField::Page::IptcKeywords, 4634}, {SetField::Page::IptcCredit, 4635}, {SetField::Page::IptcOther, 4620}};
enum MainPage { CatalogTab, ExifTab, IptcTab, OptionsTab };

// The rows stay together, whatever room the page has.
QWidget* AtTop(QWidget* form)
{
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(0, Look::GroupGap, 0, 0);
    column->addWidget(form);
    column->addStretch(1);
    return page;
}

class CTemplateStore final : public IPresetStore {
public:
    explicit CTemplateStore(const CBatchSetMetadata& settings)
        : m_values(settings)
    {
    }
    [[nodiscard]] QStringList GetNames() const override { return m_values.GetTemplateNames(); }
    [[nodiscard]] QString Load(const QString& name) const override
    {
        if (name.isEmpty())
            return {}; // the last used ones are there from the start
        CBatchSetMetadata stored = m_values;
        stored.LoadTemplate(name);
        return stored.GetText();
    }
    bool Save(const QString& name, const QString& values) override
    {
        return m_values.SetText(values) && m_values.SaveTemplate(name);
    }
    bool Remove(const QString& name) override { return m_values.DeleteTemplate(name); }

private:
    CBatchSetMetadata m_values;
};

} // namespace

CBatchSetMetadataDialog::CBatchSetMetadataDialog(
    QWidget* owner, CBatchSetMetadata& settings, const CDirRefTable& files, CDataManager& data)
    : CMirellDialog(owner, Str(4207, "Metadata"), 1000)
    , m_settings(settings)
    , m_files(files)
    , m_data(data)
    , m_preview(new CMetadataPreviewModel(settings, files, this))
{
    auto* fields = new QVBoxLayout;
    fields->setSpacing(Look::GroupGap);
    fields->addWidget(MakeTemplates());
    fields->addWidget(MakePages(), 1);
    auto* columns = new QHBoxLayout;
    columns->setSpacing(Look::DialogMargin);
    columns->addLayout(fields, 5);
    columns->addWidget(MakePreview(), 4);
    Body()->addLayout(columns, 1);

    QPushButton* reset = PushButton(Str(4229, "Clear all"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* start = PushButton(Str(4275, "Apply"), ButtonKind::Default);
    SetButtons({MakeHelpButton(Topic::BatchMetadata), reset, nullptr, cancel, start});
    connect(reset, &QPushButton::clicked, this, &CBatchSetMetadataDialog::Reset);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(start, &QPushButton::clicked, this, &QDialog::accept);

    ShowSettings();
    RestorePage();
    ListKeywords();
}

CBatchSetMetadataDialog::~CBatchSetMetadataDialog()
{
    m_port.Close();
    m_threads.QuitAll(true);
    RememberPage();
}

QWidget* CBatchSetMetadataDialog::MakeTemplates()
{
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    row->setContentsMargins({});
    row->setSpacing(0); // the fields begin right behind their labels, too
    auto* label = new QLabel(Str(32822, "Preset"));
    FixTextWidth(label, LabelWidth);
    m_templates = new CPresetControl(std::make_unique<CTemplateStore>(m_settings),
        {[this] { return m_settings.GetText(); },
            [this](const QString& text) {
                const bool isGood = m_settings.SetText(text);
                ShowSettings();
                return isGood;
            }});
    label->setBuddy(m_templates);
    row->addWidget(label);
    row->addWidget(m_templates, 1);
    return line;
}

QWidget* CBatchSetMetadataDialog::MakePages()
{
    m_iptcPages = new QTabWidget;
    m_iptcPages->addTab(MakePage(SetField::Page::IptcContent), Str(18134, "Content"));
    m_iptcPages->addTab(MakePage(SetField::Page::IptcKeywords), Str(18170, "Keywords"));
    m_iptcPages->addTab(MakePage(SetField::Page::IptcCredit), Str(18185, "Credit"));
    m_iptcPages->addTab(MakePage(SetField::Page::IptcOther), Str(18198, "Other"));
    m_pages = new QTabWidget;
    m_pages->addTab(MakePage(SetField::Page::Catalog), Str(4208, "Catalog"));
    m_pages->addTab(MakePage(SetField::Page::Exif), Str(4211, "EXIF"));
    m_pages->addTab(m_iptcPages, Str(4218, "IPTC"));
    m_pages->addTab(MakeOptions(), Str(4206, "Advanced"));
    for (QTabWidget* const pages : {m_pages, m_iptcPages})
        pages->setDocumentMode(true); // without a frame, in line with the preset
    return m_pages;
}

QWidget* CBatchSetMetadataDialog::MakePage(SetField::Page page)
{
    auto* form = new CFormPage(LabelWidth);
    for (CBatchSetMetadata::CItem& item : m_settings.items) {
        if (item.field->page != page)
            continue;
        const CMetadataFieldDefn& definition = m_data.GetFieldDefinition(item.field->tag);
        auto* row = new CFieldRow(item, definition);
        form->AddRow(definition.GetDisplayName(), row);
        connect(row, &CFieldRow::Changed, this, &CBatchSetMetadataDialog::OnChanged);
        connect(row, &CFieldRow::Focused, this, [this, tag = item.field->tag] { ShowPreviewOf(tag); });
        if (item.field->kind == SetField::Kind::List && item.field->tag != MDSF_DB_KEYWORDS) {
            QStringList values;
            for (const CDBLookupListItemRec& value : definition.GetLookupItems())
                values += value.VALUE;
            row->SetCatalogValues(values.mid(0, MostCatalogValues));
        }
        m_rows.push_back(row);
    }
    return AtTop(form);
}

QWidget* CBatchSetMetadataDialog::MakeOptions()
{
    auto* form = new CFormPage(LabelWidth);
    m_startNumber = new CMirellIntegerEdit(0, 999'999'999);
    form->AddRow(Str(260024, "First number"), m_startNumber, 120);
    form->AddNote(Str(260025, "Each # in a field stands for one digit of the number."));
    m_onlyEmpty = form->AddCheck(Str(260026, "Only fill in fields that are empty"));
    m_isKept = form->AddCheck(Str(260027, "Begin with these values next time"));
    connect(m_startNumber, &CMirellIntegerEdit::valueChanged, this, [this] {
        m_settings.startNumber = m_startNumber->value();
        OnChanged();
    });
    connect(m_onlyEmpty, &QCheckBox::toggled, this, [this](bool isOn) {
        m_settings.onlyEmpty = isOn;
        OnChanged();
    });
    connect(m_isKept, &QCheckBox::toggled, this, [this](bool isOn) { m_settings.isKept = isOn; });
    return AtTop(form);
}

QWidget* CBatchSetMetadataDialog::MakePreview()
{
    auto* part = new QWidget;
    auto* column = new QVBoxLayout(part);
    column->setContentsMargins({});
    m_previewField = new QComboBox;
    m_previewField->setAccessibleName(Str(260029, "Field of the preview"));
    for (const CBatchSetMetadata::CItem& item : m_settings.items)
        m_previewField->addItem(item.field->GetDisplayName(), item.field->tag);
    auto* list = new QTreeView;
    list->setAccessibleName(Str(4232, "New value"));
    list->setProperty(StyleMark::Framed, true);
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setModel(m_preview);
    list->header()->resizeSection(0, 150);
    column->addWidget(m_previewField);
    column->addWidget(list, 1);
    column->addWidget(Note(Str(260142, "* stands for what a picture says already. An empty field is cleared.")));
    connect(m_previewField, &QComboBox::currentIndexChanged, this,
        [this] { m_preview->ShowField(m_previewField->currentData().toInt()); });
    return part;
}

// The catalog may take its time, the dialog doesn't wait for it.
void CBatchSetMetadataDialog::ListKeywords()
{
    if (!m_data.GetDatabase())
        return;
    m_threads.Start(QStringLiteral("Keywords to choose from"), [this, port = m_port, &data = m_data](auto&) {
        QStringList names;
        for (const CDBKeywordTree& tree : data.GetKeywordHelper()->GetKeywordTrees())
            for (const CDBKeywordRec& keyword : tree)
                names += keyword.NAME;
        names.removeDuplicates();
        names.sort(Qt::CaseInsensitive);
        port.Post([this, names = names.mid(0, MostCatalogValues)] {
            for (CFieldRow* row : m_rows)
                if (row->GetItem().field->tag == MDSF_DB_KEYWORDS)
                    row->SetCatalogValues(names);
        });
    });
}

void CBatchSetMetadataDialog::ShowSettings()
{
    for (CFieldRow* row : m_rows)
        row->ShowItem();
    const QSignalBlocker quiet[]
        = {QSignalBlocker(m_startNumber), QSignalBlocker(m_onlyEmpty), QSignalBlocker(m_isKept)};
    m_startNumber->setValue(m_settings.startNumber);
    m_onlyEmpty->setChecked(m_settings.onlyEmpty);
    m_isKept->setChecked(m_settings.isKept);
    OnChanged();
}

void CBatchSetMetadataDialog::OnChanged()
{
    m_preview->Refresh();
    if (m_templates)
        m_templates->RefreshModifiedMark();
}

void CBatchSetMetadataDialog::ShowPreviewOf(METADATA_TAG tag)
{
    m_previewField->setCurrentIndex(m_previewField->findData(tag));
}

void CBatchSetMetadataDialog::Reset()
{
    if (MirellMessageBox(this, Str(4231, "Clear all fields?"), MessageButtons::OkCancel, MessageIcon::Warning,
            {.action = Str(4229, "Clear all"), .title = Str(4235, "Metadata"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    m_templates->SelectDefault();
}

void CBatchSetMetadataDialog::RestorePage()
{
    const int last = m_settings.GetLastPage();
    if (last == OptionsPage)
        m_pages->setCurrentIndex(OptionsTab);
    for (int i = 0; const auto& [page, number] : PageNumbers) {
        if (number == last && i >= IptcTab)
            m_iptcPages->setCurrentIndex(i - IptcTab);
        if (number == last)
            m_pages->setCurrentIndex(std::min(i, int(IptcTab)));
        ++i;
    }
}

void CBatchSetMetadataDialog::RememberPage() const
{
    const int tab = m_pages->currentIndex();
    m_settings.SetLastPage(tab == OptionsTab
            ? OptionsPage
            : PageNumbers[tab == IptcTab ? IptcTab + m_iptcPages->currentIndex() : tab].second);
}

void CBatchSetMetadataDialog::accept()
{
    if (MayChangeReadOnlyFiles(this, m_files))
        CMirellDialog::accept();
}
