#include "Products/Mirell/Backup/Wizard/CBackupWizard.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/MissingFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/Controls/CHyperLink.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/Engine/BackupList.h"
#include "Products/Mirell/Backup/Engine/BackupSet.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Chrome/SmallWork.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int LabelWidth = 130, LongestName = 40, HelpTopic = 4300;

// Files that aren't where the catalog has them wouldn't be saved. Mostly the summary comes first. Answers what the
// backup may lack all the same.
QStringList FollowMoved(CDataManager& dataManager, const CBackupInfo& info, std::atomic<bool>& isDone,
    const std::function<bool(double part)>& progress)
{
    if ((info.rootFlags & BackupFlag::OnlyCatalog) || isDone)
        return {};
    const auto moved = FollowMovedFiles(dataManager, progress);
    if (!moved)
        return {Str(280099, "Files that another program has moved or renamed")};
    isDone = moved->unread.isEmpty();
    QStringList lacks;
    for (const QString& folder : moved->unread)
        lacks << Str(280100, "What another program has moved to “%1”").arg(ToDisplayName(folder));
    return lacks;
}

} // namespace

QString DescribeContents(int32_t flags)
{
    // By the kinds: pictures 1, videos and audio 2, archives 4, documents 8.
    static const int s_texts[] = {TextId(6312, "Catalog only"), TextId(6311, "Pictures"),
        TextId(6308, "Videos and audio"), TextId(6315, "Pictures, videos and audio"), TextId(6309, "Archives"),
        TextId(6316, "Pictures and archives"), TextId(6314, "Videos, audio and archives"),
        TextId(6317, "Pictures, videos, audio and archives"), TextId(11595, "Documents"),
        TextId(11596, "Pictures and documents"), TextId(11597, "Videos, audio and documents"),
        TextId(11598, "Pictures, videos, audio and documents"), TextId(11599, "Archives and documents"),
        TextId(11600, "Pictures, archives and documents"), TextId(11601, "Videos, audio, archives and documents"),
        TextId(11602, "Pictures, videos, audio, archives and")};
    const auto bit = [flags](int32_t kind, int place) { return flags & kind ? 1 << place : 0; };
    return Str(s_texts[bit(BackupFlag::Images, 0) | bit(BackupFlag::Media, 1) | bit(BackupFlag::Archives, 2)
        | bit(BackupFlag::Documents, 3)]);
}

QString DescribeSource(const CBackupInfo& info)
{
    if (info.rootFlags & BackupFlag::OnlyCatalog)
        return {};
    return info.rootFlags & BackupFlag::FromLocalDisks ? Str(6248, "All folders on this computer")
        : info.rootFlags & BackupFlag::FromAllDisks    ? Str(6250, "All folders, also on the network")
                                                       : ToDisplayName(info.rootFolderPath);
}

CBackupWizard::CBackupWizard(QWidget* owner, CDataManager& dataManager)
    : CMirellWizard(owner, Str(6214, "Back up catalog"), {640, 480})
    , m_dataManager(dataManager)
    , m_database(*dataManager.GetDatabase())
{
    AddChoicePage();
    AddContentsPage();
    AddFolderPage();
    AddSummaryPage();
    AddWorkPage();
    AddFinishPage();
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    AddSideButton(help);
    m_looking.Start(u"Look for backups"_s, [this, port = m_port, &database = m_database](auto&) {
        port.Post([this, last = GetBackupFolders(database.GetPath()).last()] { OfferFolder(last); });
        CBackup::RemoveUnfinished(database);
        auto newest = FindSeriesToUpdate(database);
        port.Post([this, newest = std::move(newest)]() mutable { ShowSeries(std::move(newest)); });
    });
}

CBackupWizard::~CBackupWizard()
{
    m_port.Close();
    LeaveSmallWork(m_looking);
}

// --- A new one, or one more of a series

