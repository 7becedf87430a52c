#include "Common/UIControls/SaveAs/CSaveAsDialog.h"

#include "Common/LayerEngine/DocumentState.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/SaveAs/CEncodeOptionsForm.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

constexpr int Width = 560;

bool IsNamedAs(const QString& name, const PlugInFormat& format)
{
    return PlugInManager::GetInstance().GetFormatIdForPath(name) == format.code;
}

bool IsNamedAsPicture(const QString& name)
{
    return PlugInManager::GetInstance().HasDecoderForPath(name);
}

} // namespace

CSaveAsDialog::CSaveAsDialog(SaveAsParams& params, const QString& profileName)
    : CMirellDialog(params.owner, params.title.isEmpty() ? Str(3412, "Save picture as") : params.title, Width)
    , m_params(params)
    , m_profileName(profileName)
    , m_formats(CollectEncoderFormats(bool(params.document), params.offersDng))
    , m_name(new QLineEdit(GetFileNamePart(params.targetPath)))
    , m_format(new QComboBox)
{
    for (const PlugInFormat& format : m_formats)
        m_format->addItem(u"%1 (%2)"_s.arg(format.name, format.extensions.value(0)), format.code);
    m_format->setCurrentIndex(std::max(m_format->findData(params.targetFormat), 0));

    auto* form = new CFormPage(CEncodeOptionsForm::LabelWidth);
    form->AddRow(Str(4212, "File name"), m_name);
    form->AddRow(Str(980, "Folder"), MakeFolderField());
    form->AddRow(Str(123411, "Format"), m_format, CEncodeOptionsForm::FieldWidth);
    Body()->addWidget(form);
    Body()->addWidget(MakeChoices());
    Body()->addStretch();

    m_save = SetAction(Str(21013, "Save"));
    disconnect(m_save, nullptr, this, nullptr); // an existing file is asked about first
    connect(m_save, &QPushButton::clicked, this, &CSaveAsDialog::Accept);
    connect(m_format, &QComboBox::currentIndexChanged, this, &CSaveAsDialog::OnFormatChosen);
    connect(m_name, &QLineEdit::textChanged, this, &CSaveAsDialog::OnEdited);
    connect(m_folder, &QLineEdit::textChanged, this, &CSaveAsDialog::OnEdited);

    OnFormatChosen();
    OnEdited();
    m_name->setFocus();
    m_name->setSelection(0, int(ReplaceFileExtension(m_name->text(), {}).size()));
}

QWidget* CSaveAsDialog::MakeFolderField()
{
    const QString folder = GetParentPath(m_params.targetPath);
    m_folder = new QLineEdit(folder.isEmpty() ? QDir::homePath() : folder);
    m_folder->setAccessibleName(Str(980, "Folder"));
    auto* choose = IconButton(u"folder2-open"_s, Str(123410, "Choose a folder"));
    connect(choose, &QToolButton::clicked, this, [this] {
        if (const QString chosen = BrowseForFolderDialog(this, m_folder->text(), Str(123410, "Choose a folder"));
            !chosen.isEmpty())
            m_folder->setText(chosen);
    });
    auto* field = new QWidget;
    auto* line = new QHBoxLayout(field);
    line->setContentsMargins(0, 0, 0, 0);
    line->addWidget(m_folder, 1);
    line->addWidget(choose);
    return field;
}

QWidget* CSaveAsDialog::MakeChoices()
{
    auto* form = new CFormPage(CEncodeOptionsForm::LabelWidth);
    form->layout()->setContentsMargins(0, Look::GroupGap - Look::RowGap, 0, 0);
    if (m_params.showKeepMetadata)
        m_metadata = form->AddCheck(Str(133033, "Keep metadata: date taken, camera, copyright"), m_params.keepMetadata);
    if (m_params.showKeepCatalogData)
        m_catalogData
            = form->AddCheck(Str(133034, "Keep rating, label, keywords and categories"), m_params.keepCatalogData);
    if (!m_profileName.isEmpty()) {
        const QString name = fontMetrics().elidedText(m_profileName, Qt::ElideRight, 190).replace(u'&', u"&&"_s);
        m_profile = form->AddCheck(Str(123422, "Embed the colour profile “%1”").arg(name), m_params.embedProfile);
    }
    if (m_params.document && m_params.document->HasLayerWith16BitChannels())
        m_deepLayers = form->AddCheck(Str(131000, "Keep 16 bits for each colour"), m_params.keepDeepLayers);
    m_remember = form->AddCheck(Str(222452, "Use these settings for other pictures too"), false);
    return form;
}

const PlugInFormat& CSaveAsDialog::Format() const
{
    return m_formats[size_t(m_format->currentIndex())];
}

QString CSaveAsDialog::Target() const
{
    const QString name = m_name->text().trimmed();
    // The dots of "Day 1.5" are no extension.
    const auto withExtension = IsNamedAsPicture(name) ? ReplaceFileExtension : AppendExtension;
    const QString file = IsNamedAs(name, Format()) ? name : withExtension(name, Format().extensions.value(0));
    const bool hasOwnFolder = name.startsWith(u'/') || name.startsWith(u"~/"); // people type whole paths, too
    return QDir::cleanPath(ExpandHome(hasOwnFolder ? file : PathCombine(m_folder->text(), file)));
}

