#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CImageSettingsWizardPage.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CGenericPropertyPickerDialog.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CFontAndColorDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int LabelWidth = 110, NumberWidth = 82, MostPixels = 99'999, LongestDelay = 9'999;

CMirellIntegerEdit* MakeNumber(int least, int most)
{
    auto* const field = new CMirellIntegerEdit(least, most);
    FixTextWidth(field, NumberWidth);
    return field;
}

QWidget* MakeRow(std::initializer_list<QWidget*> parts)
{
    auto* const row = new QWidget;
    auto* const layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->setSpacing(Look::RowGap);
    for (QWidget* const part : parts)
        layout->addWidget(part);
    layout->addStretch();
    return row;
}

void ShowEncodeParams(QWidget* owner, uint32_t format, QByteArray& params)
{
    if (ISaveDialogs* const dialogs = GetSaveDialogs())
        (void)dialogs->ShowEncodeParamsDialog(owner, format, params);
}

} // namespace

CImageSettingsWizardPage::CImageSettingsWizardPage(CAlbumGeneratorController& controller, Actions actions)
    : CAlbumGeneratorPropertyPage(Str(162145, "Pictures"), controller)
    , m_actions(std::move(actions))
    , m_rows(MakeNumber(1, MostPixels))
    , m_columns(MakeNumber(1, MostPixels))
    , m_thumbnailWidth(MakeNumber(1, MostPixels))
    , m_thumbnailHeight(MakeNumber(1, MostPixels))
    , m_imageWidth(MakeNumber(1, MostPixels))
    , m_imageHeight(MakeNumber(1, MostPixels))
    , m_delay(MakeNumber(0, LongestDelay))
    , m_format(new QComboBox)
    , m_formatOptions(PushButton(Str(133029, "Options…")))
    , m_jpegOptions(PushButton(Str(266257, "JPEG options…")))
    , m_rowsLabel(new QLabel)
    , m_columnsLabel(new QLabel)
    , m_delayNote(Note({}))
{
    m_rows->setAccessibleName(Str(10979, "rows"));
    m_columns->setAccessibleName(Str(10992, "columns"));
    m_thumbnailWidth->setAccessibleName(Str(266258, "Width of the thumbnails"));
    m_thumbnailHeight->setAccessibleName(Str(266259, "Height of the thumbnails"));
    m_imageWidth->setAccessibleName(Str(266260, "Width of the pictures"));
    m_imageHeight->setAccessibleName(Str(266261, "Height of the pictures"));
    for (const PlugInFormat& format : CollectEncoderFormats())
        if (format.code == FormatId("JPG") || format.code == FormatId("PNG") || format.code == FormatId("GIF")
            || format.code == FormatId("BMP"))
            m_format->addItem(u"%1 - %2"_s.arg(format.extensions.value(0).toUpper(), format.name), format.code);

    auto* const columns = new QHBoxLayout;
    columns->setSpacing(2 * Look::DialogMargin);
    columns->addWidget(MakeThumbnailGroup(), 1, Qt::AlignTop);
    columns->addWidget(MakePictureGroup(), 1, Qt::AlignTop);
    Body()->addLayout(columns);
    Body()->addSpacing(Look::GroupGap);
    Body()->addWidget(MakeLookGroup());
    Body()->addStretch();
}

QWidget* CImageSettingsWizardPage::MakeThumbnailGroup()
{
    auto* const form = new CFormPage(LabelWidth);
    form->AddHeading(Str(266262, "Thumbnails"));
    form->AddRow(Str(266263, "On a page"), MakeRow({m_columns, m_columnsLabel}));
    form->AddRow({}, MakeRow({m_rows, m_rowsLabel}));
    form->AddRow(Str(266264, "Size"),
        MakeRow({m_thumbnailWidth, new QLabel(u"×"_s), m_thumbnailHeight, new QLabel(Str(266265, "pixels"))}));
    m_isSquare = form->AddCheck(Str(266266, "Square, cut to fit"));
    form->AddRow(Str(133030, "Format"), m_format);
    form->AddRow({}, MakeRow({m_formatOptions}));
    form->AddRow(Str(266267, "Shown below"),
        MakeRow({MakeTagsButton(m_thumbnailTags, Str(266268, "What is shown below the thumbnails"))}));
    connect(m_format, &QComboBox::currentIndexChanged, this, [this] {
        const PlugInFormat* const format = PlugInManager::GetInstance().FindSaveFormat(GetThumbnailFormat());
        m_formatOptions->setEnabled(format && format->flags & ORV_F_HAS_OPTIONS);
        m_thumbnailParams = album::FitEncodeParams(GetThumbnailFormat(), {});
    });
    connect(m_formatOptions, &QPushButton::clicked, this,
        [this] { ShowEncodeParams(window(), GetThumbnailFormat(), m_thumbnailParams); });
    return form;
}

QWidget* CImageSettingsWizardPage::MakePictureGroup()
{
    auto* const form = new CFormPage(LabelWidth);
    form->AddHeading(Str(162145, "Pictures"));
    m_convertToJpeg = form->AddCheck(Str(266269, "Convert them to JPEG"));
    m_reduce = form->AddCheck(Str(266270, "Reduce large ones"));
    form->AddRow(Str(266271, "At most"),
        MakeRow({m_imageWidth, new QLabel(u"×"_s), m_imageHeight, new QLabel(Str(266265, "pixels"))}));
    m_includeFullSize = form->AddCheck(Str(266272, "Add those in full size"));
    form->AddRow({}, MakeRow({m_jpegOptions}));
    form->AddRow(Str(266267, "Shown below"),
        MakeRow({MakeTagsButton(m_imageTags, Str(266273, "What is shown below the pictures"))}));
    for (QCheckBox* const check : {m_convertToJpeg, m_reduce})
        connect(check, &QCheckBox::toggled, this, &CImageSettingsWizardPage::EnableImageControls);
    connect(m_jpegOptions, &QPushButton::clicked, this,
        [this] { ShowEncodeParams(window(), FormatId("JPG"), m_imageParams); });
    return form;
}

