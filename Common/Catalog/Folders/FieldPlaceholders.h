// Texts with placeholders of metadata fields, such as "<Image:Caption>": their names as people read them.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QString>

class IDirEntry;

[[nodiscard]] QString GetFieldPlaceholder(METADATA_TAG field);

// With the values of the entry; what names no field stays as it is written. May read the file.
[[nodiscard]] QString ExpandFieldPlaceholders(const QString& text, const IDirEntry& entry);
