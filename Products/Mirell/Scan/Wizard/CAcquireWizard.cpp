#include "Products/Mirell/Scan/Wizard/CAcquireWizard.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/Settings/CAcquireOptions.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/CFormatChoice.h"
#include "Products/Mirell/Batch/Dialogs/CNameTemplateField.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileOperations/FileQuestion.h"
#include "Products/Mirell/Import/Dialog/CFolderField.h"
#include "Products/Mirell/Scan/Commands.h"
#include "Products/Mirell/Scan/Panel/CScanPanel.h"
#include "Products/Mirell/Scan/Wizard/CTwainFileList.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDate>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QToolButton>

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int LabelWidth = 130, PagesHeight = 148;
const QString s_optionsName = u"TwainEncodeParams"_s;

QString SettingsKey()
{
    return QString::fromUtf16(orv::ApplicationKeyPath);
}

// A folder for the day is offered anew each day, and needn't be remembered.
bool IsDateFolderName(const QString& name)
{
    static const QRegularExpression date(u"^[0-9]{4}-[0-9]{2}-[0-9]{2}$"_s);
    return date.match(name).hasMatch();
}

QString GetToday()
{
    return QDate::currentDate().toString(u"yyyy-MM-dd"_s);
}

QString Explain(const orv::Error& error, const QString& device)
{
    return error.code == 0 ? QString::fromStdString(error.message) : ExplainDeviceError(error, device);
}

} // namespace

CAcquireWizard::CAcquireWizard(IManageHost& host, std::vector<ScannerSource> sources)
    : CMirellWizard(host.GetFrameWnd(), Str(265120, "Scan"), {980, 760})
    , m_host(host)
    , m_sources(std::move(sources))
    , m_settings(TwainWizardSettings::Load())
{
    AddSourcePage();
    AddModePage();
    AddOrganizePage();
    AddFinishPage();
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(Topic::Acquire); });
    AddSideButton(help);
    TakeBackPages();
}

CAcquireWizard::~CAcquireWizard()
{
    m_port.Close();
    m_settings.Save();
    static_cast<void>(orv::DeleteEmptyFolder(m_madeFolder)); // nothing was scanned
}

// The program ended before they became a document. They are pictures like others now.
void CAcquireWizard::TakeBackPages()
{
    QStringList folders = std::exchange(m_settings.leftOut, {}) << std::exchange(m_settings.pagesFolder, {});
    folders.removeAll(QString());
    if (folders.isEmpty())
        return;
    CDirRefTable pages;
    static_cast<void>(CMirellMarqueeProgressDialog::Run(m_host.GetFrameWnd(),
        {.title = windowTitle(), .text = Str(265132, "Looking at the folder…"), .work = [&](auto&) {
             for (const QString& folder : folders) {
                 if (orv::StaysSilent(folder)) {
                     m_settings.leftOut << folder;
                     continue;
                 }
                 const DirEntryRefCountPtr entry = m_host.GetDataManager()->GetEntryForPath(folder);
                 CDirRefTable children;
                 if (orv::IsFolder(folder) && entry->SetExclusionState(false) && entry->EnumerateChildren(children))
                     pages.MergeNew(children);
                 else if (orv::IsFolder(folder) || orv::IsDiskAway(folder)
                     || !orv::IsFolder(orv::GetParentPath(folder)))
                     m_settings.leftOut << folder; // until its drive is back
             }
             return true;
         }}));
    if (!pages.IsEmpty())
        AddToCatalog(pages);
    m_settings.Save();
}

// ---- The scanner

void CAcquireWizard::AddSourcePage()
{
    auto* const page = AddPage(new CAskingPage(Str(607, "Choose a device"),
        {.isWanted = [this] { return m_sources.size() > 1; },
            .isComplete = [this] { return m_scanners->currentRow() >= 0; }}));
    page->Body()->addWidget(Note(Str(265121, "Several scanners are connected. Choose the one to scan with.")));
    m_scanners = new QListWidget;
    m_scanners->setAccessibleName(page->GetStep());
    page->Body()->addWidget(m_scanners);
    const QString last = m_host.GetOptions()->Get<orv::CAcquireOptions>()->acquireTWAINSource;
    for (const ScannerSource& source : m_sources) {
        m_scanners->addItem(source.name);
        if (source.name == last || m_sources.size() == 1)
            m_scanners->setCurrentRow(m_scanners->count() - 1);
    }
    connect(m_scanners, &QListWidget::currentRowChanged, page, &CMirellPropertyPage::Changed);
    connect(m_scanners, &QListWidget::itemDoubleClicked, this, &CMirellWizard::Next); // Enter presses Next by itself
}

