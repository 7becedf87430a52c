#include "Products/Mirell/Properties/CMetadataWriter.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/MergedValues.h"
#include "Products/Mirell/Shell/TellRefusal.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Trees/Assignment.h"

#include <QDeadlineTimer>

#include <algorithm>
#include <limits>
#include <thread>
#include <unordered_set>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

namespace {

// Each waits for the disk most of the time; more would only make the thumbnails wait.
constexpr int WriterCount = 4;
constexpr int WrittenAtOnce = 16;   // pictures: these are noted only when their turn comes
constexpr int ChangedByOthers = -3; // a code of WriteNoted, beside NotInCatalog

// One picture without enough memory mustn't cost the others their texts.
orv::Result<> TryToApply(const DirEntryRefCountPtr& entry, const std::vector<FieldEdit>& edits, int index)
{
    try {
        return ApplyEdits(entry, edits, index);
    } catch (const std::exception& error) {
        qWarning("writing metadata: %s", error.what());
        return orv::Failure(Str(6752, "The picture is too large").toStdString());
    }
}

// Who has only just started the program may not remember it.
QString Quote(const std::vector<FieldEdit>& edits, CDataManager& dataManager)
{
    constexpr int MostLetters = 60;
    QStringList texts;
    for (const FieldEdit& edit : edits) {
        const QString text = edit.added.isEmpty() ? edit.text : edit.added.join(u", "_s);
        texts += text.isEmpty() ? dataManager.GetFieldDefinition(edit.tag).GetDisplayName() : text.simplified();
    }
    texts.removeDuplicates(); // of fields that say the same
    const QString all = texts.join(u", "_s);
    return all.size() <= MostLetters ? all : all.first(MostLetters) + u'…';
}

QString ExplainChanged(const std::vector<FieldEdit>& edits, CDataManager& dataManager)
{
    const auto isOfPlace = [](const FieldEdit& edit) {
        return edit.tag >= MDSF_EXIF_GPSLATITUDEREF && edit.tag <= MDSF_EXIF_GPSLONGITUDE;
    };
    if (std::ranges::all_of(edits, isOfPlace)) // four fields, which nobody has typed
        return Str(59162, "It was changed after it got its new place on the map.");
    return Str(59156, "It was changed after “%1” was typed").arg(Quote(edits, dataManager));
}

bool IsOfFile(const FieldEdit& edit)
{
    return !IsAssignedField(edit.tag) && !IsCatalogField(edit.tag);
}

// A file gets all of its fields at once. Where one can't tell, it counts as written.
bool SaysWhatWasTyped(const IDirEntry& file, const std::vector<FieldEdit>& edits)
{
    const auto isThere = [&](const FieldEdit& edit) {
        if (!IsOfFile(edit) || edit.isOfPair || edit.time || edit.text.contains(u'<'))
            return true;
        const MetadataValue value = ReadFromFile(file, edit.tag);
        QString text = ToPlainText(value);
        if (MetadataValue::Items items; value.GetList(items)) // a choice is typed as its key
            for (const auto& item : items)
                text += item.KEY;
        // "* Smith; Carl" became "Anna Smith" and "Carl", "2 \* 3" became "2 * 3".
        const QStringList parts = QString(edit.text).replace(u"\\*"_s, u"*"_s).replace(u';', u'*').split(u'*');
        return std::ranges::all_of(parts, [&](const QString& part) { return text.contains(part.trimmed()); });
    };
    return std::ranges::any_of(edits, IsOfFile) && std::ranges::all_of(edits, isThere);
}

// One that was in work when the program was killed has its text, or it is another one now.
CWriteNote::Picture LookAt(const IDirEntry& file, CWriteNote& note, const std::vector<FieldEdit>& edits)
{
    const CWriteNote::Picture picture = note.LookAt(file);
    return picture == CWriteNote::Picture::HasText && !SaysWhatWasTyped(file, edits) ? CWriteNote::Picture::Changed
                                                                                     : picture;
}

// What is to be added to texts of the catalog, by their fields. Those that a killed program has added to are taken out.
QJsonObject FindCatalogTexts(const DirEntryRefCountPtr& file, CWriteNote& note, std::vector<FieldEdit>& edits)
{
    QJsonObject texts;
    std::erase_if(edits, [&](const FieldEdit& edit) {
        if (!IsCatalogField(edit.tag) || !edit.keepsOwnText || !edit.text.contains(u'*'))
            return false;
        MetadataValue value;
        file->GetMetadata(edit.tag, value);
        const QString text = ToPlainText(value);
        if (!note.MayAddTo(file->GetPath(), edit.tag, text))
            return true;
        texts[QString::number(edit.tag)] = text;
        return false;
    });
    return texts;
}

// A picture that is chosen together with a link to it is changed once. Folders that are chosen with pictures get
// nothing: nobody would see their stars and keywords, only that a category counts one too many.
CDirRefTable FindFiles(const CDirRefTable& entries)
{
    CDirRefTable files;
    std::unordered_set<QString> known;
    for (const DirEntryRefCountPtr& entry : entries) {
        const DirEntryRefCountPtr target = entry->IsLink() ? entry->GetLinkTarget() : entry;
        const DirEntryRefCountPtr& file = target ? target : entry; // a dead link is told about
        if (!file->IsFolder() && known.insert(file->GetPath()).second)
            files.Add(file);
    }
    return files;
}

} // namespace

