#include "Products/Mirell/Properties/CIptcSeperatorConflictDlg.h"

#include "Common/Settings/COptions.h"
#include "Common/Settings/CPropertiesOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QRadioButton>

using orv::CPropertiesOptions;
using orv::Str;

namespace {

enum Answer { Replace = 0, Leave = 1 }; // as the settings have it

// The two fields have the same settings, each its own.
struct Settings {
    METADATA_TAG field;
    orv::Option<int> CPropertiesOptions::*answer;
    orv::Option<bool> CPropertiesOptions::*isFinal;
    orv::Option<char16_t> CPropertiesOptions::*character;
};
constexpr Settings s_fields[] = {
    {MDSF_IPTC_KEYWORDS, &CPropertiesOptions::iptcConflictKeywordsAction,
        &CPropertiesOptions::iptcConflictKeywordsDontAskAgain, &CPropertiesOptions::iptcConflictKeywordsReplaceChar},
    {MDSF_IPTC_SUPPLEMENTALCATEGORIES, &CPropertiesOptions::iptcConflictSuppCatsAction,
        &CPropertiesOptions::iptcConflictSuppCatsDontAskAgain, &CPropertiesOptions::iptcConflictSuppCatsReplaceChar},
};

const Settings& SettingsOf(METADATA_TAG field)
{
    return s_fields[field == s_fields[0].field ? 0 : 1];
}

} // namespace

std::vector<FieldEdit> CIptcSeperatorConflictDlg::AskForEdits(
    QWidget* owner, orv::COptions& options, METADATA_TAG field)
{
    const Settings& own = SettingsOf(field);
    if (const auto stored = options.Get<CPropertiesOptions>();
        !((*stored.Lock()).*own.isFinal) && CIptcSeperatorConflictDlg(owner, options, field).exec() != Accepted)
        return {};
    const auto stored = options.Get<CPropertiesOptions>().Lock();
    std::vector<FieldEdit> edits;
    if ((*stored).*own.answer == Replace)
        for (const Settings& each : s_fields)
            if (each.field == field || stored->iptcConflictApplyToAll)
                edits.push_back({.tag = each.field, .separator = QChar(char16_t((*stored).*own.character))});
    return edits;
}

CIptcSeperatorConflictDlg::CIptcSeperatorConflictDlg(QWidget* owner, orv::COptions& options, METADATA_TAG field)
    : CMirellDialog(owner, Str(GetFieldInfo(field).text), 460)
    , m_options(options)
    , m_field(field)
    , m_replace(new QRadioButton(Str(59141, "Replace them with")))
    , m_leave(new QRadioButton(Str(59142, "Leave the values as they are")))
    , m_character(new QLineEdit)
    , m_both(new QCheckBox(Str(59143, "Do the same with keywords and further categories")))
    , m_dontAsk(new QCheckBox(Str(59144, "Don't ask again")))
{
    m_character->setMaximumWidth(40);
    m_character->setAccessibleName(m_replace->text());
    auto* line = new QHBoxLayout;
    line->addWidget(m_replace);
    line->addWidget(m_character);
    line->addStretch();
    Body()->addWidget(Note(Str(59145,
        "Some values have commas or semicolons in them. These part the values from each other, so they can't stay when "
        "the values are edited.")));
    Body()->addLayout(line);
    Body()->addWidget(m_leave);
    Body()->addWidget(m_both);
    Body()->addWidget(m_dontAsk);
    SetAction(Str(59146, "Continue"));

    const auto stored = options.Get<CPropertiesOptions>().Lock();
    const Settings& own = SettingsOf(field);
    m_character->setText(QChar(char16_t((*stored).*own.character)));
    m_both->setChecked(stored->iptcConflictApplyToAll);
    ((*stored).*own.answer == Replace ? m_replace : m_leave)->setChecked(true);
    m_character->setEnabled(m_replace->isChecked());
    connect(m_replace, &QRadioButton::toggled, m_character, &QLineEdit::setEnabled);
}

void CIptcSeperatorConflictDlg::accept()
{
    const QString text = m_character->text();
    if (m_replace->isChecked() && (text.size() != 1 || text == QChar(u',') || text == QChar(u';'))) {
        MirellMessageBox(this,
            text.isEmpty()        ? Str(72, "Enter a character.")
                : text.size() > 1 ? Str(71, "Enter only one character.")
                                  : Str(73, "A comma or a semicolon can't be used here. Enter another character."));
        m_character->setFocus();
        return;
    }
    {
        const auto stored = m_options.Get<CPropertiesOptions>().Lock();
        for (const Settings& each : s_fields)
            if (each.field == m_field || m_both->isChecked()) {
                (*stored).*each.answer = m_replace->isChecked() ? Replace : Leave;
                (*stored).*each.isFinal = m_dontAsk->isChecked();
                if (m_replace->isChecked())
                    (*stored).*each.character = text[0].unicode();
            }
        stored->iptcConflictApplyToAll = m_both->isChecked();
    }
    CMirellDialog::accept();
}
