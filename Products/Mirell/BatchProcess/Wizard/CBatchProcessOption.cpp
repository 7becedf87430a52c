#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessOption.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Platform/RegistryStore.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/SaveAs/CEncodeOptionsForm.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CBatchFolderForm.h"
#include "Products/Mirell/Batch/Dialogs/CFormatChoice.h"
#include "Products/Mirell/BatchProcess/Profile/OutputSettings.h"
#include "Products/Mirell/BatchProcess/Run/ProcessJob.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QScrollArea>
#include <QSignalBlocker>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr auto s_lastTemplates = "MultiBatchTemplate"_L1;
constexpr qsizetype MostTemplates = 20;

RegKey Settings()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath)};
}

QStringList GetLastTemplates()
{
    QStringList templates;
    Settings().GetMultiString(s_lastTemplates, templates);
    return templates;
}

void RememberTemplate(const QString& pattern)
{
    QStringList templates = GetLastTemplates();
    templates.removeAll(pattern);
    templates.prepend(pattern);
    Settings().SetMultiString(s_lastTemplates, templates.first(std::min(templates.size(), MostTemplates)));
}

} // namespace

CBatchProcessOption::CBatchProcessOption(BatchProcessRun& run)
    : CMirellPropertyPage(Str(10763, "Output"))
    , m_run(run)
    , m_optionsArea(new QScrollArea)
{
    Body()->setContentsMargins({});
    auto* form = new QScrollArea;
    form->setWidget(MakeForm());
    for (QScrollArea* area : {form, m_optionsArea}) {
        area->setWidgetResizable(true);
        area->setFrameShape(QFrame::NoFrame);
    }
    auto* row = new QHBoxLayout;
    row->setSpacing(0);
    row->addWidget(form, 3);
    row->addWidget(m_optionsArea, 2);
    Body()->addLayout(row);
}

CBatchProcessOption::~CBatchProcessOption()
{
    m_port.Close();
}

QWidget* CBatchProcessOption::MakeForm()
{
    auto* form = new CFormPage;
    form->layout()->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    form->AddHeading(Str(162119, "Folder"));
    m_folder = new CBatchFolderForm(*form);

    form->AddHeading(Str(162120, "File names"));
    m_naming = new QComboBox;
    m_naming->addItem(Str(21051, "Keep the file names"), int(BatchNaming::KeepNames));
    m_naming->addItem(Str(21052, "Use a template"), int(BatchNaming::FromTemplate));
    form->AddRow(Str(162121, "Names"), m_naming, 220);
    form->AddRow(Str(162122, "Template"), MakeTemplateField());
    m_numbering = new QComboBox;
    m_numbering->addItems({Str(162123, "Letters"), Str(162124, "Digits")}); // as the profile's switch
    m_firstNumber = new CMirellNumericEdit({.greatest = 999'999'999, .value = 1});
    form->AddRow(Str(162125, "Numbers in"), m_numbering, 120);
    form->AddRow(Str(162126, "First number"), m_firstNumber, 120);
    m_example = new QLabel;
    m_example->setTextFormat(Qt::PlainText);
    form->AddRow(Str(162127, "Example"), m_example);

    form->AddHeading(Str(162012, "Format"));
    m_format = new QComboBox;
    m_depth = new QComboBox;
    form->AddRow(Str(162129, "Save as"), m_format, 260);
    form->AddRow(Str(21035, "Colour depth"), m_depth, 260);
    m_metadata = form->AddCheck(Str(162130, "Keep EXIF, IPTC and XMP data"));
    m_sound = form->AddCheck(Str(162162, "Keep spoken notes"));
    m_catalogData = form->AddCheck(Str(162131, "Keep rating, keywords and categories"));
    m_date = form->AddCheck(Str(162132, "Keep the date of the last change"));

    for (QComboBox* list : {m_naming, m_numbering, m_format})
        connect(list, &QComboBox::currentIndexChanged, this, &CBatchProcessOption::ShowExample);
    connect(m_format, &QComboBox::currentIndexChanged, this, &CBatchProcessOption::ShowFormat);
    connect(m_firstNumber, &CMirellNumericEdit::ValueChanged, this, &CBatchProcessOption::ShowExample);
    return form;
}