// The catalog's own fields are written in any case: written twice, they say the same.
orv::Result<> WriteNoted(const DirEntryRefCountPtr& file, CWriteNote& note, std::vector<FieldEdit> edits, int number)
{
    if (file->IsFolder()) // it was selected together with pictures
        std::erase_if(edits, IsOfFile);
    const QString path = file->GetPath();
    const CWriteNote::Picture picture = LookAt(*file, note, edits);
    if (picture != CWriteNote::Picture::Waits && !file->Exists(true))
        return orv::Failure(Str(59103, "The file isn't there any more.").toStdString());
    std::vector<FieldEdit> refused;
    if (picture != CWriteNote::Picture::Waits) {
        const auto first = std::stable_partition(edits.begin(), edits.end(),
            [](const FieldEdit& edit) { return IsAssignedField(edit.tag) || IsCatalogField(edit.tag); });
        refused.assign(first, edits.end());
        edits.erase(first, edits.end());
    }
    note.Begin(path, FindCatalogTexts(file, note, edits));
    const orv::Result<> applied = TryToApply(file, edits, number);
    note.End(path);
    if (!refused.empty() && picture == CWriteNote::Picture::Changed)
        return orv::Failure(ExplainChanged(refused, *file->GetDataManager()).toStdString(), ChangedByOthers);
    return applied;
}

CMetadataWriter::CMetadataWriter(CDataManager& dataManager, QObject* parent)
    : QObject(parent)
    , m_dataManager(dataManager)
    , m_thread(orv::ThreadLib::Create([this] { Work(); }, u"Metadata writer"_s))
{
    orv::ThreadLib::Resume(m_thread);
}

CMetadataWriter::~CMetadataWriter()
{
    m_port.Close();
    {
        const std::lock_guard guard(m_lock);
        m_ends = true;
    }
    m_changed.notify_one();
    orv::ThreadLib::Wait(m_thread);
    LeaveFailures();
}

// The desktop ended the program. The next start tries again, and tells of them.
void CMetadataWriter::LeaveFailures()
{
    const std::lock_guard guard(m_lock);
    for (const Failures& failures : std::exchange(m_untold, {}))
        if (!failures.areChanged) // what others have written there would be gone unasked
            CWriteNote().Keep(failures.job);
}

void CMetadataWriter::Write(Job job)
{
    if (job.entries.IsEmpty() || job.edits.empty())
        return;
    const auto note = std::make_shared<CWriteNote>();
    if (job.entries.GetCount() > WrittenAtOnce || m_total > 0 || CPendingWrites::Get().Has(job.entries[0]))
        m_noting.Start(u"Note typed texts"_s, [note, job](auto&) { note->Keep(job); });
    Add({std::move(job), std::move(note), CPendingWrites::Get().GetNextOrder()});
}

void CMetadataWriter::WriteLeft(std::shared_ptr<CWriteNote> note, Job job)
{
    static std::atomic<int> s_order = std::numeric_limits<int>::min(); // before all that is typed now
    Add({std::move(job), std::move(note), s_order++});
}

void CMetadataWriter::Add(Waiting waiting)
{
    CPendingWrites::Get().Add(waiting.job.entries, waiting.order);
    {
        const std::lock_guard guard(m_lock);
        m_total += waiting.job.entries.GetCount();
        m_jobs.push_back(std::move(waiting));
    }
    m_changed.notify_one();
}

void CMetadataWriter::Cancel()
{
    const std::lock_guard guard(m_lock);
    m_lastCancelled = m_begun + static_cast<int>(m_jobs.size());
}

