// The categories or collections of a picture, as its file names them.
#pragma once

#include <QStringList>

// Paths of IMetadataNames, of a text "top:sub,top2" or of a tree:
//     <Categories><Category Assigned="0">top<Category Assigned="1">sub</Category></Category></Categories>
// Nothing when the tree is damaged.
[[nodiscard]] QStringList ReadAssignedPaths(const QString& text);