QWidget* CBatchProcessOption::MakeTemplateField()
{
    m_templates = new QComboBox;
    LetType(*m_templates);
    m_templates->addItems(GetLastTemplates());
    m_template = m_templates->lineEdit();
    m_template->setPlaceholderText(Str(162133, "* is the old name, ### a number"));
    m_insert = IconButton(u"plus-lg"_s, Str(162084, "Insert…"));
    connect(m_template, &QLineEdit::textChanged, this, &CBatchProcessOption::ShowExample);
    connect(m_insert, &QToolButton::clicked, this, &CBatchProcessOption::ShowInsertMenu);
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    row->setContentsMargins({});
    row->addWidget(m_templates, 1);
    row->addWidget(m_insert);
    return line;
}

void CBatchProcessOption::ShowInsertMenu()
{
    QMenu menu;
    const auto add = [&](const QString& text, const std::function<QString()>& part) {
        connect(menu.addAction(text), &QAction::triggered, m_template, [this, part] { m_template->insert(part()); });
    };
    add(Str(162134, "The old name"), [] { return u"*"_s; });
    add(Str(162135, "A number"), [this] { // wide enough for the last one
        return QString(QString::number(m_run.files.GetCount() + m_firstNumber->GetInt()).size(), u'#');
    });
    add(Str(143137, "Insert a field…"), [this] {
        CMultiplePropertyPickerDialog picker(this, Str(122731, "Insert properties"), [](const auto&) { return true; });
        QString fields;
        if (picker.exec() == QDialog::Accepted)
            for (const METADATA_TAG field : picker.GetFields())
                fields += GetFieldPlaceholder(field);
        return fields;
    });
    menu.exec(m_insert->mapToGlobal(QPoint(0, m_insert->height())));
}

uint32_t CBatchProcessOption::GetFormat() const
{
    return m_format->currentData().toUInt();
}

void CBatchProcessOption::OnSetActive()
{
    const FilterValues& values = m_run.profile.output;
    m_folder->Set(GetBatchTarget(values));
    m_naming->setCurrentIndex(m_naming->findData(values.Int(OutputKey::Naming)));
    m_template->setText(values.Text(OutputKey::Template));
    m_numbering->setCurrentIndex(values.Int(OutputKey::NumbersAreDigits));
    m_firstNumber->SetValue(values[OutputKey::FirstNumber]);
    {
        const QSignalBlocker quiet(m_format); // a format on the way may lack the profile's colour depth
        FillEncoderFormatCombo(*m_format, GetProcessedFormat(values));
    }
    m_depth->clear(); // what was shown before may be of another profile
    ShowFormat();
    m_metadata->setChecked(values.Int(OutputKey::Metadata) & MetadataFlag);
    m_sound->setChecked(values.Int(OutputKey::Metadata) & SoundFlags);
    m_date->setChecked(values[OutputKey::KeepsDate] != 0);
    m_catalogData->setChecked(values[OutputKey::KeepsCatalogData] != 0);
    ShowExample();
    Q_EMIT Changed();
}

void CBatchProcessOption::ShowFormat()
{
    const FilterValues& values = m_run.profile.output;
    const bool isStored = GetFormat() == GetProcessedFormat(values);
    m_options = new CEncodeOptionsForm(
        GetFormat(), isStored ? QByteArray::fromHex(values.Text(OutputKey::FormatOptions).toLatin1()) : QByteArray());
    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    if (!m_options->GetOptions().isEmpty())
        column->addWidget(Heading(Str(162161, "Options of the format")));
    column->addWidget(m_options);
    column->addStretch();
    m_optionsArea->setWidget(content); // the one before is deleted
    constexpr uint32_t texts = 1U << ORV_BLOB_EXIF | 1U << ORV_BLOB_IPTC | 1U << ORV_BLOB_XMP;
    const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(GetFormat());
    m_metadata->setEnabled(format && format->blobs & texts);
    ShowDepths();
}

