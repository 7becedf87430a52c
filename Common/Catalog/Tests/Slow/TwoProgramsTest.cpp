// Several programs fill one catalog at the same time; some of them are killed.
#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Metadata/FileMetadata.h"

#include <QCoreApplication>
#include <QDir>
#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int Folders = 6, PicturesInEach = 40;

void ScanAll(const QString& home)
{
    CDataManager data({home + u"/catalog"_s});
    ASSERT_TRUE(data.ConnectCatalog()) << data.GetConnectError().toStdString();
    CBrowseAndScanManager manager(data);
    CBrowseParam param;
    param.entries.Add(data.GetEntryForPath(home + u"/pictures"_s));
    param.withSubfolders = true;
    const auto job = manager.BrowseAndScan({param}, {}, {});
    while (job->GetState() < CFolderEnumJob::State::Finished)
        QThread::msleep(2);
}

TEST(TwoPrograms, DISABLED_Other)
{
    ScanAll(qEnvironmentVariable("ORV_TEST_CATALOG"));
}

std::unique_ptr<QProcess> StartOther(const QString& home)
{
    auto other = std::make_unique<QProcess>();
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"ORV_TEST_CATALOG"_s, home);
    other->setProcessEnvironment(environment);
    other->setProcessChannelMode(QProcess::ForwardedErrorChannel);
    other->start(QCoreApplication::applicationFilePath(),
        {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=TwoPrograms.DISABLED_Other"_s});
    return other;
}

TEST(TwoPrograms, LoseNothingAndStoreNothingTwice)
{
    const QTemporaryDir home;
    QImage picture(64, 48, QImage::Format_RGB32);
    picture.fill(Qt::green);
    ASSERT_TRUE(picture.save(home.filePath(u"a.jpg"_s)));
    OrvMetadata own;
    own.Set(OwnKey::Keywords, {u"beach"_s});
    ASSERT_TRUE(WriteFileMetadata(home.filePath(u"a.jpg"_s), {.own = &own}));
    for (int i = 0; i < Folders * PicturesInEach; ++i) {
        const QString folder = home.filePath(u"pictures/%1"_s.arg(i / PicturesInEach));
        QDir().mkpath(folder);
        QFile::copy(home.filePath(u"a.jpg"_s), folder + u"/%1.jpg"_s.arg(i));
    }

    const auto first = StartOther(home.path()), second = StartOther(home.path());
    for (int i = 0; i < 4; ++i) {
        const auto victim = StartOther(home.path());
        QThread::msleep(static_cast<unsigned long>(150 + 130 * i));
        victim->kill();
        victim->waitForFinished();
    }
    ScanAll(home.path());
    for (const auto& other : {first.get(), second.get()}) {
        ASSERT_TRUE(other->waitForFinished(60'000));
        EXPECT_EQ(other->exitCode(), 0);
    }

    CDataManager data({home.filePath(u"catalog"_s)});
    ASSERT_TRUE(data.ConnectCatalog());
    std::multiset<QString> found;
    const auto collect = [&](const CDirRefTable& entries) {
        for (const DirEntryRefCountPtr& entry : entries)
            found.insert(entry->GetPath());
        return true;
    };
    ASSERT_EQ(RunCatalogQuery(data, {.special = SpecialImageWell}, {}, collect), CatalogResult::Done);
    EXPECT_EQ(found.size(), Folders * PicturesInEach);
    EXPECT_EQ(std::set<QString>(found.begin(), found.end()).size(), Folders * PicturesInEach);

    const auto keywords = data.GetKeywordHelper()->GetKeywordTrees();
    EXPECT_EQ(keywords.size(), 1U);
    found.clear();
    ASSERT_EQ(RunCatalogQuery(data, {.keywords = {keywords[0].GetAt(0).KW_ID}}, {}, collect), CatalogResult::Done);
    EXPECT_EQ(found.size(), Folders * PicturesInEach);
}

} // namespace
