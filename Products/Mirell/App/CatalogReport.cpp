#include "Products/Mirell/App/CatalogReport.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Utils/FileLog.h"

using namespace Qt::StringLiterals;

namespace {

int Count(CDataManager& data, const CatalogQuery& query)
{
    int count = 0;
    const CatalogResult result = RunCatalogQuery(data, query, {}, [&](const CDirRefTable& found) {
        count += found.GetCount();
        return true;
    });
    return result == CatalogResult::Done ? count : 0;
}

QString Line(const char* kind, const QString& name, int count)
{
    return u"%1: %2\tAssociated assets: %3\n"_s.arg(QLatin1String(kind), name, QString::number(count));
}

QString DescribeOrder(CDataManager& data)
{
    QString text;
    for (const CategoryTree& tree : data.GetCategoryHelper()->GetCategoryTrees())
        for (const CDBCategoryRec& category : tree.categories)
            text += Line(
                "Category", category.NAME, Count(data, {.categories = {category.CAT_ID}, .withSubcategories = false}));
    for (const CDBKeywordTree& tree : data.GetKeywordHelper()->GetKeywordTrees())
        for (const CDBKeywordRec& keyword : tree)
            text += Line("Keyword", keyword.NAME, Count(data, {.keywords = {keyword.KW_ID}}));
    for (int stars = 0; stars <= 5; ++stars)
        text += Line("Rating", QString::number(stars), Count(data, {.ratings = {stars}}));
    for (const QString& label : {u"Red"_s, u"Yellow"_s, u"Green"_s, u"Blue"_s, u"Purple"_s, u""_s})
        text += u"%1: %2\n"_s.arg(label.isEmpty() ? u"Unlabeled"_s : label).arg(Count(data, {.labels = {label}}));
    return text;
}

} // namespace

bool WriteCatalogReport(CDataManager& dataManager)
{
    CDBBasicFileStatistics numbers;
    if (!orv::IsProgramLogOn() || !dataManager.IsConnected()
        || !dataManager.GetDatabase()->Do(CDatabaseRequestManager::GetBasicFileStatistics, false,
            std::make_shared<std::atomic<bool>>(false), numbers))
        return false;
    const QString basic = QString::asprintf("\nBasic file statistics:\nTotal asset count:\t\t%u\n"
                                            "Assets assigned metadata:\t%u\nOrphan folder count:\t\t%u\n"
                                            "Orphan file count:\t\t%u\nThumbnail count:\t\t%u\n"
                                            "Local folder count:\t\t%u\nRemote folder count:\t\t%u\n"
                                            "Removable folder count:\t\t%u\n",
        numbers.total, numbers.organized, numbers.orphanFolders, numbers.orphanFiles, numbers.withThumbnail,
        numbers.localFolders, numbers.remoteFolders, numbers.removableFolders);
    orv::WriteFileLog(orv::GetLogPath(u"dbReport.txt"_s), basic + u'\n' + DescribeOrder(dataManager));
    return true;
}
