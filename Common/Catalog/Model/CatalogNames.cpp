#include "Common/Catalog/Model/CatalogNames.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Threads/WindowsThread.h"

#include <chrono>
#include <map>

using namespace std::chrono_literals;

namespace {

using Request = CDatabaseRequestManager;
using Clock = std::chrono::steady_clock;

// Names that were asked once are remembered: lists paint them on the window's thread, which never waits for the
// catalog. Workers look again now and then, so that a renamed keyword gets its new name.
class CCatalogNames : public IMetadataNames {
public:
    QString KeywordName(CDataManager* dataManager, int64_t id) override
    {
        return Remember(dataManager, Kind::Keyword, id, [&](const CDatabaseAccess& database) {
            CDBKeywordRec keyword;
            return Read(database, Request::GetKeywordInfo, id, keyword) ? keyword.NAME : QString();
        });
    }
    QString KeywordPath(CDataManager* dataManager, int64_t id) override
    {
        return Remember(dataManager, Kind::KeywordPath, id, [&](const CDatabaseAccess& database) {
            return SplitPath(PathOf<CDBKeywordRec>(database, id, Request::GetKeywordInfo)).join(u'|');
        });
    }
    QString CategoryPath(CDataManager* dataManager, int64_t id) override
    {
        return Remember(dataManager, Kind::Category, id, [&](const CDatabaseAccess& database) {
            return PathOf<CDBCategoryRec>(database, id, Request::GetCategoryInfo);
        });
    }
    QString CollectionPath(CDataManager* dataManager, int64_t id) override
    {
        return Remember(dataManager, Kind::Collection, id, [&](const CDatabaseAccess& database) {
            return PathOf<CDBCollectionRec>(database, id, Request::GetCollectionInfo);
        });
    }

private:
    enum class Kind { Keyword, KeywordPath, Category, Collection };
    struct Known {
        QString name;
        Clock::time_point looked{};
        bool hadAnswer = true; // then
    };

    template<class Ask>
    QString Remember(CDataManager* dataManager, Kind kind, int64_t id, const Ask& ask)
    {
        const std::tuple key(dataManager, kind, id);
        const bool mayWait = !orv::IsWindowsThread();
        {
            const std::lock_guard lock(m_lock);
            const Known& known = m_known[key];
            if (!mayWait)
                return known.name;
            if (Clock::now() - known.looked < 2s) {
                if (!known.hadAnswer)
                    CCatalogAnswers::NoteMissing();
                return known.name;
            }
        }
        const CCatalogAnswers answers;
        CDatabaseAccess* const database
            = dataManager && dataManager->IsConnected() ? dataManager->GetDatabase() : nullptr;
        const QString name = database ? ask(*database) : QString();
        const std::lock_guard lock(m_lock);
        Known& known = m_known[key];
        if (!answers.AreComplete() && CReadWhileWanted::IsOver()) // others may wait longer
            return known.name;
        known.looked = Clock::now();
        known.hadAnswer = answers.AreComplete();
        if (known.hadAnswer) // else lists go on with the old name
            known.name = name;
        return known.name;
    }

    template<class Rec, class GetInfo>
    static bool Read(const CDatabaseAccess& database, const GetInfo& getInfo, int64_t id, Rec& record)
    {
        const CatalogResult result = database.Ask(getInfo, id, record); // a list asks for thousands: none may wait long
        CCatalogAnswers::Note(result);
        return result == CatalogResult::Done;
    }

    template<class Rec, class GetInfo>
    static QString PathOf(const CDatabaseAccess& database, int64_t id, const GetInfo& getInfo)
    {
        QStringList names;
        for (Rec node; id != 0 && names.size() < 100 && Read(database, getInfo, id, node); id = node.PRNT_ID)
            names.prepend(node.NAME);
        return JoinPath(names);
    }

    std::mutex m_lock; // guards the names
    std::map<std::tuple<CDataManager*, Kind, int64_t>, Known> m_known;
};

} // namespace

void InstallCatalogNames()
{
    static CCatalogNames names;
    IMetadataNames::Set(&names);
}
