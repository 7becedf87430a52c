#include "Products/Mirell/Import/Run/CImporter.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cerrno>
#include <map>
#include <thread>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int VerifyingThreads = 3; // disks like to have several things to do
constexpr size_t MostCopied = 6, MostVerified = 64;
constexpr size_t ScannedTogether = 32;

} // namespace

CImporter::CImporter(CImportSession& session, std::function<bool()> goOn)
    : m_session(session)
    , m_goOn(std::move(goOn))
    , m_metadata(ImportMetadata::Of(session.settings, session.data.GetCatalogPath()))
    , m_history(session.data, session.source)
    , m_ledger(session.source)
    , m_planner(session, m_ledger, [this] { WaitForCopies(); })
    , m_toVerify(MostCopied)
    , m_toFinish(MostVerified)
{
}

CImporter::~CImporter() = default;

void CImporter::Run()
{
    m_session.Begin();
    if (const auto begun = m_planner.Begin(); !begun) {
        m_session.AddProblem(
            m_session.settings.destination, ExplainImportError(begun.error()), Str(263010, "Nothing was imported"));
        m_session.SetEnded();
        return;
    }
    if (const auto volume = orv::FindVolume(m_session.settings.destination))
        m_volume = volume->discId;
    if (m_session.settings.deletesOriginals)
        m_session.keptOriginals
            = FindOriginalsToKeep(m_session.items, m_session.settings.deletion, m_session.source.path);
    KeepBackupOutOfCatalog();
    const QStringList missing = FindCategories();
    m_ledger.Tidy([](const QString& path) { return orv::FileExists(path); });
    std::thread finishing;
    std::vector<std::thread> verifying;
    try {
        finishing = std::thread([this] { FinishAll(); });
        for (int i = 0; i < VerifyingThreads; ++i)
            verifying.emplace_back([this] { VerifyAll(); });
    } catch (const std::exception&) { // the system has no more threads or memory: fewer do it, too
    }
    if (!verifying.empty())
        CopyAll();
    else
        m_session.AddProblem(m_session.settings.destination,
            Str(156001, "There isn't enough memory. Close other programs and try again."),
            Str(263010, "Nothing was imported"));
    m_toVerify.Close();
    for (std::thread& thread : verifying)
        thread.join();
    m_toFinish.Close();
    if (finishing.joinable())
        finishing.join();
    if (m_described > 0) // else no picture lacks them
        TellOfMissing(missing);
    if (m_goOn())
        m_ledger.Tidy();
    m_session.SetEnded();
}

// Else each picture would be there twice. What a person has described stays in the catalog, so only a folder in which
// there is nothing yet is left out.
void CImporter::KeepBackupOutOfCatalog() const
{
    const ImportSettings& settings = m_session.settings;
    if (!settings.keepsBackup || !m_session.data.GetDatabase() || orv::CFolderReader(settings.backup).Next())
        return;
    if (!m_session.data.GetEntryForPath(settings.backup)->SetExclusionState(true))
        qWarning("the second copies will be in the catalog, too");
}

// Gives the names of those of another catalog that aren't in this one. Deleted ones go without a word: nobody can
// untick them, and each picture would be told to lack them.
QStringList CImporter::FindCategories()
{
    if (m_metadata.categories.empty() || !m_session.data.GetDatabase())
        return {};
    const CCatalogAnswers answers;
    const CatalogBranches all = ReadBranches(m_session.data, CatalogKind::Category);
    if (!answers.AreComplete())
        return {};
    const QStringList missing = m_metadata.FindCategories(all);
    std::erase_if(m_metadata.categories, [](const auto& category) { return category.path.isEmpty(); });
    return missing;
}

void CImporter::TellOfMissing(const QStringList& categories)
{
    for (const QString& path : categories)
        m_session.AddProblem(path.isEmpty() ? Str(18217, "Categories") : path,
            Str(263008, "The category belongs to another catalog. Choose the import's categories again."),
            Str(263012, "Imported, but not everything was written"));
}

