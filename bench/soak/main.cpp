// bench-soak CATALOG [MINUTES]: two programs work on a catalog for 10 minutes, and one of them is killed every few
// seconds. Then every table is checked. The catalog is one that bench-catalog has made.
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/XBase/Private/Table.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QThread>

#include <fmt/format.h>

#include <random>

using enum CatalogResult;

namespace {

// What may happen when two change the same things is no failure.
bool IsExpected(CatalogResult result)
{
    constexpr CatalogResult expected[]
        = {Success, AlreadyExists, NotFound, NoSuchRecord, Locked, RecordChanged, MissingReference};
    return std::ranges::find(expected, result) != std::end(expected);
}

class Worker {
public:
    Worker(CDBConnection& connection, unsigned seed)
        : m_connection(connection)
        , m_random(seed)
        , m_seed(seed)
    {
    }

    CatalogResult Step()
    {
        auto& assets = *m_connection.Get<CDBAssetInterface>();
        auto& keywords = *m_connection.Get<CDBKeywordInterface>();
        switch (Any(10)) {
        case 0:
            return AddAsset(assets);
        case 1:
            return ScanAssets(assets);
        case 2:
            return assets.DeleteAsset(AnyAsset());
        case 3:
        case 4:
            return keywords.AddAssetsToKeywords(AnyOf(3, 5000), AnyOf(10, m_assets));
        case 5:
            return keywords.RemoveAssetsFromKeyword(Any(5000), AnyOf(10, m_assets));
        case 6: {
            CollectionClass<CDBAssetRec> found;
            return m_connection.Get<CDBQueryInterface>()->GetAssetListByFolder(Any(1000), true, found);
        }
        default:
            return Rate(assets);
        }
    }

private:
    int64_t Any(int64_t end) { return static_cast<int64_t>(m_random() % static_cast<uint64_t>(end)) + 1; }
    int64_t AnyAsset() { return Any(m_assets); }

    CDBIDVector AnyOf(int count, int64_t end)
    {
        CDBIDVector ids;
        for (int i = 0; i < count; ++i)
            ids.Add(Any(end));
        return ids;
    }

    CatalogResult AddAsset(CDBAssetInterface& assets)
    {
        CDBAssetRec asset;
        asset.FOLDER_ID = Any(1000);
        asset.FILE_TP_ID = 2;
        asset.NAME = QString("Soak %1 %2.jpg").arg(m_seed).arg(++m_count);
        asset.CAPTION = QString(static_cast<qsizetype>(Any(500)), QChar('c'));
        const CatalogResult result = assets.AddAsset(asset);
        m_assets = std::max(m_assets, asset.ASSET_ID);
        return result;
    }

