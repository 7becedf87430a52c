// Two programs work on one catalog and one of them is killed again and again. What it reported as done must be there,
// and the tables must fit together.
//
// ORV_TEST_SECONDS makes it last longer, ORV_TEST_CATALOG takes a catalog that is there.
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBThumbnailInterface.h"
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <cstdio>
#include <random>

using enum CatalogResult;

namespace {

// Does what people and scanners do, in no order.
class Worker {
public:
    Worker(const QString& catalog, unsigned seed)
        : m_random(seed)
        , m_name(QString::number(seed))
    {
        EXPECT_EQ(m_connection.Connect(catalog, CatalogAccess::Shared), Success);
        CDBFolderRootRec root;
        root.ROOT_TYPE = "Local";
        root.DISC_ID = "1234ABCD";
        root.NAME = root.SYS_PATH = "/";
        int64_t topID = 0;
        EXPECT_EQ(Get<CDBFolderInterface>().AddFolderRoot(root, topID), Success);
        m_rootID = root.FOLD_RT_ID;
        CollectionClass<CDBKeywordRec> keywords;
        EXPECT_EQ(Get<CDBKeywordInterface>().GetKeywordRootRecList(keywords), Success);
        for (const CDBKeywordRec& keyword : keywords)
            m_keywordIDs.push_back(keyword.KW_ID);
    }

    // Tells the name of what was added for good; otherwise nothing.
    QString Step()
    {
        bool added = false;
        int64_t folderID = 0;
        const QString path = QString("Y%1\\D%2").arg(Number(3)).arg(Number(30));
        Expect(Get<CDBFolderInterface>().GetFolderIDForPath(m_rootID, path, MissingFolders::AreAdded, added, folderID));
        auto& assets = Get<CDBAssetInterface>();
        switch (Number(6)) {
        case 0:
            return Add(folderID, QString("kept %1-%2.jpg").arg(m_name).arg(m_count++));
        case 1:
            Add(folderID, QString("%1.jpg").arg(Number(50)));
            break; // others add and delete the same
        case 2: {
            std::vector<CDBAssetRec> changes(1);
            changes[0].FOLDER_ID = folderID;
            changes[0].NAME = QString("%1.jpg").arg(Number(50));
            changes[0].RATING = Number(6);
            changes[0].CAPTION = QString("now %1 stars").arg(changes[0].RATING);
            changes[0].ChangedFields = AssetField::RATING | AssetField::CAPTION;
            int32_t missing = 0;
            Expect(assets.UpdateAssets(changes, false, false, missing));
            break;
        }
        case 3:
            if (const int64_t assetID = Find(folderID))
                Expect(assets.DeleteAsset(assetID));
            break;
        case 4:
            if (const int64_t assetID = Find(folderID)) {
                CDBThumbnailRec thumbnail;
                thumbnail.THM_DEF_ID = 1;
                thumbnail.ASSET_ID = assetID;
                thumbnail.THUMBNAIL = QByteArray(1000 + Number(9000), 'x');
                Expect(Get<CDBThumbnailInterface>().SetThumbnailInfo(thumbnail));
            }
            break;
        default: {
            CollectionClass<CDBAssetRec> found;
            Expect(Get<CDBQueryInterface>().GetAssetList({.masks = "kept", .keywordIDs = {Keyword()}}, found));
        }
        }
        return {};
    }

private:
    template<class Interface>
    Interface& Get()
    {
        return *m_connection.Get<Interface>();
    }
    int Number(int end) { return static_cast<int>(m_random() % static_cast<unsigned>(end)); }
    int64_t Keyword() { return m_keywordIDs[static_cast<size_t>(Number(static_cast<int>(m_keywordIDs.size())))]; }

    // The other program may have been there first.
    static void Expect(CatalogResult result)
    {
        EXPECT_THAT(result, testing::AnyOf(Success, AlreadyExists, NotFound, NoSuchRecord, RecordChanged));
    }

    int64_t Find(int64_t folderID)
    {
        int64_t assetID = 0;
        Expect(Get<CDBQueryInterface>().GetAssetID(folderID, QString("%1.jpg").arg(Number(50)), assetID));
        return assetID;
    }

