#include "Common/Archives/CZipWriter.h"
#include "Common/PImage/CDIB.h"
#include "Common/RImage/Image.h"
#include "Products/Mirell/OnlineClient/Tests/TestService.h"

#include <QBuffer>

using Operation = COSAItem::Operation;

TEST_F(COnlineServiceTest, SignsInAndSaysWhyNot)
{
    const COLMResult wrong = SignIn(u"wrong"_s);
    EXPECT_FALSE(wrong.isDone);
    EXPECT_EQ(m_client->GetLogin().GetState(), COnlineLoginManager::State::SignedOut);
    EXPECT_EQ(m_client->GetStorage().GetAssetsOnly(u"//mirell-online-root/u1"_s, {}), 0U);

    const COLMResult right = SignIn();
    EXPECT_TRUE(right.isDone);
    EXPECT_TRUE(right.profile.contains(u"<screenname>ann</screenname>"_s));
    EXPECT_FALSE(m_client->GetLogin().SignIn(u"ann"_s, u"again"_s, {}));

    EXPECT_TRUE(Await<COLMResult>([&](auto done) { return m_client->GetLogin().GetProfile(done); }).isDone);
    EXPECT_TRUE(Await<COLMResult>([&](auto done) { return m_client->GetLogin().SignOut(done); }).isDone);
    EXPECT_FALSE(m_client->GetLogin().GetSession().IsSignedIn());
}

TEST_F(COnlineServiceTest, OrganisesAndReportsEachRefusal)
{
    ASSERT_TRUE(SignIn().isDone);
    const COSAccessResults made = Ask({Operation::CreateOnlineFolder, {At(u"/Tom & <Jerry> “Ω”"_s)}});
    EXPECT_EQ(made.status, OnlineStatus::Succeeded);
    EXPECT_GT(made.folderId, 0);
    EXPECT_EQ(Ask({Operation::CreateOnlineFolder, {At(u"/Tom & <Jerry> “Ω”"_s)}}).status, OnlineStatus::Refused);

    const QString file = MakeFile(u"a.jpg"_s, 10);
    for (const QString& name : {u"/a.jpg"_s, u"/b.jpeg"_s, u"/c"_s})
        ASSERT_EQ(Upload(file, name).state, TransferState::Completed) << qPrintable(name);
    const COSAccessResults listed = List();
    ASSERT_EQ(listed.folders.size(), 1U);
    EXPECT_EQ(listed.folders[0].path, At(u"/Tom & <Jerry> “Ω”"_s));
    ASSERT_EQ(listed.assets.size(), 3U);
    EXPECT_EQ(listed.assets[1].path, At(u"/b.jpeg"_s));
    EXPECT_EQ(listed.assets[1].size, 10U);

    const QString folder = At(u"/Tom & <Jerry> “Ω”"_s);
    EXPECT_EQ(Ask({Operation::CopyMultiOnlineAssets, {At(u"/a.jpg"_s)}, folder}).status, OnlineStatus::Succeeded);
    const COSAccessResults moved = Ask({Operation::MoveMultiOnlineAssets, {At(u"/a.jpg"_s), At(u"/c"_s)}, folder});
    EXPECT_EQ(moved.status, OnlineStatus::Refused); // the first one's name is taken there
    EXPECT_EQ(moved.isItemDone, (std::vector{false, true}));
    EXPECT_EQ(Ask({Operation::RenameOnlineAsset, {At(u"/a.jpg"_s)}, At(u"/d.jpg"_s)}).status, OnlineStatus::Succeeded);
    EXPECT_EQ(Ask({Operation::SetFolderPublic, {folder}, {}, {}, false, true}).status, OnlineStatus::Succeeded);
    EXPECT_EQ(Ask({Operation::MoveMultiOnlineFolders, {folder}, At({}), {u"New"_s}}).status, OnlineStatus::Succeeded);
    EXPECT_EQ(List().folders.at(0).access, 1);
    EXPECT_EQ(Ask({Operation::CopyOnlineFolder, {At(u"/New"_s)}, At(u"/New"_s)}).status, OnlineStatus::Refused);
    const QString inner = At(u"/New"_s);
    EXPECT_EQ(Ask({Operation::CreateOnlineFolder, {At(u"/Old"_s)}}).status, OnlineStatus::Succeeded);
    EXPECT_EQ(Ask({Operation::MoveOnlineFolder, {At(u"/Old"_s)}, inner, {u"Older"_s}}).status, OnlineStatus::Succeeded);
    EXPECT_EQ(Ask({Operation::CopyOnlineFolder, {inner}, At({})}).status, OnlineStatus::Refused); // onto itself
    EXPECT_EQ(Ask({Operation::CopyOnlineFolder, {inner + u"/Older"_s}, At({})}).status, OnlineStatus::Succeeded);
    EXPECT_EQ(
        Ask({Operation::RenameOnlineFolder, {At(u"/Older"_s)}, At(u"/Oldest"_s)}).status, OnlineStatus::Succeeded);
    EXPECT_EQ(Ask({Operation::DeleteOnlineFolder, {At(u"/Oldest"_s)}}).status, OnlineStatus::Succeeded);
    EXPECT_EQ(Ask({Operation::GetSubFoldersOnly, {inner}}).folders.size(), 1U);
    EXPECT_EQ(Ask({Operation::GetAssetsOnly, {inner}}).assets.size(), 2U);
    EXPECT_EQ(Ask({Operation::DeleteMultiOnlineAssets, {inner + u"/c"_s, inner + u"/none"_s}}).isItemDone,
        (std::vector{true, false}));
    EXPECT_EQ(Ask({Operation::DeleteMultiOnlineFolders, {inner}}).status, OnlineStatus::Succeeded);
    EXPECT_TRUE(Control()[u"problems"].toArray().isEmpty()) << QJsonDocument(Control()).toJson().toStdString();

    // Somebody else's, or a name that would lead elsewhere, is never sent.
    EXPECT_EQ(m_client->GetStorage().DeleteOnlineFolder(u"//mirell-online-root/other/Trips"_s, {}), 0U);
    EXPECT_EQ(m_client->GetStorage().DeleteOnlineFolder(At(u"/../x"_s), {}), 0U);
}

