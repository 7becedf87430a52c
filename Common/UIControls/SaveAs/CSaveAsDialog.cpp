#include "Common/UIControls/SaveAs/CSaveAsDialog.h"

#include "Common/Platform/Files.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/BrowseForFolder.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

const QString s_prefix = u"SaveOptions"_s;

int32_t ReadField(const QByteArray& options, const orv_option& field)
{
    int32_t value = 0;
    std::memcpy(&value, options.constData() + field.offset, sizeof value);
    return value;
}

void WriteField(QByteArray& options, const orv_option& field, int32_t value)
{
    std::memcpy(options.data() + field.offset, &value, sizeof value);
}

QStringList Choices(const orv_option& field)
{
    QStringList choices;
    for (const char* text = field.choices; *text; text += std::strlen(text) + 1)
        choices.append(QString::fromUtf8(text));
    return choices;
}

// The length of the extension at the end of `name` that belongs to the format, with its dot.
qsizetype ExtensionLength(const QString& name, const PlugInFormat& format)
{
    for (const QString& extension : format.extensions)
        if (name.endsWith(u'.' + extension, Qt::CaseInsensitive))
            return extension.size() + 1;
    return 0;
}

} // namespace

CSaveAsDialog::CSaveAsDialog(QWidget* owner, const QString& picture, const QString& keyPath)
    : CMirellDialog(owner, Str(3412), 520)
    , m_picture(picture)
    , m_keyPath(keyPath)
    , m_formats(CollectEncoderFormats())
{
    const QString file = picture.section(u'/', -1);
    const qsizetype dot = file.lastIndexOf(u'.');
    auto* form = new CFormPage(110);
    m_name = new QLineEdit(dot > 0 ? file.left(dot) : file);
    form->AddRow(Str(4212), m_name);

    auto* place = new QWidget;
    auto* line = new QHBoxLayout(place);
    line->setContentsMargins(0, 0, 0, 0);
    m_folder = new QLineEdit(picture.left(picture.lastIndexOf(u'/')));
    auto* choose = IconButton(u"folder2-open"_s, Str(123410));
    line->addWidget(m_folder, 1);
    line->addWidget(choose);
    form->AddRow(Str(980), place);

    m_format = new QComboBox;
    for (const PlugInFormat& format : m_formats)
        m_format->addItem(u"%1 (%2)"_s.arg(format.name, format.extensions.value(0)), format.code);
    form->AddRow(Str(123411), m_format, 200);
    m_metadata = form->AddCheck(Str(123412), true);
    Body()->addWidget(form);

    m_save = SetAction(Str(21013));
    disconnect(m_save, nullptr, this, nullptr); // an existing file is asked about first
    connect(m_save, &QPushButton::clicked, this, &CSaveAsDialog::Accept);
    connect(choose, &QToolButton::clicked, this, [this] {
        if (const QString folder = BrowseForFolderDialog(this, m_folder->text(), Str(123410)); !folder.isEmpty())
            m_folder->setText(folder);
    });
    connect(m_format, &QComboBox::currentIndexChanged, this, &CSaveAsDialog::OnFormatChosen);
    connect(m_name, &QLineEdit::textChanged, this, &CSaveAsDialog::OnEdited);
    connect(m_folder, &QLineEdit::textChanged, this, &CSaveAsDialog::OnEdited);

    // The picture's own format where it can be written, else the usual one.
    const int own = m_format->findData(PlugInManager::GetInstance().GetFormatIdForPath(picture));
    m_format->setCurrentIndex(std::max(own, 0));
    OnFormatChosen();
    m_name->selectAll();
    m_name->setFocus();
}

const PlugInFormat& CSaveAsDialog::Format() const
{
    return m_formats[size_t(m_format->currentIndex())];
}

QString CSaveAsDialog::Target() const
{
    QString name = m_name->text().trimmed();
    if (!ExtensionLength(name, Format()))
        name += u'.' + Format().extensions.value(0);
    return m_folder->text() + u'/' + name;
}

void CSaveAsDialog::OnEdited()
{
    const QString name = m_name->text().trimmed();
    m_save->setEnabled(!name.isEmpty() && !name.contains(u'/') && !m_folder->text().isEmpty());

    // Who types “.png” wants a PNG.
    const auto named
        = std::ranges::find_if(m_formats, [&](const auto& format) { return ExtensionLength(name, format) > 0; });
    if (named != m_formats.end() && !ExtensionLength(name, Format()))
        m_format->setCurrentIndex(int(named - m_formats.begin()));
}

void CSaveAsDialog::OnFormatChosen()
{
    delete m_optionsArea;
    auto* form = new CFormPage(110);
    m_optionsArea = form;
    const uint32_t format = Format().code;
    m_options = LoadEncoderOptions(m_keyPath, s_prefix, format);
    m_metadata->setEnabled(Format().blobs != 0);
    for (const orv_option& field : PlugInManager::GetInstance().FindEncoder(format)->GetEncodeOptions(format)) {
        const int value = ReadField(m_options, field);
        const QString label = QString::fromUtf8(field.label);
        const auto take = [this, &field](int chosen) { WriteField(m_options, field, chosen); };
        if (field.type == ORV_O_BOOL)
            connect(form->AddCheck(label, value != 0), &QCheckBox::toggled, this, take);
        else if (field.type == ORV_O_CHOICE) {
            auto* box = new QComboBox;
            box->addItems(Choices(field));
            box->setCurrentIndex(value);
            connect(box, &QComboBox::currentIndexChanged, this, take);
            form->AddRow(label, box, 200);
        } else {
            auto* box = new QSpinBox;
            box->setRange(field.low, field.high);
            box->setValue(value);
            connect(box, &QSpinBox::valueChanged, this, take);
            form->AddRow(label, box, 100);
        }
    }
    Body()->addWidget(form);

    const QString name = m_name->text().trimmed();
    if (!ExtensionLength(name, Format()))
        for (const PlugInFormat& other : m_formats)
            if (const qsizetype length = ExtensionLength(name, other)) {
                m_name->setText(name.chopped(length));
                break;
            }
}

void CSaveAsDialog::Accept()
{
    if (Target() != m_picture && GetFileInfo(Target())
        && MirellMessageBox(this, Str(123413).arg(Target().section(u'/', -1)), MessageButtons::OkCancel,
               MessageIcon::Question, {.action = Str(123414)})
            != MessageAnswer::Ok)
        return;
    if (Target() == m_picture
        && MirellMessageBox(this, Str(123415), MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(123414)})
            != MessageAnswer::Ok)
        return;
    SaveEncoderOptions(m_keyPath, s_prefix, Format().code, m_options);
    accept();
}

SaveAsParams CSaveAsDialog::GetParams() const
{
    SaveAsParams params;
    params.source = m_picture;
    params.target = Target();
    params.format = Format().code;
    params.options = m_options;
    params.keepMetadata = m_metadata->isChecked();
    return params;
}
