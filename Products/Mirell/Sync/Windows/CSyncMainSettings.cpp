#include "Products/Mirell/Sync/Windows/CSyncMainSettings.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Sync/Commands.h"
#include "Products/Mirell/Sync/Devices/CACQUIRE_SYNC_SETTINGSDIAG.h"
#include "Products/Mirell/Sync/Windows/CSyncSchedulePane.h"
#include "Products/Mirell/Sync/Windows/CSyncSettingsDiag.h"
#include "Products/Mirell/Sync/Windows/CSyncWizard.h"
#include "Products/Mirell/Sync/Windows/DoWaiting.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QToolButton>
#include <QTreeWidget>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int FolderWidth = 760, DeviceWidth = 460, ListHeight = 240;

QString DescribeOutcome(const std::optional<SyncOutcome>& outcome)
{
    if (!outcome)
        return Str(271140, "Never");
    const QString when = orv::FormatDateTime(outcome->ended);
    if (!outcome->failure.isEmpty())
        return Str(271141, "%1: failed").arg(when);
    if (outcome->failed > 0)
        return Str(271142, "%1: not complete").arg(when);
    return outcome->left > 0 ? Str(271143, "%1: %2 copies differ").arg(when).arg(outcome->left) : when;
}

} // namespace

CSyncMainSettings::CSyncMainSettings(IManageHost& host, SyncKind kind)
    : CMirellDialog(host.GetFrameWnd(),
        kind == SyncKind::Folder ? Str(271144, "Folder synchronisations") : Str(271145, "Cards and drives"),
        kind == SyncKind::Folder ? FolderWidth : DeviceWidth)
    , m_host(host)
    , m_database(*host.GetDataManager()->GetDatabase())
    , m_kind(kind)
    , m_list(new QTreeWidget)
    , m_details(Fact())
{
    m_list->setAccessibleName(windowTitle());
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setRootIsDecorated(false);
    m_list->setUniformRowHeights(true);
    m_list->setMinimumHeight(ListHeight);
    m_list->setHeaderLabels(kind == SyncKind::Folder
            ? QStringList{Str(222, "Name"), Str(271124, "Runs"), Str(271146, "Last run")}
            : QStringList{Str(222, "Name")});
    Body()->addWidget(m_list, 1);
    Body()->addWidget(m_details);

    auto* const row = new QHBoxLayout;
    const auto add = [&](const QString& text, void (CSyncMainSettings::*run)(const CDBSyncDeviceRec&)) {
        QPushButton* const button = PushButton(text);
        connect(button, &QPushButton::clicked, this, [this, run] {
            if (const int chosen = m_list->indexOfTopLevelItem(m_list->currentItem()); chosen >= 0)
                (this->*run)(CDBSyncDeviceRec(m_rows[size_t(chosen)].record));
        });
        row->addWidget(button);
        m_buttons.push_back(button);
        return button;
    };
    QPushButton* const edit = add(Str(271147, "Settings…"), &CSyncMainSettings::Edit);
    add(Str(271148, "Rename…"), &CSyncMainSettings::Rename);
    if (kind == SyncKind::Folder)
        add(Str(271149, "Schedule…"), &CSyncMainSettings::Schedule);
    else
        add(Str(271150, "Take all files as new…"), &CSyncMainSettings::Forget);
    row->addStretch();
    add(Str(271151, "Delete…"), &CSyncMainSettings::Delete);
    Body()->addLayout(row);

    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this,
        [kind] { ShowHelp(kind == SyncKind::Folder ? Topic::FolderSync : Topic::DeviceSync); });
    QPushButton* const close = PushButton(Str(281050, "Close"), ButtonKind::Default);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({help, nullptr, close});
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CSyncMainSettings::Update);
    connect(m_list, &QTreeWidget::itemActivated, edit, &QPushButton::click);
    m_list->setFocus();
    Reload();
}

CSyncMainSettings::~CSyncMainSettings()
{
    m_port.Close();
}

