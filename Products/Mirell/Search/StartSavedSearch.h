// Runs a search that somebody has kept.
#pragma once

#include <QString>

class IBrowser;

void StartSavedSearch(IBrowser& browser, const QString& name);
