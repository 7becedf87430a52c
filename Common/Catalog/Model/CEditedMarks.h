// CEditedMarks: the catalog's faces stay where they are when a picture is edited. In its file they do anyway; how they
// went there is noted beside the original, so that they find back with it.
//
//     const CEditedMarks marks(picture);      // while the old one is there
//     marks.Move(before, now, points);        // once the new one is in its place
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QSize>
#include <QTransform>

#include <optional>

class CEditedMarks {
public:
    explicit CEditedMarks(const DirEntryRefCountPtr& picture);

    void Move(QSize before, QSize now, const QTransform& points) const; // all upright
    void NoteTurn(int degrees) const;                                   // the catalog's faces were turned already

    // How it went there since the picture was developed, or is the original. Nothing when nobody knows.
    [[nodiscard]] static std::optional<QTransform> GetMove(const IDirEntry& picture);

private:
    void Note(const QTransform& places) const;

    DirEntryRefCountPtr m_picture;
    std::optional<QTransform> m_edited; // until then
};
