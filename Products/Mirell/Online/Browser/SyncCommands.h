// What people do with pairs of folders that are kept the same here and online. All of it asks and tells in messages of
// the owner; the model does the work.
#pragma once

#include <QString>

class COnlineModel;
class QWidget;

// Without an id a new pair, for which the paths are proposals. True: the list has changed.
bool EditOrAddSyncPair(
    QWidget* owner, COnlineModel& model, int id, const QString& localPath = {}, const QString& onlinePath = {});
void SyncLocalFolder(QWidget* owner, COnlineModel& model, const QString& path);
void SyncOnlineFolder(QWidget* owner, COnlineModel& model, const QString& path); // below the root
void RemoveSyncPair(QWidget* owner, COnlineModel& model, int id);

void SynchronizePair(QWidget* owner, COnlineModel& model, int id);
void SynchronizeAllPairs(QWidget* owner, COnlineModel& model);