void CMetadataWriter::LeaveForNextStart()
{
    const std::lock_guard guard(m_lock);
    m_lastLeft = m_begun + static_cast<int>(m_jobs.size());
}

void CMetadataWriter::FinishSoon()
{
    constexpr auto Most = 10s; // until then all of it is noted, too
    for (const QDeadlineTimer end(Most); m_total > 0 && !end.hasExpired();)
        std::this_thread::sleep_for(20ms);
    LeaveForNextStart();
    LeaveFailures();
}

void CMetadataWriter::Work()
{
    for (;;) {
        Waiting waiting;
        int number = 0;
        {
            std::unique_lock lock(m_lock);
            m_changed.wait(lock, [this] { return m_ends || !m_jobs.empty(); });
            if (m_jobs.empty())
                return;
            waiting = std::move(m_jobs.front());
            m_jobs.pop_front();
            number = ++m_begun;
        }
        waiting.note->Keep(waiting.job);
        CWriteNote::WaitUntilLeftAreQueued();
        if (number > m_lastCancelled && number > m_lastLeft)
            LeaveOutChanged(waiting);
        if (!waiting.job.entries.IsEmpty())
            Run(waiting, number);
        number <= m_lastLeft ? waiting.note->Leave() : waiting.note->Forget();
        if (BrowseHost().OnDirEntriesChanged)
            BrowseHost().OnDirEntriesChanged(waiting.job.entries);
        if (std::ranges::any_of(waiting.job.edits, [](const FieldEdit& edit) { return IsAssignedField(edit.tag); }))
            ShowWhereListed(waiting.job.entries);

        const std::lock_guard guard(m_lock);
        if (m_jobs.empty()) {
            m_done = m_total = 0;
            TellProgress();
        }
    }
}

// After a kill the next card's picture may have the name of one that was still to be written. It gets nothing, not even
// in the catalog, before the person says so.
void CMetadataWriter::LeaveOutChanged(Waiting& waiting)
{
    auto& [job, note, order] = waiting;
    Job rest{{}, job.edits};
    Failures failures{{{}, job.edits}, {}};
    for (int i = 0; i < job.entries.GetCount(); ++i) {
        const DirEntryRefCountPtr& file = job.entries[i];
        const bool isChanged = LookAt(*file, *note, job.edits) == CWriteNote::Picture::Changed;
        const bool isGone = isChanged && !file->Exists(true);
        const bool isLeftOut = isGone || (isChanged && !file->IsFolder()); // folders change with each file in them
        Job& to = isLeftOut ? failures.job : rest;
        to.entries.Add(file);
        if (!job.numbers.empty())
            to.numbers.push_back(job.numbers[static_cast<size_t>(i)]);
        if (!isLeftOut)
            continue;
        note->LeaveOut(file->GetPath());
        failures.areChanged |= !isGone;
        failures.reasons
            += isGone ? Str(59103, "The file isn't there any more.") : ExplainChanged(job.edits, m_dataManager);
    }
    if (failures.job.entries.IsEmpty())
        return;
    CPendingWrites::Get().Remove(failures.job.entries, order);
    m_done += failures.job.entries.GetCount();
    job = std::move(rest);
    AddFailures(std::move(failures));
}

void CMetadataWriter::Run(const Waiting& waiting, int number)
{
    const auto& [job, note, order] = waiting;
    const auto isCancelled = [this, number] { return number <= m_lastCancelled || number <= m_lastLeft; };
    const CDirRefTable files = job.numbers.empty() && !isCancelled() ? FindFiles(job.entries) : job.entries;
    CPendingWrites::Get().Add(files, order); // each as long as it waits itself
    CPendingWrites::Get().Remove(job.entries, order);
    if (files.IsEmpty())
        return;
    // A whole list that was typed earlier in another window would take away what came later.
    if (std::ranges::any_of(job.edits, [](const FieldEdit& edit) { return IsAssignedField(edit.tag); }))
        for (const DirEntryRefCountPtr& file : files)
            CPendingWrites::Get().WaitForOlder(file, order, isCancelled);
    std::vector<FieldEdit> refused;
    for (const FieldEdit& edit : job.edits)
        if (IsAssignedField(edit.tag) && !isCancelled() && !ApplyAssignments(files, edit, m_dataManager, job.numbers))
            refused.push_back(edit);
    if (!refused.empty()) { // for all of them, and apart from what goes into files: that may have worked
        QStringList reasons;
        for (const DirEntryRefCountPtr& file : files)
            reasons += ExplainRefusal(*file);
        AddFailures({{files, refused, job.numbers}, reasons});
    }
    WriteFiles(files, waiting, isCancelled);
}

