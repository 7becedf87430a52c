#include "Products/Mirell/Maintenance/Wizard/CCheckWizard.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/CAskingPage.h"
#include "Common/ThemeLib/Wizard/CResultPage.h"
#include "Common/ThemeLib/Wizard/CWorkPage.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QPlainTextEdit>

using namespace orv;
using Request = CDatabaseRequestManager;

CCheckWizard::CCheckWizard(QWidget* owner, CDataManager& dataManager)
    : CMirellWizard(owner, Str(11463, "Check and optimise catalog"), {620, 440})
    , m_dataManager(dataManager)
    , m_database(*dataManager.GetDatabase())
{
    AddChoicePage();
    AddSearchPage();
    AddMissingPage();
    AddWorkPage();
    AddFinishPage();
}

void CCheckWizard::AddChoicePage()
{
    auto* const page = AddPage(new CAskingPage(
        Str(6084, "What to do"), {.isComplete = [this] { return m_finds->isChecked() || m_optimises->isChecked(); }}));
    m_finds = new QCheckBox(Str(281030, "Find files that are missing"));
    m_optimises = new QCheckBox(Str(281031, "Make the catalog smaller and faster"));
    for (const auto& [check, note] : {std::pair(m_finds, Str(281032, "Deleted files may still have a record in the")),
             {m_optimises, Str(281033, "Deleted records leave gaps. This may take some")}}) {
        check->setChecked(true);
        page->Body()->addWidget(check, 0, Qt::AlignLeft);
        auto* const text = Note(note);
        text->setContentsMargins(21, 0, 0, Look::RowGap); // in line with the name above
        page->Body()->addWidget(text);
        connect(check, &QCheckBox::toggled, page, &CMirellPropertyPage::Changed);
    }
    page->Body()->addStretch();
}

void CCheckWizard::AddSearchPage()
{
    auto* const page = AddPage(new CWorkPage(Str(6152, "Find missing files"),
        {Str(281038, "Look for files that were moved or renamed"), Str(6152, "Find missing files")}));
    page->SetWanted([this] { return m_finds->isChecked(); });
    page->SetWork([this](CWorkPage::Host& host) {
        const auto report = [&](int step) {
            return [&, step](double part) {
                m_wasCancelled = !host.OnProgress(step, part);
                return !m_wasCancelled;
            };
        };
        if (auto moved = FollowMovedFiles(m_dataManager, report(0))) {
            m_moved = std::move(*moved);
            m_missing = FindMissingFiles(m_database, report(1));
        }
    });
}

void CCheckWizard::AddMissingPage()
{
    auto* const page = AddPage(new CAskingPage(Str(6152, "Find missing files"),
        {.isWanted = [this] { return m_finds->isChecked() && m_missing && !m_missing->paths.isEmpty(); },
            .onShown =
                [this] {
                    QStringList shown;
                    for (const QString& path : m_missing->paths)
                        shown << ToDisplayName(path);
                    m_count->setText(shown.size() == 1 ? Str(281040, "The catalog knows one file or folder that")
                                                       : Str(281034, "The catalog knows %1 files and folders that")
                                                             .arg(FormatNumberForLocale(shown.size())));
                    m_files->setPlainText(shown.join(u'\n'));
                    m_unread->setText(DescribeUnread(m_moved));
                    BreakLongWords(*m_unread);
                    m_unread->setHidden(m_moved.unread.isEmpty());
                },
            .onNext =
                [this] {
                    m_removes = m_isAgreed->isChecked();
                    return true;
                }}));
    m_count = Fact();
    m_files = MakeFileList();
    m_unread = Fact();
    m_isAgreed = new QCheckBox(Str(281035, "Remove them from the catalog, with their ratings"));
    page->Body()->addWidget(m_count);
    page->Body()->addWidget(m_files, 1);
    page->Body()->addWidget(m_unread);
    page->Body()->addWidget(m_isAgreed, 0, Qt::AlignLeft);
}

void CCheckWizard::AddWorkPage()
{
    auto* const page = AddPage(new CWorkPage(Str(6190, "Checking the catalog"),
        {Str(6148, "Remove missing files from the catalog"), Str(6292, "Optimise the search words"),
            Str(6150, "Optimise the tables")}));
    page->SetWork([this](CWorkPage::Host& host) {
        enum { Remove, Words, Tables };
        const auto report = [&](int step) {
            return Request::Report([&host, step, this](const QString&, int percent) {
                m_wasCancelled = !host.OnProgress(step, percent / 100.0);
                return !m_wasCancelled;
            });
        };
        m_isDone = !m_finds->isChecked() || m_missing;
        if (m_isDone && m_finds->isChecked() && m_removes) {
            const auto removing = [&](double part) {
                m_wasCancelled = !host.OnProgress(Remove, part);
                return !m_wasCancelled;
            };
            // The person was told which folders can't be read, and may have changed that meanwhile.
            const auto moved = m_moved.unread.isEmpty() ? MovedFiles() : FollowMovedFiles(m_dataManager, removing);
            m_moved.count += moved ? moved->count : 0;
            m_missing = moved ? FindStillMissing(m_database, *m_missing, removing) : std::nullopt;
            m_isDone = m_missing.has_value();
            if (m_isDone && !m_missing->paths.isEmpty())
                m_isDone = m_hasRemoved
                    = m_database.Do(Request::RemoveOrphans, m_missing->folderItemIDs, m_missing->assetIDs);
        }
        constexpr uint32_t all = OptimizeFlag::Reindex | OptimizeFlag::Pack | OptimizeFlag::Compact;
        if (m_isDone && m_optimises->isChecked())
            m_isDone = m_database.Do(Request::OptimizeWordTable, report(Words))
                && m_database.Do(Request::OptimizeDB, all, report(Tables));
    });
}

void CCheckWizard::AddFinishPage()
{
    AddPage(new CResultPage(Str(6190, "Checking the catalog"), [this] {
        CResultPage::Result result{.heading
            = m_isDone ? Str(6110, "The catalog has been checked") : Str(6159, "The catalog wasn't checked completely"),
            .restarts = m_hasRemoved};
        if (m_moved.count > 0)
            result.details << (m_moved.count == 1 ? Str(281042, "One missing file was found in another folder or")
                                                  : Str(281039, "%1 missing files were found in another folder or")
                                                        .arg(FormatNumberForLocale(m_moved.count)));
        if (m_hasRemoved)
            result.details << (m_missing->paths.size() == 1
                    ? Str(281041, "One file or folder was removed from the catalog.")
                    : Str(281036, "%1 files and folders were removed from the catalog.")
                          .arg(FormatNumberForLocale(m_missing->paths.size())));
        else if (m_isDone && m_finds->isChecked() && m_missing->paths.isEmpty())
            result.details << Str(281037, "No file is missing.");
        if (!m_isDone && !m_wasCancelled)
            result.details << Str(6164, "At least one step failed. Check that there is");
        return result;
    }));
}
