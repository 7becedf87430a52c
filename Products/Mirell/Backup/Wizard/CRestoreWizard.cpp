#include "Products/Mirell/Backup/Wizard/CRestoreWizard.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/Engine/BackupList.h"
#include "Products/Mirell/Backup/Engine/BackupSet.h"
#include "Products/Mirell/Backup/Wizard/CBackupWizard.h"
#include "Products/Mirell/Backup/Wizard/CMapImportedDrivesDlg.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Chrome/SmallWork.h"

#include <QHeaderView>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QToolButton>
#include <QTreeWidget>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int HelpTopic = 4400;

class CHost final : public IRestoreHost {
public:
    CHost(CWorkPage::Host& page, QWidget* owner)
        : m_page(page)
        , m_owner(owner)
    {
    }
    bool OnProgress(RestoreStep step, double part) override { return m_page.OnProgress(static_cast<int>(step), part); }
    bool AskForDisks(std::vector<OldDisk>& disks) override
    {
        bool isAccepted = false;
        m_page.Port().Ask([&] { isAccepted = CMapImportedDrivesDlg(m_owner, disks).exec() == QDialog::Accepted; });
        return isAccepted;
    }

private:
    CWorkPage::Host& m_page;
    QWidget* const m_owner;
};

} // namespace

CRestoreWizard::CRestoreWizard(QWidget* owner, CDatabaseAccess* database, const QString& catalogPath)
    : CMirellWizard(owner, Str(6271, "Restore catalog"), {680, 500})
    , m_database(database)
    , m_catalogPath(catalogPath)
{
    AddChoicePage();
    AddWorkPage();
    AddFinishPage();
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    AddSideButton(help);
    m_looking.Start(u"Look for backups"_s, [this, port = m_port, database, catalogPath](auto& quit) {
        if (!AwaitVolumes([&] { return !quit.IsQuitRequested(); })) // the person has chosen a folder meanwhile
            return;
        auto backups = FindBackups(database, catalogPath);
        if (!quit.IsQuitRequested())
            port.Post([this, backups = std::move(backups)]() mutable { ShowBackups(std::move(backups)); });
    });
}

CRestoreWizard::~CRestoreWizard()
{
    m_port.Close();
    LeaveSmallWork(m_looking);
}

// --- Which

void CRestoreWizard::AddChoicePage()
{
    auto* const page = AddPage(new CAskingPage(Str(6273, "Choose a backup"),
        {.isComplete = [this] { return GetChosen() != nullptr; }, .onNext = [this] { return CheckChosen(); }}));
    page->SetAction(Str(280070, "Restore"));
    auto* const text = Note(Str(280071,
        "The catalog becomes as it was on that day, and the files in the backup come back. "
        "What they replace goes to the trash; the present catalog is kept."));
    text->setWordWrap(true);
    page->Body()->addWidget(text);
    m_list = new QTreeWidget;
    m_list->setAccessibleName(Str(280072, "Backups"));
    m_list->setRootIsDecorated(false);
    m_list->setUniformRowHeights(true);
    m_list->setAllColumnsShowFocus(true);
    m_list->setHeaderLabels({Str(280073, "Date"), Str(280033, "Name"), Str(280035, "Contents")});
    m_list->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    m_list->header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    page->Body()->addWidget(m_list, 1);
    m_details = Note(Str(280074, "Looking for backups…"));
    m_details->setWordWrap(true);
    page->Body()->addWidget(m_details);
    auto* const browse = PushButton(Str(280075, "Look in another folder…"));
    page->Body()->addWidget(browse, 0, Qt::AlignLeft);
    connect(browse, &QPushButton::clicked, this, &CRestoreWizard::Browse);
    connect(m_list, &QTreeWidget::itemSelectionChanged, page, [this, page] {
        if (const CBackupInfo* const chosen = GetChosen())
            m_details->setText(ToDisplayName(chosen->backupPath));
        Q_EMIT page->Changed();
    });
}

void CRestoreWizard::ShowBackups(std::vector<CBackupInfo> backups)
{
    std::ranges::stable_sort(backups, std::greater(), &CBackupInfo::date);
    m_backups = std::move(backups);
    m_list->clear();
    m_list->setHeaderHidden(m_backups.empty());
    for (const CBackupInfo& info : m_backups)
        new QTreeWidgetItem(m_list, {BackupSet::FormatBackupDate(info), info.name, DescribeContents(info.rootFlags)});
    if (m_backups.empty())
        m_details->setText(Str(280076, "No backup was found. If yours lies on another disk,"));
    else
        m_list->setCurrentItem(m_list->topLevelItem(0));
}

