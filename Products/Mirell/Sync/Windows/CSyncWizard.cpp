#include "Products/Mirell/Sync/Windows/CSyncWizard.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Sync/Commands.h"
#include "Products/Mirell/Sync/Windows/CSyncSchedulePane.h"
#include "Products/Mirell/Sync/Windows/CSyncSettings.h"
#include "Products/Mirell/Sync/Windows/DoWaiting.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

QLineEdit* MakeSyncNameEdit(const QString& name)
{
    auto* const edit = new QLineEdit(name);
    QObject::connect(edit, &QLineEdit::textEdited, edit, [edit](const QString& text) {
        if (const QString clean = CleanSyncName(text); clean != text) {
            const auto place = edit->cursorPosition() - int(text.size() - clean.size());
            edit->setText(clean);
            edit->setCursorPosition(std::max(0, place));
        }
    });
    return edit;
}

CSyncWizard::CSyncWizard(QWidget* owner, CDatabaseAccess& database, const QString& source, const QString& name)
    : CMirellWizard(owner, Str(878, "Synchronise folders"), {620, 600})
    , m_database(database)
    , m_settings(new CSyncSettings({.source = source}))
    , m_schedule(new CSyncSchedulePane({}))
    , m_name(MakeSyncNameEdit(name))
{
    constexpr int labelWidth = 110;
    auto* const settings = AddPage(new CAskingPage(Str(876, "Folders and options"),
        {.isComplete = [this] { return m_settings->IsComplete(); }, .onNext = [this] { return m_settings->Check(); }}));
    settings->Body()->addWidget(m_settings);
    settings->Body()->addStretch();
    connect(m_settings, &CSyncSettings::Changed, settings, &CMirellPropertyPage::Changed);

    auto* const finish = AddPage(new CAskingPage(
        Str(271130, "Name and time"), {.isComplete = [this] { return !m_name->text().trimmed().isEmpty(); }}));
    auto* const form = new CFormPage(labelWidth);
    form->AddRow(Str(222, "Name"), m_name);
    m_runsNow = form->AddCheck(Str(271131, "Run it now"), true);
    finish->Body()->addWidget(form);
    finish->Body()->addWidget(m_schedule);
    finish->Body()->addStretch();
    connect(m_name, &QLineEdit::textChanged, finish, &CMirellPropertyPage::Changed);

    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::FolderSync); });
    AddSideButton(help);
}

void CSyncWizard::accept()
{
    const QString name = m_name->text().trimmed();
    const auto add = [&] {
        const SyncChange free = CheckSyncName(m_database, name);
        return free ? AddSyncJob(m_database, name, m_settings->Get()) : free;
    };
    if (!DoWaiting(this, add))
        return;
    if (const auto schedule = m_schedule->Get())
        ApplySyncSchedule(this, name, schedule); // the job is there all the same
    if (m_runsNow->isChecked())
        static_cast<void>(DoWaiting(this, [&] { return StartSyncJob(name); }));
    CMirellWizard::accept();
}