// ---- What comes of the pages, and where

void CAcquireWizard::AddModePage()
{
    auto* const page = AddPage(new CAskingPage(Str(883, "Scan options"), {.onNext = [this] { return TakeMode(); }}));
    auto* const form = new CFormPage(LabelWidth);
    form->AddHeading(Str(265122, "Pages"));
    m_isMulti = form->AddCheck(Str(265123, "Scan several pages, one after the other"), m_settings.multiScan);
    m_single = new QRadioButton(Str(265124, "A file for each page"));
    m_together = new QRadioButton(Str(265125, "All pages in one file"));
    auto* const ways = new QWidget;
    auto* const both = new QVBoxLayout(ways);
    both->setContentsMargins({});
    both->addWidget(m_single, 0, Qt::AlignLeft);
    both->addWidget(m_together, 0, Qt::AlignLeft);
    form->AddRow({}, ways);
    (m_settings.multiPage ? m_together : m_single)->setChecked(true);
    m_format = new CFormatChoice(s_optionsName);
    form->AddRow(Str(133030, "Format"), m_format);

    form->AddHeading(Str(885, "File names"));
    m_folderField = new CFolderField(u"TwainWithinFolder"_s, Str(265126, "Folder"), Str(265127, "Choose a folder"));
    if (m_folderField->Get().isEmpty())
        m_folderField->Set(orv::GetKnownFolder(orv::KnownFolder::Pictures));
    form->AddRow(Str(265126, "Folder"), m_folderField);
    m_subfolder = new QComboBox;
    LetType(*m_subfolder);
    orv::FillComboFromRegistryList(*m_subfolder, SettingsKey(), u"TwainNewFolder"_s);
    m_subfolder->insertItem(0, GetToday());
    const bool hasDate = orv::RegKey(orv::RegRoot::User, SettingsKey()).GetDWORD(u"TwainNewFolderMode"_s, 1) != 0;
    m_subfolder->setCurrentIndex(hasDate || m_subfolder->count() == 1 ? 0 : 1);
    form->AddRow(Str(265128, "Folder in it"), m_subfolder);
    m_name = new CNameTemplateField(u"TwainNameTemplates"_s, [] { return 4; });
    m_name->Set(m_settings.filename.isEmpty() ? TwainWizardSettings::GetDefaultFilename() : m_settings.filename);
    form->AddRow(Str(265129, "Name"), m_name);
    m_number = new CMirellIntegerEdit(0, 999'999'999, m_settings.sequence);
    form->AddRow(Str(265130, "Next number"), m_number, 120);
    m_example = Fact();
    form->AddRow(Str(265131, "Example"), m_example);
    page->Body()->addWidget(form);
    page->Body()->addStretch();

    connect(m_isMulti, &QCheckBox::toggled, this, &CAcquireWizard::EnableModes);
    connect(m_together, &QRadioButton::toggled, this, &CAcquireWizard::EnableModes);
    connect(m_name, &CNameTemplateField::Edited, this, &CAcquireWizard::ShowExample);
    connect(m_number, &CMirellIntegerEdit::valueChanged, this, &CAcquireWizard::ShowExample);
    connect(m_format, &CFormatChoice::Changed, this, &CAcquireWizard::ShowExample);
    EnableModes();
}

void CAcquireWizard::EnableModes()
{
    if (m_format->isVisible()) // the choice of before belongs to the other way
        (m_settings.IsOneFile() ? m_settings.outputFormatM : m_settings.outputFormatS) = m_format->GetFormat();
    m_settings.multiScan = m_isMulti->isChecked();
    m_settings.multiPage = m_together->isChecked();
    m_single->setEnabled(m_settings.multiScan);
    m_together->setEnabled(m_settings.multiScan);
    m_format->OfferOnly(m_settings.IsOneFile() ? ORV_F_MULTIPAGE : 0);
    m_format->Set(m_settings.GetFormat(), {});
    ShowExample();
}

