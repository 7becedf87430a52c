// Whose a kept original is. It has the name of its picture, and other programs rename that without it.
//
// All of this asks the disk: never on the window's thread.
#pragma once

#include <QString>

// An earlier picture of this name has left it behind. Where nothing tells, it is this one's.
[[nodiscard]] bool HasOriginalOfAnother(const QString& picture);
bool PutStrangeOriginalAside(const QString& picture); // to a free name beside it, where its own picture finds it

// The picture was saved last when this original was kept, whatever name it has now.
[[nodiscard]] bool IsSurelyOriginalOf(const QString& original, const QString& picture);

// Others have renamed or moved the picture: what belongs to it follows. When its old name is taken again, only the
// original does: the rest may have come with its successor. One that was edited has an original for certain, so that is
// also looked for under other names.
void FollowPicture(const QString& from, const QString& to, bool wasEdited = true);
