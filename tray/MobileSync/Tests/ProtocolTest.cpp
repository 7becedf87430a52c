#include "tray/MobileSync/Protocol/CMobileSyncSocketHandler.h"
#include "tray/MobileSync/Protocol/JsonMembers.h"

#include <QtEndian>

#include <gmock/gmock.h>

#include <numeric>

using namespace Qt::StringLiterals;
using Handler = IMobileSyncTaggedDataStructureHandler;

namespace {

QByteArray Record(const QByteArray& tag, const QByteArray& data)
{
    QByteArray bytes(12, '\0');
    qToLittleEndian(static_cast<quint32>(tag.size()), bytes.data());
    qToLittleEndian(static_cast<quint64>(data.size()), bytes.data() + 4);
    return bytes.first(4) + tag + bytes.sliced(4) + data;
}

QByteArray Post(const QByteArray& body)
{
    return "POST /x HTTP/1.1\r\nHost: a\r\nCONTENT-TYPE: application/octet-stream\r\nContent-Length: "
        + QByteArray::number(body.size()) + "\r\n\r\n" + body;
}

// Knows "ECHO" and "FAIL", which are kept, and "STREAM".
class Connection {
public:
    bool Receive(const QByteArray& bytes) { return m_handler.OnDataReceived(bytes); }
    QByteArray Answers() { return std::exchange(m_answers, {}); }

private:
    struct Kept : Handler {
        explicit Kept(bool fails)
            : fails(fails)
        {
        }
        SyncCode ParseRecord(const QByteArray& payload, bool, Reply& reply) override
        {
            if (fails)
                return SyncCode::SessionId;
            reply = MobileSyncResponse{200, "OK", payload};
            return SyncCode::Success;
        }
        bool fails;
    };
    struct Streamed : Handler {
        [[nodiscard]] bool WantsStreamedData() const override { return true; }
        SyncCode ParseChunk(QByteArrayView piece, bool isLast, Reply& reply) override
        {
            length += piece.size();
            if (isLast)
                reply = MobileSyncResponse{200, "OK", QByteArray::number(length)};
            return SyncCode::Success;
        }
        qsizetype length = 0;
    };

    QByteArray m_answers;
    CMobileSyncSocketHandler m_handler{1,
        [](const QByteArray& tag, const Handler::Earlier&) -> std::shared_ptr<Handler> {
            if (tag == "STREAM")
                return std::make_shared<Streamed>();
            return tag == "ECHO" || tag == "FAIL" ? std::make_shared<Kept>(tag == "FAIL") : nullptr;
        },
        [this](const QByteArray& bytes) {
            m_answers += bytes;
            return true;
        }};
};

QByteArray Ok(const QByteArray& body)
{
    return "HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(body.size())
        + "\r\nContent-Type: application/octet-stream\r\n\r\n" + body;
}

QByteArray Error(const QByteArray& name)
{
    const QByteArray body = R"({"StatusResponse":")" + name + "\"}\n";
    return "HTTP/1.1 460 Error\r\nContent-Length: " + QByteArray::number(body.size())
        + "\r\nContent-Type: application/octet-stream\r\n\r\n" + body;
}

