// WebNavigationHooks: what a window does when its page comes to certain addresses.
//
//     hooks.OnComplete(u"GOTO_HOME_PAGE"_s, [this](const QUrl&) { OpenHome(); });
//
// A pattern may stand anywhere in the address, in capitals or not; an empty one is in every address.
#pragma once

#include "Common/WebView/IWebEngine.h"

#include <QUrl>

#include <functional>
#include <vector>

class WebNavigationHooks {
public:
    using Asked = std::function<bool(const QUrl& address)>; // false: the page doesn't go there
    using Told = std::function<void(const QUrl& address)>;

    void BeforeNavigate(const QString& pattern, Asked ask) { m_before.push_back({pattern, std::move(ask)}); }
    void OnComplete(const QString& pattern, Told tell) { m_complete.push_back({pattern, std::move(tell)}); }
    void OnError(std::function<void(const QUrl& address, WebFailure)> tell) { m_errors.push_back(std::move(tell)); }
    void OnProgress(std::function<void(int percent)> tell) { m_progress.push_back(std::move(tell)); } // 100: done

    [[nodiscard]] bool MayNavigate(const QUrl& address) const; // the first "no" ends the walk
    void TellComplete(const QUrl& address) const;              // only the first that matches hears of it
    void TellError(const QUrl& address, WebFailure why) const;
    void TellProgress(int percent) const;

private:
    template<typename Call>
    struct Hook {
        QString pattern;
        Call call;
    };
    std::vector<Hook<Asked>> m_before;
    std::vector<Hook<Told>> m_complete;
    std::vector<std::function<void(const QUrl&, WebFailure)>> m_errors;
    std::vector<std::function<void(int)>> m_progress;
};
