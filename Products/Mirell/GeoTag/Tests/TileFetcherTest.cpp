#include "Common/Platform/KnownFolders.h"
#include "Products/Mirell/GeoTag/CTileFetcher.h"

#include <QBuffer>
#include <QTcpServer>
#include <QTcpSocket>

using namespace Qt::StringLiterals;

namespace {

QByteArray MakeTile()
{
    QImage image(256, 256, QImage::Format_RGB32);
    image.fill(Qt::red);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    image.save(&buffer, "PNG");
    return bytes;
}

// Answers everybody with the same. Its cache is that of a home of its own.
class TileFetcher : public testing::Test {
protected:
    void SetUp() override
    {
        qputenv("XDG_CACHE_HOME", m_home.path().toUtf8());
        ASSERT_TRUE(m_server.listen(QHostAddress::LocalHost));
        QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this] {
            QTcpSocket* const socket = m_server.nextPendingConnection();
            QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
                m_requests << QString::fromLatin1(socket->readAll());
                socket->write("HTTP/1.1 " + m_status
                    + "\r\nContent-Type: image/png\r\nConnection: close\r\nContent-Length: "
                    + QByteArray::number(m_body.size()) + "\r\n\r\n" + m_body);
                socket->disconnectFromHost();
            });
        });
    }
    std::unique_ptr<CTileFetcher> Start()
    {
        m_arrived = 0;
        m_problem.clear();
        auto fetcher = std::make_unique<CTileFetcher>([this](const MapTile&, const QImage&) { ++m_arrived; },
            [this](const QString& problem) { m_problem = problem; });
        fetcher->Want(GetAddress(), {{1, 0, 0}, {1, 1, 0}});
        return fetcher;
    }
    [[nodiscard]] QString GetAddress() const
    {
        return u"http://127.0.0.1:%1/{z}/{x}/{y}.png"_s.arg(m_server.serverPort());
    }

    QTemporaryDir m_home;
    QTcpServer m_server;
    QByteArray m_status = "200 OK", m_body = MakeTile();
    QStringList m_requests;
    int m_arrived = 0;
    QString m_problem;
};

TEST_F(TileFetcher, KeepsWhatItHasAndTakesOldTilesWhenTheServerIsAway)
{
    auto fetcher = Start();
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_arrived == 2; }, 20'000));
    EXPECT_EQ(m_requests.size(), 2);
    EXPECT_TRUE(m_requests[0].contains(u"User-Agent: MirellDesk/"));
    fetcher = Start();
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_arrived == 2; }, 20'000));
    EXPECT_EQ(m_requests.size(), 2) << "asked again within a week";

    QNetworkDiskCache cache;
    cache.setCacheDirectory(orv::GetKnownFolder(orv::KnownFolder::Cache) + u"/Map tiles"_s);
    for (const int x : {0, 1}) {
        QNetworkCacheMetaData tile
            = cache.metaData(QUrl(u"http://127.0.0.1:%1/1/%2/0.png"_s.arg(m_server.serverPort()).arg(x)));
        ASSERT_TRUE(tile.isValid());
        tile.setExpirationDate(QDateTime::currentDateTimeUtc().addDays(-1));
        cache.updateMetaData(tile);
    }
    m_status = "503 Service Unavailable";
    fetcher = Start();
    EXPECT_TRUE(QTest::qWaitFor([this] { return m_arrived == 2; }, 20'000));
    EXPECT_FALSE(m_problem.isEmpty());
}

TEST_F(TileFetcher, LeavesAServerAloneThatDoesNotWant)
{
    m_status = "429 Too Many Requests";
    m_body = "no";
    const auto fetcher = Start();
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_problem.contains(u"429"); }, 20'000));
    QTest::qWait(300);
    EXPECT_LE(m_requests.size(), 2); // those that were on their way
    EXPECT_EQ(m_arrived, 0);
}

TEST_F(TileFetcher, PassesOverWhatIsNoTile)
{
    for (const QByteArray& body : {QByteArray("<html>"), QByteArray(3 << 20, 'x')}) {
        m_body = body;
        m_requests.clear();
        const auto fetcher = Start();
        ASSERT_TRUE(QTest::qWaitFor([this] { return m_requests.size() == 2; }, 20'000));
        QTest::qWait(300);
        fetcher->Want(GetAddress(), {{1, 0, 0}, {1, 1, 0}});
        QTest::qWait(200);
        EXPECT_EQ(m_requests.size(), 2);
        EXPECT_EQ(m_arrived, 0);
        EXPECT_TRUE(m_problem.isEmpty()) << m_problem.toStdString();
    }
}

} // namespace
