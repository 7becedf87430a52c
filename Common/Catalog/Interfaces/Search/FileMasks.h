// Masks for file names as people type them: *.jpg; "my cat*" dsc
#pragma once

#include <QString>

#include <vector>

// One pattern for each mask, in lower case, for orv::WildcardMatch. A mask without an asterisk may stand anywhere in a
// name.
std::vector<QString> SplitFileMasks(const QString& masks);

// The longest piece of a pattern that each matching name holds as it stands.
QString GetFixedPiece(const QString& pattern);
