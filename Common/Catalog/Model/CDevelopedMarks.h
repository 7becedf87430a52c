// CDevelopedMarks: faces, and whatever else is marked in a picture, stay where they are when it is developed in another
// way.
//
//     const CDevelopedMarks marks(picture, before, now); // while the old one is there
//     marks.Move(metadata);                              // for the new file
//     marks.MoveFaces();                                 // those of the catalog, once it is in its place
//
// Settings are texts; an empty one stands for the original. What was edited since `before` is taken back with it. But
// layered files are developed last: their edits stay until the original is restored.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/PImage/Develop/Geometry/CDevelopMove.h"

class CMetadataList;

[[nodiscard]] QSize GetUndevelopedSize(const IDirEntry& picture); // upright

class CDevelopedMarks {
public:
    CDevelopedMarks(
        const DirEntryRefCountPtr& picture, const QString& before, const QString& now, bool isRestored = false);

    [[nodiscard]] bool AreElsewhere() const { return m_areElsewhere; }
    // What is about to be cut off, and was marked after the original was kept, goes there. Before the file is replaced.
    orv::Result<> KeepCutOff() const;
    // What was cut off before comes back from the original.
    void Move(CMetadataList& list) const;
    void MoveFaces() const;

private:
    DirEntryRefCountPtr m_picture;
    orv::CDevelopMove m_move, m_toOriginal; // from before
    orv::CDevelopMove m_toBefore, m_toNow;  // from the original
    orv::CDevelopMove m_leftFaces;
    QSize m_fileSize;
    QTransform m_toDeveloped;                          // from the file, when it was edited since
    bool m_areElsewhere = false, m_areCertain = false; // others may have cropped the file
    bool m_areFacesLeft = false;                       // the catalog's lie as the settings say, and the file doesn't
};
