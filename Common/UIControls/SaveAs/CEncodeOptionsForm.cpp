#include "Common/UIControls/SaveAs/CEncodeOptionsForm.h"

#include "Common/PlugIns/PlugInManager.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>

using namespace orv;

CEncodeOptionsForm::CEncodeOptionsForm(uint32_t format, const QByteArray& options)
    : CFormPage(LabelWidth)
{
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(format);
    if (!encoder)
        return;
    m_options = encoder->GetDefaultEncodeParams(format);
    if (options.size() == m_options.size())
        m_options = options;
    for (const orv_option& field : encoder->GetEncodeOptions(format)) {
        const qsizetype size = field.type == ORV_O_TEXT ? field.high : 4;
        if (size <= 0 || field.offset + size > m_options.size())
            continue;
        if (const int32_t value = ValueAt(field.offset);
            field.type != ORV_O_TEXT && (value < field.low || value > field.high))
            SetValue(field, field.fallback);
        m_fields.emplace_back(&field, AddField(field));
    }
    EnableFields();
}

int32_t CEncodeOptionsForm::ValueAt(uint32_t offset) const
{
    int32_t value = 0;
    if (offset + sizeof value <= size_t(m_options.size()))
        std::memcpy(&value, m_options.constData() + offset, sizeof value);
    return value;
}

void CEncodeOptionsForm::SetValue(const orv_option& field, int32_t value)
{
    std::memcpy(m_options.data() + field.offset, &value, sizeof value);
    EnableFields();
}

QWidget* CEncodeOptionsForm::AddField(const orv_option& field)
{
    const QString label = QString::fromUtf8(field.label);
    const auto take = [this, &field](int chosen) { SetValue(field, chosen); };
    if (field.type == ORV_O_BOOL) {
        QCheckBox* box = AddCheck(label, ValueAt(field.offset) != 0);
        connect(box, &QCheckBox::toggled, this, take);
        return box;
    }
    if (field.type == ORV_O_CHOICE) {
        auto* box = new QComboBox;
        for (const char* text = field.choices; *text; text += std::strlen(text) + 1)
            box->addItem(QString::fromUtf8(text));
        box->setCurrentIndex(ValueAt(field.offset));
        connect(box, &QComboBox::currentIndexChanged, this, take);
        AddRow(label, box, FieldWidth);
        return box;
    }
    if (field.type == ORV_O_TEXT) {
        const char* text = m_options.constData() + field.offset;
        auto* box = new QLineEdit(QString::fromUtf8(text, qsizetype(qstrnlen(text, size_t(field.high)))));
        connect(box, &QLineEdit::textChanged, this, [this, &field](const QString& typed) {
            qstrncpy(m_options.data() + field.offset, typed.toUtf8().constData(), size_t(field.high));
        });
        AddRow(label, box);
        return box;
    }
    auto* box = new CMirellIntegerEdit(field.low, field.high, ValueAt(field.offset));
    connect(box, &CMirellIntegerEdit::valueChanged, this, take);
    AddRow(label, box, FieldWidth / 2);
    return box;
}

void CEncodeOptionsForm::EnableFields()
{
    for (const auto& [field, widget] : m_fields)
        if (field->depends_offset) {
            const int32_t other = ValueAt(field->depends_offset);
            widget->setEnabled(field->depends_value ? other == field->depends_value : other != 0);
        }
}

QByteArray CEncodeOptionsForm::GetOptions() const
{
    constexpr qsizetype Flags = 4; // behind the size
    QByteArray options = m_options;
    if (options.size() > Flags)
        options[Flags] = char(options[Flags] | 1);
    return options;
}