void CImporter::Fail(const ImportItem& item, const orv::Error& error)
{
    qWarning("%s wasn't imported: %s", qUtf8Printable(item.path), error.message.c_str());
    if (error.code == ECANCELED) // it counts with those that haven't had their turn
        return;
    m_session.AddProblem(item.path, ExplainImportError(error),
        error.code == ENOENT ? Str(263019, "Not imported") : Str(263011, "Not imported, still there"));
    m_session.AddFileDone();
}

// ---- Copying

void CImporter::CopyAll()
{
    for (const CImportPlanner::Shot& shot : CImportPlanner::FindShots(m_session.items)) {
        m_session.WaitWhilePaused();
        if (!MayGoOn())
            return;
        m_session.SetCurrent(shot.front()->entry);
        auto planned = m_planner.Plan(shot);
        if (!planned) {
            for (const ImportItem* item : shot)
                Fail(*item, planned.error());
            continue;
        }
        NotePlan(*planned);
        for (PlannedItem& item : *planned) {
            if (!MayGoOn())
                return;
            CopyItem(std::move(item));
        }
    }
}

// So that the next import gives the rest of a shot the name that its first file got.
void CImporter::NotePlan(const std::vector<PlannedItem>& planned)
{
    if (planned.size() == 1 && planned.front().moves.size() == 1)
        return;
    for (const PlannedItem& item : planned) {
        const ImportMove& move = item.moves.back();
        const auto before = m_ledger.Find(move.file);
        if (!move.isThere && (!before || before->target != move.target))
            m_ledger.Note(move.file,
                {.size = move.file.size, .modified = move.file.modified, .target = move.target, .backup = move.backup});
    }
}

void CImporter::CopyItem(PlannedItem plan)
{
    const auto travelling = std::make_shared<Travelling>();
    travelling->plan = std::move(plan);
    for (const ImportMove& move : travelling->plan.moves) {
        auto& copy = travelling->copies.emplace_back();
        if (auto copied = Copy(move, copy); !copied)
            return Fail(*travelling->plan.item, copied.error());
    }
    travelling->place = m_copied++;
    ++m_onTheirWay;
    m_toVerify.Put(travelling);
}

orv::Result<> CImporter::CheckSpace(const ImportMove& move) const
{
    constexpr uint64_t Reserve = 16 << 20; // for the catalog and others: a disk that is really full stops everything
    const ImportSettings& settings = m_session.settings;
    const uint64_t needed = move.file.size * (m_planner.IsBackupOnSameDisk() ? 2 : 1) + Reserve;
    for (const QString& folder : {settings.destination, settings.keepsBackup ? settings.backup : QString()})
        if (const auto space = folder.isEmpty() ? std::nullopt : orv::GetDiskSpace(folder);
            space && space->free < needed)
            return orv::Failure("no room for it", ENOSPC);
    return {};
}

orv::Result<> CImporter::Copy(const ImportMove& move, std::unique_ptr<orv::CVerifiedCopy>& copy)
{
    QStringList targets; // the second copy first: a picture that is seen has everything
    if (!move.backup.isEmpty() && !move.isBackupThere)
        targets << move.backup;
    if (!move.isThere)
        targets << move.target;
    if (targets.isEmpty())
        return {};
    if (auto there = m_planner.CheckFolders(); !there) // a disk may go between two files of a shot
        return there;
    if (auto room = CheckSpace(move); !room)
        return room;
    for (const QString& target : targets)
        if (auto made = orv::CreateFolders(orv::GetParentPath(target)); !made)
            return made;

    copy = std::make_unique<orv::CVerifiedCopy>(targets);
    if (auto opened = copy->Open(); !opened)
        return opened;
    m_ledger.NoteUnfinished(copy->GetTemporaryPaths());
    return m_session.controller->ReadFile(move.file, [&](QByteArrayView block) -> orv::Result<> {
        if (!MayGoOn())
            return orv::Failure("stopped", ECANCELED);
        m_session.AddBytesDone(uint64_t(block.size()));
        return copy->Write(block);
    });
}