void CSyncMainSettings::Reload()
{
    m_rows.clear();
    Update();
    m_worker.Run([this, port = m_port, &database = m_database, kind = m_kind](const std::stop_token&) {
        const auto records = GetSyncRecords(database, kind);
        std::vector<Row> rows;
        for (const CDBSyncDeviceRec& record : records.value_or(std::vector<CDBSyncDeviceRec>())) {
            Row row{record};
            if (kind == SyncKind::Folder) {
                const auto schedule = GetSyncSchedule(row.record.NAME);
                row.schedule = schedule ? schedule->ToText() : Str(271120, "When I start it");
                const auto outcome = GetSyncOutcome(row.record.NAME);
                row.lastRun = DescribeOutcome(outcome);
                const auto settings = SyncJobSettings::FromBlock(row.record.SYNC_RULES).value_or(SyncJobSettings());
                row.details = orv::ToDisplayName(settings.source) + u" → "_s + orv::ToDisplayName(settings.destination);
                if (outcome && !outcome->failure.isEmpty())
                    row.details += u'\n' + outcome->failure;
            }
            rows.insert(rows.begin(), std::move(row)); // the newest first
        }
        const QString whyNone = !records ? Str(169100, "The catalog can't be read at the moment.")
            : kind == SyncKind::Folder   ? Str(271205, "There are none any more. “Tools › Synchronise folders")
                                         : Str(271158, "There are none any more.");
        port.Post([this, rows = std::move(rows), whyNone]() mutable { Show(std::move(rows), whyNone); });
    });
}

void CSyncMainSettings::Show(std::vector<Row> rows, const QString& whyNone)
{
    const int chosen = std::max(0, m_list->indexOfTopLevelItem(m_list->currentItem()));
    m_rows = std::move(rows);
    m_list->clear();
    for (const Row& row : m_rows)
        new QTreeWidgetItem(m_list, {row.record.NAME, row.schedule, row.lastRun});
    m_list->header()->resizeSections(QHeaderView::ResizeToContents);
    m_list->setCurrentItem(m_list->topLevelItem(std::min(chosen, m_list->topLevelItemCount() - 1)));
    Update();
    if (m_rows.empty())
        m_details->setText(whyNone);
}

void CSyncMainSettings::Update()
{
    const int chosen = m_rows.empty() ? -1 : m_list->indexOfTopLevelItem(m_list->currentItem());
    for (QPushButton* const button : m_buttons)
        button->setEnabled(chosen >= 0);
    m_details->setText(chosen >= 0 ? m_rows[size_t(chosen)].details : QString());
    m_details->setMinimumHeight(m_details->heightForWidth(m_details->width())); // the window grows with it
}

void CSyncMainSettings::Edit(const CDBSyncDeviceRec& record)
{
    if (m_kind == SyncKind::Device) {
        CACQUIRE_SYNC_SETTINGSDIAG dialog(
            this, m_host, record.NAME, *AcquireSyncSettings::FromBlock(record.SYNC_RULES));
        if (dialog.exec() != QDialog::Accepted)
            return;
        CDBSyncDeviceRec changed = record;
        changed.SYNC_RULES = dialog.GetSettings().ToBlock();
        static_cast<void>(DoWaiting(this, [&] { return ChangeSyncRecord(m_database, changed); }));
        return Reload();
    }
    if (CSyncSettingsDiag(this, m_database, record).exec() == QDialog::Accepted)
        Reload();
}

void CSyncMainSettings::Rename(const CDBSyncDeviceRec& record)
{
    constexpr int width = 420, labelWidth = 80;
    CMirellDialog dialog(this, Str(271152, "Rename “%1”").arg(record.NAME), width);
    auto* const form = new CFormPage(labelWidth);
    QLineEdit* const name = MakeSyncNameEdit(record.NAME);
    form->AddRow(Str(222, "Name"), name);
    dialog.Body()->addWidget(form);
    QPushButton* const rename = dialog.SetAction(Str(271153, "Rename"));
    connect(name, &QLineEdit::textChanged, rename, [=] { rename->setEnabled(!name->text().trimmed().isEmpty()); });
    name->selectAll();
    while (dialog.exec() == QDialog::Accepted)
        if (DoWaiting(this, [&] { return RenameSyncRecord(m_database, record, name->text().trimmed()); }))
            break;
    Reload();
}

void CSyncMainSettings::Delete(const CDBSyncDeviceRec& record)
{
    const QString question
        = Str(271154, "Delete the synchronisation “%1”? The folders and their pictures stay as they are.")
              .arg(record.NAME);
    if (MirellMessageBox(this, question, MessageButtons::OkCancel, MessageIcon::Question,
            {.action = Str(271155, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    static_cast<void>(DoWaiting(this, [&] { return DeleteSyncRecord(m_database, record); }));
    Reload();
}

void CSyncMainSettings::Schedule(const CDBSyncDeviceRec& record)
{
    if (EditSyncSchedule(this, record.NAME))
        Reload();
}

void CSyncMainSettings::Forget(const CDBSyncDeviceRec& record)
{
    if (MirellMessageBox(this, Str(271156, "Forget which files on “%1” were taken already?").arg(record.NAME),
            MessageButtons::OkCancel, MessageIcon::Question,
            {.action = Str(271157, "Take as new"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok)
        static_cast<void>(DoWaiting(this, [&] { return ForgetSyncedFiles(m_database, record); }));
}
