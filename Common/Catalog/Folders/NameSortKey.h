// The sort key of a name: keys compare by their letters as people order names. img2 stands before img10, letter
// case and accents don't count.
#pragma once

#include <QString>

#include <string>

void AppendNameSortKey(const QString& name, std::u16string& key);

// Off, img10 stands before img2. Once, before anything is sorted.
void CompareNumbersInNames(bool on);
