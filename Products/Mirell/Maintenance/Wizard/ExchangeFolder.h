// Where the person has exported or imported the last time.
#pragma once

#include <QString>

[[nodiscard]] QString GetExchangeFolder(const QString& catalogPath); // at first "Export", beside the catalog
void RememberExchangeFolder(const QString& folder);