void CBatchProcessOption::ShowDepths()
{
    const int chosen
        = m_depth->count() > 0 ? m_depth->currentData().toInt() : m_run.profile.output.Int(OutputKey::Depth);
    FillPixelFormatCombo(*m_depth, GetFormat(), m_options->GetOptions(), chosen);
}

void CBatchProcessOption::ShowExample()
{
    const bool hasTemplate = m_naming->currentData().toInt() == int(BatchNaming::FromTemplate);
    for (QWidget* field : std::initializer_list<QWidget*>{m_templates, m_insert, m_numbering, m_firstNumber})
        field->setEnabled(hasTemplate);
    // The template may name metadata, for which the file is read.
    const DirEntryRefCountPtr first = m_run.files.GetAt(0);
    if (first && m_options)
        m_examples.Run([this, port = m_port, values = Read(), first](const std::stop_token& stop) {
            port.Post([this, stop, name = GetProcessedName(values, first->GetPath(), 0, first.Get())] {
                if (!stop.stop_requested())
                    m_example->setText(name);
            });
        });
}

FilterValues CBatchProcessOption::Read() const
{
    const BatchTarget folder = m_folder->Get();
    const bool isChosen = folder.place == BatchTarget::Folder;
    FilterValues values = m_run.profile.output;
    const uint32_t code = GetFormat();
    values
        .Set(
            OutputKey::Destination, double(isChosen ? BatchDestination::ChosenFolder : BatchDestination::BesideSources))
        .Set(OutputKey::Folder, folder.folder)
        .Set(OutputKey::HasSubfolder, folder.hasSubfolder ? 1. : 0.)
        .Set(OutputKey::Subfolder, folder.subfolder)
        .Set(OutputKey::Existing, double(int(BatchExisting::Ask) + folder.existing))
        .Set(OutputKey::Naming, m_naming->currentData().toDouble())
        .Set(OutputKey::Template, m_template->text())
        .Set(OutputKey::NumbersAreDigits, double(m_numbering->currentIndex()))
        .Set(OutputKey::FirstNumber, m_firstNumber->GetValue())
        .Set(OutputKey::Format,
            QString::fromLatin1(
                reinterpret_cast<const char*>(&code), qstrnlen(reinterpret_cast<const char*>(&code), 4)))
        .Set(OutputKey::FormatOptions, QString::fromLatin1(m_options->GetOptions().toHex()))
        .Set(OutputKey::Depth, m_depth->currentData().toDouble())
        .Set(OutputKey::Metadata,
            double((values.Int(OutputKey::Metadata) & ~(MetadataFlag | SoundFlags))
                | (m_metadata->isChecked() ? MetadataFlag : 0) | (m_sound->isChecked() ? SoundFlags : 0)))
        .Set(OutputKey::KeepsDate, m_date->isChecked() ? 1. : 0.)
        .Set(OutputKey::KeepsCatalogData, m_catalogData->isChecked() ? 1. : 0.);
    return values;
}

bool CBatchProcessOption::OnWizardNext()
{
    if (!CheckBatchTarget(this, m_folder->Get()))
        return false;
    const FilterValues values = Read();
    if (BatchNaming(values.Int(OutputKey::Naming)) == BatchNaming::FromTemplate) {
        const QString pattern = values.Text(OutputKey::Template).trimmed();
        if (pattern.isEmpty()) {
            MirellMessageBox(this, Str(21061, "Enter a template for the file names."));
            m_template->setFocus();
            return false;
        }
        RememberTemplate(pattern);
    }
    m_run.profile.output = values;
    if (const Result<BatchJob> job = MakeProcessJob(m_run.profile, m_run.files); !job) {
        MirellMessageBox(this, QString::fromStdString(job.error().message));
        return false;
    }
    return true;
}

bool CBatchProcessOption::OnWizardBack()
{
    m_run.profile.output = Read();
    return true;
}
