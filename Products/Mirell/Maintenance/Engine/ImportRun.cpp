#include "Common/Catalog/Browse/CStagedCatalog.h"
#include "Common/Catalog/Convert/ConvertCatalog.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Tables/CatalogRepair.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/XBase/Code4.h"
#include "Products/Mirell/Maintenance/Engine/ExchangeRun.h"

#include <QTemporaryDir>

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;
using Request = CDatabaseRequestManager;
using enum CatalogResult;

namespace {

constexpr int TableCount = 60; // about

// Who takes an export along often forgets its folder, or pulls out the stick too early.
QString DescribeIncomplete(const QString& folder)
{
    return Str(281093, "“%1” isn't there or isn't whole. An exported catalog is a file and a folder of the same name:")
        .arg(orv::ToDisplayName(folder));
}

QString DescribeFailure(CatalogResult result)
{
    switch (result) {
    case CatalogTooOld:
    case CatalogTooNew:
        return Str(6089, "This catalog was made by another version and can't");
    case BadExchangeFile:
        return Str(6281, "This file isn't a catalog export of this version");
    case IsPhotoDisc:
        return Str(11505, "A catalog on a photo disc can't be imported.");
    case CatalogNotFound:
    case TableMissing:
    case TableDamaged:
        return Str(6168, "This folder doesn't contain a complete catalog.");
    default:
        return Str(6164, "At least one step failed. Check that there is");
    }
}

class CImport {
public:
    CImport(CDatabaseAccess& database, const ImportChoice& choice, const AskForDisks& ask, const StepProgress& progress)
        : m_database(database)
        , m_choice(choice)
        , m_ask(ask)
        , m_progress(progress)
    {
    }

    ExchangeReport Run()
    {
        m_report.failure = Work();
        m_report.wasCancelled = m_isCancelled && !m_report.isDone;
        if (m_report.wasCancelled)
            m_report.failure.clear();
        return m_report;
    }

private:
    enum Step { Read, Copy, Merge, Optimise, Exchange };

    bool Tell(Step step, double part)
    {
        m_isCancelled = m_isCancelled || !m_progress(step, part);
        return !m_isCancelled;
    }

    // Below the new catalog: there is room, and it goes with that when the program is killed.
    [[nodiscard]] QString GetConvertedPath() const
    {
        return orv::PathCombine(m_staged.GetPath(), u"Earlier version"_s);
    }

    CatalogResult ConvertSource(const OldFormat& format)
    {
        constexpr int firstWithReliableDevelopment = 7;
        if (format.minor < firstWithReliableDevelopment)
            m_what.flags |= MergeFlag::WithoutDevelopment;
        m_what.source = GetConvertedPath();
        ConversionReport report;
        CATALOG_TRY(ConvertCatalog(
            format, m_choice.source, m_what.source, [&](double part) { return Tell(Read, part); }, report));
        if (!report.lostTables.isEmpty())
            m_report.notes << Str(281080, "The old catalog has lost these tables, or they are damaged: %1.")
                                  .arg(report.lostTables.join(u", "_s));
        if (report.leftOut > 0)
            m_report.notes << Str(
                281081, "%L1 entries belonged to something that the old catalog doesn't have any more.")
                                  .arg(report.leftOut);
        return Success;
    }

    // Catalogs may lack tables that are made when they are opened. One on a disc is copied for that.
    CatalogResult ReadSource(std::vector<CDBFolderRootRec>& roots)
    {
        constexpr uint32_t unused
            = MergeFlag::UnusedCategories | MergeFlag::UnusedKeywords | MergeFlag::UnusedCollections;
        m_what = {
            .source = m_choice.source, .flags = m_choice.takesUnused ? unused : 0, .userFolders = GetUserFolderPaths()};
        if (CDBTableManager::IsPhotoDiscCatalog(m_choice.source))
            return IsPhotoDisc;
        if (const OldFormat* const format = FindOldFormat(m_choice.source))
            CATALOG_TRY(ConvertSource(*format));
        else if (!FindCutTables(m_choice.source).empty())
            return TableDamaged; // half copied: what it has lost would replace what ours says
        const CatalogResult read = CDBMaintenanceInterface::GetImportLocalFolderRootList(m_what.source, roots);
        if (read != TableMissing)
            return read;
        m_source.emplace(orv::PathCombine(orv::GetKnownFolder(orv::KnownFolder::Temporary), u"import-XXXXXX"_s));
        m_what.source = m_source->path();
        if (!orv::CopyFilesOf(m_choice.source, m_what.source))
            return SystemError;
        CDBConnection whole;
        CATALOG_TRY(whole.Connect(m_what.source, CatalogAccess::Exclusive));
        CATALOG_TRY(whole.Disconnect());
        return CDBMaintenanceInterface::GetImportLocalFolderRootList(m_what.source, roots);
    }

    CatalogResult CopyCatalog(const QString& target)
    {
        return m_database.Insist(Request::BackupCatalog, int32_t{BackupFlag::AllThumbnails}, target,
            [&](const std::vector<CDBMaintenanceInterface::CatalogFile>& files) {
                uint64_t total = 1, done = 0;
                for (const auto& file : files)
                    total += file.size;
                for (const auto& file : files) {
                    const auto copied = orv::CopyFile(file.path,
                        orv::PathCombine(target, orv::GetFileNamePart(file.path)), orv::IfThere::Replace,
                        [&](uint64_t bytes) { return Tell(Copy, double(done + bytes) / double(total)); });
                    if (!copied)
                        return copied.error().code == ECANCELED ? Cancelled : SystemError;
                    done += file.size;
                }
                return Success;
            });
    }