// Of a file that doesn't exist yet only its date is known, which is now.
void CAcquireWizard::ShowExample()
{
    QString pattern = m_name->Get();
    pattern.replace(GetFieldPlaceholder(MDSF_FILE_CREATED), GetToday()).replace(u'*', u'-');
    const QString extension = orv::PlugInManager::GetInstance().GetExtensionForFormat(m_format->GetFormat());
    m_example->setText(
        ExpandNameTemplate({.pattern = pattern}, u"/scan."_s + extension, extension, m_number->value(), nullptr));
}

bool CAcquireWizard::TakeMode()
{
    EnableModes();
    m_settings.filename = m_name->Get();
    m_settings.sequence = m_number->value();
    m_options = m_format->GetOptions();
    const QString subfolder = ReplaceBadNameCharacters(m_subfolder->currentText().trimmed());
    m_folder = subfolder.isEmpty() || subfolder == u"." || subfolder == u".."
        ? m_folderField->Get()
        : orv::PathCombine(m_folderField->Get(), subfolder);
    if (!AwaitTarget(this, windowTitle(), m_folder))
        return false;
    bool isWritable = false;
    // The person has gone back and wants no document any more: its pages are pictures like others now.
    const QString freed = m_settings.IsOneFile() ? QString() : std::exchange(m_settings.pagesFolder, {});
    static_cast<void>(CMirellMarqueeProgressDialog::Run(
        this, {.title = windowTitle(), .text = Str(265132, "Looking at the folder…"), .work = [&](auto&) {
                   if (!freed.isEmpty())
                       m_host.GetDataManager()->GetEntryForPath(freed)->SetExclusionState(false);
                   static_cast<void>(orv::DeleteEmptyFolder(std::exchange(m_madeFolder, {})));
                   if (!orv::IsFolder(m_folder))
                       m_madeFolder = m_folder;
                   isWritable = orv::CreateFolders(m_folder) && orv::IsFolderWritable(m_folder);
                   return true;
               }}));
    if (!freed.isEmpty())
        AddToCatalog(m_pages->GetEntries());
    if (!isWritable) {
        MirellMessageBox(this,
            Str(63, "Files can't be saved in the folder “%1”. Choose another folder.")
                .arg(orv::ToDisplayName(m_folder)));
        return false;
    }
    orv::RegKey(orv::RegRoot::User, SettingsKey()).SetDWORD(u"TwainNewFolderMode"_s, IsDateFolderName(subfolder));
    if (!IsDateFolderName(subfolder)) {
        m_subfolder->removeItem(0); // the day
        orv::SaveComboHistoryToRegistry(
            *m_subfolder, subfolder, SettingsKey(), u"TwainNewFolder"_s, {.mostEntries = 15});
        m_subfolder->insertItem(0, GetToday());
    }
    m_settings.Save();
    return true;
}

// ---- Scanning and arranging

void CAcquireWizard::AddOrganizePage()
{
    m_organize = AddPage(new CAskingPage(Str(887, "Scan and arrange pages"),
        {.isComplete = [this] { return m_pages && m_pages->GetItemCount() > 0 && !m_panel->IsScanning(); },
            .onShown = [this] { OpenScanner(); },
            .onNext = [this] { return FinishPages(); }}));
    m_panelPlace = new QWidget;
    auto* const place = new QVBoxLayout(m_panelPlace);
    place->setContentsMargins({});
    m_organize->Body()->addWidget(m_panelPlace, 1);

    auto* const row = new QHBoxLayout;
    m_pages = new CTwainFileList(m_host, this);
    m_pages->GetListCtrl()->setFixedHeight(PagesHeight);
    m_pages->GetListCtrl()->setAccessibleName(Str(265133, "Scanned pages"));
    row->addWidget(m_pages->GetListCtrl(), 1);
    auto* const buttons = new QVBoxLayout;
    m_earlier = PushButton(Str(265134, "Earlier"));
    m_later = PushButton(Str(265135, "Later"));
    m_delete = PushButton(Str(122044, "Delete"));
    for (QPushButton* const button : {m_earlier, m_later, m_delete})
        buttons->addWidget(button);
    buttons->addStretch();
    row->addLayout(buttons);
    m_organize->Body()->addLayout(row);
    connect(m_earlier, &QPushButton::clicked, this, [this] { m_pages->MoveSelectionBy(-1); });
    connect(m_later, &QPushButton::clicked, this, [this] { m_pages->MoveSelectionBy(1); });
    connect(m_delete, &QPushButton::clicked, this, &CAcquireWizard::DeletePages);
    connect(m_pages, &CTwainFileList::SelectionChanged, this, &CAcquireWizard::EnablePageButtons);
    connect(m_pages, &CCollectedFileList::EntriesChanged, m_organize, &CMirellPropertyPage::Changed);
}

