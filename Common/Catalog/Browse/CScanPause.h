// CScanPause: while one exists, the scans of this program wait, and go on by themselves afterwards.
//
// For work that changes files and records together: a scan in between would give a copy a record of its own before it
// gets that of its picture.
#pragma once

#include <QSet>
#include <QString>

#include <chrono>
#include <stop_token>

class CDirRefTable;
class IDirEntry;

class CScanPause {
public:
    // Files and folders, with all below them; one with a slash at its end stands for its files alone. None: any file
    // may change.
    using Paths = QSet<QString>;
    explicit CScanPause(Paths changed = {});
    ~CScanPause();
    CScanPause(const CScanPause&) = delete;
    CScanPause& operator=(const CScanPause&) = delete;

    // One exists, or did at that time or later: what is only heard of now may be its work.
    [[nodiscard]] static bool IsAnySince(std::chrono::steady_clock::time_point time);
    static bool WaitUntilOver(const std::stop_token& quit); // false when the token asked to stop

    // For a short piece of a scan that mustn't see such work half done: a pause begins after it.
    class CStep {
    public:
        // With a file, only pauses that change it count.
        explicit CStep(const std::stop_token& quit, const IDirEntry* file = nullptr);
        CStep(); // doesn't wait for a pause to end: false then
        // Nor does this one. The files that a pause changes are taken out of the table; false: none is left.
        explicit CStep(CDirRefTable& files);
        ~CStep();
        CStep(const CStep&) = delete;
        CStep& operator=(const CStep&) = delete;

        explicit operator bool() const { return m_isTaken; } // false when the token asked to stop

    private:
        const bool m_isTaken;
    };

private:
    const Paths m_changed;
};
