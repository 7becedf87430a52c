// CSocketConnection: one connection to the online storage, and the form of what travels on it.
//
// Texts are packed, enciphered with the secret of the session and written as Base64; the framed payloads of transfers
// are only enciphered. Both hold inside TLS, too.
#pragma once

#include "Products/Mirell/OnlineClient/OnlineProblem.h"
#include "Products/Mirell/OnlineClient/OnlineService.h"
#include "Products/Mirell/OnlineClient/Private/IOnlineModule.h"

#include <mutex>
#include <vector>

// Where a request goes, and its key. Nothing of it is ever logged.
struct CSocketHttpEndpoint {
    OnlineHost host;
    QString path; // with its query
    QByteArray key;
    QString certificateFile;
    std::function<void()> onSilence = {}; // see HttpRequest
    bool isKnown = false;                 // somebody has signed in there: when no name is found, the network is gone

    // Empty when there is no usable key, or when the bytes aren't what the service would send.
    [[nodiscard]] QByteArray EncodeText(const QString& text) const;
    [[nodiscard]] QString DecodeText(QByteArrayView bytes) const;
    [[nodiscard]] QByteArray EncryptBytes(QByteArrayView bytes) const;
    [[nodiscard]] QByteArray DecryptBytes(QByteArrayView bytes) const;

    [[nodiscard]] static bool IsKey(QByteArrayView secret) { return secret.size() >= KeySize; }
    static constexpr qsizetype KeySize = 16;
};

// "/client/osm.php" with the version of the protocol and the session.
[[nodiscard]] QString MakeRequestPath(const QString& page, uint32_t sessionId);

// Another attempt wouldn't change it.
[[nodiscard]] bool IsFinal(OnlineProblem problem);

class CSocketConnection {
public:
    void SetTimeout(std::chrono::milliseconds timeout, std::chrono::milliseconds connectTimeout = {})
    {
        m_timeout = timeout;
        m_connectTimeout = connectTimeout;
    }

    // Once none of these has a problem, the answer is there and can be read.
    struct TextReply {
        OnlineProblem problem = OnlineProblem::None;
        QString text;
    };
    struct BytesReply {
        OnlineProblem problem = OnlineProblem::None;
        QByteArray bytes;
    };
    TextReply PostText(const CSocketHttpEndpoint& endpoint, const QString& text, const std::stop_token& stop);
    BytesReply PostBinary(const CSocketHttpEndpoint& endpoint, QByteArrayView bytes, const std::stop_token& stop);
    // For signing in, when there is no key yet: as it stands, and therefore never without TLS. Where the service sends
    // it on, it goes only when that is the same host.
    TextReply PostSecurely(const CSocketHttpEndpoint& endpoint, const QString& text, const std::stop_token& stop);

private:
    BytesReply Post(const QString& url, const CSocketHttpEndpoint& endpoint, QByteArrayView body,
        const std::stop_token& stop, QByteArray* redirect = nullptr);

    std::chrono::milliseconds m_timeout{}, m_connectTimeout{};
    std::unique_ptr<IHttpConnection> m_connection; // from the first request on
};

// Connections that wait for their next request: a new one costs several ways to the service and back.
class CConnectionPool {
public:
    [[nodiscard]] std::unique_ptr<CSocketConnection> Take();
    void Give(std::unique_ptr<CSocketConnection> connection); // one that works

private:
    std::mutex m_lock; // guards the list
    std::vector<std::unique_ptr<CSocketConnection>> m_free;
};
