#include "Common/WebView/Module/CTrustedCertificates.h"

#include <QHostAddress>
#include <QLoggingCategory>

#include <openssl/x509.h>
#include <openssl/x509_vfy.h>
#include <openssl/x509v3.h>

#include <memory>

namespace {

Q_LOGGING_CATEGORY(logCertificates, "orv.web.certificates")

using Certificate = std::unique_ptr<X509, decltype(&X509_free)>;

Certificate Convert(const QSslCertificate& certificate)
{
    const QByteArray bytes = certificate.toDer();
    const auto* at = reinterpret_cast<const unsigned char*>(bytes.constData());
    return {d2i_X509(nullptr, &at, long(bytes.size())), X509_free};
}

} // namespace

bool CTrustedCertificates::Read(const QString& path)
{
    const QList<QSslCertificate> before = std::exchange(m_certificates,
        path.isEmpty() ? QList<QSslCertificate>()
                       : QSslCertificate::fromPath(path, QSsl::Pem, QSslCertificate::PatternSyntax::FixedString));
    if (m_certificates.isEmpty() && !path.isEmpty())
        qCWarning(logCertificates) << "No certificate in" << path;
    return m_certificates != before;
}

bool CTrustedCertificates::Vouch(const QList<QSslCertificate>& chain, const QString& host) const
{
    if (m_certificates.isEmpty() || chain.isEmpty())
        return false;
    const std::unique_ptr<X509_STORE, decltype(&X509_STORE_free)> trusted(X509_STORE_new(), X509_STORE_free);
    for (const QSslCertificate& certificate : m_certificates)
        X509_STORE_add_cert(trusted.get(), Convert(certificate).get());
    const std::unique_ptr<STACK_OF(X509), void (*)(STACK_OF(X509)*)> others(
        sk_X509_new_null(), [](STACK_OF(X509) * all) { sk_X509_pop_free(all, X509_free); });
    for (const QSslCertificate& certificate : chain.mid(1))
        if (Certificate other = Convert(certificate))
            sk_X509_push(others.get(), other.release());

    const Certificate own = Convert(chain.first());
    const std::unique_ptr<X509_STORE_CTX, decltype(&X509_STORE_CTX_free)> check(
        X509_STORE_CTX_new(), X509_STORE_CTX_free);
    if (!own || !X509_STORE_CTX_init(check.get(), trusted.get(), own.get(), others.get()))
        return false;
    X509_VERIFY_PARAM* const rules = X509_STORE_CTX_get0_param(check.get());
    X509_VERIFY_PARAM_set_flags(rules, X509_V_FLAG_PARTIAL_CHAIN); // the file may hold the server's own certificate
    X509_VERIFY_PARAM_set_purpose(rules, X509_PURPOSE_SSL_SERVER);
    const QByteArray name = host.toLatin1();
    const bool isNamed = QHostAddress(host).isNull() ? X509_VERIFY_PARAM_set1_host(rules, name.constData(), 0)
                                                     : X509_VERIFY_PARAM_set1_ip_asc(rules, name.constData());
    return isNamed && X509_verify_cert(check.get()) == 1;
}