    QString Add(int64_t folderID, const QString& name)
    {
        CDBAssetRec asset;
        asset.FOLDER_ID = folderID;
        asset.FILE_TP_ID = 2;
        asset.NAME = name;
        asset.CAPTION = "some words about " + name;
        const CatalogResult added = Get<CDBAssetInterface>().AddAsset(asset);
        Expect(added);
        if (!Succeeded(added))
            return {};
        Expect(Get<CDBKeywordInterface>().AddAssetsToKeywords({Keyword()}, {asset.ASSET_ID}));
        return QString("%1/%2").arg(folderID).arg(name);
    }

    CDBConnection m_connection;
    std::mt19937 m_random;
    QString m_name;
    int64_t m_rootID = 0;
    std::vector<int64_t> m_keywordIDs;
    int m_count = 0;
};

TEST(KilledPrograms, DISABLED_Other)
{
    Worker worker(qEnvironmentVariable("ORV_TEST_OTHER"), qEnvironmentVariable("ORV_TEST_SEED").toUInt());
    for (;;) {
        if (const QString added = worker.Step(); !added.isEmpty()) {
            std::puts(("added " + added).toUtf8().constData());
            std::fflush(stdout);
        }
        if (HasFailure())
            std::abort();
    }
}

TEST(KilledPrograms, LoseNothing)
{
    const QTemporaryDir folder;
    const QString catalog = qEnvironmentVariable("ORV_TEST_CATALOG", folder.path() + "/catalog");
    const int seconds = qEnvironmentVariable("ORV_TEST_SECONDS", "15").toInt();
    {
        CDBConnection connection;
        if (connection.CreateCatalog(catalog, true, false) == Success) {
            for (const char* name : {"a", "b", "c", "d"}) {
                CDBKeywordRec keyword{.NAME = name};
                EXPECT_EQ(connection.Get<CDBKeywordInterface>()->AddKeyword(0, keyword), Success);
            }
        }
    }

    std::mt19937 random(std::random_device{}());
    Worker worker(catalog, random());
    QStringList added;
    QElapsedTimer time;
    time.start();
    int killed = 0;
    for (; time.elapsed() < 1000 * seconds; ++killed) {
        QProcess other;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("ORV_TEST_OTHER", catalog);
        environment.insert("ORV_TEST_SEED", QString::number(random()));
        other.setProcessEnvironment(environment);
        other.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        other.start(QCoreApplication::applicationFilePath(),
            {"--gtest_also_run_disabled_tests", "--gtest_filter=KilledPrograms.DISABLED_Other"});
        ASSERT_TRUE(other.waitForStarted());
        const qint64 end = time.elapsed() + 300 + static_cast<qint64>(random() % 2000);
        while (time.elapsed() < end) {
            if (const QString mine = worker.Step(); !mine.isEmpty())
                added.append(mine);
        }
        EXPECT_EQ(other.state(), QProcess::Running) << other.readAll().toStdString();
        other.kill();
        other.waitForFinished();
        for (const QByteArray& line : other.readAllStandardOutput().split('\n')) {
            if (line.startsWith("added ") && line.endsWith(".jpg"))
                added.append(QString::fromUtf8(line.mid(6)));
        }
        ASSERT_FALSE(HasFailure());
    }

    CDBConnection connection;
    ASSERT_EQ(connection.Connect(catalog, CatalogAccess::ReadOnly), Success);
    for (const QString& file : added) {
        int64_t assetID = 0;
        EXPECT_EQ(connection.Get<CDBQueryInterface>()->GetAssetID(
                      file.section(u'/', 0, 0).toLongLong(), file.section(u'/', 1), assetID),
            Success)
            << file.toStdString();
    }
    CatalogFindings found;
    EXPECT_EQ(CheckCatalog(connection.Core().Tables(), found), Success);
    EXPECT_EQ(found.faults.join(u'\n').toStdString(), "");
    std::printf("%d programs killed, %d pictures kept, %d leftovers\n", killed, static_cast<int>(added.size()),
        static_cast<int>(found.leftovers.size()));
}

} // namespace