void CAcquireWizard::OpenScanner()
{
    const ScannerSource& source = m_sources[size_t(std::max(m_scanners->currentRow(), 0))];
    m_host.GetOptions()->Get<orv::CAcquireOptions>().Lock()->acquireTWAINSource = source.name;
    delete m_panel;
    m_panel = new CScanPanel(std::make_shared<CTwainConnection>(source));
    m_panelPlace->layout()->addWidget(m_panel);
    connect(m_panel, &CScanPanel::ScanWanted, this, &CAcquireWizard::Scan);
    connect(m_panel, &CScanPanel::StateChanged, m_organize, &CMirellPropertyPage::Changed);
    m_earlier->setVisible(m_settings.IsOneFile());
    m_later->setVisible(m_settings.IsOneFile());
    EnablePageButtons();
}

ScanTarget CAcquireWizard::GetTarget() const
{
    PlaceholderStyle style(*m_host.GetOptions()->Get<orv::CBrowserOptions>().Lock());
    style.dates = {style.dates ? style.dates->date : u"yyyy-MM-dd"_s, {}}; // the number tells them apart
    return {m_folder, m_settings.filename, m_settings.GetFormat(), m_options, style};
}

CScanStore::Decide CAcquireWizard::MakeDecide()
{
    return [this, port = m_port](const QString& path) {
        std::optional<CScanStore::IfTaken> answer;
        port.Ask([&] { answer = AskIfTaken(this, path, m_ifTaken); });
        return answer;
    };
}

std::optional<CScanStore::IfTaken> CAcquireWizard::AskIfTaken(
    QWidget* owner, const QString& path, std::optional<CScanStore::IfTaken>& forAll)
{
    if (forAll)
        return forAll;
    FileQuestion question;
    question.text = Str(122050, "There is already a file named “%1” in “%2”.")
                        .arg(orv::ToDisplayName(orv::GetFileNamePart(path)),
                            orv::ToDisplayName(orv::GetFileNamePart(orv::GetParentPath(path))));
    question.choices = {{orv::TextId(122051, "Keep both"), FileOpAnswer::KeepBoth},
        {orv::TextId(122052, "Replace"), FileOpAnswer::Replace}, {orv::TextId(122053, "Skip"), FileOpAnswer::Skip}};
    question.mayRepeat = true;
    const FileDecision decision = AskFileQuestion(owner, question);
    using enum CScanStore::IfTaken;
    const std::optional<CScanStore::IfTaken> answer = decision.answer == FileOpAnswer::KeepBoth
        ? std::optional(KeepBoth)
        : decision.answer == FileOpAnswer::Replace ? std::optional(Replace)
        : decision.answer == FileOpAnswer::Skip    ? std::optional(Skip)
                                                   : std::nullopt;
    if (decision.forAll)
        forAll = answer;
    return answer;
}

void CAcquireWizard::Scan()
{
    ScanTarget target = GetTarget();
    int number = m_settings.sequence;
    if (m_settings.IsOneFile()) {
        if (m_settings.pagesFolder.isEmpty())
            m_settings.pagesFolder = orv::PathCombine(m_folder,
                Str(265136, "Pages of %1").arg(QDateTime::currentDateTime().toString(u"yyyy-MM-dd HH-mm-ss"_s)));
        m_settings.Save(); // should the program be killed, the next scan finds them
        target = {m_settings.pagesFolder, Str(265137, "Page") + u" ###"_s, orv::FormatId("TIFF"), {}, {}};
        number = m_store ? m_store->GetNextNumber() : 1;
    }
    m_store = std::make_shared<CScanStore>(*m_host.GetDataManager(), std::move(target), number, MakeDecide());
    CDataManager& data = *m_host.GetDataManager();
    m_panel->Scan(
        [this, port = m_port, store = m_store, &data, folder = m_settings.pagesFolder](
            const orv::CDIBPtr& page) -> orv::Result<> {
            if (!folder.isEmpty() && !orv::IsFolder(folder)) // they become one document soon
                if (orv::CreateFolders(folder))
                    data.GetEntryForPath(folder)->SetExclusionState(true);
            const auto path = store->StorePage(page);
            if (!path && !folder.isEmpty())
                static_cast<void>(orv::DeleteEmptyFolder(folder)); // it was made in vain, if so
            if (!path)
                return tl::unexpected(path.error());
            if (!path->isEmpty())
                port.Post([this, path = *path] { AddScanned(path); });
            return {};
        },
        [this](const auto& error) { OnScanEnded(error); });
}

