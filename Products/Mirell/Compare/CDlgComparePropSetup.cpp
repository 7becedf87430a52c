#include "Products/Mirell/Compare/CDlgComparePropSetup.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QCheckBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

CDlgComparePropSetup::CDlgComparePropSetup(const CompareFieldSet& set, CompareFieldSet::Place place)
    : m_set(set)
    , m_fields(new QPlainTextEdit(set.fields))
{
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, Look::GroupGap, 0, 0);
    column->setSpacing(Look::RowGap);
    const auto add = [&](const QString& text, bool CompareFieldSet::*which) {
        auto* const box = new QCheckBox(text);
        box->setChecked(set.*which);
        column->addWidget(box);
        m_switches.emplace_back(box, which);
        return box;
    };
    add(Str(12079, "Name"), &CompareFieldSet::showFileName);
    add(Str(12080, "Size"), &CompareFieldSet::showFileSize);
    add(Str(12081, "Dimensions"), &CompareFieldSet::showDimensions);
    add(Str(12082, "Type"), &CompareFieldSet::showType);
    add(Str(12083, "Date"), &CompareFieldSet::showDate);

    column->addWidget(Heading(Str(268223, "Further properties")));
    m_fields->setAccessibleName(Str(268223, "Further properties"));
    m_fields->setProperty(StyleMark::Framed, true);
    m_fields->setTabChangesFocus(true);
    m_fields->setFixedHeight(84);
    column->addWidget(m_fields);
    auto* const addFields = PushButton(Str(268224, "&Add properties…"));
    auto* const clear = PushButton(Str(268225, "&Clear"));
    auto* const buttons = new QHBoxLayout;
    buttons->addWidget(addFields);
    buttons->addWidget(clear);
    buttons->addStretch();
    column->addLayout(buttons);
    QCheckBox* const names = add(Str(268226, "Show the &names of the properties"), &CompareFieldSet::showFieldNames);
    names->setVisible(place != CompareFieldSet::Place::Report); // which always has them
    column->addStretch();

    const auto update = [=, this] {
        const bool hasFields = !m_fields->document()->isEmpty();
        clear->setEnabled(hasFields);
        names->setEnabled(hasFields);
    };
    update();
    connect(m_fields, &QPlainTextEdit::textChanged, this, update);
    connect(clear, &QPushButton::clicked, m_fields, &QPlainTextEdit::clear);
    connect(addFields, &QPushButton::clicked, this, &CDlgComparePropSetup::AddFields);
}

// At the cursor, in place of what is selected.
void CDlgComparePropSetup::AddFields()
{
    CMultiplePropertyPickerDialog picker(this, Str(268227, "Add properties"), [](const auto&) { return true; });
    if (picker.exec() == QDialog::Accepted)
        m_fields->insertPlainText(GetFieldPlaceholders(picker.GetFields()));
    m_fields->setFocus();
}

CompareFieldSet CDlgComparePropSetup::GetSet() const
{
    CompareFieldSet set = m_set;
    for (const auto& [box, which] : m_switches)
        set.*which = box->isChecked();
    set.fields = m_fields->toPlainText();
    return set;
}
