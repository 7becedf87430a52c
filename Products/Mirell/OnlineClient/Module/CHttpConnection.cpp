#include "Products/Mirell/OnlineClient/Module/CHttpConnection.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <mutex>

using std::chrono::milliseconds;
using std::chrono::steady_clock;

namespace {

constexpr std::chrono::seconds s_silence{3};

// When this computer has come into another network, nothing arrives any more on the connections of before, and nobody
// tells. What isn't confirmed for so long counts as lost, and the request goes out again on a new one.
int PrepareSocket(void* /*context*/, curl_socket_t socket, curlsocktype /*kind*/)
{
    constexpr unsigned unconfirmedMs = 15'000;
    setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &unconfirmedMs, sizeof(unconfirmedMs));
    return CURL_SOCKOPT_OK;
}

HttpFailure ToFailure(CURLcode code)
{
    switch (code) {
    case CURLE_OK:
        return HttpFailure::None;
    case CURLE_ABORTED_BY_CALLBACK:
        return HttpFailure::Cancelled;
    case CURLE_URL_MALFORMAT:
    case CURLE_UNSUPPORTED_PROTOCOL:
    case CURLE_COULDNT_RESOLVE_HOST:
        return HttpFailure::Address;
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_COULDNT_CONNECT:
        return HttpFailure::Unreachable;
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_ISSUER_ERROR:
    case CURLE_SSL_INVALIDCERTSTATUS:
        return HttpFailure::Certificate;
    case CURLE_SSL_CACERT_BADFILE:
        return HttpFailure::CertificateFile;
    case CURLE_SEND_ERROR:
    case CURLE_SEND_FAIL_REWIND:
        return HttpFailure::Sending;
    default:
        return HttpFailure::Answer;
    }
}

} // namespace

CHttpConnection::CHttpConnection()
{
    static std::once_flag s_once;
    std::call_once(s_once, [] { curl_global_init(CURL_GLOBAL_DEFAULT); });
    m_multi.reset(curl_multi_init());
    m_handle.reset(curl_easy_init());
    for (const char* header : {"Accept: application/xml, */*", "Content-Type: application/octet-stream", "Expect:"})
        m_headers.reset(curl_slist_append(m_headers.release(), header));
}

size_t CHttpConnection::Take(const char* bytes, size_t size, size_t count, void* context)
{
    auto& self = *static_cast<CHttpConnection*>(context);
    const auto length = static_cast<qsizetype>(size * count);
    if (self.m_body->size() + length > self.m_mostBytes)
        return 0; // ends the request
    self.m_body->append(bytes, length);
    return size * count;
}

// A connection goes on with what it has accepted. When somebody has replaced the file since, there is a new one.
void CHttpConnection::LookAtCertificates(const QByteArray& file)
{
    struct stat now { };
    if (file.isEmpty() || stat(file.constData(), &now) != 0)
        now = {};
    const std::array<int64_t, 4> certificates{
        int64_t(now.st_ino), now.st_size, now.st_mtim.tv_sec, now.st_mtim.tv_nsec};
    if (std::exchange(m_certificates, certificates) == certificates)
        return;
    m_handle.reset(curl_easy_init()); // has TLS sessions to resume, which skip the check
    m_multi.reset(curl_multi_init());
}

void CHttpConnection::Prepare(const HttpRequest& request, HttpReply& reply)
{
    CURL* const handle = m_handle.get();
    curl_easy_reset(handle); // the connection stays
    curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L); // don't wait for the resolver when the request is cancelled
    curl_easy_setopt(handle, CURLOPT_SOCKOPTFUNCTION, &PrepareSocket);
    curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(handle, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
    curl_easy_setopt(handle, CURLOPT_SSL_VERIFYPEER, 1L);
    curl_easy_setopt(handle, CURLOPT_SSL_VERIFYHOST, 2L);
    if (!request.certificateFile.isEmpty())
        curl_easy_setopt(handle, CURLOPT_CAINFO, request.certificateFile.constData());
    curl_easy_setopt(handle, CURLOPT_URL, request.url.constData());
    curl_easy_setopt(handle, CURLOPT_USERAGENT, request.userAgent.constData());
    curl_easy_setopt(handle, CURLOPT_HTTPHEADER, m_headers.get());
    if (!request.isGet) {
        curl_easy_setopt(handle, CURLOPT_POST, 1L);
        curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
        curl_easy_setopt(handle, CURLOPT_POSTFIELDS, request.body.data());
    }
    curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, &Take);
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, this);
    const milliseconds connecting = request.connectTimeout.count() > 0 ? request.connectTimeout : request.timeout;
    curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(connecting.count()));
    m_body = &reply.body;
    m_mostBytes = request.mostBytes;
}

CURLcode CHttpConnection::Run(const HttpRequest& request, const std::stop_token& stop)
{
    const std::stop_callback wake(stop, [this] { curl_multi_wakeup(m_multi.get()); });
    const auto begin = steady_clock::now();
    auto lastMove = begin;
    curl_off_t moved = 0;
    auto onSilence = request.onSilence;
    for (int running = 1;;) {
        if (stop.stop_requested())
            return CURLE_ABORTED_BY_CALLBACK;
        if (curl_multi_perform(m_multi.get(), &running) != CURLM_OK)
            return CURLE_FAILED_INIT;
        if (!running)
            break;

        curl_off_t sent = 0, received = 0;
        curl_easy_getinfo(m_handle.get(), CURLINFO_SIZE_UPLOAD_T, &sent);
        curl_easy_getinfo(m_handle.get(), CURLINFO_SIZE_DOWNLOAD_T, &received);
        const auto now = steady_clock::now();
        if (std::exchange(moved, sent + received) != sent + received)
            lastMove = now;
        if (now - lastMove > request.timeout || now - begin > request.timeout * 10)
            return CURLE_OPERATION_TIMEDOUT;
        if (now - lastMove > s_silence && onSilence)
            std::exchange(onSilence, {})();
        curl_multi_poll(m_multi.get(), nullptr, 0, 500, nullptr);
    }
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(m_multi.get(), &left)) {
        if (message->msg == CURLMSG_DONE)
            return message->data.result;
    }
    return CURLE_RECV_ERROR;
}

HttpReply CHttpConnection::Post(const HttpRequest& request, const std::stop_token& stop)
{
    HttpReply reply;
    LookAtCertificates(request.certificateFile);
    Prepare(request, reply);
    curl_multi_add_handle(m_multi.get(), m_handle.get());
    const CURLcode code = Run(request, stop);
    reply.failure = ToFailure(code);

    long status = 0;
    curl_easy_getinfo(m_handle.get(), CURLINFO_RESPONSE_CODE, &status);
    reply.status = static_cast<int>(status);
    if (code == CURLE_OPERATION_TIMEDOUT && status == 0)
        reply.failure = HttpFailure::Unreachable;
    if (const char* url = nullptr; curl_easy_getinfo(m_handle.get(), CURLINFO_REDIRECT_URL, &url) == CURLE_OK && url)
        reply.redirect = url;
    if (reply.failure != HttpFailure::None)
        reply.body.clear();
    curl_multi_remove_handle(m_multi.get(), m_handle.get());
    m_body = nullptr;
    return reply;
}
