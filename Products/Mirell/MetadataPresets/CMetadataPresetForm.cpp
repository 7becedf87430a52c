#include "Products/Mirell/MetadataPresets/CMetadataPresetForm.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QToolButton>
#include <QToolTip>

using namespace Qt::StringLiterals;
using orv::Str;
using Kind = CMetadataPreset::Field::Kind;

CMetadataPresetForm::CMetadataPresetForm(const CDataManager& dataManager, CMetadataPreset& preset)
    : m_preset(preset)
{
    auto* form = new CFormPage(170);
    form->AddNote(Str(260142, "* stands for what a picture says already. An empty field is cleared."));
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
    setWidget(form);
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);
    setMinimumHeight(460);
    ShowPreset();
}

QWidget* CMetadataPresetForm::MakeField(size_t index, const CDataManager& dataManager)
{
    const CMetadataPreset::Field& field = CMetadataPreset::GetFields()[index];
    // Another preset brings other values: nobody may hold on to these.
    const auto value = [this, index]() -> CMetadataPreset::Value& { return m_preset.values[index]; };
    const CMetadataFieldDefn& definition = dataManager.GetFieldDefinition(field.tag);
    const auto changed = [this] {
        if (!m_isShowing)
            Q_EMIT Changed();
    };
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
        text->setMaxLength(field.maxLength > 0 ? field.maxLength : INT_MAX);
        text->setAccessibleName(definition.GetDisplayName());
        QToolButton* more = IconButton(u"three-dots"_s, Str(260010, "What else could stand here"));
        row->addWidget(text, 1);
        row->addWidget(more);
        connect(text, &QLineEdit::textChanged, this, [value, changed](const QString& typed) {
            value().text = typed.trimmed();
            changed();
        });
        connect(text, &QLineEdit::inputRejected, this, [text] {
            QToolTip::showText(text->mapToGlobal(QPoint(0, text->height())),
                Str(59165, "There is no room for more than %1 letters.").arg(text->maxLength()), text);
        });
        connect(more, &QToolButton::clicked, this, [this, text, more, tag = field.tag] {
            QMenu menu;
            if (tag == MDSF_IPTC_KEYWORDS && m_chooseKeywords)
                menu.addAction(Str(260143, "Choose keywords…"), this, [this, text] {
                    if (const auto chosen = m_chooseKeywords(text->text()))
                        text->setText(*chosen);
                });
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

void CMetadataPresetForm::ShowPreset()
{
    const CMetadataPreset shown = m_preset; // the controls tell of every step
    m_isShowing = true;
    for (const auto& show : m_showField)
        show();
    for (size_t i = 0; i < shown.values.size(); ++i)
        if (CMetadataPreset::GetFields()[i].kind == Kind::Text)
            m_preset.values[i] = shown.values[i];
    m_isShowing = false;
}
