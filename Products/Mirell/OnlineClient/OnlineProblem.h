// OnlineProblem: why a request, a sign-in or a transfer didn't do what was asked.
#pragma once

#include <QString>

enum class OnlineProblem {
    None,
    Address,         // no computer has this name
    Unreachable,     // no network, or nobody answers there
    Certificate,     // the other side can't prove who it is: nothing was sent
    CertificateFile, // the file with the certificate to trust can't be read
    Answer,          // somebody answered, but not as the service does: a hotel's page, or an answer that was cut
    SessionExpired,  // sign in again
    Refused,         // by the service
    Cancelled,
    LocalFile,   // can't be read or written
    FileChanged, // while it was sent
    EmptyFile,   // the service takes none
    DiskFull,
    AccountFull,
    Name,         // the service can't keep such a name
    NotInstalled, // a library is missing
};

// A sentence for people, with what to do. `place` is the host, or the file where one is to blame.
[[nodiscard]] QString DescribeOnlineProblem(OnlineProblem problem, const QString& place);
