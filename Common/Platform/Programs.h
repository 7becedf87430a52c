// Programs: the suite's own ones, found by what they hold, and those with which the user opens files.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Platform/NamedLock.h"

#include <QString>
#include <QStringList>

#include <chrono>
#include <functional>
#include <optional>

namespace orv {

// Held by each program from its start to its end; the others find it by this lock, whatever its file is called and
// wherever it was started. Only the first of several instances holds it.
class CProgramMark {
public:
    explicit CProgramMark(const QString& program); // "MirellTray"
    [[nodiscard]] bool IsFirst() const { return m_lock.IsLocked(); }

private:
    CNamedMutex m_lock;
};

[[nodiscard]] std::optional<int> FindProgram(const QString& program); // its process id

// Starts a program of ours, which lies beside the running one, and doesn't wait for it.
Result<> StartProgram(const QString& program, const QStringList& arguments = {});

// Asks the program to end and kills it when it is still there after the time. True when it is gone.
bool EndProgram(const QString& program, std::chrono::milliseconds patience = std::chrono::seconds(2));

// Opens a file, a folder, a page ("https://…") or a letter ("mailto:…") with the program that the user has chosen.
Result<> OpenWithUserProgram(const QString& pathOrUrl);

// Also tells when nothing can open it: the desktop's opener finds that out. The call comes a moment later, from the
// main thread's event loop.
void OpenWithUserProgram(const QString& pathOrUrl, std::function<void()> onFailure);

// Starts a program of ours when the user logs in.
[[nodiscard]] bool StartsAtLogin(const QString& program);
Result<> SetStartAtLogin(const QString& program, bool on, const QStringList& arguments = {});

} // namespace orv