void CRestoreWizard::Browse()
{
    const QString folder
        = BrowseForFolderDialog(this, GetKnownFolder(KnownFolder::Home), Str(6237, "Choose the backup folder"));
    if (folder.isEmpty())
        return;
    m_looking.QuitAll(false);
    m_looking.Start(u"Look for backups"_s, [this, port = m_port, folder](auto& quit) {
        if (!AwaitVolumes([&] { return !quit.IsQuitRequested(); }))
            return;
        auto backups = FindBackupsIn(folder);
        if (quit.IsQuitRequested())
            return;
        port.Post([this, backups = std::move(backups)]() mutable {
            if (backups.empty())
                MirellMessageBox(this, Str(6258, "There is no valid backup in this folder."));
            else
                ShowBackups(std::move(backups));
        });
    });
}

const CBackupInfo* CRestoreWizard::GetChosen() const
{
    const auto selected = m_list->selectedItems();
    const int row = selected.isEmpty() ? -1 : m_list->indexOfTopLevelItem(selected.first());
    return row < 0 ? nullptr : &m_backups[static_cast<size_t>(row)];
}

bool CRestoreWizard::CheckChosen()
{
    if (!AwaitDisk(this, windowTitle(), GetChosen()->backupPath))
        return false;
    if (const QString why = CRestore::CheckUnit(*GetChosen()); !why.isEmpty()) {
        MirellMessageBox(this, why);
        return false;
    }
    return MirellMessageBox(this, Str(6268, "Go back to this backup?"), MessageButtons::OkCancel, MessageIcon::Warning,
               {.action = Str(280070, "Restore"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

// --- The run

void CRestoreWizard::AddWorkPage()
{
    auto* const page = AddPage(new CWorkPage(Str(6277, "Restoring"),
        {Str(6217, "Unpack the catalog"), Str(6099, "Restore the files"), Str(6219, "Replace the catalog")}));
    page->AllowLeaving(static_cast<int>(RestoreStep::Replace)); // nobody else can use the catalog then
    page->SetWork([this](CWorkPage::Host& page) {
        CBackupInfo chosen;
        page.Port().Ask([&] { chosen = *GetChosen(); });
        CHost host(page, this);
        m_report = CRestore(m_catalogPath, chosen).Run(host);
        if (m_report.isDone)
            RememberBackup(m_catalogPath, chosen.backupPath); // the next one goes on there
        if (!m_report.notRestored.isEmpty())
            static_cast<void>(ReplaceFile(PathCombine(GetKnownFolder(KnownFolder::Temporary), u"RestoreErrorLog.txt"_s),
                (Str(6192, "These items couldn't be restored:") + m_report.notRestored.join(u'\n')).toUtf8()));
    });
}

void CRestoreWizard::AddFinishPage()
{
    auto* const page
        = AddPage(new CAskingPage(Str(6277, "Restoring"), {.onShown = [this] { ShowResult(); }, .isLast = true}));
    m_result = Heading({});
    m_resultDetails = new QLabel;
    m_resultDetails->setTextFormat(Qt::PlainText);
    m_resultDetails->setWordWrap(true);
    m_files = new QPlainTextEdit;
    m_files->setReadOnly(true);
    m_files->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_files->setAccessibleName(Str(280077, "Files"));
    page->Body()->addWidget(m_result);
    page->Body()->addWidget(m_resultDetails);
    page->Body()->addWidget(m_files, 1);
    page->Body()->addStretch();
}

void CRestoreWizard::ShowResult()
{
    const bool isWhole = m_report.notRestored.isEmpty();
    m_result->setText(m_report.isDone ? (isWhole ? Str(11426, "The catalog has been restored")
                                                 : Str(11465, "The catalog has been restored, but some files are"))
            : m_report.wasCancelled   ? Str(280078, "The restore was cancelled")
                                      : Str(280079, "The catalog couldn't be restored"));
    QStringList details;
    if (!m_report.failure.isEmpty())
        details << m_report.failure;
    if (!m_report.isDone)
        details << Str(280080, "Your catalog is as it was.");
    if (m_report.isDone && !m_report.oldCatalog.isEmpty())
        details << Str(280081, "The one before lies beside it as “%1”.")
                       .arg(ToDisplayName(GetFileNamePart(m_report.oldCatalog)));
    QStringList files;
    if (!m_report.isDone && !m_report.restored.isEmpty()) {
        details << Str(280082, "These files had been put back already; what they");
        files = m_report.restored;
    } else if (!isWhole) {
        files = m_report.notRestored;
    }
    if (m_report.isDone) {
        details << Str(280083, "MirellDesk starts again now.");
        static_cast<CAskingPage*>(GetActivePage())->SetAction(Str(280084, "Restart"));
    }
    m_resultDetails->setText(details.join(u'\n'));
    m_files->setPlainText(files.join(u'\n'));
    m_files->setVisible(!files.isEmpty());
}
