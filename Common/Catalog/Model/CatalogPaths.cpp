#include "Common/Catalog/Model/CatalogPaths.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Metadata/MetadataValue.h"

#include <QRegularExpression>

namespace {

constexpr qsizetype LongestName = 125;

bool IsNamed(const QString& name, const QString& wanted)
{
    return name.compare(wanted, Qt::CaseInsensitive) == 0;
}

} // namespace

QStringList SplitKeywordPath(QString path)
{
    static const QRegularExpression s_refused(QStringLiteral(R"([\\/:*?"<>])"));
    QStringList names;
    for (const QString& name : path.replace(s_refused, QStringLiteral("_")).split(u'|'))
        if (!name.trimmed().isEmpty())
            names.append(FitCatalogName(name.trimmed().left(LongestName).trimmed()));
    return names;
}

namespace {

// Walks down the trees as far as the names lead and adds the rest.
template<class Rec, auto ID, class Trees, class Create>
int64_t Obtain(const Trees& trees, const QStringList& path, const Create& create)
{
    int64_t parent = 0;
    for (const QString& whole : path) {
        const QString name = FitCatalogName(whole);
        int64_t found = 0;
        for (const auto& tree : trees)
            for (const Rec& node : tree)
                if (found == 0 && node.PRNT_ID == parent && IsNamed(node.NAME, name))
                    found = node.*ID;
        if (found == 0) {
            Rec node;
            node.NAME = name;
            if (!create(parent, node))
                return 0;
            found = node.*ID;
        }
        parent = found;
    }
    return parent;
}

} // namespace

QString FitCatalogName(const QString& name, qsizetype reservedBytes)
{
    const qsizetype mostBytes = 255 - reservedBytes;
    QString fitting = name.left(mostBytes);
    while (fitting.toUtf8().size() > mostBytes || (fitting.size() == mostBytes && fitting.back().isHighSurrogate()))
        fitting.chop(fitting.back().isLowSurrogate() ? 2 : 1);
    return fitting.size() == name.size() ? name : fitting.trimmed();
}

std::map<QString, int64_t> ObtainKeywords(CDataManager& dataManager, const QStringList& names)
{
    const CAdditionLock adding(*dataManager.GetDatabase());
    CKeywordHelper& keywords = *dataManager.GetKeywordHelper();
    CDBKeywordTree all;
    if (!keywords.GetKeywordTree(0, all)) // what a busy catalog seems not to have would be added once more
        return {};
    CKeywordTree known;
    for (const CDBKeywordRec& keyword : all)
        known.Insert(keyword);
    std::map<QString, int64_t> ids;
    for (const QString& name : names) {
        const QStringList path = SplitKeywordPath(name);
        int64_t& id = ids[name] = path.size() == 1 ? known.FindByPath(path) : 0;
        if (id != 0)
            continue;
        for (const QString& level : path) {
            const int64_t parentID = id;
            id = known.FindChild(parentID, level);
            if (CDBKeywordRec added; id == 0 && keywords.AddKeyword(parentID, level, added)) {
                known.Insert(added);
                id = added.KW_ID;
            }
            if (id == 0)
                break;
        }
    }
    return ids;
}

int64_t ObtainKeyword(CDataManager& dataManager, const QString& name)
{
    return ObtainKeywords(dataManager, {name})[name];
}

int64_t ObtainTypedKeyword(CDataManager& dataManager, const QString& text)
{
    const CAdditionLock adding(*dataManager.GetDatabase());
    // People write the keyword first, then what it belongs to.
    return dataManager.GetKeywordHelper()->ObtainKeyword(
        SplitKeywordPath(QString(text).replace(u'|', u'_').replace(u'<', u'|')));
}

int64_t ObtainCategory(CDataManager& dataManager, const QString& path)
{
    const CAdditionLock adding(*dataManager.GetDatabase());
    CCategoryHelper& categories = *dataManager.GetCategoryHelper();
    const CCatalogAnswers answers;
    std::vector<CDBCategoryTree> trees;
    for (CategoryTree& tree : categories.GetCategoryTrees())
        trees.push_back(std::move(tree.categories));
    if (!answers.AreComplete())
        return 0;
    return Obtain<CDBCategoryRec, &CDBCategoryRec::CAT_ID>(
        trees, IMetadataNames::SplitPath(path), [&](int64_t parent, CDBCategoryRec& node) {
            return categories.CreateCategory(parent, QString(node.NAME), node);
        });
}

int64_t ObtainCollection(CDataManager& dataManager, const QString& path)
{
    const CAdditionLock adding(*dataManager.GetDatabase());
    CCollectionHelper& collections = *dataManager.GetCollectionHelper();
    const CCatalogAnswers answers;
    const std::vector<CDBCollectionTree> trees = collections.GetCollectionTrees();
    if (!answers.AreComplete())
        return 0;
    return Obtain<CDBCollectionRec, &CDBCollectionRec::COL_ID>(trees, IMetadataNames::SplitPath(path),
        [&](int64_t parent, CDBCollectionRec& node) { return collections.CreateCollection(parent, node); });
}
