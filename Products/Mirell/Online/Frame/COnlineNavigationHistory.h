// COnlineNavigationHistory: the online folders that were shown, for Back and Forward. It is never saved.
#pragma once

#include <QStringList>

#include <functional>
#include <optional>

class COnlineNavigationHistory {
public:
    void RecordVisit(const QString& folder); // also of a folder that Back or Forward has opened

    [[nodiscard]] bool CanGoBack() const { return m_back.size() > 1; }
    [[nodiscard]] bool CanGoForward() const { return !m_forward.isEmpty(); }
    // The folder to open. Those that are gone are passed over.
    using Exists = std::function<bool(const QString& folder)>;
    std::optional<QString> GoBack(const Exists& exists);
    std::optional<QString> GoForward(const Exists& exists);

private:
    QStringList m_back, m_forward; // the last of `back` is shown now
};
