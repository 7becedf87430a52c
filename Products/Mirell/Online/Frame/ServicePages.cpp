#include "Products/Mirell/Online/Frame/ServicePages.h"

#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/OnlineClient/OnlineProblem.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_language = "en"_L1; // of the program's texts

QString ColourScheme() // as the service numbers them
{
    return u"color_scheme=%1"_s.arg(Look::IsDark() ? 1 : 0);
}

OnlineProblem ProblemOf(WebFailure why)
{
    switch (why) {
    case WebFailure::NoSuchHost:
        return OnlineProblem::Address;
    case WebFailure::NotTrusted:
        return OnlineProblem::Certificate;
    case WebFailure::Refused:
        return OnlineProblem::Answer;
    case WebFailure::NoNetwork:
    case WebFailure::NoAnswer:
        break;
    }
    return OnlineProblem::Unreachable;
}

} // namespace

CServicePages::CServicePages(const OnlineService& service)
    : m_service{QUrl(service.web.SecureUrl({})), service.certificateFile}
{
}

QUrl CServicePages::At(const QString& path, const QString& query) const
{
    QUrl url = m_service.address;
    url.setPath(path);
    if (!query.isEmpty())
        url.setQuery(query, QUrl::StrictMode);
    return url;
}

QUrl CServicePages::Home() const
{
    return At(u"/"_s, u"lang="_s + s_language);
}

QUrl CServicePages::SignIn() const
{
    return At(u"/"_s + s_language + u"/clientpage_signin"_s, ColourScheme());
}

QUrl CServicePages::ResetPassword() const
{
    return At(u"/"_s + s_language + u"/resetpassword"_s, ColourScheme());
}

QUrl CServicePages::Folder(uint32_t folderId) const
{
    return At(u"/folders.php"_s, u"folderid=%1"_s.arg(folderId));
}

QUrl CServicePages::Share(uint32_t folderId, const QStringList& recipients) const
{
    // "+" and "&" are letters of an address, too.
    const QByteArray all = QUrl::toPercentEncoding(recipients.join(u", "_s));
    return At(u"/share_folder.php"_s, u"folderid=%1&email=%2"_s.arg(folderId).arg(QString::fromLatin1(all)));
}

QString CServicePages::Describe(WebFailure why) const
{
    return DescribeOnlineProblem(ProblemOf(why), m_service.address.host());
}
