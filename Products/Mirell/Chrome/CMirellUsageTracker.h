// CMirellUsageTracker: the names under which commands stand in the log. It counts nothing and sends nothing.
//
// QT_LOGGING_RULES=orv.commands.debug=true lists what people do, for reports of faults.
#pragma once

#include <QString>

class CMirellUsageTracker {
public:
    [[nodiscard]] static QString GetName(int command); // "EDIT_DELETE"; the number of one that has none
    static void Note(int command);
};
