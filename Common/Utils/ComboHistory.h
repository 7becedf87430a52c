// What was chosen last in a combo box, kept in the settings: folders, texts to search for.
#pragma once

#include <QString>

#include <functional>

class QComboBox;

namespace orv {

struct ComboHistoryLimits {
    int mostEntries = 12;
    int mostBytes = 1024; // as they are stored, two for each character and each end
};

// The newest first. False when there is nothing.
bool FillComboFromRegistryList(QComboBox& list, const QString& keyPath, const QString& valueName);
// With `current` on top, if it isn't empty. An entry's text is its data when it has any: paths are shown otherwise.
bool SaveComboHistoryToRegistry(QComboBox& list, const QString& current, const QString& keyPath,
    const QString& valueName, ComboHistoryLimits limits = {});
// Takes such texts out of all lists in the user's settings, whoever keeps them.
void ForgetInHistories(const std::function<bool(const QString& text)>& goes);

} // namespace orv
