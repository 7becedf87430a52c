#include "Products/Mirell/BatchProcess/Wizard/CBatchProcessOption.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Platform/RegistryStore.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TabOrder.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/SaveAs/CEncodeOptionsForm.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CBatchFolderForm.h"
#include "Products/Mirell/Batch/Dialogs/CFormatChoice.h"
#include "Products/Mirell/Batch/Dialogs/CLettersEdit.h"
#include "Products/Mirell/Batch/Dialogs/CNameTemplateField.h"
#include "Products/Mirell/BatchProcess/Profile/OutputSettings.h"
#include "Products/Mirell/BatchProcess/Run/ProcessJob.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QScrollArea>
#include <QSignalBlocker>

using namespace orv;
using namespace Qt::StringLiterals;

const QString s_rememberedOptions = u"BatchProcessEncode"_s;

CBatchProcessOption::CBatchProcessOption(BatchProcessRun& run)
    : CMirellPropertyPage(Str(10763, "Output"))
    , m_run(run)
    , m_optionsArea(new QScrollArea)
{
    SetAction(Str(162136, "Run"));
    Body()->setContentsMargins({});
    auto* form = new QScrollArea;
    form->setWidget(MakeForm());
    for (QScrollArea* area : {form, m_optionsArea}) {
        area->setWidgetResizable(true);
        area->setFrameShape(QFrame::NoFrame);
        area->setFocusPolicy(Qt::NoFocus);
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
    m_template = new CNameTemplateField(u"MultiBatchTemplate"_s,
        [this] { return int(QString::number(m_run.files.GetCount() + m_firstNumber->GetInt()).size()); });
    form->AddRow(Str(162122, "Template"), m_template);
    m_numbering = new QComboBox;
    m_numbering->addItems(
        {Str(264017, "Letters: A, B, C"), Str(264016, "Numbers: 1, 2, 3")}); // as the profile's switch
    m_firstNumber = new CMirellNumericEdit({.greatest = 999'999'999, .value = 1});
    form->AddRow(Str(264015, "Numbering"), m_numbering, 220);
    m_firstLetters = new CLettersEdit;
    form->AddRow(Str(264021, "First number"), m_firstNumber, 120);
    form->AddRow(Str(264022, "First letters"), m_firstLetters, 120);
    m_example = new QLabel;
    m_example->setWordWrap(true);
    m_example->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a long name doesn't widen the page
    m_example->setTextFormat(Qt::PlainText);
    form->AddRow(Str(162127, "Example"), m_example);

    form->AddHeading(Str(162012, "Format"));
    m_format = new QComboBox;
    m_depth = new QComboBox;
    form->AddRow(Str(162129, "Save as"), m_format, 260);
    form->AddRow(Str(21035, "Colour depth"), m_depth, 260);
    m_metadata = form->AddCheck(Str(133033, "Keep metadata: date taken, camera, copyright"));
    m_sound = form->AddCheck(Str(162162, "Keep spoken notes"));
    m_catalogData = form->AddCheck(Str(133034, "Keep rating, label, keywords and categories"));
    m_date = form->AddCheck(Str(133035, "Keep the date of the last change"));

    for (QComboBox* list : {m_naming, m_numbering, m_format})
        connect(list, &QComboBox::currentIndexChanged, this, &CBatchProcessOption::ShowExample);
    connect(m_format, &QComboBox::currentIndexChanged, this, [this] {
        RememberOptions();
        ShowFormat({});
    });
    connect(m_template, &CNameTemplateField::Edited, this, &CBatchProcessOption::ShowExample);
    connect(m_firstNumber, &CMirellNumericEdit::ValueChanged, this, &CBatchProcessOption::ShowExample);
    connect(m_firstLetters, &QLineEdit::textEdited, this, &CBatchProcessOption::ShowExample);
    return form;
}

bool CBatchProcessOption::CountsWithDigits() const
{
    return m_numbering->currentIndex() == 1;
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
    m_template->Set(values.Text(OutputKey::Template));
    m_numbering->setCurrentIndex(values.Int(OutputKey::NumbersAreDigits));
    const bool countsWithDigits = values[OutputKey::NumbersAreDigits] != 0; // both ways keep a beginning of their own
    m_firstNumber->SetValue(countsWithDigits ? values[OutputKey::FirstNumber] : 1);
    m_firstLetters->SetNumber(countsWithDigits ? 0 : values.Int(OutputKey::FirstNumber));
    {
        const QSignalBlocker quiet(m_format); // a format on the way may lack the profile's colour depth
        FillEncoderFormatCombo(*m_format, GetProcessedFormat(values));
    }
    m_depth->clear(); // what was shown before may be of another profile
    ShowFormat(GetFormat() == GetProcessedFormat(values)
            ? QByteArray::fromHex(values.Text(OutputKey::FormatOptions).toLatin1())
            : QByteArray());
    m_metadata->setChecked(values.Int(OutputKey::Metadata) & MetadataFlag);
    m_sound->setChecked(values.Int(OutputKey::Metadata) & SoundFlags);
    m_date->setChecked(values[OutputKey::KeepsDate] != 0);
    m_catalogData->setChecked(values[OutputKey::KeepsCatalogData] != 0);
    ShowExample();
    Q_EMIT Changed();
}

void CBatchProcessOption::RememberOptions() const
{
    SaveEncoderOptions(
        QString::fromUtf16(ApplicationKeyPath), s_rememberedOptions, m_shownFormat, m_options->GetOptions());
}

void CBatchProcessOption::ShowFormat(const QByteArray& options)
{
    m_shownFormat = GetFormat();
    m_options = new CEncodeOptionsForm(m_shownFormat,
        options.isEmpty()
            ? LoadEncoderOptions(QString::fromUtf16(ApplicationKeyPath), s_rememberedOptions, m_shownFormat)
            : options);
    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    if (!m_options->GetOptions().isEmpty())
        column->addWidget(Heading(Str(162161, "Options of the format")));
    column->addWidget(m_options);
    column->addStretch();
    m_optionsArea->setWidget(content); // the one before is deleted
    PutNextInTabOrder(m_date, *content);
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
    m_template->setEnabled(hasTemplate);
    m_numbering->setEnabled(hasTemplate);
    m_firstNumber->setEnabled(hasTemplate && CountsWithDigits());
    m_firstLetters->setEnabled(hasTemplate && !CountsWithDigits());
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
        .Set(OutputKey::Template, m_template->Get())
        .Set(OutputKey::NumbersAreDigits, CountsWithDigits() ? 1. : 0.)
        .Set(OutputKey::FirstNumber, double(CountsWithDigits() ? m_firstNumber->GetInt() : m_firstLetters->GetNumber()))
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
    if (BatchNaming(values.Int(OutputKey::Naming)) == BatchNaming::FromTemplate
        && values.Text(OutputKey::Template).trimmed().isEmpty()) {
        MirellMessageBox(this, Str(21061, "Enter a template for the file names."));
        m_template->setFocus();
        return false;
    }
    RememberOptions();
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
