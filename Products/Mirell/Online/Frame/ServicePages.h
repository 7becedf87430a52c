// The pages of the online storage. All of them are asked for over TLS, whatever way requests go.
#pragma once

#include "Common/WebView/CWebViewerCtrl.h"
#include "Products/Mirell/OnlineClient/OnlineService.h"

#include <cstdint>

class CServicePages {
public:
    explicit CServicePages(const OnlineService& service);

    [[nodiscard]] const WebService& Service() const { return m_service; }

    [[nodiscard]] QUrl CheckAuth() const { return At(QStringLiteral("/clientcheckauth.php")); }
    [[nodiscard]] QUrl SignOut() const { return At(QStringLiteral("/signout.php")); }
    [[nodiscard]] QUrl Home() const;
    [[nodiscard]] QUrl SignIn() const;
    [[nodiscard]] QUrl ResetPassword() const;
    [[nodiscard]] QUrl Folder(uint32_t folderId) const;
    [[nodiscard]] QUrl Share(uint32_t folderId, const QStringList& recipients) const;
    [[nodiscard]] QString Describe(WebFailure why) const; // a sentence for people

private:
    [[nodiscard]] QUrl At(const QString& path, const QString& query = {}) const;

    WebService m_service;
};