    CatalogResult ScanAssets(CDBAssetInterface& assets) // as a scan stores them: many at a time, with metadata
    {
        constexpr int64_t latitudeField = 143, subjectField = 347; // the latter is searched by word
        std::vector<CDBAssetRec> records(static_cast<size_t>(Any(60)));
        const int64_t folderID = Any(1000);
        for (CDBAssetRec& asset : records) {
            asset.FOLDER_ID = folderID;
            asset.FILE_TP_ID = 2;
            asset.NAME = QString("Scan %1.jpg").arg(Any(500)); // the other program finds some, too
            asset.LMTSCNCMPL = FileTime{132'000'000'000'000'000};
            asset.ChangedFields = AssetField::LMTSCNCMPL;
            asset.FieldValues.Set<CDBFieldValueRational>(latitudeField, {static_cast<int32_t>(Any(90)), 7});
            asset.FieldValues.Set<CDBFieldValueMultiStringList>(subjectField, {Any(20), 20 + Any(20)});
        }
        int32_t missing = 0;
        return assets.UpdateAssets(records, true, true, missing);
    }

    CatalogResult Rate(CDBAssetInterface& assets)
    {
        CDBAssetRec asset;
        CATALOG_TRY(
            assets.GetAssetInfo(AnyAsset(), AssetField::FILE_TP_ID | AssetField::NAME | AssetField::RATING, {}, asset));
        asset.RATING = static_cast<int32_t>(Any(5));
        asset.ChangedFields = AssetField::RATING;
        return assets.EditAsset(asset);
    }

    CDBConnection& m_connection;
    std::mt19937_64 m_random;
    unsigned m_seed;
    int m_count = 0;
    int64_t m_assets = 100'000;
};

// Works until it is killed, or until its input ends. Prints how many steps it has done and indexes it has made anew.
int Work(const QString& folder, unsigned seed)
{
    CDBConnection connection;
    if (const CatalogResult opened = connection.Connect(folder, CatalogAccess::Shared); !Succeeded(opened)) {
        fmt::print(stderr, "The catalog doesn't open: {}\n", static_cast<int>(opened));
        return 1;
    }
    Worker worker(connection, seed);
    for (int steps = 1;; ++steps) {
        if (const CatalogResult result = worker.Step(); !IsExpected(result)) {
            fmt::print(stderr, "Step {} answers {}: {}\n", steps, static_cast<int>(result),
                connection.Core().LastError().toStdString());
            return 1;
        }
        if (steps % 100 == 0) {
            fmt::print("{} {}\n", steps, xbase::Private::Table::CountRebuilds());
            std::fflush(stdout);
        }
    }
}

struct Totals {
    int64_t steps = 0;
    int rebuilds = 0;
    int failures = 0;
};

class Program {
public:
    Program(const QString& folder, Totals& totals)
        : m_folder(folder)
        , m_totals(totals)
    {
        Start();
    }
    ~Program() { Kill(); }

    void Start()
    {
        static unsigned s_seed = std::random_device{}();
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_process.start(QCoreApplication::applicationFilePath(), {m_folder, "work", QString::number(++s_seed)});
        m_process.waitForStarted();
    }

    void Kill()
    {
        if (m_process.state() == QProcess::NotRunning)
            ++m_totals.failures; // it ended by itself
        m_process.kill();
        m_process.waitForFinished();
        const QList<QByteArray> lines = m_process.readAllStandardOutput().trimmed().split('\n');
        const QList<QByteArray> numbers = lines.last().split(' ');
        if (numbers.size() == 2) {
            m_totals.steps += numbers[0].toInt();
            m_totals.rebuilds += numbers[1].toInt();
        }
    }

private:
    QString m_folder;
    Totals& m_totals;
    QProcess m_process;
};

int Soak(const QString& folder, double minutes)
{
    Totals totals;
    int kills = 0;
    {
        Program steady(folder, totals);
        Program victim(folder, totals);
        QElapsedTimer clock;
        clock.start();
        std::minstd_rand random(std::random_device{}());
        while (static_cast<double>(clock.elapsed()) < minutes * 60'000) {
            QThread::msleep(500 + random() % 4000);
            victim.Kill();
            victim.Start();
            ++kills;
        }
    }
    fmt::print("{} steps, {} kills, {} indexes made anew, {} programs that failed\n", totals.steps, kills,
        totals.rebuilds, totals.failures);

    CDBConnection connection;
    CatalogFindings found;
    if (!Succeeded(connection.Connect(folder, CatalogAccess::ReadOnly))
        || !Succeeded(CheckCatalog(connection.Core().Tables(), found)))
        return 1;
    for (const QString& fault : found.faults.first(std::min<qsizetype>(found.faults.size(), 20)))
        fmt::print("fault: {}\n", fault.toStdString());
    fmt::print("{} faults, {} leftovers\n", found.faults.size(), found.leftovers.size());
    return found.faults.isEmpty() && totals.rebuilds == 0 && totals.failures == 0 ? 0 : 1;
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.size() == 4 && arguments[2] == u"work")
        return Work(arguments[1], arguments[3].toUInt());
    if (arguments.size() == 2 || arguments.size() == 3)
        return Soak(arguments[1], arguments.value(2, "10").toDouble());
    fmt::print(stderr, "bench-soak CATALOG [MINUTES]\n");
    return 2;
}