void CBackupWizard::AddChoicePage()
{
    auto* const page = AddPage(new CAskingPage(Str(280020, "Backup"), {.onNext = [this] { return CheckUpdated(); }}));
    m_choice = page;
    page->SetWatermark(u"hdd"_s);
    page->Body()->addWidget(Note(Str(6212, "This wizard saves a copy of your catalog and, if")));
    m_isNew = new QRadioButton(Str(280021, "A new backup"));
    m_isUpdate = new QRadioButton(Str(280022, "Add what has changed to this backup"));
    m_isNew->setChecked(true);
    m_updated = new QComboBox;
    m_updated->setAccessibleName(m_isUpdate->text());
    m_updatedDetails = Note({});
    page->Body()->addWidget(m_isNew, 0, Qt::AlignLeft);
    page->Body()->addWidget(m_isUpdate, 0, Qt::AlignLeft);
    page->Body()->addWidget(m_updated);
    page->Body()->addWidget(m_updatedDetails);
    page->Body()->addStretch();
    for (QWidget* const control : std::initializer_list<QWidget*>{m_isNew, m_isUpdate, m_updated})
        control->hide(); // until there is a choice
    connect(m_isUpdate, &QRadioButton::toggled, this, [this, page](bool isOn) {
        m_updated->setEnabled(isOn);
        ShowUpdated();
        Q_EMIT page->Changed();
    });
    connect(m_updated, &QComboBox::currentIndexChanged, this, &CBackupWizard::ShowUpdated);
}

void CBackupWizard::ShowSeries(std::vector<CBackupInfo> newest)
{
    m_series = std::move(newest);
    for (const CBackupInfo& info : m_series)
        m_updated->addItem(info.name);
    if (m_series.empty())
        return;
    for (QWidget* const control : std::initializer_list<QWidget*>{m_isNew, m_isUpdate, m_updated})
        control->show();
    if (GetActivePage() == m_choice)  // not while somebody describes a new one
        m_isUpdate->setChecked(true); // whoever has one mostly wants it to be up to date
}

void CBackupWizard::ShowUpdated()
{
    const CBackupInfo* const info = GetUpdated();
    m_updatedDetails->setText(info ? Str(280023, "Last on %1. %2, in “%3”.")
                                         .arg(BackupSet::FormatBackupDate(*info), DescribeContents(info->rootFlags),
                                             ToDisplayName(GetParentPath(info->backupPath)))
                                   : QString());
}

const CBackupInfo* CBackupWizard::GetUpdated() const
{
    const auto index = static_cast<size_t>(m_updated->currentIndex());
    return m_isUpdate->isChecked() && index < m_series.size() ? &m_series[index] : nullptr;
}

