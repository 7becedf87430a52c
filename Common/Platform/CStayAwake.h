// CStayAwake: while it lives, the desktop keeps the screen on although nobody touches a key.
//
// Where the desktop has no such service, nothing happens.
#pragma once

#include <QDBusPendingReply>
#include <QObject>

namespace orv {

class CStayAwake : public QObject {
    Q_OBJECT
public:
    CStayAwake(const QString& reason, QObject* parent);
    ~CStayAwake() override;

Q_SIGNALS:
    void GoesToSleep(); // all the same: the lid was closed, or the battery is empty

private:
    Q_SLOT void OnPrepareForSleep(bool begins);

    QDBusPendingReply<uint> m_cookie;
};

} // namespace orv
