// bench-catalog FOLDER [ASSETS [NAME]]: what people wait for in a large catalog, warm, the median of several runs.
//
// A folder without a catalog gets one, to be measured by the next run; a million assets are the default.
// With a name: only what is called so.
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Records/CQueryResultQueue.h"
#include "GenerateCatalog.h"

#include <QCoreApplication>

#include <fmt/format.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <thread>

using enum CatalogResult;

namespace {

QString s_only;

double Milliseconds(const std::function<void()>& work)
{
    const auto begin = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
}

void Measure(const char* what, double goal, const std::function<size_t()>& work)
{
    if (!QString(what).contains(s_only))
        return;
    constexpr int runs = 7;
    std::vector<double> times;
    size_t found = 0;
    for (int i = 0; i < runs; ++i)
        times.push_back(Milliseconds([&] { found = work(); }));
    std::ranges::sort(times);
    const double median = times[runs / 2];
    fmt::print("{:48} {:9.1f} ms   goal {:5.0f} ms   {:7} found   {}\n", what, median, goal, found,
        median <= goal ? "" : "TOO SLOW");
}

void Require(CatalogResult result)
{
    if (!Succeeded(result))
        qFatal("The catalog answers %d", static_cast<int>(result));
}

// As the program searches: the records come a hundred at a time, and the reader keeps what it needs of them.
size_t Stream(CDBQueryInterface& query, const CDBSearchCriteria& criteria, size_t most)
{
    CQueryResultQueue queue;
    std::vector<std::pair<int64_t, QString>> names;
    std::thread reader([&] {
        for (CQueryResult result; result.status == 0 && names.size() < most && queue.Read(result);) {
            if (const auto records = result.Get<CollectionClass<CDBAssetRec>>())
                for (const CDBAssetRec& record : *records)
                    names.emplace_back(record.ASSET_ID, record.NAME);
        }
        queue.Close();
    });
    const CatalogResult result = query.QueueAssetList(criteria, queue);
    reader.join();
    if (result != Cancelled)
        Require(result);
    return names.size();
}

long PeakMegabytes()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss >> 10;
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.size() < 2) {
        fmt::print(stderr, "bench-catalog FOLDER [ASSETS [NAME]]\n");
        return 2;
    }
    const QString& folder = arguments[1];
    s_only = arguments.value(3);
    CDBConnection connection;
    if (connection.Connect(folder, CatalogAccess::Shared) == CatalogNotFound) {
        const int count = arguments.value(2, "1000000").toInt();
        const double time = Milliseconds([&] { Require(GenerateCatalog(folder, count)); });
        fmt::print("{} assets made in {:.1f} s\n", count, time / 1000);
        return 0; // the making needs more memory than the use
    }

    Measure("open the catalog", 100, [&] {
        CDBConnection another;
        Require(another.Connect(folder, CatalogAccess::Shared));
        return size_t{1};
    });

    auto& query = *connection.Get<CDBQueryInterface>();
    CollectionClass<CDBAssetRec> assets;
    int64_t fullFolderID = 0;
    for (int64_t id = 1; assets.GetCount() < 500 && id < 1000; ++id) {
        assets.RemoveAll();
        Require(query.GetAssetListByFolder(id, true, assets));
        fullFolderID = id;
    }
    Measure("list a large folder", 20, [&] {
        assets.RemoveAll();
        Require(query.GetAssetListByFolder(fullFolderID, true, assets));
        return assets.GetCount();
    });

    auto& table = *connection.Get<CDBAssetInterface>();
    std::vector<CDBAssetRec> files;
    for (const CDBAssetRec& asset : assets)
        files.push_back(asset);
    Measure("compare a large folder with its files", 20, [&] {
        Require(table.GetScanInfo(files, 0, {}, {}));
        return files.size();
    });
    Measure("store 100 scanned pictures", 100, [&] {
        std::vector<CDBAssetRec> scanned(100);
        for (int i = 0; i < 100; ++i) {
            CDBAssetRec& picture = scanned[static_cast<size_t>(i)];
            picture.FOLDER_ID = fullFolderID;
            picture.FILE_TP_ID = 2;
            picture.NAME = QString("IMG_%1.JPG").arg(5000 + i);
            picture.CAPTION = "A caption of five words";
            picture.FieldValues.Set<CDBFieldValueMemo>(45, "Camera maker");
            picture.FieldValues.Set<CDBFieldValueInteger>(68, 400);
            picture.ChangedFields = AssetField::ForAdding;
        }
        int32_t missing = 0;
        Require(table.UpdateAssets(scanned, true, true, missing));
        for (const CDBAssetRec& picture : scanned)
            Require(table.DeleteAsset(picture.ASSET_ID));
        return static_cast<size_t>(missing);
    });

    CDBIDVector selected;
    for (int64_t id = 1; id <= 1000; ++id)
        selected.Add(id * 7 + 500);
    Measure("keywords of 1000 selected pictures", 20, [&] {
        std::map<int64_t, LinkStatus> status;
        Require(connection.Get<CDBKeywordInterface>()->GetKeywordStatusList(selected, status));
        return status.size();
    });

    for (const int64_t dateField : {23, 19}) // taken; modified, which is turned into the clock's time
        Measure(dateField == 23 ? "calendar by date taken" : "calendar by date modified", 300, [&] {
            CDBDateCounts hours;
            Require(query.GetDateCount({.dateFieldID = dateField}, {}, {}, DateUnit::Hour, true, hours));
            return hours.GetCount();
        });

    const CDBDateRangeRec years{ToFileTime({2010, 1, 1}), ToFileTime({2014, 12, 31})};
    const CDBQueryPhraseRec rated{.FieldName = "16", .Operator = 6, .ValueText = "3"};
    const auto search = [&](const char* what, double goal, const CDBSearchCriteria& criteria) {
        Measure(what, goal, [&] { return Stream(query, criteria, SIZE_MAX); });
        Measure("  its first 100", 50, [&] { return Stream(query, criteria, 100); });
    };
    search("name, keyword, dates and rating", 100,
        {.masks = "unset", .keywordIDs = {10}, .dateRanges = {years}, .dateFieldID = 23, .phrases = {rated}});
    search("a frequent keyword", 1000, {.keywordIDs = {1}});
    search("part of a name", 1000, {.masks = "wedding 00"});
    search("parts of two names", 1000, {.masks = "wedding;sunset"});
    CDBIDVector manyFolders;
    for (int64_t id = 1; id <= 200; ++id)
        manyFolders.Add(fullFolderID + id);
    search("200 folders", 1000, {.folderIDs = manyFolders});
    search("a year", 1000, {.dateRanges = {{years.from, ToFileTime({2010, 12, 31})}}, .dateFieldID = 23});
    search("folders of a year, keyword and rating together", 500,
        {.folderIDs = {2},
            .keywordIDs = {1},
            .phrases = {rated},
            .flags = SearchFlag::SkipFolders | SearchFlag::WithSubfolders});
    search("rating", 1000, {.phrases = {{.FieldName = "16", .Operator = 1, .ValueText = "5"}}});
    search("everything", 10000, {.masks = "*"});

    fmt::print("most memory at any time: {} MB (goal 300 MB)\n", PeakMegabytes());
    return 0;
}
