#include "Products/Mirell/FileOperations/CTurnNote.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/TurnPicture.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchJournal.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchTurn.h"
#include "Products/Mirell/Shell/Services.h"

#include <QCryptographicHash>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const QString s_journalName = u"Unfinished turns"_s;

QJsonArray DescribeFile(const IDirEntry& picture)
{
    const auto file = orv::GetFileInfo(picture.GetPath());
    return file ? CBatchJournal::Describe(*file, false) : QJsonArray();
}

// Of camera files and developed pictures, the settings are turned. These are long.
QJsonArray DescribeBegun(const IDirEntry& picture)
{
    const QByteArray settings = CImageProxyUtil::GetSettings(picture).toUtf8();
    const QByteArray sum = QCryptographicHash::hash(settings, QCryptographicHash::Sha1).toHex();
    return {picture.GetPath(), DescribeFile(picture), QString::fromLatin1(sum)};
}

class CUnfinishedTurns final : public CUnfinishedWork {
public:
    explicit CUnfinishedTurns(IApplication& application)
        : CUnfinishedWork(application, [](CDataManager& dataManager, const orv::CThreadStore::CQuitThread& quit) {
            return CTurnNote::Resume(dataManager, quit.GetStopToken());
        })
    {
    }
};

} // namespace

CTurnNote::CTurnNote() = default;
CTurnNote::~CTurnNote() = default;

void CTurnNote::Keep(const std::deque<WaitingTurn>& waiting, const std::stop_token& quit)
{
    QSet<QString> folders;
    QJsonArray files;
    for (const WaitingTurn& turn : waiting) {
        CPendingWrites::Get().WaitFor(CDirRefTable({turn.picture}), quit); // it would look changed
        const QString path = turn.picture->GetPath();
        folders.insert(orv::GetParentPath(path));
        files << QJsonArray{path, DescribeFile(*turn.picture), turn.degrees};
    }
    const std::lock_guard guard(m_lock);
    if (quit.stop_requested()) // who cancelled has ended the note
        return;
    auto journal = std::make_unique<CBatchJournal>(*waiting.front().picture->GetDataManager(), s_journalName);
    journal->Begin(folders);
    if (const auto noted = journal->Write({{u"program"_s, CBatchJournal::GetThisProgram()}, {u"files"_s, files}});
        !noted) // the home may be full or read-only, which is no reason to refuse the pictures
        qWarning("turning without a journal: %s", noted.error().message.c_str());
    if (m_journal)
        m_journal->End();
    m_journal = std::move(journal);
}

void CTurnNote::Begin(IDirEntry& picture)
{
    const QJsonArray begun = DescribeBegun(picture);
    const std::lock_guard guard(m_lock);
    if (m_journal)
        m_journal->Add(begun);
}

void CTurnNote::End()
{
    const std::lock_guard guard(m_lock);
    if (const auto journal = std::exchange(m_journal, nullptr))
        journal->End();
}

std::optional<CUnfinishedWork::Outcome> CTurnNote::Resume(CDataManager& dataManager, const std::stop_token& quit)
{
    static std::binary_semaphore s_turn(1); // the same drive may arrive twice
    const auto isCancelled = [&] { return quit.stop_requested(); };
    CBatchTurn turn(s_turn);
    if (!turn.Take(isCancelled))
        return {};
    CUnfinishedWork::Outcome outcome;
    CBatchJournal journal(dataManager, s_journalName);
    const auto leftOut = journal.ResumeAll([&](const QJsonObject& content, bool givesUp, QStringList& others) {
        QHash<QString, QJsonArray> allBegun;
        for (const QJsonValue begun : content[u"added"].toArray())
            allBegun[begun[0].toString()] = begun.toArray();
        return journal.ForEachFile(
            content, isCancelled, others, [&](const DirEntryRefCountPtr& picture, const QJsonArray& noted) {
                const QJsonArray begun = allBegun.value(noted[0].toString()), now = DescribeBegun(*picture);
                const bool isSameFile = now[1] == (begun.isEmpty() ? noted[1] : begun[1]);
                if (!begun.isEmpty() && begun != now) {
                    if (isSameFile && !CImageProxyUtil::ShowsSettings(*picture)) // killed before the pixels followed
                        (void)CImageProxyUtil::CreateProxy(picture);
                    picture->ClearScanTime(); // the catalog may not have heard of it
                    outcome.changed.Add(picture);
                    return true;
                }
                if (isSameFile && !givesUp) { // else it may be the next card's
                    journal.Add(now);
                    const TurnOutcome turned = TurnPicture(*picture, noted[2].toInt(), quit);
                    givesUp = turned.endsAll;
                    if (!turned.fault) {
                        outcome.changed.Add(picture);
                        return true;
                    }
                }
                outcome.toSelect.Add(picture);
                return false;
            });
    });
    if (!leftOut)
        return {};
    outcome.leftOut = *leftOut;
    outcome.text = leftOut->isEmpty() ? Str(120168, "Turning the pictures was interrupted. It is finished now.")
                                      : Str(120169, "Turning the pictures was interrupted. It is over, but");
    return outcome;
}

void JoinUnfinishedTurns()
{
    AddService<CUnfinishedTurns>(ServiceStart::BeforeWindows);
}