TEST(PhoneProtocol, ReadsRequestsHoweverTheyAreCut)
{
    const QByteArray requests = Post(Record("ECHO", "one")) + Post(Record("STREAM", QByteArray(1000, 'x')))
        + Post(Record("FAIL", "x") + QByteArray(700, '\x01')) + Post(Record("ECHO", "two"));
    const QByteArray expected = Ok("one") + Ok("1000") + Error("ERR_INVALID_SESSIONID") + Ok("two");
    for (const qsizetype step : {1, 2, 3, 7, 64, 1000, 100'000}) {
        Connection connection;
        for (qsizetype at = 0; at < requests.size(); at += step)
            ASSERT_TRUE(connection.Receive(requests.mid(at, step)));
        EXPECT_EQ(connection.Answers(), expected) << step;
    }
}

TEST(PhoneProtocol, AnswersWhatIsNoRequest)
{
    const QByteArray type = "Content-Type: application/octet-stream\r\n",
                     badRequest = "HTTP/1.1 400 Bad Request\r\nContent-Length: 0\r\n\r\n";
    auto longName = Record(QByteArray(29, 'A'), "x"), negative = Record("ECHO", "x");
    std::fill_n(negative.data() + 8, 8, '\xFF');
    const struct {
        QByteArray bytes, answer;
        bool staysOpen;
    } cases[] = {
        {"GET / HTTP/1.1\r\n\r\n", badRequest, false},
        {"\r\n", badRequest, false},
        {"POST / HTTP/1.1\r\nContent-Length: 5\r\n\r\n", Error("ERR_MISSING_REQUIRED_HTTP_HEADER"), false},
        {"POST / HTTP/1.1\r\n" + type + "\r\n", Error("ERR_MISSING_REQUIRED_HTTP_HEADER"), false},
        {"POST / HTTP/1.1\r\n" + type + "Content-Length: x\r\n", Error("ERR_HTTP_HEADER"), false},
        {"POST / HTTP/1.1\r\n" + QByteArray(9000, 'x'), Error("ERR_HTTP_HEADER"), false}, // no end of line in sight
        {Post(longName), Error("ERR_UNKNOWN_TAG"), true},
        {Post(Record("echo", "x")), Error("ERR_UNKNOWN_TAG"), true},
        {Post(Record("ECHO", "")), Error("ERR_TDS_LEN"), true},
        {Post(Record("ECHO", QByteArray((1 << 20) + 1, 'x'))), Error("ERR_TDS_LEN"), true},
        {Post(negative), Error("ERR_TDS_TAG_LEN_DATA"), true},
        {Post(Record("ECHO", "12345").chopped(1)), Error("ERR_TOO_MUCH_DATA"), true},
        {Post(Record("STREAM", "12345") + "x"), Error("ERR_TDS_LEN"), true},
        {Post("\4"), Error("ERR_TOO_MUCH_DATA"), true},
    };
    for (const auto& [bytes, answer, staysOpen] : cases) {
        Connection connection;
        EXPECT_EQ(connection.Receive(bytes), staysOpen) << bytes.toStdString().substr(0, 80);
        EXPECT_EQ(connection.Answers(), answer) << bytes.toStdString().substr(0, 80);
        if (staysOpen) { // and the next request is read as one
            connection.Receive(Post(Record("ECHO", "next")));
            EXPECT_EQ(connection.Answers(), Ok("next"));
        }
    }
}

TEST(PhoneProtocol, ReadsNumbersAsPhonesWriteThem)
{
    const QJsonObject json{{u"zero"_s, 0}, {u"real"_s, 3.0}, {u"part"_s, 3.5}, {u"less"_s, -1},
        {u"most"_s, 4294967295.0}, {u"more"_s, 4294967296.0}, {u"text"_s, u"3"_s}, {u"nil"_s, u"0"_s},
        {u"nils"_s, u"00"_s}, {u"cut"_s, u"12ab"_s}, {u"huge"_s, u"99999999999999999999"_s}, {u"none"_s, QString()}};
    const auto number = [&](const QString& name) { return ReadJsonUInt32(json, name); };
    EXPECT_EQ(number(u"real"_s), 3);
    EXPECT_EQ(number(u"most"_s), 4294967295);
    for (const QString& name : {u"zero"_s, u"part"_s, u"less"_s, u"more"_s, u"text"_s, u"missing"_s})
        EXPECT_EQ(number(name), 0) << name.toStdString();
    EXPECT_EQ(ReadJsonUInt64String(json, u"nil"_s), 0);
    EXPECT_EQ(ReadJsonUInt64String(json, u"cut"_s), 12);
    for (const QString& name : {u"nils"_s, u"huge"_s, u"none"_s, u"real"_s, u"missing"_s})
        EXPECT_FALSE(ReadJsonUInt64String(json, name)) << name.toStdString();
}

} // namespace
