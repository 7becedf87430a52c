// MobileSyncReceiver: takes the pictures and videos that phones send over the home network.
//
// It listens while the person wants it (Common/Messaging/ReceivedFiles.h), whichever program was told so. All of this
// belongs to the window's thread, which never waits for a phone or a disk.
#pragma once

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/RegKeyMonitor.h"

#include <QObject>

#include <memory>

class MobileSyncReceiver : public QObject {
    Q_OBJECT
public:
    MobileSyncReceiver();
    ~MobileSyncReceiver() override; // phones are told

    [[nodiscard]] bool IsRunning() const; // it listens, or tries to
    static void Start();                  // the person's choice: it holds until the other one
    static void Stop();
    static void ShowDetails(QWidget* owner);

Q_SIGNALS:
    void RunningChanged();
    void FilesReceived(); // a list of them waits for the catalog

private:
    void Follow(); // what the person wants

    class Listening; // while it listens
    std::unique_ptr<Listening> m_listening;
    orv::UiPort m_port{this};
    orv::RegKeyMonitor m_wish, m_settings;
    bool m_isClean = false; // nothing is left of a companion that was killed
};
