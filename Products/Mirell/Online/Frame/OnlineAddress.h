// Where the online storage is, as people type it.
#pragma once

#include <QString>

class QWidget;

// Why this is no address of a service, as a sentence; else empty.
[[nodiscard]] QString FindAddressProblem(const QString& typed);
// Warns of one that sends requests without TLS. False: the person would rather have another.
[[nodiscard]] bool MayUseAddress(QWidget* owner, const QString& typed);

// Everything online leaves the service that was there before, and all windows hear of the new one.
void StoreOnlineAddress(const QString& typed);
