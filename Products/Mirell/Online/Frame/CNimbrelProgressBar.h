// CNimbrelProgressBar: how far uploads and downloads are, in the status bar of a window. A click shows them one by one.
// It also tells of the connection, and offers to go on with what was paused.
//
// Before anything online was opened, it does nothing at all.
#pragma once

#include <QBasicTimer>
#include <QObject>

#include <vector>

class CMirellStatusBarAnimation;
class COnlineAccountInfo;
class CModeFrameWnd;
struct CmdUI;

// The command that shows the transfers, in whatever window.
void ShowTransfers(CModeFrameWnd& frame);
void ShowTransfersState(CmdUI& ui);

class CNimbrelProgressBar : public QObject {
    Q_OBJECT

public:
    explicit CNimbrelProgressBar(CModeFrameWnd& frame); // which owns it
    ~CNimbrelProgressBar() override;

    static void StartAll(); // something online was opened

Q_SIGNALS:
    void ActivityChanged(bool isActive);

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    void Start();
    void FollowConnection(const COnlineAccountInfo& account);
    void OfferPausedTransfers();
    void SetActive(bool isActive);

    static inline std::vector<CNimbrelProgressBar*> s_all;

    CModeFrameWnd& m_frame;
    CMirellStatusBarAnimation* m_bar = nullptr;
    bool m_isActive = false;
    QBasicTimer m_looking, m_offering;
};
