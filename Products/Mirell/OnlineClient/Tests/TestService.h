// The online storage of tests/online_service, started for one test, and a client that is signed in to it.
#pragma once

#include "Products/Mirell/OnlineClient/COnlineClientContext.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"
#include "Products/Mirell/OnlineClient/Private/IOnlineModule.h"

#include <QJsonDocument>
#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <future>

using namespace Qt::StringLiterals;

class COnlineServiceTest : public testing::Test {
protected:
    void SetUp() override
    {
        const QJsonObject ready = StartService({u"--plain-port"_s, u"0"_s});
        ASSERT_TRUE(ready.contains(u"address"_s));
        m_service.api = m_service.upload = m_service.web = *ParseOnlineHost(ready[u"address"].toString());
        m_service.certificateFile = ready[u"certificate"].toString();
        m_plain = ready[u"plain"].toString();
        m_client = std::make_unique<COnlineClientContext>(m_service);
    }
    void TearDown() override
    {
        m_client.reset();
        m_process.kill();
        m_process.waitForFinished();
    }

    QJsonObject StartService(const QStringList& options)
    {
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        const QStringList service{u"../../../../tests/online_service/service.py"_s, m_folder.filePath(u"service"_s)};
        m_process.start(u"/usr/bin/python3"_s, service + options);
        return m_process.waitForReadyRead(60'000) ? QJsonDocument::fromJson(m_process.readLine()).object()
                                                  : QJsonObject();
    }

    // Calls `begin` with a callback, and waits for what that gets.
    template<typename Results, typename Begin>
    static Results Await(Begin begin)
    {
        auto promise = std::make_shared<std::promise<Results>>();
        std::future<Results> future = promise->get_future();
        const bool hasBegun = begin([promise](const Results& results) { promise->set_value(results); }) != 0;
        EXPECT_TRUE(hasBegun);
        return hasBegun && future.wait_for(std::chrono::minutes(1)) == std::future_status::ready ? future.get()
                                                                                                 : Results{};
    }
    COLMResult SignIn(const QString& password = u"correct horse"_s)
    {
        return Await<COLMResult>([&](auto done) { return m_client->GetLogin().SignIn(u"ann"_s, password, done); });
    }
    COSAccessResults Ask(const COSAItem& item)
    {
        return Await<COSAccessResults>([&](auto done) { return m_client->GetStorage().Post(item, done); });
    }
    COSAccessResults List(const QString& path = {})
    {
        return Ask({COSAItem::Operation::GetAssetsAndSubFolders, {At(path)}});
    }

    template<typename Job>
    Job Transfer(Job job)
    {
        return Await<Job>([&](auto done) { return Begin<Job>(job, done); });
    }
    // Puts the key into the job.
    template<typename Job>
    bool Begin(Job& job, std::function<void(const Job&)> done)
    {
        job.callback = [done](Job& at) {
            if (at.state != TransferState::Active)
                done(at);
            return true;
        };
        if constexpr (std::is_same_v<Job, CUploadJob>)
            return m_client->GetTransfers().AddUploadJobs({&job, 1});
        else
            return m_client->GetTransfers().AddDownloadJobs({&job, 1});
    }
    CUploadJob Upload(const QString& file, const QString& path)
    {
        CUploadJob job;
        job.localPath = file;
        job.onlinePath = At(path);
        return Transfer(job);
    }
    CDownloadJob Download(const QString& path, const QString& file)
    {
        CDownloadJob job;
        job.localPath = file;
        job.onlinePath = At(path);
        return Transfer(job);
    }

    // Works the switches of the service, and answers what came to it.
    QJsonObject Control(const QByteArray& switches = "{}")
    {
        const HttpReply reply
            = GetOnlineModule()->MakeConnection()->Post({.url = m_service.api.SecureUrl(u"/control"_s).toUtf8(),
                                                            .body = switches,
                                                            .certificateFile = m_service.certificateFile.toUtf8(),
                                                            .timeout = std::chrono::minutes(1),
                                                            .mostBytes = 1 << 20},
                {});
        return QJsonDocument::fromJson(reply.body).object();
    }

    [[nodiscard]] QString At(const QString& path) const
    {
        return GetOnlineRootPath(m_client->GetLogin().GetUserId()) + path;
    }
    QString MakeFile(const QString& name, qsizetype size)
    {
        QByteArray bytes(size, Qt::Uninitialized);
        std::ranges::generate(
            bytes, [state = 1U]() mutable { return static_cast<char>((state = state * 1664525 + 1013904223) >> 24); });
        QFile file(m_folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == size);
        return file.fileName();
    }
    static QByteArray Read(const QString& path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    QTemporaryDir m_folder;
    QProcess m_process;
    OnlineService m_service;
    QString m_plain; // its address without TLS
    std::unique_ptr<COnlineClientContext> m_client;
};
