// Symbolic links beside a file that gets a new name: they still lead to it afterwards. Links elsewhere can't be known.
#pragma once

#include <QHash>
#include <QString>

#include <vector>

struct LinkChange {
    QString link;      // where it lies when everything has its new name
    QString now, then; // what it says: a relative path stays one
};

// Before the renaming. The new names by the old paths.
[[nodiscard]] std::vector<LinkChange> FindLinksToRenamed(const QHash<QString, QString>& newNames);

// After it, and again if need be: a link that says something else by then is left alone.
void MendLinks(const std::vector<LinkChange>& changes);
