// What people keep of folders stays true when we move or rename one: favourites and saved searches. Waits for the disk:
// call it from a worker, when the folder has its new place.
#pragma once

#include <QString>

void FollowFolder(const QString& from, const QString& to);
