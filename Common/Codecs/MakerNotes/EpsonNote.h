// The notes of Epson's cameras: plain numbers that nobody has described.
#pragma once

#include <functional>
#include <span>
#include <string>

namespace orv {

using NoteValue = std::function<void(int field, const std::string& text)>;

// `block`: the TIFF structure around the note; false when it isn't such a note.
bool ReadEpsonNote(std::span<const uint8_t> block, size_t noteOffset, bool bigEndian, const NoteValue& value);

} // namespace orv
