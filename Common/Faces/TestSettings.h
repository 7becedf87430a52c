// Settings for those who test or tune how faces are found and named. Nobody sees them; without them nothing happens.
#pragma once

#include "Common/Faces/FaceData.h"

class CDataManager;

// The thread sleeps for as many milliseconds as the setting says, so that one can see what happens meanwhile.
void DelayForTesting(const QString& setting);
[[nodiscard]] bool IsTestSettingOn(const QString& setting);

// Which faces got a name because they look like one that was named, and how much. "ReportAssignmentDistances" is the
// folder for these reports; each start of the program has its own.
class CAssignmentReport {
public:
    CAssignmentReport();
    // `named`: the descriptor that had the name first.
    void Write(CDataManager& dataManager, const QString& name, int64_t named,
        const DistanceDescriptorIDVector& assigned) const;

private:
    QString m_path; // empty: nobody wants it
};
