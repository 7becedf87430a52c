// What the companion's phone receiver and the other programs tell each other: whether the person wants to receive,
// where the receiver listens, and which files have come. All of it lies in the registry store. Any thread.
//
// The receiver notes a list of files for each item that is complete. The main program and the indexer catalog them and
// delete a list only when its files are in the catalog, so that none is forgotten.
#pragma once

#include "Common/Platform/RegistryStore.h"

#include <QStringList>

#include <vector>

namespace orv {

// Of the companion's settings; ReceiverKey() is the part that changes when something below does.
[[nodiscard]] CRegistryKey TrayKey();
[[nodiscard]] CRegistryKey ReceiverKey();      // for a RegKeyMonitor
[[nodiscard]] CRegistryKey ReceivedFilesKey(); // likewise, for the lists alone

// Nothing listens before the person wants it. The companion follows this value, whoever writes it.
[[nodiscard]] bool IsReceivingWanted();
RegResult SetReceivingWanted(bool wanted);
[[nodiscard]] bool IsReceivingAllowed(); // an administrator may have switched it off

struct MobileSyncServerInfo { // how a phone reaches this computer
    QString hostName, address;
    int port = 0;
    bool isAnnounced = false; // phones find it by themselves; else they need the QR code or its numbers
    QString problem = {};     // a sentence for people: why the receiver doesn't listen although it should

    [[nodiscard]] bool IsAvailable() const { return !hostName.isEmpty() && !address.isEmpty() && port != 0; }
    bool operator==(const MobileSyncServerInfo&) const = default;
};
[[nodiscard]] MobileSyncServerInfo ReadMobileSyncServerInfo();
void PublishMobileSyncServerInfo(const MobileSyncServerInfo& info); // an empty one takes it back

// What the phone reads from the QR code; empty when the receiver isn't available.
[[nodiscard]] QByteArray BuildMobileSyncLink(const MobileSyncServerInfo& info);

struct ReceivedFileList {
    int number = 0; // its name
    QStringList paths;
};
class CFileScanNotifier {
public:
    // False when the list can't be stored: keep it, and try again later.
    static bool Notify(const QStringList& paths);
};
[[nodiscard]] bool HasPendingFileScanLists();
[[nodiscard]] std::vector<ReceivedFileList> GetReceivedFileLists(); // the oldest first
void DeleteReceivedFileList(const ReceivedFileList& list);          // its files are in the catalog

} // namespace orv
