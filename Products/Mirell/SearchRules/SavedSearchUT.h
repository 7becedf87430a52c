// SavedSearchUT: news about the searches that people keep, between the search pane and the catalog tree.
#pragma once

#include "Common/Utils/Observable.h"

#include <QString>

struct SavedSearchUT : orv::UpdateType {
    enum class Action { SavedAs = 1, Renamed = 2, Deleted = 3, Open = 4, New = 5, Saved = 6 };

    SavedSearchUT(Action action, QString name, QString newName = {})
        : UpdateType(orv::Notification::SavedSearch)
        , action(action)
        , name(std::move(name))
        , newName(std::move(newName))
    {
    }

    Action action;
    QString name;
    QString newName; // of Renamed
};
