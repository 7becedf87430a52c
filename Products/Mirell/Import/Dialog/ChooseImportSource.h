// ChooseImportSource: looks for cards or discs with pictures, and asks which one is meant when there are several.
#pragma once

#include "Products/Mirell/Import/Source/ImportSources.h"

#include <optional>

class QWidget;

// Nothing: the person was told that there is none, or doesn't want to.
[[nodiscard]] std::optional<ImportSource> ChooseImportSource(QWidget* owner, ImportSource::Kind kind);