bool CBackupWizard::CheckUpdated()
{
    const CBackupInfo* const info = GetUpdated();
    if (!info)
        return true;
    if (info->rootFlags & BackupFlag::ToDisc) {
        MirellMessageBox(this, Str(11468, "This backup was written to a disc, so it can't"));
        return false;
    }
    if (!AwaitDisk(this, windowTitle(), info->backupPath))
        return false;
    return IsFolder(info->backupPath) // else its disk may not be connected, and another one would get the new one
        || MirellMessageBox(this, Str(11466, "The folder of this backup can't be found."), MessageButtons::OkCancel,
               MessageIcon::Question, {.action = Str(280024, "Continue"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

// --- What

void CBackupWizard::AddContentsPage()
{
    auto* const page = AddPage(new CAskingPage(Str(6216, "Backup contents"),
        {.isWanted = [this] { return !GetUpdated(); }, .onNext = [this] { return CheckContents(); }}));
    auto* const form = new CFormPage(LabelWidth);
    m_thumbnails = new QComboBox;
    m_thumbnails->addItem(Str(6211, "Catalog without thumbnails"), BackupFlag::WithoutThumbnails);
    m_thumbnails->addItem(Str(6306, "Catalog with all thumbnails"), BackupFlag::AllThumbnails);
    m_thumbnails->addItem(Str(6213, "Catalog with the thumbnails of photo discs"), BackupFlag::PhotoDiscThumbnails);
    form->AddRow(Str(6205, "Catalog"), m_thumbnails);
    form->AddNote(Str(280025,
        "Ratings, keywords, categories, people and all else you have said about your pictures. "
        "Thumbnails can be made again."));
    m_withFiles = form->AddCheck(Str(280026, "Also save the files"));
    for (const auto& [text, flags] :
        {std::pair(Str(11607, "Pictures and documents"), BackupFlag::Images | BackupFlag::Documents),
            {Str(6308, "Videos and audio"), BackupFlag::Media + 0}, {Str(6309, "Archives"), BackupFlag::Archives + 0}})
        m_kinds.emplace_back(form->AddCheck(text, m_kinds.empty()), flags);
    m_source = new QComboBox;
    m_source->addItem(Str(6248, "All folders on this computer"), BackupFlag::FromLocalDisks);
    m_source->addItem(Str(6250, "All folders, also on the network"), BackupFlag::FromAllDisks);
    m_source->addItem(Str(280027, "One folder and what is in it"), BackupFlag::FromFolder);
    form->AddRow(Str(280028, "From"), m_source);
    m_sourceFolder = new QLineEdit(ToDisplayName(GetKnownFolder(KnownFolder::Pictures)));
    auto* const browse = PushButton(Str(280029, "Browse…"));
    auto* const folder = WithButton(m_sourceFolder, browse);
    form->AddRow(Str(280030, "Folder"), folder);
    form->AddNote(Str(280031, "Sidecars, originals and developed copies go with their pictures."));
    page->Body()->addWidget(form);
    page->Body()->addStretch();

    const auto enable = [this, folder] {
        const bool hasFiles = m_withFiles->isChecked();
        for (const auto& [check, flags] : m_kinds)
            check->setEnabled(hasFiles);
        m_source->setEnabled(hasFiles);
        folder->setEnabled(hasFiles && m_source->currentData().toInt() == BackupFlag::FromFolder);
    };
    connect(m_withFiles, &QCheckBox::toggled, this, enable);
    connect(m_source, &QComboBox::currentIndexChanged, this, enable);
    connect(browse, &QPushButton::clicked, this, [this] {
        if (const QString chosen = BrowseForFolderDialog(this, m_sourceFolder->text(), Str(280030, "Folder"));
            !chosen.isEmpty())
            m_sourceFolder->setText(chosen);
    });
    enable();
}

bool CBackupWizard::CheckContents()
{
    if (!m_withFiles->isChecked())
        return true;
    if (std::ranges::none_of(m_kinds, [](const auto& kind) { return kind.first->isChecked(); })) {
        MirellMessageBox(this, Str(11496, "Choose at least one type of file."));
        return false;
    }
    if (m_source->currentData().toInt() != BackupFlag::FromFolder)
        return true;
    const QString folder = m_sourceFolder->text().trimmed();
    if (!AwaitDisk(this, windowTitle(), folder))
        return false;
    if (!IsFolder(folder)) {
        MirellMessageBox(this, Str(11497, "This folder doesn't exist. Choose another folder."));
        m_sourceFolder->setFocus();
        return false;
    }
    return true;
}

// --- Where to

void CBackupWizard::AddFolderPage()
{
    auto* const page = AddPage(new CAskingPage(Str(6241, "Backup folder"),
        {.isWanted = [this] { return !GetUpdated(); },
            .onShown = [this] { ProposeName(); },
            .onNext = [this] { return CheckFolder(); }}));
    m_folderPage = page;
    page->Body()->addWidget(Note(Str(280032, "On another disk, a backup also survives the loss of this one.")));
    auto* const form = new CFormPage(LabelWidth);
    m_folder = new QComboBox;
    OfferFolder(GetDefaultBackupFolder(m_database.GetPath()));
    auto* const browse = PushButton(Str(280029, "Browse…"));
    form->AddRow(Str(280030, "Folder"), WithButton(m_folder, browse));
    m_name = new QLineEdit;
    m_name->setMaxLength(LongestName);
    form->AddRow(Str(280033, "Name"), m_name);
    page->Body()->addWidget(form);
    page->Body()->addStretch();
    connect(browse, &QPushButton::clicked, this, &CBackupWizard::BrowseForTarget);
}

void CBackupWizard::OfferFolder(const QString& folder)
{
    if (m_folder->findData(folder) >= 0)
        return;
    m_folder->insertItem(0, ToDisplayName(folder), folder); // the last choice comes first
    if (GetActivePage() != m_folderPage)                    // not while somebody looks at it
        m_folder->setCurrentIndex(0);
}

void CBackupWizard::BrowseForTarget()
{
    const QString chosen
        = BrowseForFolderDialog(this, m_folder->currentData().toString(), Str(6237, "Choose the backup folder"));
    if (chosen.isEmpty())
        return;
    if (const auto volume = FindVolume(chosen); volume && volume->type == VolumeType::Optical) {
        MirellMessageBox(this, Str(6065, "A CD or DVD can't be used as the backup folder."));
        return;
    }
    if (!IsFolderWritable(chosen)) {
        MirellMessageBox(this, Str(11424, "Files can't be saved in this folder. Choose"));
        return;
    }
    OfferFolder(chosen);
    m_folder->setCurrentIndex(m_folder->findData(chosen));
}

bool CBackupWizard::IsNameTaken(const QString& name) const
{
    return std::ranges::any_of(
        m_series, [&](const CBackupInfo& info) { return info.name.compare(name, Qt::CaseInsensitive) == 0; });
}

void CBackupWizard::ProposeName()
{
    const QString usual = Str(6220, "Backup");
    if (!m_name->text().isEmpty() && !IsNameTaken(m_name->text()))
        return;
    m_name->setText(usual);
    for (int number = 1; IsNameTaken(m_name->text()); ++number)
        m_name->setText(u"%1(%2)"_s.arg(usual).arg(number));
}

bool CBackupWizard::CheckFolder()
{
    const QString name = m_name->text().trimmed();
    const auto refuse = [this](const QString& why) {
        MirellMessageBox(this, why);
        m_name->setFocus();
        m_name->selectAll();
        return false;
    };
    if (name.isEmpty())
        return refuse(Str(6232, "Enter a name for the backup."));
    if (IsNameTaken(name))
        return refuse(Str(11422, "There is already a backup with this name. Enter"));
    if (IsBelowFolder(m_folder->currentData().toString(), m_database.GetPath()))
        return refuse(Str(280006, "A backup can't lie in the folder of the catalog."));
    return true;
}

CBackupInfo CBackupWizard::MakeInfo() const
{
    if (const CBackupInfo* const updated = GetUpdated()) {
        CBackupInfo info = *updated;
        ++info.updateNumber;
        info.backupPath = GetParentPath(updated->backupPath);
        info.isMaster = false;
        info.label.clear();
        return info;
    }
    CBackupInfo info;
    info.name = m_name->text().trimmed();
    info.backupPath = m_folder->currentData().toString();
    info.rootFlags = m_thumbnails->currentData().toInt();
    if (!m_withFiles->isChecked()) {
        info.rootFlags |= BackupFlag::OnlyCatalog;
        return info;
    }
    for (const auto& [check, flags] : m_kinds)
        info.rootFlags |= check->isChecked() ? flags : 0;
    info.rootFlags |= m_source->currentData().toInt();
    if (info.rootFlags & BackupFlag::FromFolder)
        info.rootFolderPath = SetTrailingSlash(m_sourceFolder->text().trimmed(), Slash::Remove);
    return info;
}

// --- The summary, with the size

void CBackupWizard::AddSummaryPage()
{
    auto* const page = AddPage(new CAskingPage(Str(6253, "Summary"), {.onShown = [this] { ShowSummary(); }}));
    page->SetAction(Str(280034, "Back up"));
    auto* const form = new CFormPage(LabelWidth);
    m_what = Fact();
    m_from = Fact();
    m_where = Fact();
    m_size = Fact();
    form->AddRow(Str(280035, "Contents"), m_what);
    form->AddRow(Str(280028, "From"), m_from);
    form->AddRow(Str(280030, "Folder"), m_where);
    form->AddRow(Str(280036, "Size"), m_size);
    page->Body()->addWidget(form);
    page->Body()->addStretch();
}

void CBackupWizard::ShowSummary()
{
    const CBackupInfo info = MakeInfo();
    const QString catalog = info.rootFlags & BackupFlag::AllThumbnails ? Str(6306, "Catalog with all thumbnails")
        : info.rootFlags & BackupFlag::PhotoDiscThumbnails ? Str(6213, "Catalog with the thumbnails of photo discs")
                                                           : Str(6211, "Catalog without thumbnails");
    m_what->setText(
        info.rootFlags & BackupFlag::OnlyCatalog ? catalog : catalog + u'\n' + DescribeContents(info.rootFlags));
    m_from->setText(info.rootFlags & BackupFlag::OnlyCatalog ? u"–"_s : DescribeSource(info));
    m_where->setText(ToDisplayName(info.backupPath));
    m_size->setText(Str(280037, "Looking at the files…"));
    const int64_t updates = GetUpdated() ? GetUpdated()->unitID : 0;
    m_looking.QuitAll(false);
    m_looking.Start(u"Look at the files"_s,
        [this, port = m_port, &data = m_dataManager, knowsMoved = m_knowsMoved, info, updates](auto& quit) {
            FollowMoved(data, info, *knowsMoved, [&](double) { return !quit.IsQuitRequested(); });
            CBackup backup(*data.GetDatabase(), info, updates);
            const auto size = backup.LookAtFiles(quit.GetStopToken());
            QString folder = info.backupPath; // or the one that it will be made in
            while (!FileExists(folder) && !folder.isEmpty())
                folder = GetParentPath(folder);
            const auto space = GetDiskSpace(folder);
            if (quit.IsQuitRequested())
                return;
            port.Post([this, size, space] {
                if (!size)
                    return m_size->setText(QString::fromStdString(size.error().message));
                QString text = FormatByteSize(size->Total());
                if (size->fileCount == 1)
                    text = Str(280101, "%1, one file").arg(text);
                else if (size->fileCount > 1)
                    text = Str(280038, "%1, %2 files").arg(text, FormatNumberForLocale(size->fileCount));
                if (space)
                    text += u'\n' + Str(280039, "%1 are free.").arg(FormatByteSize(space->free));
                m_size->setText(text);
            });
        });
}

// --- The run

void CBackupWizard::AddWorkPage()
{
    auto* const page = AddPage(new CWorkPage(Str(6261, "Backing up"),
        {Str(280040, "Look at the files"), Str(280041, "Copy the files and read them back"),
            Str(280042, "Copy the catalog"), Str(280043, "Open the catalog from the backup")}));
    page->AllowLeaving(static_cast<int>(BackupStep::Catalog)); // nobody else can use the catalog then
    page->SetWork([this](CWorkPage::Host& host) {
        CBackupInfo info;
        int64_t updates = 0;
        host.Port().Ask([&] {
            info = MakeInfo();
            updates = GetUpdated() ? GetUpdated()->unitID : 0;
        });
        const QStringList lacks = FollowMoved(m_dataManager, info, *m_knowsMoved,
            [&host](double) { return host.OnProgress(static_cast<int>(BackupStep::Prepare), 0); });
        CBackup backup(m_database, info, updates);
        m_report = backup.Run(
            [&host](BackupStep step, double part) { return host.OnProgress(static_cast<int>(step), part); });
        if (m_report.isDone)
            RememberBackup(m_database.GetPath(), m_report.unit.backupPath);
        if (m_report.isDone)
            m_report.notSaved = lacks + m_report.notSaved;
    });
}

void CBackupWizard::AddFinishPage()
{
    auto* const page
        = AddPage(new CAskingPage(Str(6261, "Backing up"), {.onShown = [this] { ShowResult(); }, .isLast = true}));
    m_result = Heading({});
    m_resultDetails = Fact();
    m_notSaved = new QPlainTextEdit;
    m_notSaved->setReadOnly(true);
    m_notSaved->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_notSaved->setAccessibleName(Str(11491, "These files couldn't be copied:"));
    auto* const open = PushButton(Str(162142, "Open the folder"));
    m_open = open;
    connect(open, &QPushButton::clicked, this, [this] { OpenOrTell(this, m_report.unit.backupPath); });
    page->Body()->addWidget(m_result);
    page->Body()->addWidget(m_resultDetails);
    page->Body()->addWidget(m_notSaved, 1);
    page->Body()->addWidget(open, 0, Qt::AlignLeft);
    page->Body()->addStretch();
}

void CBackupWizard::ShowResult()
{
    const bool isWhole = m_report.notSaved.isEmpty();
    m_result->setText(m_report.isDone ? (isWhole ? Str(11429, "The backup is finished")
                                                 : Str(280097, "The backup is finished, but some files aren't in it"))
            : m_report.wasCancelled   ? Str(280045, "The backup was cancelled")
                                      : Str(280046, "The backup couldn't be made"));
    QString details = m_report.isDone
        ? Str(280047, "It lies in “%1” and has been read back.").arg(ToDisplayName(m_report.unit.backupPath))
        : m_report.failure;
    if (!m_report.isDone && !m_report.lostDrive)
        details = (details.isEmpty() ? QString() : details + u' ')
            + Str(280048, "Nothing was left behind, and earlier backups are as before.");
    if (m_report.isDone && !(m_report.unit.rootFlags & BackupFlag::OnlyCatalog))
        details += u"\n\n"_s + Str(280098, "Files that the catalog doesn't know yet aren't in the");
    if (!m_report.notSaved.isEmpty())
        details += u"\n\n"_s + Str(11491, "These files couldn't be copied:");
    m_resultDetails->setText(details);
    m_notSaved->setPlainText(m_report.notSaved.join(u'\n'));
    m_notSaved->setVisible(!m_report.notSaved.isEmpty());
    m_open->setVisible(m_report.isDone);
}