void CSaveAsDialog::OnEdited()
{
    const QString name = m_name->text().trimmed();
    m_save->setEnabled(!name.isEmpty() && !name.endsWith(u'/') && !m_folder->text().isEmpty());

    // Who types “.png” wants a PNG, also in front of the extension that was proposed.
    const auto formatOf = [this](const QString& text) {
        return m_format->findData(PlugInManager::GetInstance().GetFormatIdForPath(text));
    };
    const QString typed = m_name->text().left(m_name->cursorPosition());
    if (m_name->isModified() && typed == ReplaceFileExtension(m_name->text(), {}) && IsNamedAsPicture(typed))
        return m_name->setText(typed);
    if (formatOf(name) >= 0)
        m_format->setCurrentIndex(formatOf(name));
}

void CSaveAsDialog::OnFormatChosen()
{
    const PlugInFormat& format = Format();
    const bool isProposed = format.code == m_params.targetFormat && !m_params.options.isEmpty();
    delete m_options;
    m_options = new CEncodeOptionsForm(format.code,
        isProposed ? m_params.options : LoadEncoderOptions(m_params.optionsKey, m_params.optionsPrefix, format.code));
    Body()->insertWidget(1, m_options);
    m_options->setVisible(format.flags & ORV_F_HAS_OPTIONS);
    m_remember->setVisible(format.flags & ORV_F_HAS_OPTIONS); // a small copy for the web decides nothing for the next
    QWidget* before = m_format;
    for (QWidget* field : m_options->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (field->focusPolicy() & Qt::TabFocus)
            setTabOrder(std::exchange(before, field), field);

    if (m_metadata)
        m_metadata->setVisible(format.blobs & 1U << ORV_BLOB_EXIF);
    if (m_profile)
        m_profile->setVisible(format.blobs & 1U << ORV_BLOB_ICC && !(format.flags & ORV_F_LAYERS));
    if (m_deepLayers)
        m_deepLayers->setVisible(format.flags & ORV_F_LAYERS);

    const QString name = m_name->text().trimmed();
    if (!IsNamedAs(name, format) && IsNamedAsPicture(name))
        m_name->setText(ReplaceFileExtension(name, format.extensions.value(0)));
}

bool CSaveAsDialog::MayWrite(const QString& target)
{
    bool hasFolder = false, isAway = false, isSource = false;
    Result<FileInfo> there;
    CMirellMarqueeProgressDialog::Run(this,
        {.title = windowTitle(),
            .text = Str(3416, "Saving %1…").arg(ToDisplayName(GetFileNamePart(target))),
            .work =
                [&](MP_Callbacks&) {
                    hasFolder = target.startsWith(u'/') && IsFolder(GetParentPath(target));
                    isAway = IsDiskAway(GetParentPath(target));
                    there = GetFileInfo(target);
                    isSource = IsSameFile(target, m_params.sourcePath);
                    return true;
                },
            .canCancel = false});

    const QString refusal = !hasFolder
        ? Str(123423, "There is no folder “%1”. Choose another one.").arg(ToDisplayName(GetParentPath(target)))
        : isAway ? Str(111003, "“%1” lies on a drive that isn't connected.").arg(ToDisplayName(GetParentPath(target)))
        : isSource && m_params.protectSource ? Str(3426, "The original file can't be replaced here.")
        : there && there->kind != FileKind::File
        ? Str(123424, "“%1” is a folder. Choose another name.").arg(ToDisplayName(GetFileNamePart(target)))
        : there && there->isReadOnly ? Str(3418, "The file is read-only.")
                                     : QString();
    if (!refusal.isEmpty()) {
        MirellMessageBox(this, refusal, MessageButtons::Ok, MessageIcon::Information, {.title = windowTitle()});
        (hasFolder && !isAway ? m_name : m_folder)->setFocus();
        return false;
    }
    const bool keepsOriginal = m_params.keepOriginal && m_params.originals && m_params.originals->KeepsOriginals();
    const QString question = isSource
        ? Str(keepsOriginal ? TextId(123425, "Replace the picture itself?")
                            : TextId(123415, "Replace the picture itself?"))
        : Str(123413, "“%1” is there already.").arg(ToDisplayName(GetFileNamePart(target)));
    return !there
        || MirellMessageBox(this, question, MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(123414, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

// Who types “.webp” expects such a file, but some formats can only be read.
bool CSaveAsDialog::ConfirmOtherFormat()
{
    const QString name = m_name->text().trimmed();
    return IsNamedAs(name, Format()) || !IsNamedAsPicture(name)
        || MirellMessageBox(this,
               Str(123440, "This picture can't be saved as “.%1”. Save it as “%2”?")
                   .arg(GetExtension(name), ToDisplayName(GetFileNamePart(Target()))),
               MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(21013, "Save"), .title = windowTitle()})
        == MessageAnswer::Ok;
}

void CSaveAsDialog::Accept()
{
    if (!ConfirmOtherFormat() || !MayWrite(Target()))
        return;
    m_params.targetPath = Target();
    m_params.targetFormat = Format().code;
    m_params.options = m_options->GetOptions();
    const auto take = [](const QCheckBox* box, bool& choice) { choice = box ? box->isChecked() : choice; };
    take(m_metadata, m_params.keepMetadata);
    take(m_profile, m_params.embedProfile);
    take(m_deepLayers, m_params.keepDeepLayers);
    take(m_catalogData, m_params.keepCatalogData);
    if (m_remember->isChecked())
        SaveEncoderOptions(m_params.optionsKey, m_params.optionsPrefix, m_params.targetFormat, m_params.options);
    accept();
}
