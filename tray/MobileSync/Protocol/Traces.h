// What developers of phones and of this receiver read, behind "ShowDebugging" in the settings: 1 gives traces, 2 also
// one file in the log folder for each request and response.
#pragma once

#include <QByteArrayView>
#include <QLoggingCategory>

Q_DECLARE_LOGGING_CATEGORY(logPhone)

[[nodiscard]] uint32_t GetMobileSyncDebugLevel();
void ApplyMobileSyncDebugLevel(); // to the category; when the receiver starts

// "Rec" or "Sent". Empty when no log is wanted.
[[nodiscard]] QString MakeMobileSyncLogPath(uint64_t connection, const char* direction);
void AppendToLogFile(const QString& path, QByteArrayView bytes); // nothing happens without a path
