#include "Products/Mirell/Batch/Convert/CBatchConvertFileDlg.h"

#include "Common/RImage/EncoderOptions.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/ToolPresets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Commands.h"
#include "Products/Mirell/Batch/Dialogs/CBatchFolderForm.h"
#include "Products/Mirell/Batch/Dialogs/CFormatChoice.h"
#include "Products/Mirell/Chrome/Help.h"

#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;
using Params = CBatchFileConvertParams;

CBatchConvertFileDlg::CBatchConvertFileDlg(QWidget* owner, int count, Params& params)
    : CMirellDialog(owner,
        count == 1 ? Str(133031, "Convert 1 picture")
                   : Str(133032, "Convert %1 pictures").arg(QLocale().toString(count)),
        600)
    , m_params(params)
    , m_presets(MakePresetControl<Params>(orv::CORVPreset::PRESET_BATCH_CONVERT, params, [this] { ShowValues(); }))
    , m_format(new CFormatChoice(QStringLiteral("BatchFileConvert")))
{
    auto* page = new CFormPage;
    page->AddRow(Str(133030, "Format"), m_format);
    m_folder = new CBatchFolderForm(*page);
    m_options = {{page->AddCheck(Str(133033, "Keep metadata: date taken, camera, copyright")), &Params::keepsMetadata},
        {page->AddCheck(Str(133034, "Keep rating, label, keywords and categories")), &Params::keepsCatalogData},
        {page->AddCheck(Str(133035, "Keep the date of the last change")), &Params::keepsTime},
        {page->AddCheck(Str(133036, "Move the originals to the trash afterwards")), &Params::removesOriginals}};
    Body()->setSpacing(Look::GroupGap);
    Body()->addWidget(m_presets);
    Body()->addWidget(page);

    QToolButton* help = IconButton(QStringLiteral("question-circle"), Str(41202, "Help"));
    QPushButton* advanced = PushButton(Str(133037, "Pages and drawings…"));
    QPushButton* cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* convert = PushButton(Str(133038, "Convert"), ButtonKind::Default);
    SetButtons({help, advanced, nullptr, cancel, convert});
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::BatchConvert); });
    connect(advanced, &QPushButton::clicked, this, &CBatchConvertFileDlg::ShowAdvancedSettings);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(convert, &QPushButton::clicked, this, &QDialog::accept);
    connect(m_format, &CFormatChoice::Changed, this, &CBatchConvertFileDlg::TakeValues);
    connect(m_folder, &CBatchFolderForm::Changed, this, &CBatchConvertFileDlg::TakeValues);
    for (const auto& [box, value] : m_options)
        connect(box, &QCheckBox::clicked, this, &CBatchConvertFileDlg::TakeValues);
    m_presets->SelectLastUsed();
}

void CBatchConvertFileDlg::ShowValues()
{
    const QScopedValueRollback showing(m_isShowing, true);
    if (m_params.options.isEmpty()) // else "Default" would have the quality that was set last
        m_params.options = orv::LoadEncoderOptions({}, {}, m_params.format);
    m_format->Set(m_params.format, m_params.options);
    m_folder->Set(m_params.target);
    for (const auto& [box, value] : m_options)
        box->setChecked(m_params.*value);
}

void CBatchConvertFileDlg::TakeValues()
{
    if (m_isShowing)
        return;
    m_params.format = m_format->GetFormat();
    m_params.options = m_format->GetOptions();
    m_params.target = m_folder->Get();
    for (const auto& [box, value] : m_options)
        m_params.*value = box->isChecked();
    m_presets->RefreshModifiedMark();
}

void CBatchConvertFileDlg::ShowAdvancedSettings()
{
    if (EditAdvancedSettings(this, m_params))
        m_presets->RefreshModifiedMark();
}

void CBatchConvertFileDlg::accept()
{
    if (!CheckBatchTarget(this, m_folder->Get()))
        return;
    TakeValues();
    m_presets->StoreLastUsed();
    CMirellDialog::accept();
}

bool EditAdvancedSettings(QWidget* owner, Params& params)
{
    CMirellDialog dialog(owner, Str(133039, "Pages and drawings"), 460);
    const auto group = [&](const QString& heading, const QStringList& texts, int chosen) {
        auto* buttons = new QWidget;
        auto* column = new QVBoxLayout(buttons);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(Heading(heading));
        std::vector<QRadioButton*> choices;
        for (const QString& text : texts) {
            choices.push_back(new QRadioButton(text));
            column->addWidget(choices.back(), 0, Qt::AlignLeft);
        }
        choices[size_t(chosen)]->setChecked(true);
        dialog.Body()->addWidget(buttons);
        return choices;
    };
    dialog.Body()->setSpacing(Look::GroupGap);
    const auto pages = group(Str(133040, "Files with several pages"),
        {Str(32797, "Convert all pages"), Str(32795, "Convert only the first page")}, int(params.pages));
    std::vector<QRadioButton*> files; // in the order of Files
    if (params.CanHoldPages())
        files = group(Str(133041, "New files"),
            {Str(32803, "Save all pages in one file"), Str(32801, "Save one file for each page"),
                Str(32799, "Save one file for each original")},
            int(params.files));
    const auto sizes = group(Str(133042, "Drawings (SVG)"),
        {Str(133043, "Draw them in their own size"), Str(133044, "Draw them with about this many megapixels:")},
        params.hasOwnSize ? 0 : 1);
    auto* megapixels = new CMirellNumericEdit({.least = 1, .greatest = Params::MostMegapixels});
    megapixels->SetValue(std::max(params.megapixels, 1));
    megapixels->setAccessibleName(sizes[1]->text());
    FixTextWidth(megapixels, 80);
    megapixels->setEnabled(!params.hasOwnSize);
    QObject::connect(sizes[1], &QRadioButton::toggled, megapixels, &QWidget::setEnabled);
    dialog.Body()->addWidget(megapixels);
    dialog.SetAction(Str(123420, "Apply"));
    if (dialog.exec() != QDialog::Accepted)
        return false;

    const auto chosen = [](const std::vector<QRadioButton*>& choices) {
        return int(std::ranges::find_if(choices, &QRadioButton::isChecked) - choices.begin());
    };
    params.pages = Params::Pages(chosen(pages));
    if (!files.empty())
        params.files = Params::Files(chosen(files));
    params.hasOwnSize = chosen(sizes) == 0;
    params.megapixels = megapixels->GetInt();
    return true;
}