void CAcquireWizard::AddScanned(const QString& path)
{
    const DirEntryRefCountPtr entry = m_host.GetDataManager()->GetEntryForPath(path);
    m_pages->InsertEntries(m_pages->GetItemCount(), CDirRefTable({entry}));
    if (!m_settings.IsOneFile())
        AddToCatalog(CDirRefTable({entry}));
    Q_EMIT m_organize->Changed();
}

// Searches find them even if nobody opens their folder.
void CAcquireWizard::AddToCatalog(const CDirRefTable& pictures)
{
    m_host.GetBrowseAndScanManager()->StartScan(pictures, MakeScanParam(*m_host.GetOptions()));
}

void CAcquireWizard::OnScanEnded(const std::optional<orv::Error>& error)
{
    if (!m_settings.IsOneFile()) {
        m_settings.sequence = m_store->GetNextNumber();
        m_number->setValue(m_settings.sequence); // for who goes back: the old one has its picture
    }
    m_settings.Save();
    if (std::exchange(m_closesWhenStopped, false))
        return reject();
    if (error && error->code != ECANCELED) {
        const int count = m_pages->GetItemCount();
        MirellMessageBox(this,
            Explain(*error, m_sources[size_t(std::max(m_scanners->currentRow(), 0))].name)
                + (count > 0 ? u'\n' + Str(265138, "The pages scanned so far are kept.") : QString()));
    } else if (!error && !m_settings.multiScan && m_pages->GetItemCount() > 0) {
        Next();
    }
}

void CAcquireWizard::EnablePageButtons()
{
    const CDirRefTable& chosen = m_pages->GetSelection();
    const int row = chosen.GetCount() == 1 ? m_pages->FindRow(chosen[0]) : -1;
    m_earlier->setEnabled(row > 0);
    m_later->setEnabled(row >= 0 && row < m_pages->GetItemCount() - 1);
    m_delete->setEnabled(!chosen.IsEmpty());
}

void CAcquireWizard::DeletePages()
{
    const CDirRefTable chosen = m_pages->GetSelection();
    m_pages->RemoveSelected(); // first: a page that comes meanwhile is selected
    QString failed;
    static_cast<void>(CMirellMarqueeProgressDialog::Run(
        this, {.title = windowTitle(), .text = Str(265139, "Deleting…"), .work = [&](auto&) {
                   for (const DirEntryRefCountPtr& page : chosen)
                       if (!orv::MoveToTrash(page->GetPath()) && orv::FileExists(page->GetPath()))
                           failed = page->GetDisplayName();
                   return true;
               }}));
    if (!failed.isEmpty())
        MirellMessageBox(this, Str(265140, "“%1” can't be moved to the trash. It stays in its folder.").arg(failed));
    Q_EMIT m_organize->Changed();
}

bool CAcquireWizard::FinishPages()
{
    if (m_settings.IsOneFile() && !StoreTogether())
        return false;
    if (!m_settings.IsOneFile())
        m_acquired = m_pages->GetEntries();
    const int count = m_acquired.GetCount();
    m_result->setText(count == 1
            ? Str(265141, "“%1” is in the folder “%2”.")
                  .arg(m_acquired[0]->GetDisplayName(), orv::ToDisplayName(m_folder))
            : Str(265142, "%1 new files are in the folder “%2”.").arg(count).arg(orv::ToDisplayName(m_folder)));
    return true;
}

