// A picture that the desktop brings back from the trash gets back what people had said about it.
//
// Its record is deleted, so that nothing finds or counts it. What was work (rating, caption, keywords, categories,
// collections, names of people and so on) waits for a year in a note in the catalog's folder. The note is found again
// by the picture's size and time of change, with its path on its volume or, if others bring it back elsewhere, with its
// time of birth; when the catalog couldn't take it then, by the path and the moment in which the picture was taken.
// Never on the window's thread.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Base/Values.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QByteArray>

#include <map>

class TrashNotes {
public:
    enum class [[nodiscard]] Restored{
        Nothing, // there was no note
        Done,
        Refused // the catalog doesn't take it just now, as on a full disk: the note waits
    };

    // Of a file, or of all below a folder, while they are still there.
    explicit TrashNotes(const DirEntryRefCountPtr& entry);
    [[nodiscard]] bool IsEmpty() const { return m_notes.empty() && m_isComplete; } // nobody has worked on them
    orv::Result<> Keep() const;                                                    // before they go to the trash
    void Forget() const;                                                           // they stay where they are
    [[nodiscard]] orv::Result<QByteArray> GetOnly() const;                         // of a file; empty: there is none
    [[nodiscard]] orv::Result<QByteArray> GetForAnyCatalog() const;                // likewise

    [[nodiscard]] static bool AreKeptFor(const IDirEntry& file); // whose facts are loaded
    // A picture may be back and go to another drive before the catalog has taken it.
    [[nodiscard]] static QString FindFor(const IDirEntry& file); // empty: there is none
    static void Follow(const QString& note, const IDirEntry& moved);
    // Of a file that has no record, or one without facts, and whose own facts are loaded. Done: it has one now.
    // Refused: it must not get another one either, since nobody asks for the note of a file that has a record.
    static Restored Restore(const DirEntryRefCountPtr& file);
    static Restored Restore(const DirEntryRefCountPtr& file, const QByteArray& note);

    // For a copy of the catalog as it was at that time. Later notes may name keywords that it doesn't know, or has
    // under another number: they go without.
    static orv::Result<> CopyAll(const QString& catalog, const QString& copy, orv::FileTime time);

private:
    void Add(const DirEntryRefCountPtr& file);

    CDataManager& m_dataManager;
    std::map<QString, QByteArray> m_notes, m_links; // by their paths; the links lead from times of birth to notes
    std::map<QString, QByteArray> m_ofSidecars;     // notes of what is also written there: the file may come back first
    bool m_isComplete = true;
};
