// CPairingPanel: what people need to connect a phone: the QR code, and the numbers for those who type. It follows the
// receiver, whichever program starts or stops it.
#pragma once

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/RegKeyMonitor.h"

#include <QImage>
#include <QWidget>

class QLabel;

class CPairingPanel : public QWidget {
    Q_OBJECT
public:
    CPairingPanel();
    ~CPairingPanel() override;

Q_SIGNALS:
    void Changed(); // the receiver was started or stopped, or has another address

private:
    void Follow();

    class CodeView;
    CodeView* m_code;
    QLabel *m_host, *m_address, *m_port, *m_note;
    orv::UiPort m_uiPort{this};
    orv::RegKeyMonitor m_monitor;
};