void CMetadataWriter::WriteFiles(
    const CDirRefTable& files, const Waiting& waiting, const std::function<bool()>& isCancelled)
{
    const auto& [job, note, order] = waiting;
    const auto getNumber = [&](int i) { return job.numbers.empty() ? i : job.numbers[static_cast<size_t>(i)]; };
    std::vector<std::optional<orv::Error>> failed(static_cast<size_t>(files.GetCount()));
    std::atomic<int> next = 0;
    const auto write = [&] {
        for (int i = next++; i < files.GetCount(); i = next++) {
            CPendingWrites::Get().WaitForOlder(files[i], order, isCancelled);
            if (!isCancelled())
                if (const auto written = WriteNoted(files[i], *note, job.edits, getNumber(i)); !written)
                    failed[static_cast<size_t>(i)] = written.error();
            CPendingWrites::Get().Remove(CDirRefTable({files[i]}), order);
            if (++m_done % 16 == 0)
                TellProgress();
        }
    };
    orv::OnSeveralThreads(std::min(WriterCount, files.GetCount()), write);

    // What was written already isn't tried again: "* in summer" would say it twice.
    constexpr int NotInFile = 0; // or another reason of the file
    const auto getPlace
        = [](int code) { return code == NotInCatalog || code == WrittenNowhere ? code : int(NotInFile); };
    for (const int place : {NotInFile, NotInCatalog, WrittenNowhere}) {
        Failures failures{{.entries = {}, .edits = job.edits}, {}};
        const auto isDone = [=](const FieldEdit& edit) {
            return IsAssignedField(edit.tag)
                || (place != WrittenNowhere && IsCatalogField(edit.tag) != (place == NotInCatalog));
        };
        if (!std::ranges::all_of(job.edits, isDone))
            std::erase_if(failures.job.edits, isDone);
        for (int i = 0; i < files.GetCount(); ++i)
            if (const auto& error = failed[static_cast<size_t>(i)]; error && getPlace(error->code) == place) {
                failures.job.entries.Add(files[i]);
                failures.job.numbers.push_back(getNumber(i));
                failures.reasons += QString::fromStdString(error->message);
                failures.areChanged |= error->code == ChangedByOthers;
            }
        if (!failures.job.entries.IsEmpty())
            AddFailures(std::move(failures));
    }
}

void CMetadataWriter::AddFailures(Failures failures)
{
    {
        const std::lock_guard guard(m_lock);
        m_untold.push_back(std::move(failures));
    }
    m_port.Post([this] {
        if (!m_isHolding)
            TellFailures();
    });
}

bool CMetadataWriter::TellFailures()
{
    bool areTold = false;
    for (std::unique_lock guard(m_lock); !m_untold.empty(); m_untold.pop_front()) {
        const Failures failures = m_untold.front(); // stays until the person has answered: the session may end before
        guard.unlock();
        // One after the other: of two texts for one field the later one is tried again last, and stays.
        const auto holding = HoldFailures();
        Q_EMIT Failed(failures);
        if (AreDialogsDismissed())
            return false;
        areTold = true;
        guard.lock();
    }
    return areTold;
}

void CMetadataWriter::TellProgress()
{
    m_port.Post([this, done = m_done.load(), total = m_total.load()] { Q_EMIT Progress(done, total); });
}

bool AskToWriteAgain(QWidget* owner, const CMetadataWriter::Failures& failures)
{
    constexpr int MaxNames = 8;
    const int count = failures.job.entries.GetCount();
    QStringList lines;
    for (int i = 0; i < std::min(MaxNames, count); ++i)
        lines += failures.job.entries[i]->GetDisplayName() + u": "_s + failures.reasons[i];
    if (count > MaxNames)
        lines += Str(59113, "and %1 more").arg(orv::FormatNumberForLocale(count - MaxNames));
    const QString what = count == 1
        ? Str(59120, "The change couldn't be written.")
        : Str(59112, "The changes couldn't be written into %1 files.").arg(orv::FormatNumberForLocale(count));
    MessageExtras extras;
    if (failures.areChanged) // what they say now is newer than the text: Enter leaves it there
        extras = {.action = Str(59161, "Write anyway"), .defaultAnswer = MessageAnswer::Cancel};
    return MirellMessageBox(
               owner, what + u"\n\n"_s + lines.join(u'\n'), MessageButtons::RetryCancel, MessageIcon::Warning, extras)
        == MessageAnswer::Retry;
}
