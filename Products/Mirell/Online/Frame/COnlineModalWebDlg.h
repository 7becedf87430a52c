// COnlineModalWebDlg: one page of the online storage as a dialog, such as the one that shares a folder.
//
//     COnlineModalWebDlg dialog(this, Str(…), {600, 420});
//     dialog.RunPage(pages, pages.Share(folderId, recipients));
//
// The page may give the dialog another size, and close it.
#pragma once

#include "Products/Mirell/Online/Frame/ServicePages.h"

#include <QDialog>

class COnlineModalWebDlg : public QDialog {
    Q_OBJECT

public:
    COnlineModalWebDlg(QWidget* owner, const QString& title, QSize pageSize);

    enum class End {
        Closed,
        Unreachable,    // the person was told
        ForgotPassword, // the page asks for the one about that
        CreateAccount
    };
    End RunPage(const CServicePages& pages, const QUrl& address);

protected:
    [[nodiscard]] CWebViewerCtrl& Viewer() { return m_viewer; }
    [[nodiscard]] virtual CWebViewerCtrl::Calls GetCalls();

private:
    void ResizePage(QSize size);
    void EndAs(End end);

    CWebViewerCtrl m_viewer;
    End m_end = End::Closed;
    QString m_problem; // why it is unreachable
};
