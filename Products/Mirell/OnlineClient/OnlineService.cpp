#include "Products/Mirell/OnlineClient/OnlineService.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

#include <QUrl>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

constexpr uint16_t s_securePort = 443, s_plainPort = 80;

const QString s_hosts[] = {u"OnlineAPIServerHostName"_s, u"OnlineUploadServerHostName"_s, u"OnlineWebServerHostName"_s};
const QString s_certificate = u"OnlineTrustedCertificate"_s;

RegKey OpenSettings()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath)};
}

QString Join(const QString& scheme, const OnlineHost& host, uint16_t port, uint16_t usualPort, const QString& path)
{
    const QString name = host.name.contains(u':') ? u'[' + host.name + u']' : host.name;
    return scheme + name + (port == usualPort ? QString() : u':' + QString::number(port)) + path;
}

} // namespace

QString OnlineHost::RequestUrl(const QString& path) const
{
    return isPlain ? Join(u"http://"_s, *this, port, s_plainPort, path) : SecureUrl(path);
}

QString OnlineHost::SecureUrl(const QString& path) const
{
    return Join(u"https://"_s, *this, isPlain ? s_securePort : port, s_securePort, path);
}

QString OnlineHost::ToText() const
{
    return isPlain ? RequestUrl({}) : Join({}, *this, port, s_securePort, {});
}

std::optional<OnlineHost> ParseOnlineHost(const QString& address)
{
    const QString text = address.trimmed();
    const bool isPlain = text.startsWith(u"http://", Qt::CaseInsensitive);
    const bool hasScheme = isPlain || text.startsWith(u"https://", Qt::CaseInsensitive);
    const QUrl url(hasScheme ? text : u"https://"_s + text, QUrl::StrictMode);
    const bool isMore = !url.userInfo().isEmpty() || url.hasQuery() || url.hasFragment()
        || !(url.path().isEmpty() || url.path() == u"/") || url.port() == 0;
    if (!url.isValid() || url.host().isEmpty() || isMore)
        return {};
    return OnlineHost{.name = url.host(QUrl::FullyEncoded),
        .port = static_cast<uint16_t>(url.port(isPlain ? s_plainPort : s_securePort)),
        .isPlain = isPlain};
}

QString OnlineService::GetKey() const
{
    return api.name + u'-' + QString::number(api.isPlain ? s_securePort : api.port);
}

std::optional<OnlineService> OnlineService::Load()
{
    const RegKey key = OpenSettings();
    std::optional<OnlineHost> hosts[3];
    std::ranges::transform(
        s_hosts, hosts, [&](const QString& name) { return ParseOnlineHost(key.GetString(name, {})); });
    const auto any = std::ranges::find_if(hosts, [](const auto& host) { return host.has_value(); });
    if (any == std::end(hosts))
        return {};
    return OnlineService{
        hosts[0].value_or(**any), hosts[1].value_or(**any), hosts[2].value_or(**any), key.GetString(s_certificate, {})};
}

bool SetOnlineAddress(const QString& address)
{
    const QString text = address.trimmed();
    if (!text.isEmpty() && !ParseOnlineHost(text))
        return false;
    const CRegistryTransaction together;
    const RegKey key = OpenSettings();
    for (const QString& name : s_hosts) {
        if (text.isEmpty())
            key.DeleteValue(name);
        else
            key.SetString(name, text);
    }
    return true;
}

QString GetOnlineAddress()
{
    return OpenSettings().GetString(s_hosts[0], {});
}

void SetOnlineCertificateFile(const QString& path)
{
    if (path.isEmpty())
        OpenSettings().DeleteValue(s_certificate);
    else
        OpenSettings().SetString(s_certificate, path);
}

QString GetOnlineCertificateFile()
{
    return OpenSettings().GetString(s_certificate, {});
}
