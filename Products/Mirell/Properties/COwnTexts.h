// COwnTexts: what pictures had before somebody added to it with "*". Who types "* Smitt" and corrects it after Enter to
// "* Smith" means the same texts both times. Several threads may call it.
#pragma once

#include "Products/Mirell/Properties/FieldEdit.h"

#include <QHash>

#include <map>
#include <mutex>

class COwnTexts {
public:
    // What "*" stands for in a picture that says `texts` now. Unless the edits just before have made these, they are
    // its own: a word that stands there twice is seen, one that is lost isn't.
    [[nodiscard]] QStringList Find(const FieldEdit& edit, const QString& path, const QStringList& texts);
    void Keep(METADATA_TAG tag, const QString& path, const QStringList& own, const QStringList& made);

private:
    // Edits of a field, each of which corrects the one before.
    struct Series {
        QString typed; // the last one

        // By the picture's path and what was made of them.
        QHash<std::pair<QString, QStringList>, QStringList> own;
    };

    std::mutex m_lock; // guards the next
    std::map<METADATA_TAG, Series> m_series;
};
