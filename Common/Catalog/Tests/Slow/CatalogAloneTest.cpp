// Who wants a catalog alone gets it, and nobody waits for ever.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataUtility.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Metadata/MetadataValue.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

#include <gmock/gmock.h>

#include <future>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using Request = CDatabaseRequestManager;

namespace {

constexpr int Assets = 400; // some pieces of an answer

class CatalogAlone : public testing::Test {
protected:
    CatalogAlone()
    {
        data = std::make_unique<CDataManager>(DataManagerInit{folder.filePath(u"catalog"_s)});
        EXPECT_TRUE(data->ConnectCatalog());
        std::vector<CDBAssetIDRequest> files(Assets);
        const int64_t folderID = data->GetEntryForPath(folder.path())->GetCatalogFolderID(true);
        for (int i = 0; i < Assets; ++i)
            files[static_cast<size_t>(i)]
                = {.folderID = folderID, .name = u"%1.jpg"_s.arg(i), .fileTypeID = 3, .note = {}};
        EXPECT_TRUE(data->GetDatabase()->Do(Request::GetAssetIDList, files, true));
    }

    // Takes the catalog and gives it back.
    [[nodiscard]] CatalogResult BeAlone() const
    {
        CLocalDatabase database(data->GetCatalogPath());
        const CatalogResult result = Request::OpenExclusiveConnection(&database);
        uint32_t count = 0;
        if (result == CatalogResult::Done) {
            EXPECT_EQ(Request::GetImageCount(&database, count), CatalogResult::Done);
            EXPECT_EQ(Request::CloseExclusiveConnection(&database), CatalogResult::Done);
        }
        return result;
    }

