// Symbolic links beside a file that gets a new name: they still lead to it afterwards. Links elsewhere can't be known.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QHash>
#include <QString>

#include <chrono>
#include <vector>

struct LinkChange {
    QString link;      // where it lies when everything has its new name
    QString now, then; // what it says: a relative path stays one
};

// Before the renaming. The new names by the old paths.
[[nodiscard]] std::vector<LinkChange> FindLinksToRenamed(const QHash<QString, QString>& newNames);

// After it, and again if need be: a link that says something else by then is left alone.
void MendLinks(const std::vector<LinkChange>& changes);

// Links that move, by themselves or in their folder, and perhaps together with what they lead to. Whatever comes of the
// operation, they lead there when it ends: entries know where their files have gone.
class CMovingLinks {
public:
    CMovingLinks() = default;
    ~CMovingLinks();
    CMovingLinks(const CMovingLinks&) = delete;
    CMovingLinks& operator=(const CMovingLinks&) = delete;

    // Before they move. Nobody waits long for it: what isn't found by then, as on a slow share, is mended afterwards in
    // the background.
    void Find(const CDirRefTable& items, std::chrono::milliseconds most = std::chrono::milliseconds(500));
    void Follow(const DirEntryRefCountPtr& gone, const QString& path); // of an entry that another one has replaced

private:
    struct Link {
        DirEntryRefCountPtr entry, target;
    };
    std::vector<Link> m_links;
    struct Item {
        DirEntryRefCountPtr entry;
        QString place; // where it was
        bool isWhole = true;
    };
    std::vector<Item> m_unsearched; // all that move, when the time was too short for some
};
