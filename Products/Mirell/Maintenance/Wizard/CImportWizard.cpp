#include "Products/Mirell/Maintenance/Wizard/CImportWizard.h"

#include "Common/Catalog/Convert/FindOldCatalogs.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/CResultPage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/Wizard/CMapImportedDrivesDlg.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Indexing/Wizard/ImportedPictures.h"
#include "Products/Mirell/Maintenance/Wizard/ExchangeFolder.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int LabelWidth = 100, HelpTopic = 4100;

} // namespace

CImportWizard::CImportWizard(QWidget* owner, CDatabaseAccess& database)
    : CMirellWizard(owner, Str(11462, "Import catalog"), {620, 440})
    , m_database(database)
{
    AddSourcePage();
    AddWorkPage();
    AddFinishPage();
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    AddSideButton(help);
}

void CImportWizard::AddSourcePage()
{
    auto* const page = AddPage(new CAskingPage(Str(6083, "What to import"),
        {.isComplete = [this] { return !m_file->text().trimmed().isEmpty(); },
            .onNext = [this] { return CheckSource(); }}));
    page->SetAction(Str(6069, "Import"));
    auto* const text = Note(Str(281020, "Choose the file of an exported catalog (.dbin) or"));
    text->setWordWrap(true);
    page->Body()->addWidget(text);
    CFormPage* const form = m_source = new CFormPage(LabelWidth);
    m_file = new QLineEdit;
    auto* const browse = PushButton(Str(280029, "Browse…"));
    form->AddRow(Str(281021, "File"), WithButton(m_file, browse));
    page->Body()->addWidget(form);
    auto* const options = new CFormPage(LabelWidth);
    m_takesUnused
        = options->AddCheck(Str(281092, "Also smart collections, keywords and categories without pictures"), true);
    m_optimises = options->AddCheck(Str(281022, "Optimise the catalog afterwards"), true);
    m_readsAgain = options->AddCheck(Str(281090, "Read its pictures again afterwards"));
    m_readsAgain->setToolTip(Str(281091,
        "Goes on in the background when MirellDesk has started again. For an old catalog, "
        "whose thumbnails are small and which knows less of each picture."));
    page->Body()->addWidget(options);
    auto* const warning = Note(Str(281023, "Files that both catalogs know get the ratings and"));
    warning->setWordWrap(true);
    page->Body()->addWidget(warning);
    page->Body()->addStretch();
    connect(m_file, &QLineEdit::textChanged, page, &CMirellPropertyPage::Changed);
    connect(browse, &QPushButton::clicked, this, &CImportWizard::Browse);
    m_search.Run([this, port = m_port](const std::stop_token&) {
        port.Post([this, found = FindOldCatalogs()] { OfferOldCatalogs(found); });
    });
}

void CImportWizard::OfferOldCatalogs(const QStringList& folders)
{
    if (folders.isEmpty())
        return;
    auto* const list = new QComboBox;
    for (const QString& folder : folders)
        list->addItem(ToDisplayName(folder), folder);
    list->setCurrentIndex(-1);
    list->setPlaceholderText(Str(281082, "Found on this computer"));
    list->setAccessibleName(list->placeholderText());
    m_source->AddRow(Str(281083, "Earlier version"), list);
    connect(list, &QComboBox::activated, this,
        [this, list] { m_file->setText(ToDisplayName(list->currentData().toString())); });
}

void CImportWizard::Browse()
{
    const QString chosen = BrowseForFile(this,
        {.title = Str(6154, "Choose the catalog to import"),
            .kinds = Str(281024, "Exported catalogs") + u" (*.dbin *.txt Config.dbf)"_s,
            .path = FromTypedPath(m_file->text().trimmed()),
            .folder = GetExchangeFolder(m_database.GetPath())});
    if (!chosen.isEmpty())
        m_file->setText(ToDisplayName(chosen));
}

QString CImportWizard::GetSource() const
{
    const QString file = FromTypedPath(ExpandHome(m_file->text().trimmed()));
    if (PathHasExtension(file, u"dbf"_s)) // a table: earlier versions had no other file
        return GetParentPath(file);
    return PathHasExtension(file, u"dbin"_s) ? ReplaceFileExtension(file, {}) : file;
}

bool CImportWizard::CheckSource()
{
    m_choice = {.source = GetSource(),
        .takesUnused = m_takesUnused->isChecked(),
        .optimises = m_optimises->isChecked(),
        .readsAgain = m_readsAgain->isChecked()};
    if (!AwaitDisk(this, windowTitle(), m_choice.source))
        return false;
    const QString why = CheckImportSource(m_choice.source, m_database.GetPath());
    if (!why.isEmpty())
        MirellMessageBox(this, why);
    return why.isEmpty();
}

void CImportWizard::AddWorkPage()
{
    auto* const page = AddPage(new CWorkPage(Str(6189, "Importing the catalog"),
        {Str(281084, "Read the other catalog"), Str(281025, "Copy the catalog"), Str(6104, "Import the catalog"),
            Str(6114, "Optimise the catalog"), Str(6219, "Replace the catalog")}));
    page->SetWork([this](CWorkPage::Host& host) {
        RememberExchangeFolder(GetParentPath(m_choice.source));
        const auto ask = [&](std::vector<OldDisk>& disks) {
            bool isAccepted = false;
            host.Port().Ask([&] { isAccepted = CMapImportedDrivesDlg(this, disks).exec() == QDialog::Accepted; });
            return isAccepted;
        };
        m_report = RunImport(
            m_database, m_choice, ask, [&host](int step, double part) { return host.OnProgress(step, part); });
        if (m_report.isDone && m_choice.readsAgain)
            ReadImportedPicturesAgain(m_database.GetPath());
    });
}

void CImportWizard::AddFinishPage()
{
    AddPage(new CResultPage(Str(6189, "Importing the catalog"), [this] {
        return m_report.isDone ? CResultPage::Result{.heading = Str(6109, "The catalog has been imported"),
                   .details = m_report.notes,
                   .restarts = true}
                               : CResultPage::Result{.heading = Str(6158, "The catalog wasn't imported"),
                                   .details = {m_report.failure, Str(280080, "Your catalog is as it was.")}};
    }));
}