TEST_F(COnlineServiceTest, BringsBackTheSameBytes)
{
    ASSERT_TRUE(SignIn().isDone);
    const QString file = MakeFile(u"film.mp4"_s, 5 * 65'536 + 7);
    const CUploadJob up = Upload(file, u"/New folder/film.mp4"_s);
    EXPECT_EQ(up.state, TransferState::Completed);
    EXPECT_EQ(up.bytesDone, 5U * 65'536 + 7);
    EXPECT_GT(up.parentFolderId, 0);
    EXPECT_TRUE(up.profile.contains(u"<usedspace>327687<"_s));

    for (const char* form : {R"({"base64": false})", R"({"base64": true})"}) {
        Control(form);
        const CDownloadJob down = Download(u"/New folder/film.mp4"_s, m_folder.filePath(u"package.zip"_s));
        EXPECT_EQ(down.state, TransferState::Completed);
        EXPECT_TRUE(Read(down.localPath).contains(Read(file))); // the package isn't compressed
    }
    EXPECT_EQ(Upload(MakeFile(u"empty"_s, 0), u"/empty"_s).problem, OnlineProblem::EmptyFile);
    EXPECT_EQ(Upload(m_folder.filePath(u"gone.jpg"_s), u"/gone.jpg"_s).problem, OnlineProblem::LocalFile);
    EXPECT_TRUE(Control()[u"problems"].toArray().isEmpty());
}

TEST_F(COnlineServiceTest, TellsWhoIsToBlame)
{
    ASSERT_TRUE(SignIn().isDone);
    std::promise<void> expired;
    m_client->GetLogin().SetExpiredListener([&] { expired.set_value(); });
    Control(R"({"expire": true})");
    EXPECT_EQ(List().problem, OnlineProblem::SessionExpired);
    expired.get_future().wait();
    EXPECT_TRUE(SignIn().isDone); // right away

    Control(R"({"refuse": ["UploadBlock"]})");
    EXPECT_EQ(Upload(MakeFile(u"a.jpg"_s, 10), u"/a.jpg"_s).error, TransferError::Refused);
    Control(R"({"refuse": false, "account": {"space": 5}})"); // it is full
    EXPECT_EQ(Upload(MakeFile(u"a.jpg"_s, 10), u"/a.jpg"_s).error, TransferError::Refused);

    const size_t requests = static_cast<size_t>(Control()[u"requests"].toArray().size());
    const auto tryElsewhere = [&](auto change) {
        OnlineService other = m_service;
        change(other);
        m_client = std::make_unique<COnlineClientContext>(other);
        return SignIn().problem;
    };
    EXPECT_EQ(
        tryElsewhere([](OnlineService& service) { service.certificateFile.clear(); }), OnlineProblem::Certificate);
    EXPECT_EQ(tryElsewhere([](OnlineService& service) { service.certificateFile = u"/no/such/file"_s; }),
        OnlineProblem::CertificateFile);
    EXPECT_EQ(tryElsewhere([](OnlineService& service) { service.api.name = u"other.localhost"_s; }),
        OnlineProblem::Certificate);
    EXPECT_EQ(
        tryElsewhere([](OnlineService& service) { service.api.name = u"nowhere.invalid"_s; }), OnlineProblem::Address);
    Control(R"({"redirect": ")" + m_plain.toUtf8() + R"("})"); // to where the password could be read
    EXPECT_EQ(tryElsewhere([](OnlineService&) {}), OnlineProblem::Answer);
    EXPECT_EQ(static_cast<size_t>(Control()[u"requests"].toArray().size()), requests);
    m_process.kill();
    m_process.waitForFinished();
    EXPECT_EQ(tryElsewhere([](OnlineService&) {}), OnlineProblem::Unreachable);
}

// A package as uploads bring it: the service makes its small pictures and its downloads of the parts.
TEST_F(COnlineServiceTest, ShowsSmallPictures)
{
    ASSERT_TRUE(SignIn().isDone);
    const auto draw = [](int width, int height) {
        QImage image(width, height, QImage::Format_RGB32);
        image.fill(Qt::darkGreen);
        QByteArray bytes;
        QBuffer buffer(&bytes);
        EXPECT_TRUE(image.save(&buffer, "JPG"));
        return bytes;
    };
    const QByteArray manifest
        = "<?xml version='1.0'?>\n\r<upload-manifest version='1.0'>\n\r<original-filename>a.jpg</original-filename>\n\r"
          "<optional>\n\r<use-orig-for-2kxla>1</use-orig-for-2kxla>\n\r<use-orig-for-4kxla>1</use-orig-for-4kxla>\n\r"
          "<imagewidth>1200</imagewidth>\n\r</optional>\n\r<filelist>\n\r<file>manifest.xml</file><file>orig.bin</file>"
          "<file>mini.jpg</file><file>thum.jpg</file><file>squa.jpg</file><file>meta.xml</file></filelist>\n\r";
    orv::CZipWriter package;
    package.Add(u"manifest.xml"_s, manifest);
    package.Add(u"orig.bin"_s, draw(1200, 600));
    package.Add(u"mini.jpg"_s, draw(240, 120));
    package.Add(u"thum.jpg"_s, draw(150, 75));
    package.Add(u"squa.jpg"_s, draw(75, 75));
    package.Add(u"meta.xml"_s, QByteArray("<online-metadata>Ω &#038;</online-metadata>") + '\0');
    const QString file = m_folder.filePath(u"package.zip"_s);
    ASSERT_TRUE(package.Write(file));
    ASSERT_EQ(Upload(file, u"/a.jpg"_s).state, TransferState::Completed);
    ASSERT_EQ(Upload(MakeFile(u"b"_s, 10), u"/b.jpg"_s).state, TransferState::Completed);
    EXPECT_EQ(List().assets.at(0).width, 1200);

    const COSAccessResults small = Ask({Operation::GetMultiAssetsMiniOriginals, {At(u"/b.jpg"_s), At(u"/a.jpg"_s)}});
    EXPECT_EQ(small.status, OnlineStatus::Succeeded);
    ASSERT_EQ(small.miniOriginals.size(), 2U);
    EXPECT_TRUE(small.miniOriginals[0].isEmpty()); // it has none, and the others keep their places
    EXPECT_EQ(QImage::fromData(small.miniOriginals[1]).width(), 240);

    const COSAccessResults large = Ask({Operation::GetAssetLargePreview, {At(u"/a.jpg"_s)}});
    ASSERT_TRUE(large.preview);
    EXPECT_EQ(large.preview->GetPagePreviewDIB()->GetWidth(), 1024);
    EXPECT_EQ(large.metadata, u"<online-metadata>Ω &</online-metadata>"_s);
    EXPECT_TRUE(Control()[u"problems"].toArray().isEmpty());
}

TEST_F(COnlineServiceTest, CancelsAtOnce)
{
    ASSERT_TRUE(SignIn().isDone);
    Control(R"({"delay": 30})");
    QElapsedTimer clock;
    clock.start();
    const COSAccessResults results = Await<COSAccessResults>([&](auto done) {
        const uint32_t id = m_client->GetStorage().GetAssetsOnly(At({}), done);
        return m_client->GetStorage().CancelRequest(id);
    });
    EXPECT_EQ(results.status, OnlineStatus::Cancelled);
    CUploadJob job;
    job.localPath = MakeFile(u"a.jpg"_s, 10);
    job.onlinePath = At(u"/a.jpg"_s);
    std::promise<TransferState> ended;
    ASSERT_TRUE(Begin<CUploadJob>(job, [&](const CUploadJob& end) { ended.set_value(end.state); }));
    m_client.reset(); // the end of the program waits for nobody
    EXPECT_EQ(ended.get_future().get(), TransferState::Cancelled);
    EXPECT_LT(clock.elapsed(), 20'000);
}

TEST_F(COnlineServiceTest, TransfersWithoutTlsWhenAsked)
{
    m_service.upload = *ParseOnlineHost(m_plain);
    m_client = std::make_unique<COnlineClientContext>(m_service);
    ASSERT_TRUE(SignIn().isDone);
    EXPECT_EQ(Upload(MakeFile(u"a.jpg"_s, 70'000), u"/a.jpg"_s).state, TransferState::Completed);
    EXPECT_EQ(Download(u"/a.jpg"_s, m_folder.filePath(u"package.zip"_s)).state, TransferState::Completed);
}