// The pages go when the document is whole, and not before.
bool CAcquireWizard::StoreTogether()
{
    const QStringList pages = m_pages->GetPaths();
    CScanStore store(*m_host.GetDataManager(), GetTarget(), m_settings.sequence, MakeDecide());
    orv::Result<QString> stored;
    static_cast<void>(CMirellMarqueeProgressDialog::Run(
        this, {.title = windowTitle(), .text = Str(265143, "Putting the pages together…"), .work = [&](auto& progress) {
                   stored = store.StoreTogether(pages, [&](int done, int total) {
                       progress.SetPos(done, total);
                       return !progress.IsCancelled();
                   });
                   if (!stored || stored->isEmpty())
                       return false;
                   for (const QString& page : pages)
                       if (orv::IsBelowFolder(page, m_settings.pagesFolder)) // others were pictures of their own before
                           static_cast<void>(orv::DeleteFile(page));
                   static_cast<void>(orv::DeleteEmptyFolder(m_settings.pagesFolder));
                   return true;
               }}));
    if (!stored || stored->isEmpty()) { // "Cancel" may have come too late
        if (!stored && stored.error().code != ECANCELED)
            MirellMessageBox(this,
                Str(265144, "The pages couldn't be put together. They are kept in the folder “%1”.")
                        .arg(orv::ToDisplayName(m_settings.pagesFolder))
                    + u'\n' + Explain(stored.error(), {}));
        return false;
    }
    m_settings.sequence = store.GetNextNumber();
    m_acquired = CDirRefTable({m_host.GetDataManager()->GetEntryForPath(*stored)});
    AddToCatalog(m_acquired);
    return true;
}

void CAcquireWizard::reject()
{
    if (m_panel && m_panel->IsScanning()) { // it closes as soon as the scanner has stopped
        m_closesWhenStopped = true;
        return m_panel->Stop();
    }
    if (AreDialogsDismissed()) // the next scan takes what isn't in a document yet into the catalog, as after a kill
        return CMirellWizard::reject();
    // Without a folder of their own they were scanned as single pictures, and stay so.
    const bool isUnfinished = m_acquired.IsEmpty() && !m_settings.pagesFolder.isEmpty();
    const int waiting = isUnfinished && m_pages ? m_pages->GetItemCount() : 0;
    if (waiting > 0) {
        const MessageAnswer answer = MirellMessageBox(this,
            waiting == 1 ? Str(265152, "One page isn't in a document yet. Keep it as a picture?")
                         : Str(265145, "%1 pages aren't in a document yet. Keep them as single pictures?").arg(waiting),
            MessageButtons::YesNoCancel, MessageIcon::Question,
            {.action = Str(265146, "Keep"), .refusal = Str(122044, "Delete")});
        if (answer == MessageAnswer::Cancel || answer == MessageAnswer::None)
            return;
        const QString folder = std::exchange(m_settings.pagesFolder, {});
        const bool isUnwanted = answer == MessageAnswer::No;
        bool stays = false;
        static_cast<void>(CMirellMarqueeProgressDialog::Run(
            this, {.title = windowTitle(), .text = Str(283, "Stopping…"), .work = [&](auto&) {
                       stays = !(isUnwanted && orv::MoveToTrash(folder)) && orv::FileExists(folder);
                       if (stays)
                           m_host.GetDataManager()->GetEntryForPath(folder)->SetExclusionState(false);
                       return true;
                   }}));
        if (stays && isUnwanted)
            MirellMessageBox(this,
                Str(265140, "“%1” can't be moved to the trash. It stays in its folder.")
                    .arg(orv::ToDisplayName(orv::GetFileNamePart(folder))));
        if (stays)
            AddToCatalog(m_pages->GetEntries());
    }
    CMirellWizard::reject();
}

// ---- The end

void CAcquireWizard::AddFinishPage()
{
    m_finish = AddPage(new CAskingPage(Str(265147, "Done"),
        {.onNext =
                [this] {
                    m_host.GetOptions()->Get<orv::CAcquireOptions>().Lock()->acquireBrowseImages = m_shows->isChecked();
                    return true;
                },
            .isLast = true}));
    m_finish->SetWatermark(u"check-circle"_s);
    m_result = Fact();
    m_shows = new QCheckBox(Str(263099, "Show the new pictures"));
    m_shows->setChecked(m_host.GetOptions()->Get<orv::CAcquireOptions>()->acquireBrowseImages);
    m_finish->Body()->addWidget(m_result);
    m_finish->Body()->addWidget(m_shows);
    m_finish->Body()->addStretch();
}

bool CAcquireWizard::ShowsAcquired() const
{
    return m_shows->isChecked();
}
