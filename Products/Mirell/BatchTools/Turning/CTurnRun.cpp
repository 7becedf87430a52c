#include "Products/Mirell/BatchTools/Turning/CTurnRun.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QJsonArray>

#include <mutex>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

static std::timed_mutex s_turn;

namespace {

std::unique_lock<std::timed_mutex> TakeTurn(const CTurnRun::IsCancelled& isCancelled)
{
    std::unique_lock turn(s_turn, std::defer_lock);
    while (!isCancelled() && !turn.try_lock_for(50ms)) { }
    return turn;
}

class CResumingHost final : public IBatchHost {
public:
    CResumingHost(const CTurnRun::IsCancelled& isCancelled, QStringList& leftOut)
        : m_isCancelled(isCancelled)
        , m_leftOut(leftOut)
    {
    }
    [[nodiscard]] bool IsCancelled() const override { return m_isCancelled(); }
    [[nodiscard]] BatchAnswer Ask(const QString& what, const BatchQuestion& /*question*/) override
    {
        m_leftOut << what; // it is read-only
        return BatchAnswer::No;
    }

private:
    const CTurnRun::IsCancelled& m_isCancelled;
    QStringList& m_leftOut;
};

} // namespace

CTurnRun::CTurnRun(CDataManager& dataManager)
    : m_dataManager(dataManager)
    , m_journal(dataManager, u"Unfinished turning"_s)
{
}

bool CTurnRun::WaitForOthers(const IsCancelled& isCancelled)
{
    return TakeTurn(isCancelled).owns_lock();
}

BatchReport CTurnRun::Run(const CBatchRotate& turning, const BatchJob& job, IBatchHost& host)
{
    if (turning.saving.target.place != BatchTarget::Originals) // what is missing can be made again
        return RunBatch(m_dataManager, job, host);

    const auto turn = TakeTurn([&] { return host.IsCancelled(); });
    const CDirRefTable& pictures = job.pictures;
    QSet<QString> folders;
    QJsonArray files;
    for (int i = 0; i < pictures.GetCount() && !host.IsCancelled(); ++i) {
        while (CPendingWrites::Get().Has(pictures[i]) && !host.IsCancelled()) // it would look changed
            std::this_thread::sleep_for(20ms);
        const QString path = pictures[i]->GetPath();
        const CBatchRotate::RotateFile choice = turning.GetChoice(i);
        const auto file = orv::GetFileInfo(path);
        if (choice.operation == CBatchRotate::Nothing || !file)
            continue;
        folders.insert(orv::GetParentPath(path));
        files << QJsonArray{
            path, choice.operation, choice.allPages, CBatchJournal::Describe(*file, turning.saving.keepsTime)};
    }
    m_journal.Begin(folders);
    if (const auto noted
        = m_journal.Write({{u"lossless"_s, turning.isLossless}, {u"keepsTime"_s, turning.saving.keepsTime},
            {u"keepsMetadata"_s, turning.saving.keepsMetadata}, {u"files"_s, files}});
        !noted) // the home may be full or read-only, which is no reason to refuse the pictures
        qWarning("turning without a journal: %s", noted.error().message.c_str());
    else
        host.OnNoted();
    BatchJob own = job;
    own.title.clear(); // nobody has to be told, since it goes on
    BatchReport report = RunBatch(m_dataManager, own, host);
    // Who ends the session doesn't see which pictures are left: the next start turns them.
    if (!report.wasCancelled || !AreDialogsDismissed())
        m_journal.End();
    return report;
}

std::optional<CTurnRun::Resumed> CTurnRun::Resume(const IsCancelled& isCancelled)
{
    const auto turn = TakeTurn(isCancelled);
    if (!turn)
        return {};
    CDirRefTable all;
    const auto leftOut = m_journal.ResumeAll([&](const QJsonObject& journal, bool givesUp, QStringList& missing) {
        return ResumeJournal(journal, givesUp, isCancelled, all, missing);
    });
    return leftOut ? std::optional<Resumed>({all, *leftOut}) : std::nullopt;
}

bool CTurnRun::ResumeJournal(
    const QJsonObject& journal, bool givesUp, const IsCancelled& isCancelled, CDirRefTable& all, QStringList& leftOut)
{
    CBatchRotate turning(GetBatchToolsKey(), 0);
    turning.isLossless = journal[u"lossless"].toBool();
    turning.saving.keepsTime = journal[u"keepsTime"].toBool();
    turning.saving.keepsMetadata = journal[u"keepsMetadata"].toBool();
    turning.saving.target.place = BatchTarget::Originals;
    CDirRefTable pictures;
    std::vector<QJsonArray> before;
    const auto resume = [&](const DirEntryRefCountPtr& picture, const QJsonArray& noted) {
        all.Add(picture);
        if (!CBatchJournal::IsUntouched(picture->GetPath(), noted[3].toArray())) {
            picture->ClearScanTime(); // it is turned, which the catalog may not have heard
            return true;
        }
        if (givesUp)
            return false;
        pictures.Add(picture);
        turning.files.push_back({CBatchRotate::Operation(noted[1].toInt()), noted[2].toBool()});
        before.push_back(noted[3].toArray());
        return true;
    };
    if (!m_journal.ForEachFile(journal, isCancelled, leftOut, resume))
        return false;
    CResumingHost host(isCancelled, leftOut);
    BatchJob job = turning.MakeJob(pictures);
    job.plan = [&, plan = job.plan](const BatchSource& source) {
        auto outputs = plan(source);
        for (size_t i = 0; outputs && i < outputs->size(); ++i)
            (*outputs)[i].write = [&, index = source.index, turn = (*outputs)[i].write](const BatchFileWork& work) {
                return CBatchJournal::IsUntouched(work.source, before[size_t(index)])
                    ? turn(work)
                    : orv::Failure("a person was faster", BatchSkips);
            };
        return outputs;
    };
    const BatchReport report = RunBatch(m_dataManager, job, host);
    for (const BatchLogLine& line : report.log)
        if (line.result == BatchLogLine::Result::Failed)
            leftOut << line.source;
    return !isCancelled();
}
