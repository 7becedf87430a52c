// CScanPause: while one exists, the scans of this program wait, and go on by themselves afterwards.
//
// For work that changes files and records together: a scan in between would give a copy a record of its own before it
// gets that of its picture.
#pragma once

#include <stop_token>

class CScanPause {
public:
    CScanPause();
    ~CScanPause();
    CScanPause(const CScanPause&) = delete;
    CScanPause& operator=(const CScanPause&) = delete;

    static bool WaitUntilOver(const std::stop_token& quit); // false when the token asked to stop

    // For a short piece of a scan that mustn't see such work half done: a pause begins after it.
    class CStep {
    public:
        explicit CStep(const std::stop_token& quit);
        CStep(); // doesn't wait for a pause to end: false then
        ~CStep();
        CStep(const CStep&) = delete;
        CStep& operator=(const CStep&) = delete;

        explicit operator bool() const { return m_isTaken; } // false when the token asked to stop

    private:
        const bool m_isTaken;
    };
};
