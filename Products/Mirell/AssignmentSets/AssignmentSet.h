// AssignmentSet: a grid of keywords or categories, each of which becomes a button. People keep several, as presets.
#pragma once

#include "Common/Presets/CToolPreset.h"

#include <QStringList>

class AssignmentSet {
public:
    static constexpr int MostColumns = 10, MostRows = 25;

    [[nodiscard]] static QStringList GetLevels(const QString& name); // "Animals", "Cats"
    void Resize(int newColumns, int newRows);                        // what no longer fits is forgotten
    [[nodiscard]] QJsonObject ToJson() const;
    orv::PresetResult FromJson(const QJsonObject& own);

    int columns = 3, rows = 3;
    QStringList names = QStringList(9); // row by row; "Animals|Cats", empty for a gap

protected:
    explicit AssignmentSet(const char* listKey)
        : m_listKey(listKey)
    {
    }

private:
    const char* m_listKey; // of the names in a preset's file
};

struct KeywordSet : AssignmentSet {
    KeywordSet()
        : AssignmentSet("Keywords")
    {
    }
};
struct CategorySet : AssignmentSet {
    CategorySet()
        : AssignmentSet("Categories")
    {
    }
};