    // Empty, or why it wasn't done.
    QString Work()
    {
        if (const auto begun = m_staged.Begin(); !begun)
            return Str(280016, "A catalog can't be made in “%1”.")
                .arg(orv::ToDisplayName(orv::GetParentPath(m_database.GetPath())));
        std::vector<CDBFolderRootRec> roots, ours;
        if (const CatalogResult read = ReadSource(roots); !Succeeded(read))
            return read == TableDamaged ? DescribeIncomplete(m_choice.source) : DescribeFailure(read);
        std::vector<OldDisk> disks;
        if (m_database.Do(Request::GetLocalFolderRootRecs, ours))
            disks = FindOldDisks(roots, ours);
        if (!FindTheirPlaces(disks, m_ask)) {
            m_isCancelled = true;
            return {};
        }
        for (const OldDisk& disk : disks)
            if (!disk.newPlace.isEmpty())
                m_what.disks[disk.identity] = disk.newPlace;

        const QString noSpace = Str(281001, "There isn't enough free space beside the catalog");
        uint64_t before = 0, catalog = 0, thumbnails = 0;
        const auto space = orv::GetDiskSpace(m_staged.GetPath());
        if (!m_database.Do(Request::GetChangeCount, before)
            || !m_database.Do(Request::GetBackupSize, int32_t{BackupFlag::AllThumbnails}, catalog, thumbnails))
            return DescribeFailure(SystemError);
        if (space && space->free < catalog + thumbnails)
            return noSpace;
        if (const CatalogResult copied = CopyCatalog(m_staged.GetPath()); copied != Done)
            return DescribeFailure(copied);
        if (QString failure = ImportIntoCopy(); !failure.isEmpty() || m_isCancelled)
            return failure;

        const auto old = m_staged.TakePlace({.isUpToDate = [&](CDatabaseAccess& present) {
            uint64_t now = 0;
            return present.Do(Request::GetChangeCount, now) && now == before;
        }});
        if (!old)
            return old.error().code == ESTALE ? Str(281002, "Another program has changed the catalog meanwhile.")
                                              : Str(11493, "The catalog couldn't be replaced. Close other");
        m_report.isDone = true;
        CDBConnection opened;
        if (Succeeded(opened.Connect(m_database.GetPath(), CatalogAccess::Shared)))
            DropReplacedCatalog(*old, m_database.GetPath());
        return {};
    }

    QString ImportIntoCopy()
    {
        QStringList before, after;
        if (const CatalogResult checked = m_staged.Check(before, [&](const std::string&) { return Tell(Merge, 0); });
            !Succeeded(checked))
            return DescribeFailure(checked);
        if (m_choice.readsAgain)
            m_what.flags |= MergeFlag::ReScan;
        CDatabaseAccess copy(m_staged.GetPath());
        const auto report = [&](Step step) {
            return [this, step](const QString&, int percent) { return Tell(step, percent / 100.0); };
        };
        CatalogResult result = copy.Ask(Request::ImportCatalog, m_what, Request::Report(report(Merge)));
        if (result == Done && m_choice.optimises)
            result = copy.Ask(Request::OptimizeDB, OptimizeFlag::Reindex | OptimizeFlag::Pack | OptimizeFlag::Compact,
                Request::Report(report(Optimise)));
        static_cast<void>(copy.Ask(Request::CloseCatalog));
        static_cast<void>(orv::DeleteFolderTree(GetConvertedPath()));
        if (result != Done)
            return DescribeFailure(result);
        int checked = 0;
        if (!Succeeded(m_staged.Check(after,
                [&](const std::string&) { return Tell(Exchange, std::min(1.0, double(++checked) / TableCount)); })))
            return DescribeFailure(EngineError);
        after.removeIf([&](const QString& fault) { return before.contains(fault); });
        for (const QString& fault : after)
            qWarning("new in the catalog after an import: %s", qPrintable(fault));
        return after.isEmpty() ? QString() : DescribeFailure(EngineError);
    }

    CDatabaseAccess& m_database;
    const ImportChoice& m_choice;
    const AskForDisks& m_ask;
    const StepProgress& m_progress;
    CatalogImport m_what;
    std::optional<QTemporaryDir> m_source;
    CStagedCatalog m_staged{m_database.GetPath()};
    bool m_isCancelled = false;
    ExchangeReport m_report;
};

} // namespace

QString CheckImportSource(const QString& source, const QString& openCatalog)
{
    if (orv::FileExists(source) && !orv::IsFolder(source))
        return {};
    if (orv::PathHasExtension(source, u"txt"_s))
        return Str(281094, "There is no file “%1”. Choose another one.").arg(orv::ToDisplayName(source));
    if (orv::IsSameFile(source, openCatalog))
        return Str(6087, "This folder belongs to the open catalog. Choose");
    if (FindOldFormat(source))
        return {};
    for (const QString& table : {u"Config"_s, u"Asset"_s})
        if (!xbase::Code4::survey(orv::ToFileBytes(orv::PathCombine(source, table))).isTable)
            return DescribeIncomplete(source);
    return {};
}

ExchangeReport RunImport(
    CDatabaseAccess& database, const ImportChoice& choice, const AskForDisks& ask, const StepProgress& progress)
{
    return CImport(database, choice, ask, progress).Run();
}
