#pragma once

#include "Common/Codecs/CDecoder.h"

namespace orv {

extern const CodecReader PdfReader;
extern const CodecReader TextDocumentReader, SpreadsheetReader, PresentationReader, RtfReader;

} // namespace orv
