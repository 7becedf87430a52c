// Whose a kept original is. It has the name of its picture, and other programs rename that without it.
//
// All of this asks the disk: never on the window's thread.
#pragma once

#include <QString>

// An earlier picture of this name has left it behind. Where nothing tells, it is this one's.
[[nodiscard]] bool HasOriginalOfAnother(const QString& picture);
bool PutStrangeOriginalAside(const QString& picture); // it goes to the trash. False: that failed

// The picture was saved last when this original was kept, whatever name it has now.
[[nodiscard]] bool IsSurelyOriginalOf(const QString& original, const QString& picture);

// Others have renamed or moved the picture: what belongs to it follows. When its old name is taken again, only the
// original does: the rest may have come with its successor.
void FollowPicture(const QString& from, const QString& to);