void CImporter::WaitForCopies()
{
    for (int left = m_onTheirWay; left > 0; left = m_onTheirWay)
        m_onTheirWay.wait(left);
}

// ---- Reading back

void CImporter::VerifyAll()
{
    while (true) {
        const std::vector<Item> items = m_toVerify.Take(1);
        if (items.empty())
            return;
        for (const Item& item : items) {
            const auto verified = Verify(*item);
            item->copies.clear(); // takes back what didn't arrive
            --m_onTheirWay;
            m_onTheirWay.notify_all();
            if (!verified)
                Fail(*item->plan.item, verified.error());
            m_toFinish.Put(item); // also one that failed: others may wait for their turn
        }
    }
}

orv::Result<> CImporter::Verify(Travelling& item)
{
    // Before it has its name: who sees it there and renames it has this very entry.
    const DirEntryRefCountPtr entry = m_session.data.GetEntryForPath(item.plan.moves.back().target);
    QStringList arrived;
    for (size_t i = 0; i < item.plan.moves.size(); ++i) {
        const ImportMove& move = item.plan.moves[i];
        orv::CVerifiedCopy* const copy = item.copies[i].get();
        const auto noted = m_ledger.Find(move.file);
        CImportLedger::Record record;
        const bool isOfBefore = move.isThere && noted && noted->target == move.target; // only a second copy may be new
        if (isOfBefore && !m_session.DeletesOriginal(*item.plan.item))                 // else all was read
            item.isOurWork &= noted->IsAsWeLeftIt();
        if (noted && noted->hasArrived && (!copy || isOfBefore)) // it stays as it is noted
            record = *noted;
        else
            record = {.contents
                = copy ? copy->GetHash() : move.contents.value_or(noted ? noted->contents : orv::ContentHash()),
                .target = move.target,
                .backup = move.backup,
                .volume = !move.isThere || IsOurs(move) ? m_volume : QString()};
        record.size = move.file.size;
        record.modified = move.file.modified;
        if (copy)
            m_ledger.Note(move.file, record);
        if (const auto done = copy ? copy->Commit(move.file.modified, m_goOn) : orv::Result<>(); !done) {
            for (const QString& path : arrived) // sidecars without their picture
                static_cast<void>(orv::DeleteFile(path));
            return done;
        }
        const bool hasNewBackup = copy && !move.backup.isEmpty() && !move.isBackupThere;
        if (hasNewBackup)
            static_cast<void>(orv::SetReadOnly(move.backup, true)); // some disks can't
        if (i + 1 < item.plan.moves.size()) {
            if (copy && !move.isThere)
                arrived << move.target;
            if (hasNewBackup)
                arrived << move.backup;
        }
        m_session.AddBytesDone(move.file.size);
        record.hasArrived = true;
        m_ledger.Note(move.file, record);
    }
    entry->Exists(true);
    item.entry = entry;
    item.NoteOwnWork();
    TakeRecordAlong(item);
    return {};
}

// ---- Afterwards: the steps are in ImporterFinish.cpp

// Texts may count the pictures that arrive, in the order of the source. Else no picture waits for a long film before
// it.
void CImporter::FinishAll()
{
    const bool mayCount
        = std::ranges::any_of(m_metadata.fields.values, [](const auto& value) { return value.text.contains(u'<'); });
    std::map<int, Item> waiting;
    int next = 0;
    for (auto items = m_toFinish.Take(ScannedTogether); !items.empty(); items = m_toFinish.Take(ScannedTogether)) {
        for (Item& item : items)
            waiting.emplace(item->place, std::move(item));
        std::vector<Item> arrived;
        while (!waiting.empty() && (!mayCount || waiting.begin()->first == next)) {
            Item item = std::move(waiting.extract(waiting.begin()).mapped());
            next = item->place + 1;
            if (item->entry)
                arrived.push_back(std::move(item));
        }
        if (!arrived.empty() && m_goOn())
            Finish(std::move(arrived));
    }
    for (const Item& item : m_finished) // people go on rating what they see on the card
        if (m_goOn())
            TakeLastWords(*item);
}
