// Naming, renaming and deleting saved searches, with the questions that belong to it. The window's panes are told.
#pragma once

#include <QString>

#include <functional>
#include <optional>

class IBrowser;
class QObject;
struct SavedSearchUT;

// Tells when searches are saved, renamed or deleted, in whichever window, for as long as the owner lives.
void WatchSavedSearches(QObject& owner, const std::function<void()>& onChange);

[[nodiscard]] std::optional<QString> AskForSearchName(IBrowser& browser); // one that is free, or may be replaced
void ConfirmRenameSavedSearch(IBrowser& browser, const QString& name, const QString& newName);
void ConfirmDeleteSavedSearch(IBrowser& browser, const QString& name);
void TellAllWindows(const SavedSearchUT& news); // each may show the search, or have it in its history
