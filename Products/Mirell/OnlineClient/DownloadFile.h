// DownloadFile: a whole file from anywhere on the internet, over TLS only. For workers.
#pragma once

#include "Common/Base/Result.h"

#include <QByteArray>
#include <QUrl>

#include <functional>

// Failures are sentences for people. Redirections are followed as long as they stay with TLS. ECANCELED when `goesOn`
// has answered false.
[[nodiscard]] orv::Result<QByteArray> DownloadFile(
    const QUrl& address, qsizetype mostBytes, const std::function<bool()>& goesOn);
