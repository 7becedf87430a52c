// CImportFormatCodes: what of a card is imported: all that the program opens, and what cameras and phones write
// besides.
#pragma once

#include "Products/Mirell/Devices/IImportController.h"

#include <optional>

namespace CImportFormatCodes {

[[nodiscard]] std::optional<ImportItem::Kind> GetKind(const QString& fileName); // nothing: it stays behind

} // namespace CImportFormatCodes
