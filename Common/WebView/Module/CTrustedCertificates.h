// CTrustedCertificates: the certificates of a file, for a private service that no public authority vouches for.
#pragma once

#include <QList>
#include <QSslCertificate>

class CTrustedCertificates {
public:
    bool Read(const QString& path); // in place of those that it had; empty: none. Whether they are others

    // Whether one of them stands behind this chain, which begins with the server's own, and it is for this host and
    // for today.
    [[nodiscard]] bool Vouch(const QList<QSslCertificate>& chain, const QString& host) const;

private:
    QList<QSslCertificate> m_certificates;
};
