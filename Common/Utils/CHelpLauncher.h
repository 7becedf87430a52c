// CHelpLauncher: finds the page of the help that explains a window.
//
// Where the help lies stands in the settings below "Info\Help": "langCode" and "url", an address with one "%s" for
// the language. Without them it is the manual beside the program, at its contents when no page claims the topic.
#pragma once

#include <QString>

namespace orv {

class CHelpLauncher {
public:
    explicit CHelpLauncher(const QString& programKeyPath, const QString& defaultLanguage = {});

    [[nodiscard]] QString GetAddress(int topic) const;

private:
    QString m_location;
};

} // namespace orv
