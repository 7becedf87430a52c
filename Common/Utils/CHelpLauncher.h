// CHelpLauncher: opens the page of the help that explains a window, in the user's browser.
//
// Where the help lies stands in the settings below "Info\Help": "langCode" and "url", an address with one "%s" for
// the language. Without them there is none, and windows show no way to it.
#pragma once

#include <QString>

namespace orv {

class CHelpLauncher {
public:
    explicit CHelpLauncher(const QString& programKeyPath, const QString& defaultLanguage = {});

    [[nodiscard]] bool HasHelp() const { return !m_location.isEmpty(); }
    [[nodiscard]] QString GetAddress(int topic) const; // empty without help
    bool ShowTopic(int topic) const;

private:
    QString m_location;
};

} // namespace orv
