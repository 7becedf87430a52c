#include "Products/Mirell/OnlineClient/DownloadFile.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OnlineClient/OnlineProblem.h"
#include "Products/Mirell/OnlineClient/OnlineService.h"
#include "Products/Mirell/OnlineClient/Private/IOnlineModule.h"

#include <cerrno>
#include <future>

using namespace std::chrono_literals;
using orv::Str;

orv::Result<QByteArray> DownloadFile(const QUrl& address, qsizetype mostBytes, const std::function<bool()>& goesOn)
{
    constexpr int MostRedirections = 5, Unauthorized = 401;
    IOnlineModule* const module = GetOnlineModule();
    if (!module)
        return orv::Failure(DescribeOnlineProblem(OnlineProblem::NotInstalled, {}).toStdString(), ENOENT);
    const auto connection = module->MakeConnection();
    QUrl url = address;
    for (int i = 0; i <= MostRedirections && url.scheme() == u"https"; ++i) {
        std::stop_source stop;
        auto answered = std::async(std::launch::async, [&] {
            return connection->Post({.url = url.toEncoded(),
                                        .isGet = true,
                                        .certificateFile = GetOnlineCertificateFile().toUtf8(),
                                        .timeout = 30s,
                                        .mostBytes = mostBytes},
                stop.get_token());
        });
        while (answered.wait_for(100ms) != std::future_status::ready)
            if (!goesOn())
                stop.request_stop();
        const HttpReply reply = answered.get();
        if (reply.failure == HttpFailure::Cancelled)
            return orv::Failure("cancelled", ECANCELED);
        if (reply.failure != HttpFailure::None) {
            const OnlineProblem problem = reply.failure == HttpFailure::Address ? OnlineProblem::Address
                : reply.failure == HttpFailure::Certificate                     ? OnlineProblem::Certificate
                : reply.failure == HttpFailure::CertificateFile                 ? OnlineProblem::CertificateFile
                                                                                : OnlineProblem::Unreachable;
            return orv::Failure(reply.failure == HttpFailure::Answer
                    ? Str(21405, "The download stopped before it was complete. Try again.").toStdString()
                    : DescribeOnlineProblem(problem, url.host()).toStdString(),
                EIO);
        }
        if (reply.status == 200)
            return reply.body;
        if (reply.status == Unauthorized)
            return orv::Failure(
                Str(295542, "“%1” wants a password. Type it into the address, as in “https://name:password@%1/…”.")
                    .arg(url.host())
                    .toStdString(),
                EACCES);
        if (reply.redirect.isEmpty())
            break;
        url = QUrl::fromEncoded(reply.redirect, QUrl::StrictMode);
    }
    return orv::Failure(Str(21403, "The file can't be downloaded. Try again later.").toStdString(), ENOENT);
}
