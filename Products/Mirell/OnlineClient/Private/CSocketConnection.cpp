#include "Products/Mirell/OnlineClient/Private/CSocketConnection.h"

#include "Common/Platform/FileName.h"
#include "Products/Mirell/OnlineClient/COnlineClientContext.h"

#include <QUrl>

#include <zlib.h>

#include <mutex>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype s_mostBytes = 64 << 20; // of an answer, also when it is unpacked

std::mutex s_lock; // guards the text
QByteArray s_userAgent = "MirellNixoraClient";

QByteArray Pack(const QByteArray& bytes)
{
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        return {};
    QByteArray packed(
        static_cast<qsizetype>(deflateBound(&stream, static_cast<uLong>(bytes.size()))), Qt::Uninitialized);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data())); // zlib only reads them
    stream.avail_in = static_cast<uInt>(bytes.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = static_cast<uInt>(packed.size());
    const bool isWhole = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    packed.truncate(static_cast<qsizetype>(stream.total_out));
    deflateEnd(&stream);
    return isWhole ? packed : QByteArray();
}

// None for what is cut, damaged or without end.
std::optional<QByteArray> Unpack(const QByteArray& packed)
{
    z_stream stream{};
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK)
        return {};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream.avail_in = static_cast<uInt>(packed.size());
    QByteArray bytes;
    int state = Z_OK;
    while (state == Z_OK && bytes.size() < s_mostBytes) {
        const qsizetype before = bytes.size();
        bytes.resize(std::clamp<qsizetype>(before * 2, 64 << 10, s_mostBytes));
        stream.next_out = reinterpret_cast<Bytef*>(bytes.data() + before);
        stream.avail_out = static_cast<uInt>(bytes.size() - before);
        state = inflate(&stream, Z_NO_FLUSH);
        bytes.chop(static_cast<qsizetype>(stream.avail_out));
    }
    inflateEnd(&stream);
    return state == Z_STREAM_END ? std::optional(bytes) : std::nullopt;
}

QByteArray FromBase64(QByteArrayView text)
{
    const auto decoded = QByteArray::fromBase64Encoding(
        QByteArray::fromRawData(text.data(), text.size()), QByteArray::AbortOnBase64DecodingErrors);
    return decoded ? *decoded : QByteArray();
}

OnlineProblem ToProblem(const HttpReply& reply)
{
    switch (reply.failure) {
    case HttpFailure::None:
        break;
    case HttpFailure::Address:
        return OnlineProblem::Address;
    case HttpFailure::Unreachable:
    case HttpFailure::Sending:
        return OnlineProblem::Unreachable;
    case HttpFailure::Certificate:
        return OnlineProblem::Certificate;
    case HttpFailure::CertificateFile:
        return OnlineProblem::CertificateFile;
    case HttpFailure::Answer:
        return OnlineProblem::Answer;
    case HttpFailure::Cancelled:
        return OnlineProblem::Cancelled;
    }
    if (reply.status == 401)
        return OnlineProblem::SessionExpired;
    return reply.status == 200 && !reply.body.isEmpty() ? OnlineProblem::None : OnlineProblem::Answer;
}

} // namespace

void SetOnlineUserAgent(const QString& text)
{
    const std::lock_guard guard(s_lock);
    s_userAgent = text.toUtf8();
}

QString MakeRequestPath(const QString& page, uint32_t sessionId)
{
    return page + u"?osap=2-0-0&sid="_s + QString::number(sessionId);
}

QByteArray CSocketHttpEndpoint::EncryptBytes(QByteArrayView bytes) const
{
    IOnlineModule* const module = GetOnlineModule();
    return module && IsKey(key) ? module->Encipher(bytes, QByteArrayView(key).first(KeySize)) : QByteArray();
}

QByteArray CSocketHttpEndpoint::DecryptBytes(QByteArrayView bytes) const
{
    IOnlineModule* const module = GetOnlineModule();
    return module && IsKey(key) ? module->Decipher(bytes, QByteArrayView(key).first(KeySize)) : QByteArray();
}

QByteArray CSocketHttpEndpoint::EncodeText(const QString& text) const
{
    return EncryptBytes(Pack(text.toUtf8()).toBase64()).toBase64();
}

QString CSocketHttpEndpoint::DecodeText(QByteArrayView bytes) const
{
    QByteArray inner = DecryptBytes(FromBase64(bytes.trimmed()));
    while (inner.endsWith('\0')) // up to the next whole block of the cipher
        inner.chop(1);
    const std::optional<QByteArray> text = Unpack(FromBase64(inner));
    return text ? QString::fromUtf8(*text) : QString();
}