    [[nodiscard]] std::unique_ptr<QProcess> StartOther(const char* how) const
    {
        auto other = std::make_unique<QProcess>();
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(u"ORV_TEST_CATALOG"_s, data->GetCatalogPath());
        other->setProcessEnvironment(environment);
        other->start(QCoreApplication::applicationFilePath(),
            {u"--gtest_also_run_disabled_tests"_s,
                u"--gtest_filter=OtherProgram.DISABLED_"_s + QString::fromLatin1(how)});
        while (other->waitForReadyRead(10'000) && !other->readAllStandardOutput().contains("ready"))
            ;
        return other;
    }

    const QTemporaryDir folder;
    std::unique_ptr<CDataManager> data;
};

TEST(OtherProgram, DISABLED_Idles)
{
    CDataManager data({qEnvironmentVariable("ORV_TEST_CATALOG")});
    ASSERT_TRUE(data.ConnectCatalog());
    std::puts("ready");
    std::fflush(stdout);
    QThread::sleep(20);
}

TEST(OtherProgram, DISABLED_Works)
{
    CDataManager data({qEnvironmentVariable("ORV_TEST_CATALOG")});
    ASSERT_TRUE(data.ConnectCatalog());
    CLocalDatabase database(data.GetCatalogPath());
    ASSERT_EQ(Request::OpenOptimizedConnection(&database, OptimizationGroup::Assets | OptimizationGroup::WithoutLocks),
        CatalogResult::Done);
    std::puts("ready");
    std::fflush(stdout);
    QThread::sleep(20);
}

TEST(OtherProgram, DISABLED_IsAlone)
{
    CLocalDatabase database(qEnvironmentVariable("ORV_TEST_CATALOG"));
    ASSERT_EQ(Request::OpenExclusiveConnection(&database), CatalogResult::Done);
    std::puts("ready");
    std::fflush(stdout);
    QThread::sleep(60);
}

TEST(OtherProgram, DISABLED_IsAloneForAMoment)
{
    CLocalDatabase database(qEnvironmentVariable("ORV_TEST_CATALOG"));
    ASSERT_EQ(Request::OpenExclusiveConnection(&database), CatalogResult::Done);
    std::puts("ready");
    std::fflush(stdout);
    QThread::sleep(1);
    EXPECT_EQ(Request::CloseExclusiveConnection(&database), CatalogResult::Done);
}

TEST_F(CatalogAlone, QueriesThatAskForMoreEndAllTheSame)
{
    CDBSearchCriteria everything;
    everything.masks = u""_s;
    everything.flags = SearchFlag::SkipFolders;
    std::atomic<bool> started = false;
    auto query = std::async(std::launch::async, [&] {
        int count = 0;
        const CatalogResult result = data->GetDatabase()->Ask(
            Request::StreamAssetList, everything, [&](const CollectionClass<CDBAssetRec>& piece) {
                started = true;
                QThread::msleep(100); // somebody else asks for the catalog meanwhile
                uint32_t images = 0;
                EXPECT_TRUE(data->GetDatabase()->Do(Request::GetImageCount, images));
                count += static_cast<int>(piece.GetCount());
                return true;
            });
        return result == CatalogResult::Done ? count : -1;
    });
    while (!started)
        QThread::msleep(1);
    auto alone = std::async(std::launch::async, [&] { return BeAlone(); });
    ASSERT_EQ(query.wait_for(20s), std::future_status::ready);
    ASSERT_EQ(alone.wait_for(20s), std::future_status::ready);
    EXPECT_EQ(query.get(), Assets);
    EXPECT_EQ(alone.get(), CatalogResult::Done);
}

TEST_F(CatalogAlone, FieldsAreAddedAndDeletedWithoutAHoldOfTheCaller)
{
    std::vector<CDBFieldSetFieldRec> fields{{.DISP_NAME = "Model", .DATA_TYPE = FieldKind::String, .SIZE = 40}};
    std::vector<CDBFieldPair> none;
    const CDatabaseAccess& database = *data->GetDatabase();
    ASSERT_EQ(database.Ask(Request::AddFieldSetFields, fields, none), CatalogResult::Done);
    EXPECT_EQ(database.Ask(Request::DeleteFieldSetFields, CDBIDVector{fields[0].FLD_SET_ID}), CatalogResult::Done);
    EXPECT_EQ(BeAlone(), CatalogResult::Done);
}

TEST_F(CatalogAlone, ARequestThatFailsGivesTheCatalogBack)
{
    const auto answers = [](CLocalDatabase database) {
        return std::async(std::launch::async, [database]() mutable { return Request::ProbeConnection(&database); });
    };
    CLocalDatabase database(data->GetCatalogPath()), missing(folder.filePath(u"none"_s));
    constexpr int64_t Unknown = 123456;
    EXPECT_NE(Request::DeleteFieldSetFields(&database, {Unknown}), CatalogResult::Done);
    EXPECT_EQ(Request::DeleteFieldSetFields(&missing, {Unknown}), CatalogResult::CatalogNotFound);
    auto here = answers(database), nowhere = answers(missing);
    if (here.wait_for(20s) != std::future_status::ready || nowhere.wait_for(20s) != std::future_status::ready) {
        std::fputs("a request waits for ever\n", stderr);
        std::abort(); // the futures would wait for it, too
    }
    EXPECT_EQ(here.get(), CatalogResult::Done);
    EXPECT_EQ(nowhere.get(), CatalogResult::CatalogNotFound);
}

TEST_F(CatalogAlone, AnotherProgramThatIdlesMakesRoom)
{
    const auto other = StartOther("Idles");
    EXPECT_EQ(BeAlone(), CatalogResult::Done);
    other->kill();
    other->waitForFinished();
}

TEST_F(CatalogAlone, AnotherProgramThatWorksIsToldAboutSoon)
{
    const auto other = StartOther("Works");
    const auto start = std::chrono::steady_clock::now();
    EXPECT_NE(BeAlone(), CatalogResult::Done);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 6s);
    other->kill();
    other->waitForFinished();
    EXPECT_EQ(BeAlone(), CatalogResult::Done); // and nothing is left of the attempt
}

// A copy, an upload or a note for the trash would go without them.
TEST_F(CatalogAlone, APictureHasItsKeywordsAlsoWhileAnotherProgramHoldsTheCatalog)
{
    const CDirRefTable picture({data->GetEntryForPath(folder.filePath(u"0.jpg"_s))});
    ASSERT_TRUE(data->GetKeywordHelper()->AssignKeywords({ObtainKeyword(*data, u"Sea"_s)}, picture));
    const auto isThere = [&](auto read) {
        const auto other = StartOther("IsAloneForAMoment");
        const bool found = read();
        other->waitForFinished();
        return found;
    };
    EXPECT_TRUE(isThere([&] { return !data->GetKeywordHelper()->GetEntryKeywords(picture).empty(); }));
    MetadataValue keywords;
    EXPECT_TRUE(isThere([&] { return picture[0]->GetMetadata(MDSF_DB_KEYWORDS, keywords); }));
}

TEST_F(CatalogAlone, WhatCantBeReadIsntTakenForNone)
{
    const auto find = [this] { return CDirRefTable({data->GetEntryForPath(folder.filePath(u"0.jpg"_s))}); };
    const int64_t sea = ObtainKeyword(*data, u"Sea"_s);
    ASSERT_TRUE(data->GetKeywordHelper()->AssignKeywords({sea}, find()));
    ASSERT_TRUE(find()[0]->SetRating(3));
    data.reset(); // nobody remembers the picture
    data = std::make_unique<CDataManager>(DataManagerInit{folder.filePath(u"catalog"_s)});
    ASSERT_TRUE(data->ConnectCatalog());

    const auto other = StartOther("IsAlone");
    const CDirRefTable picture = find();
    EXPECT_FALSE(data->GetKeywordHelper()->RemoveKeyword(sea, picture));
    const CCatalogAnswers answers;
    EXPECT_EQ(picture[0]->GetRating(LoadMode::Catalog), 0);
    EXPECT_FALSE(answers.AreComplete());
    CDataManager late({data->GetCatalogPath()}); // of a program that starts only now
    EXPECT_FALSE(CMetadataUtility::ClearCatalogMetadata(late.GetEntryForPath(folder.filePath(u"0.jpg"_s))));
    EXPECT_THAT(late.GetConnectError().toStdString(), testing::HasSubstr("Another program")) << "not a damaged one";
    other->kill();
    other->waitForFinished();

    QThread::msleep(200); // as long as a folder counts as unknown
    const CCatalogAnswers later;
    EXPECT_EQ(picture[0]->GetRating(LoadMode::Catalog), 3);
    EXPECT_TRUE(data->GetKeywordHelper()->RemoveKeyword(sea, picture));
    EXPECT_TRUE(data->GetKeywordHelper()->GetEntryKeywords(picture).empty());
    EXPECT_TRUE(later.AreComplete());
    const auto tryAgain = [&] { return std::async(std::launch::async, [&] { return late.ConnectCatalog(); }).get(); };
    EXPECT_TRUE(QTest::qWaitFor(tryAgain, 5000)) << "not only after half a minute";
}

// Trees would drop the others, with what is open there.
TEST_F(CatalogAlone, CategoriesComeAllTogetherOrNotAtAll)
{
    CCategoryHelper& categories = *data->GetCategoryHelper();
    const size_t all = categories.GetCategoryTrees().size() + 40;
    CDBCategoryRec made;
    for (int i = 0; i < 40; ++i)
        ASSERT_TRUE(categories.CreateCategory(0, u"Trip %1"_s.arg(i), made));
    auto found = std::async(std::launch::async, [&] {
        std::stop_source unwanted;
        unwanted.request_stop();
        const CReadWhileWanted reading(unwanted.get_token()); // asks once
        size_t count = all;
        while (count == all)
            count = categories.GetCategoryTrees().size();
        return count;
    });
    const auto other = StartOther("IsAlone");
    EXPECT_EQ(found.get(), 0U);
    other->kill();
    other->waitForFinished();
}

TEST_F(CatalogAlone, WhoGetsItBackDamagedHearsWhatIsLost)
{
    const auto other = StartOther("IsAlone");
    const QString path = data->GetCatalogPath();
    data.reset(); // it may be faster
    CDataManager late({path});
    const auto connect = [&] { return std::async(std::launch::async, [&] { return late.ConnectCatalog(); }).get(); };
    EXPECT_FALSE(connect());
    QFile assets(path + u"/Asset.dbf"_s);
    ASSERT_TRUE(assets.resize(assets.size() * 3 / 4));
    other->kill();
    other->waitForFinished();
    EXPECT_TRUE(QTest::qWaitFor(connect, 5000));
    EXPECT_THAT(late.GetConnectError().toStdString(), testing::HasSubstr("damaged"));
}

TEST_F(CatalogAlone, AFolderThatIsLeftOutIsSoAgainAsSoonAsTheCatalogAnswers)
{
    const QString path = folder.filePath(u"left out"_s);
    ASSERT_TRUE(QDir().mkdir(path));
    const DirEntryRefCountPtr leftOut = data->GetEntryForPath(path);
    ASSERT_TRUE(leftOut->SetExclusionState(true));
    data->ForgetRecords(leftOut);
    CDBConnection other;
    ASSERT_TRUE(QTest::qWaitFor([&] { // what else this program asks ends first
        CConnectionManager::Get().CloseCatalog(data->GetCatalogPath());
        return other.Connect(data->GetCatalogPath(), CatalogAccess::Exclusive) == CatalogResult::Success;
    }));
    static_cast<void>(leftOut->IsExcluded()); // nobody can tell, not even after a while
    ASSERT_EQ(other.Disconnect(), CatalogResult::Success);
    EXPECT_TRUE(QTest::qWaitFor([&] { return leftOut->IsExcluded(); }, 1000));
}

TEST_F(CatalogAlone, WhatLiesInAFolderThatIsLeftOutStaysOutWhileTheCatalogIsBusy)
{
    const QString path = folder.filePath(u"left out/below"_s);
    ASSERT_TRUE(QDir().mkpath(path));
    const DirEntryRefCountPtr leftOut = data->GetEntryForPath(folder.filePath(u"left out"_s));
    ASSERT_TRUE(leftOut->SetExclusionState(true));
    CConnectionManager::Get().CloseCatalog(data->GetCatalogPath());
    CDBConnection other;
    ASSERT_EQ(other.Connect(data->GetCatalogPath(), CatalogAccess::Exclusive), CatalogResult::Success);
    EXPECT_TRUE(data->GetEntryForPath(path)->IsExcluded());
}

} // namespace
