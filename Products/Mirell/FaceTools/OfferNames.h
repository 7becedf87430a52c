// The rules of a field for the name of a person, and the names that it offers.
#pragma once

#include <QStringList>

class QLineEdit;

constexpr int LongestPersonName = 60; // that can be typed; one that comes from a file may be longer, and isn't cut

void MakeRoomForNames(QLineEdit& edit, const QStringList& names);
void OfferNames(QLineEdit& edit, const QStringList& names);
