#include "Common/Catalog/Model/KeywordList.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Utils/DecodeText.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype LongestLine = 250, LongestName = 125;

} // namespace

std::vector<KeywordLine> ParseKeywordList(const QByteArray& file)
{
    static const QRegularExpression s_lineEnd(u"\r\n|\r|\n"_s), s_dropped(u"[{}\\[\\]]"_s),
        s_refused(uR"([\\/:*?"<>|])"_s);
    std::vector<KeywordLine> lines;
    for (const QString& line : orv::DecodeText(file).split(s_lineEnd)) {
        const QString shortened = line.left(LongestLine);
        int depth = 0;
        while (depth < shortened.size() && shortened[depth] == u'\t')
            ++depth;
        const QString name = shortened.mid(depth).remove(s_dropped).replace(s_refused, u"_"_s).trimmed();
        if (!name.isEmpty())
            lines.push_back({depth, FitCatalogName(name.left(LongestName).trimmed())});
    }
    return lines;
}

orv::Result<QByteArray> ExportKeywordList(CDataManager& dataManager)
{
    CDBKeywordTree all;
    if (!dataManager.GetDatabase() || !dataManager.GetKeywordHelper()->GetKeywordTree(0, all))
        return orv::Failure("the catalog doesn't answer", EBUSY);
    std::map<int64_t, std::vector<const CDBKeywordRec*>> below;
    for (const CDBKeywordRec& keyword : all)
        below[keyword.PRNT_ID].push_back(&keyword);
    QByteArray text;
    const auto write = [&](const auto& self, int64_t parentID, int depth) -> void {
        auto& keywords = below[parentID];
        std::ranges::stable_sort(keywords, [](const CDBKeywordRec* one, const CDBKeywordRec* other) {
            return one->NAME.compare(other->NAME, Qt::CaseInsensitive) < 0;
        });
        for (const CDBKeywordRec* const keyword : keywords) {
            text += QByteArray(depth, '\t') + keyword->NAME.toUtf8() + "\r\n";
            self(self, keyword->KW_ID, depth + 1);
        }
    };
    write(write, 0, 0);
    return text;
}

orv::Result<int> ImportKeywordList(
    CDataManager& dataManager, const std::vector<KeywordLine>& lines, const std::function<bool(int done)>& goOn)
{
    CDBKeywordTree all;
    if (!dataManager.GetDatabase())
        return orv::Failure("there is no catalog", ENOENT);
    const CAdditionLock adding(*dataManager.GetDatabase());
    CKeywordHelper& keywords = *dataManager.GetKeywordHelper();
    if (!keywords.GetKeywordTree(0, all))
        return orv::Failure("the catalog doesn't answer", EBUSY);
    CKeywordTree known;
    for (const CDBKeywordRec& keyword : all)
        known.Insert(keyword);

    struct Level {
        int depth;
        int64_t id;
    };
    std::vector<Level> levels; // from the top to the line before
    int added = 0, done = 0;
    for (const auto& [depth, name] : lines) {
        if (!goOn(done++))
            break;
        while (!levels.empty() && levels.back().depth >= depth)
            levels.pop_back();
        const int64_t parentID = levels.empty() ? 0 : levels.back().id;
        int64_t id = known.FindChild(parentID, name);
        if (id == 0) {
            CDBKeywordRec keyword;
            if (!keywords.AddKeyword(parentID, name, keyword))
                return orv::Failure("the catalog refused the keyword " + name.toStdString(), EBUSY);
            known.Insert(keyword);
            id = keyword.KW_ID;
            ++added;
        }
        levels.push_back({depth, id});
    }
    return added;
}
