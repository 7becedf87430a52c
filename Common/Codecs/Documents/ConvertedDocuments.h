// PDF files that were made of office documents, kept until logout: a document is opened for every page that is shown.
#pragma once

#include "Common/Codecs/CInput.h"

#include <string>

namespace orv {

// The bytes of the PDF file; empty when the document can't be read or no LibreOffice is installed.
[[nodiscard]] std::vector<uint8_t> ReadAsPdf(const CInput& document);

} // namespace orv
