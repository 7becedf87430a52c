// What the program is busy with when its session ends. Nobody can be asked then, so the next start names what was cut
// off: who believes that a card has been copied may wipe it next.
#pragma once

#include <QStringList>

#include <functional>

// A widget that shows long work.
class ILongWork {
public:
    // Its name while it goes on. Empty: the person has cancelled it, or the next start sees to the rest by itself.
    [[nodiscard]] virtual QString GetWorkInHand() const = 0;

protected:
    ~ILongWork() = default;
};

[[nodiscard]] QStringList FindWorkInHand(); // of all windows

// Keeps the names for the next start, as who is killed can't say them any more. The main program has one, on the
// window's thread.
inline std::function<void()> s_keepWorkInHand = [] {};

// Of any program, until the main one has told of it.
void NoteCutOffWork(const QStringList& works);
[[nodiscard]] QStringList GetCutOffWork();
void ForgetCutOffWork(const QStringList& works);
