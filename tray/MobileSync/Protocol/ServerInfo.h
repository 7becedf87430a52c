// What the receiver tells phones about itself.
#pragma once

#include <QJsonObject>

void AddServerInfo(QJsonObject& json); // as its member "ServerInfo"
[[nodiscard]] QString GetHostName();
