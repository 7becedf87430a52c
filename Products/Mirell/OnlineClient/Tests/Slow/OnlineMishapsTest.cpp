#include "Products/Mirell/OnlineClient/Tests/TestService.h"

TEST_F(COnlineServiceTest, GoesOnWhereItWasPaused)
{
    ASSERT_TRUE(SignIn().isDone);
    constexpr size_t blocks = 60;
    const QString file = MakeFile(u"film.mp4"_s, blocks * 65'536);
    Control(R"({"delay": 0.03})");
    const auto pause = [&](auto job, auto get, auto cancel) {
        auto promise = std::make_shared<std::promise<decltype(job)>>();
        auto future = promise->get_future();
        EXPECT_TRUE(Begin<decltype(job)>(job, [promise](const auto& ended) { promise->set_value(ended); }));
        decltype(job) now;
        while (get(job.key, now) && now.bytesDone < 5 * 65'536)
            QThread::msleep(5);
        cancel(std::span(&job.key, 1));
        const auto ended = future.get();
        EXPECT_EQ(ended.state, TransferState::Cancelled);
        EXPECT_GE(ended.blocks.CountDone(), 5U);
        EXPECT_LT(ended.blocks.CountDone(), blocks);
        return ended;
    };
    COnlineTransferManager& transfers = m_client->GetTransfers();
    CUploadJob up;
    up.localPath = file;
    up.onlinePath = At(u"/film.mp4"_s);
    up = pause(up, std::bind_front(&COnlineTransferManager::GetUploadJob, &transfers),
        std::bind_front(&COnlineTransferManager::CancelUploadJobs, &transfers));
    const auto countRequests = [this](const char* name) {
        return std::ranges::count(Control()[u"requests"].toArray(), QJsonValue(QString::fromLatin1(name)));
    };
    EXPECT_EQ(Transfer(up).state, TransferState::Completed);
    EXPECT_LE(countRequests("UploadBlock"), blocks + 3);

    CDownloadJob down;
    down.localPath = m_folder.filePath(u"package.zip"_s);
    down.onlinePath = up.onlinePath;
    down = pause(down, std::bind_front(&COnlineTransferManager::GetDownloadJob, &transfers),
        std::bind_front(&COnlineTransferManager::CancelDownloadJobs, &transfers));
    EXPECT_EQ(Transfer(down).state, TransferState::Completed);
    EXPECT_LE(countRequests("DownloadBlock"), blocks + 1 + 3);
    EXPECT_TRUE(Read(down.localPath).contains(Read(file)));
}

TEST_F(COnlineServiceTest, BelievesNoBadAnswer)
{
    ASSERT_TRUE(SignIn().isDone);
    ASSERT_EQ(Upload(MakeFile(u"a.jpg"_s, 100'000), u"/a.jpg"_s).state, TransferState::Completed);
    const auto raw = [](const char* results) {
        return QByteArray(R"({"raw": {"GetAssetsAndSubFolders": ")") + results + R"("}})";
    };
    const QByteArray folder = "<folder-list><folder><folder-id>1</folder-id><name>";
    const QByteArray size = "<folder-list/><asset-list><asset><name>a</name><filesize-bytes>";
    for (const QByteArray& bad :
        {QByteArray(R"({"cut": true})"), QByteArray(R"({"html": true})"), QByteArray(R"({"garble": true})"),
            QByteArray(R"({"drop": true})"), QByteArray(R"({"endless": true})"), QByteArray(R"({"bomb": true})"),
            raw("<folder-list>"), raw(folder + "..</name></folder></folder-list><asset-list/>"),
            raw(folder + "a/b</name></folder></folder-list><asset-list/>"),
            raw(folder + "a</name></folder><folder><name>a</name></folder></folder-list><asset-list/>"),
            raw(size + "-5</filesize-bytes></asset></asset-list>")}) {
        Control(bad);
        const COSAccessResults results = List();
        EXPECT_EQ(results.status, OnlineStatus::Failed) << bad.toStdString();
        EXPECT_EQ(results.problem, OnlineProblem::Answer) << bad.toStdString();
        EXPECT_TRUE(results.folders.empty() && results.assets.empty()) << bad.toStdString();
        Control(
            R"({"cut": false, "html": false, "garble": false, "drop": false, "endless": false, "bomb": false, "raw": false})");
    }
    EXPECT_EQ(List().status, OnlineStatus::Succeeded);

    Control(R"({"shorten": true})");
    const CDownloadJob down = Download(u"/a.jpg"_s, m_folder.filePath(u"package.zip"_s));
    EXPECT_EQ(down.state, TransferState::Failed);
    EXPECT_EQ(down.error, TransferError::BlockFailed);
    Control(R"({"shorten": false, "fail": 3})"); // a few errors are no reason to give up
    EXPECT_EQ(Download(u"/a.jpg"_s, m_folder.filePath(u"package.zip"_s)).state, TransferState::Completed);
}

TEST_F(COnlineServiceTest, WaitsForTheNextSession)
{
    ASSERT_TRUE(SignIn().isDone);
    Control(R"({"delay": 0.05})");
    m_client->GetTransfers().SetMaxUploads(1);
    std::vector<CUploadJob> jobs(3);
    std::promise<CUploadJob> ends[3];
    for (size_t i = 0; i < jobs.size(); ++i) {
        jobs[i].localPath = MakeFile(u"film.mp4"_s, 9 * 65'536);
        jobs[i].onlinePath = At(u"/%1.mp4"_s.arg(i));
        jobs[i].callback = [&end = ends[i]](CUploadJob& job) {
            if (job.state != TransferState::Active)
                end.set_value(job);
            return true;
        };
    }
    ASSERT_TRUE(m_client->GetTransfers().AddUploadJobs(jobs));
    for (CUploadJob now; m_client->GetTransfers().GetUploadJob(jobs[0].key, now) && now.bytesDone == 0;)
        QThread::msleep(5);
    Control(R"({"expire": true})");
    EXPECT_EQ(ends[0].get_future().get().problem, OnlineProblem::SessionExpired);
    ASSERT_TRUE(SignIn().isDone);
    EXPECT_EQ(ends[1].get_future().get().state, TransferState::Completed);
    EXPECT_EQ(ends[2].get_future().get().state, TransferState::Completed);
}

TEST_F(COnlineServiceTest, NoticesThatTheFileChanged)
{
    ASSERT_TRUE(SignIn().isDone);
    Control(R"({"delay": 0.2})");
    CUploadJob job;
    job.localPath = MakeFile(u"a.jpg"_s, 9 * 65'536);
    job.onlinePath = At(u"/a.jpg"_s);
    std::promise<CUploadJob> ended;
    ASSERT_TRUE(Begin<CUploadJob>(job, [&](const CUploadJob& end) { ended.set_value(end); }));
    for (CUploadJob now; m_client->GetTransfers().GetUploadJob(job.key, now) && now.bytesDone == 0;)
        QThread::msleep(5);
    QFile file(job.localPath);
    ASSERT_TRUE(file.open(QIODevice::Append) && file.write("more") == 4);
    file.close();
    const CUploadJob end = ended.get_future().get();
    EXPECT_EQ(end.problem, OnlineProblem::FileChanged);
    EXPECT_EQ(end.blocks.CountDone(), 0U); // it begins anew
}

TEST_F(COnlineServiceTest, LosesTheNetworkAndFindsItAgain)
{
    ASSERT_TRUE(SignIn().isDone);
    using State = COnlineNetworkStateManager::State;
    std::promise<State> changes[2];
    std::atomic<size_t> next = 0;
    m_client->GetNetworkState().AddListener(
        this, [&](const COnlineNetworkStateManager::Change& change) { changes[next++].set_value(change.state); });
    Control(R"({"delay": 0.05})");
    CUploadJob job;
    job.localPath = MakeFile(u"film.mp4"_s, 60 * 65'536);
    job.onlinePath = At(u"/film.mp4"_s);
    std::promise<CUploadJob> ended;
    ASSERT_TRUE(Begin<CUploadJob>(job, [&](const CUploadJob& end) { ended.set_value(end); }));
    for (CUploadJob now; m_client->GetTransfers().GetUploadJob(job.key, now) && now.bytesDone < 5 * 65'536;)
        QThread::msleep(5);
    m_process.kill();
    CUploadJob end = ended.get_future().get();
    EXPECT_EQ(end.error, TransferError::NoConnection);
    EXPECT_EQ(end.problem, OnlineProblem::Unreachable);
    EXPECT_GE(end.blocks.CountDone(), 5U);
    EXPECT_EQ(changes[0].get_future().get(), State::Offline);

    m_process.waitForFinished();
    StartService({u"--port"_s, QString::number(m_service.api.port)});
    EXPECT_EQ(changes[1].get_future().get(), State::Online);
    m_client->GetNetworkState().RemoveListener(this);
    EXPECT_FALSE(m_client->GetLogin().GetSession().IsSignedIn()); // the service has forgotten it
    ASSERT_TRUE(SignIn().isDone);
    EXPECT_EQ(Transfer(end).state, TransferState::Completed);
    EXPECT_LT(std::ranges::count(Control()[u"requests"].toArray(), QJsonValue(u"UploadBlock"_s)), 60);
}
