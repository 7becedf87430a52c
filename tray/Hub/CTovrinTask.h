// CTovrinTask: a kind of work that the indexer is given when nobody needs the machine. The hub's thread alone.
#pragma once

class CTovrinTask {
public:
    virtual ~CTovrinTask() = default;

    [[nodiscard]] virtual bool QueryTaskToRun() = 0; // whether there is something to do now
    virtual bool LaunchTask() = 0;                   // true when the indexer has taken it
    virtual void UpdateOptionsFromMirell() = 0;      // of the main program, which may also have another catalog now
};