CSocketConnection::BytesReply CSocketConnection::Post(const QString& url, const CSocketHttpEndpoint& endpoint,
    QByteArrayView body, const std::stop_token& stop, QByteArray* redirect)
{
    IOnlineModule* const module = GetOnlineModule();
    if (!module)
        return {OnlineProblem::NotInstalled, {}};
    if (!m_connection)
        m_connection = module->MakeConnection();
    HttpRequest request{.url = url.toUtf8(),
        .body = body,
        .certificateFile = QByteArray::fromStdString(orv::ToFileBytes(endpoint.certificateFile)),
        .timeout = m_timeout,
        .connectTimeout = m_connectTimeout,
        .mostBytes = s_mostBytes,
        .onSilence = endpoint.onSilence};
    {
        const std::lock_guard guard(s_lock);
        request.userAgent = s_userAgent;
    }
    HttpReply reply = m_connection->Post(request, stop);
    if (redirect)
        *redirect = reply.redirect;
    const OnlineProblem problem = ToProblem(reply);
    return {problem == OnlineProblem::Address && endpoint.isKnown ? OnlineProblem::Unreachable : problem,
        std::move(reply.body)};
}

CSocketConnection::TextReply CSocketConnection::PostText(
    const CSocketHttpEndpoint& endpoint, const QString& text, const std::stop_token& stop)
{
    const QByteArray body = endpoint.EncodeText(text);
    if (body.isEmpty())
        return {GetOnlineModule() ? OnlineProblem::SessionExpired : OnlineProblem::NotInstalled, {}};
    const BytesReply reply = Post(endpoint.host.RequestUrl(endpoint.path), endpoint, body, stop);
    if (reply.problem != OnlineProblem::None)
        return {reply.problem, {}};
    const QString answer = endpoint.DecodeText(reply.bytes);
    return {answer.isEmpty() ? OnlineProblem::Answer : OnlineProblem::None, answer};
}

CSocketConnection::BytesReply CSocketConnection::PostBinary(
    const CSocketHttpEndpoint& endpoint, QByteArrayView bytes, const std::stop_token& stop)
{
    const QByteArray body = endpoint.EncryptBytes(bytes);
    if (body.isEmpty())
        return {GetOnlineModule() ? OnlineProblem::SessionExpired : OnlineProblem::NotInstalled, {}};
    BytesReply reply = Post(endpoint.host.RequestUrl(endpoint.path), endpoint, body, stop);
    if (reply.problem == OnlineProblem::None) {
        reply.bytes = endpoint.DecryptBytes(reply.bytes);
        if (reply.bytes.isEmpty())
            reply.problem = OnlineProblem::Answer;
    }
    return reply;
}

CSocketConnection::TextReply CSocketConnection::PostSecurely(
    const CSocketHttpEndpoint& endpoint, const QString& text, const std::stop_token& stop)
{
    const QUrl first(endpoint.host.SecureUrl(endpoint.path));
    QUrl url = first;
    for (int hop = 0; hop < 5; ++hop) {
        QByteArray redirect;
        const BytesReply reply = Post(url.toString(QUrl::FullyEncoded), endpoint, text.toUtf8(), stop, &redirect);
        if (redirect.isEmpty())
            return {reply.problem, QString::fromUtf8(reply.bytes)};
        url = QUrl::fromEncoded(redirect);
        if (url.scheme() != first.scheme() || url.host() != first.host() || url.port(443) != first.port(443))
            break;
    }
    return {OnlineProblem::Answer, {}};
}

bool IsFinal(OnlineProblem problem)
{
    switch (problem) {
    case OnlineProblem::Address:
    case OnlineProblem::Certificate:
    case OnlineProblem::CertificateFile:
    case OnlineProblem::SessionExpired:
    case OnlineProblem::NotInstalled:
    case OnlineProblem::Cancelled:
        return true;
    default:
        return false;
    }
}

std::unique_ptr<CSocketConnection> CConnectionPool::Take()
{
    const std::lock_guard guard(m_lock);
    if (m_free.empty())
        return std::make_unique<CSocketConnection>();
    std::unique_ptr<CSocketConnection> connection = std::move(m_free.back());
    m_free.pop_back();
    return connection;
}

void CConnectionPool::Give(std::unique_ptr<CSocketConnection> connection)
{
    const std::lock_guard guard(m_lock);
    m_free.push_back(std::move(connection));
}
