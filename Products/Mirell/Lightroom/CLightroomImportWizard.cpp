#include "Products/Mirell/Lightroom/CLightroomImportWizard.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/CResultPage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/Wizard/CMapImportedDrivesDlg.h"
#include "Products/Mirell/Chrome/Help.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int LabelWidth = 100, HelpTopic = 102220;

QLabel* Text(const QString& text)
{
    auto* const label = Note(text);
    label->setWordWrap(true);
    return label;
}

QString FindUsualCatalog()
{
    const QString path = PathCombine(GetKnownFolder(KnownFolder::Pictures), u"Lightroom/Lightroom Catalog.lrcat"_s);
    return FileExists(path) ? path : QString();
}

} // namespace

CLightroomImportWizard::CLightroomImportWizard(QWidget* owner, CDataManager& data)
    : CMirellWizard(owner, Str(11535, "Import from Lightroom"), {620, 440})
    , m_data(data)
{
    AddIntroPage();
    AddOptionsPage();
    AddConfirmPage();
    AddProgressPage();
    AddResultPage();
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    AddSideButton(help);
}

void CLightroomImportWizard::AddIntroPage()
{
    auto* const page = AddPage(new CAskingPage(Str(284010, "Welcome"), {}));
    page->SetWatermark(u"collection"_s);
    page->Body()->addWidget(Heading(Str(11535, "Import from Lightroom")));
    page->Body()->addWidget(Text(Str(11538, "This wizard adds the collections, keywords,")));
    page->Body()->addStretch();
}

void CLightroomImportWizard::AddOptionsPage()
{
    auto* const page = AddPage(new CAskingPage(Str(11536, "What to import"),
        {.isComplete = [this] { return !m_path->text().trimmed().isEmpty(); },
            .onNext = [this] { return CheckOptions(); }}));
    page->Body()->addWidget(Text(Str(11537, "Choose the catalog and the information to import.")));
    auto* const form = new CFormPage(LabelWidth);
    m_path = new QLineEdit(ToDisplayName(FindUsualCatalog()));
    auto* const browse = PushButton(Str(280029, "Browse…"));
    form->AddRow(Str(284011, "Catalog"), WithButton(m_path, browse));
    m_ratings = form->AddCheck(Str(284012, "Ratings"), true);
    m_labels = form->AddCheck(Str(284013, "Colour labels"), true);
    m_collections = form->AddCheck(Str(284014, "Collections"), true);
    m_keywords = form->AddCheck(Str(284015, "Keywords"), true);
    page->Body()->addWidget(form);
    page->Body()->addStretch();
    connect(m_path, &QLineEdit::textChanged, page, &CMirellPropertyPage::Changed);
    connect(browse, &QPushButton::clicked, this, &CLightroomImportWizard::Browse);
}

void CLightroomImportWizard::Browse()
{
    const QString chosen = BrowseForFile(this,
        {.title = Str(284016, "Choose the Lightroom catalog"),
            .kinds = Str(284017, "Lightroom catalogs") + u" (*.lrcat *.LRCAT)"_s,
            .path = GetPath(),
            .folder = GetKnownFolder(KnownFolder::Pictures)});
    if (!chosen.isEmpty())
        m_path->setText(ToDisplayName(chosen));
}

QString CLightroomImportWizard::GetPath() const
{
    return FromTypedPath(ExpandHome(m_path->text().trimmed()));
}

bool CLightroomImportWizard::CheckOptions()
{
    const auto info = GetFileInfo(GetPath());
    if (info && info->kind == FileKind::File)
        return true;
    MirellMessageBox(this, Str(284018, "There is no file “%1”. Choose the Lightroom").arg(m_path->text().trimmed()));
    return false;
}

void CLightroomImportWizard::AddConfirmPage()
{
    auto* const page = AddPage(new CAskingPage(Str(11539, "Ready to import"), {.onShown = [this] {
        QStringList lines{ToDisplayName(GetPath()), {}};
        for (const QCheckBox* const check : {m_ratings, m_labels, m_collections, m_keywords})
            if (check->isChecked())
                lines << u"• "_s + check->text();
        if (m_ratings->isChecked() || m_labels->isChecked())
            lines << QString() << Str(284019, "Pictures without a rating or label in Lightroom");
        m_summary->setText(lines.join(u'\n'));
    }}));
    page->SetAction(Str(6069, "Import"));
    page->Body()->addWidget(Text(Str(11540, "Check your choices, then start the import.")));
    m_summary = Fact();
    page->Body()->addWidget(m_summary);
    page->Body()->addStretch();
}

void CLightroomImportWizard::AddProgressPage()
{
    auto* const page = AddPage(new CWorkPage(Str(11542, "Importing"),
        {Str(11544, "Reading the Lightroom catalog"), Str(11545, "Adding the pictures to the catalog"),
            Str(11546, "Importing the collections, keywords, ratings")}));
    page->SetWork([this](CWorkPage::Host& host) {
        host.Port().Ask([this] {
            m_choice = {GetPath(), m_ratings->isChecked(), m_labels->isChecked(), m_collections->isChecked(),
                m_keywords->isChecked()};
        });
        m_report = RunLightroomImport(m_data, m_choice,
            {.progress
                = [&host](LightroomStep step, double part) { return host.OnProgress(static_cast<int>(step), part); },
                .askForFolders =
                    [&](std::vector<OldDisk>& folders) {
                        bool isAccepted = false;
                        host.Port().Ask(
                            [&] { isAccepted = CMapImportedDrivesDlg(this, folders).exec() == QDialog::Accepted; });
                        return isAccepted;
                    }});
    });
}

void CLightroomImportWizard::AddResultPage()
{
    AddPage(new CResultPage(Str(11542, "Importing"), [this] {
        CResultPage::Result result{.heading = m_report.isDone ? Str(284020, "The import is finished")
                : m_report.wasCancelled                       ? Str(284021, "The import was cancelled")
                                                              : Str(284022, "The import couldn't be finished")};
        if (!m_report.failure.isEmpty())
            result.details << m_report.failure;
        if (m_report.found > 0)
            result.details << Str(284023, "Pictures found: %1").arg(FormatNumberForLocale(m_report.found));
        if (m_report.leftOut > 0)
            result.details << Str(284027, "Of these, in folders that are kept out of the catalog: %1")
                                  .arg(FormatNumberForLocale(m_report.leftOut));
        if (m_report.missing > 0)
            result.details << Str(284024, "Pictures that aren't here: %1").arg(FormatNumberForLocale(m_report.missing));
        if (m_report.wasCancelled)
            result.details << Str(284025, "What was imported until then stays.");
        if (!m_report.missingFolders.isEmpty())
            result.details << Str(284026, "None of their pictures was found in these folders:");
        result.files = m_report.missingFolders;
        return result;
    }));
}
