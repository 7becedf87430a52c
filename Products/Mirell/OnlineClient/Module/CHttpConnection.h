// CHttpConnection: one libcurl handle, which keeps its connection from request to request.
#pragma once

#include "Products/Mirell/OnlineClient/Private/IOnlineModule.h"

#include <curl/curl.h>

#include <array>

class CHttpConnection final : public IHttpConnection {
public:
    CHttpConnection();

    HttpReply Post(const HttpRequest& request, const std::stop_token& stop) override;

private:
    struct Closer {
        void operator()(CURL* handle) const { curl_easy_cleanup(handle); }
        void operator()(curl_slist* list) const { curl_slist_free_all(list); }
    };
    struct MultiCloser {
        void operator()(CURLM* handle) const { curl_multi_cleanup(handle); }
    };

    void LookAtCertificates(const QByteArray& file);
    void Prepare(const HttpRequest& request, HttpReply& reply);
    [[nodiscard]] CURLcode Run(const HttpRequest& request, const std::stop_token& stop);
    static size_t Take(const char* bytes, size_t size, size_t count, void* context);

    std::unique_ptr<curl_slist, Closer> m_headers;
    std::unique_ptr<CURLM, MultiCloser> m_multi; // the connection is its: it goes after the handle
    std::unique_ptr<CURL, Closer> m_handle;
    std::array<int64_t, 4> m_certificates{}; // by what their file can be told from another one of its name
    QByteArray* m_body = nullptr;            // while a request runs
    qsizetype m_mostBytes = 0;
};
