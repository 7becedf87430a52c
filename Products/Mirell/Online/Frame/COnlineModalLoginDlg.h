// COnlineModalLoginDlg: the online storage's own sign-in page.
#pragma once

#include "Products/Mirell/Online/Frame/COnlineModalWebDlg.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"

class COnlineModalLoginDlg final : public COnlineModalWebDlg {
    Q_OBJECT

public:
    COnlineModalLoginDlg(QWidget* owner, COnlineAccountInfo& account);

    // Waits for somebody who stays signed in, and asks only when nobody does. A page that has to be shown elsewhere is
    // answered; empty: all is done. Whether somebody is signed in now, the account knows.
    static QUrl Run(QWidget* owner, COnlineAccountInfo& account);

protected:
    CWebViewerCtrl::Calls GetCalls() override;

private:
    COnlineAccountInfo& m_account;
};
