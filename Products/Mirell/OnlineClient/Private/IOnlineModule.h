// IOnlineModule: the libraries behind the online storage: HTTP, the cipher of the requests, the keyring. They would
// slow every start, so bin/PlugIns/OnlineClient.so is loaded at first use. Module/ has the only implementation.
#pragma once

#include <QByteArray>
#include <QString>

#include <chrono>
#include <functional>
#include <memory>
#include <stop_token>

enum class HttpFailure {
    None,
    Address,         // no such host
    Unreachable,     // no connection, or not a word of an answer
    Certificate,     // not trusted, or of another host: nothing was sent
    CertificateFile, // can't be read
    Sending,
    Answer, // none, a part of one, or one that is too long
    Cancelled,
};

struct HttpRequest {
    QByteArray url;     // http or https
    bool isGet = false; // without a body
    QByteArrayView body;
    QByteArray userAgent;
    QByteArray certificateFile;                 // its bytes on disk; trusted beside those of the system
    std::chrono::milliseconds timeout{};        // without a byte in either direction; ten times that in all
    std::chrono::milliseconds connectTimeout{}; // 0: the same
    qsizetype mostBytes = 0;                    // of the answer
    std::function<void()> onSilence = {};       // called once, when nothing has moved for some seconds
};

struct HttpReply {
    HttpFailure failure = HttpFailure::None;
    int status = 0;      // of HTTP
    QByteArray redirect; // the address it leads to; it isn't followed
    QByteArray body;
};

// A connection is kept for the next request to the same host. One thread uses it at a time.
class IHttpConnection {
public:
    virtual ~IHttpConnection() = default;
    virtual HttpReply Post(const HttpRequest& request, const std::stop_token& stop) = 0;
};

class IOnlineModule {
public:
    virtual ~IOnlineModule() = default;

    [[nodiscard]] virtual std::unique_ptr<IHttpConnection> MakeConnection() = 0;

    // Blowfish in CBC mode, with zeros up to the next whole block, which stay when it is deciphered. The key has 16
    // bytes. Empty when the bytes are no whole blocks.
    [[nodiscard]] virtual QByteArray Encipher(QByteArrayView bytes, QByteArrayView key) = 0;
    [[nodiscard]] virtual QByteArray Decipher(QByteArrayView bytes, QByteArrayView key) = 0;

    // The desktop's Secret Service. For the window's thread; `done` comes there, too.
    enum class Secret { Write, Read, Delete };
    virtual void UseKeyring(
        Secret what, const QString& name, const QString& value, std::function<void(bool done, QString value)> done)
        = 0;
};

// Null when the module or one of its libraries isn't there.
[[nodiscard]] IOnlineModule* GetOnlineModule();