QWidget* CImageSettingsWizardPage::MakeLookGroup()
{
    auto* const form = new CFormPage(LabelWidth);
    form->AddHeading(Str(266274, "Look"));
    auto* const colours = PushButton(Str(266275, "Colours and fonts…"));
    m_delay->setSuffix(u' ' + Str(1003, "s"));
    form->AddRow({}, MakeRow({colours}));
    form->AddRow(Str(11133, "Slide show"), MakeRow({m_delay, m_delayNote}));
    connect(colours, &QPushButton::clicked, this, [this] {
        CFontAndColorDialog dialog(this, m_controller.GetStyle(), Settings(), m_actions.preview);
        dialog.exec();
    });
    return form;
}

QPushButton* CImageSettingsWizardPage::MakeTagsButton(std::vector<int>& tags, const QString& title)
{
    auto* const button = PushButton(Str(143131, "Choose…"));
    button->setAccessibleName(title);
    connect(button, &QPushButton::clicked, this, [this, &tags, title] {
        CGenericPropertyPickerDialog picker(
            this, title, [](const FieldInfo&) { return true; }, tags);
        if (picker.exec() == QDialog::Accepted)
            tags = picker.GetOrderedFields();
    });
    return button;
}

uint32_t CImageSettingsWizardPage::GetThumbnailFormat() const
{
    return m_format->currentData().toUInt();
}

void CImageSettingsWizardPage::EnableImageControls()
{
    const bool converts = m_convertToJpeg->isChecked(), reduces = converts && m_reduce->isChecked();
    m_reduce->setEnabled(converts);
    m_jpegOptions->setEnabled(converts);
    for (QWidget* const control : std::initializer_list<QWidget*>{m_includeFullSize, m_imageWidth, m_imageHeight})
        control->setEnabled(reduces);
}

void CImageSettingsWizardPage::ShowSettings()
{
    const album::CSettings& settings = Settings();
    const album::CStyle& style = m_controller.GetStyle();
    m_rows->setValue(settings.rows);
    m_columns->setValue(settings.columns);
    m_rows->setEnabled(style.variableRows);
    m_columns->setEnabled(style.variableColumns);
    m_rowsLabel->setText(style.variableRows ? Str(10979, "rows") : Str(10994, "rows (set by the style)"));
    m_columnsLabel->setText(
        style.variableColumns ? Str(10992, "columns") : Str(10995, "columns (set by the style)"));
    const int format = m_format->findData(settings.thumbnailFormatId);
    m_format->setCurrentIndex(std::max(format >= 0 ? format : m_format->findData(FormatId("JPG")), 0));
    m_thumbnailParams = album::FitEncodeParams(GetThumbnailFormat(), settings.thumbnailEncodeParams);
    m_thumbnailWidth->setValue(settings.thumbnailWidth);
    m_thumbnailHeight->setValue(settings.thumbnailHeight);
    m_isSquare->setChecked(settings.squareThumbnails);
    m_thumbnailTags = settings.thumbnailTags;

    m_convertToJpeg->setChecked(settings.convertToJpeg);
    m_reduce->setChecked(settings.reduce);
    m_includeFullSize->setChecked(settings.includeFullSizeImages);
    m_imageWidth->setValue(settings.imageWidth);
    m_imageHeight->setValue(settings.imageHeight);
    m_imageParams = album::FitEncodeParams(FormatId("JPG"), settings.imageEncodeParams);
    m_imageTags = settings.imageTags;
    EnableImageControls();

    m_delay->setEnabled(settings.slideshowDelay >= 0);
    m_delayNote->setText(
        settings.slideshowDelay < 0 ? Str(266277, "This style has no slide show.") : Str(266276, "for each picture"));
    m_delay->setValue(settings.slideshowDelay);
}

bool CImageSettingsWizardPage::SaveToSettings()
{
    album::CSettings& settings = Settings();
    if (m_rows->isEnabled())
        settings.rows = m_rows->value();
    if (m_columns->isEnabled())
        settings.columns = m_columns->value();
    settings.thumbnailFormatId = GetThumbnailFormat();
    settings.thumbnailEncodeParams = m_thumbnailParams;
    settings.thumbnailWidth = m_thumbnailWidth->value();
    settings.thumbnailHeight = m_thumbnailHeight->value();
    settings.squareThumbnails = m_isSquare->isChecked();
    settings.thumbnailTags = m_thumbnailTags;
    settings.convertToJpeg = m_convertToJpeg->isChecked();
    settings.reduce = m_reduce->isChecked();
    settings.includeFullSizeImages = m_includeFullSize->isChecked();
    settings.imageWidth = m_imageWidth->value();
    settings.imageHeight = m_imageHeight->value();
    settings.imageEncodeParams = m_imageParams;
    settings.imageTags = m_imageTags;
    if (settings.slideshowDelay >= 0)
        settings.slideshowDelay = m_delay->value();
    return true;
}
