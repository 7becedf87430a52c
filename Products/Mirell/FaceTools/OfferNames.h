// The rules of a field for the name of a person, and the names that it offers.
#pragma once

#include <QStringList>

class QLineEdit;

constexpr int LongestPersonName = 60;

void OfferNames(QLineEdit& edit, const QStringList& names);
