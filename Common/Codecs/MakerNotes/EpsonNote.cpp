#include "Common/Codecs/MakerNotes/EpsonNote.h"

#include "Common/Base/CByteReader.h"

#include <algorithm>

namespace orv {

namespace {

constexpr size_t HeaderSize = 8; // "EPSON", zero, two bytes
constexpr std::string_view Header("EPSON\0", 6);

struct EpsonField {
    uint16_t tag;
    int field; // of the first value; the others follow
    uint32_t count;
};
constexpr EpsonField s_fields[] = {{0x201, 462, 1}, {0x203, 463, 1}, {0x209, 464, 1}, {0x206, 465, 1}, {0x20B, 466, 1},
    {0x20C, 467, 1}, {0x20D, 468, 1}, {0x400, 469, 4}, {0x401, 473, 4}, {0x480, 477, 6}, {0xD00, 483, 5}};

enum Type : uint16_t { Byte = 1, Ascii = 2, Short = 3, Long = 4, Undefined = 7, SShort = 8 };

size_t WidthOf(uint16_t type)
{
    return type == Long ? 4 : type == Short || type == SShort ? 2 : type == Byte || type == Ascii || type == Undefined;
}

// The reader stands at the value, or at its offset when it is longer than four bytes.
Result<> ReadValues(CByteReader& reader, uint16_t type, uint32_t count, const EpsonField& field, const NoteValue& value)
{
    const size_t width = WidthOf(type);
    if (!width)
        return Failure("a type that isn't used here");
    if (uint64_t(count) * width > 4) {
        const auto offset = reader.ReadUInt32();
        if (!offset)
            return tl::unexpected(offset.error());
        if (auto moved = reader.Seek(*offset); !moved)
            return moved;
    }
    if (type == Ascii || (type == Undefined && field.count == 1)) {
        const auto text = reader.ReadBlock(count);
        if (!text)
            return tl::unexpected(text.error());
        const auto* start = reinterpret_cast<const char*>(text->data());
        value(field.field, std::string(start, std::find(start, start + text->size(), '\0')));
        return {};
    }
    for (uint32_t i = 0; i < std::min(count, field.count); ++i) {
        uint32_t number = 0;
        if (width == 1) {
            const auto byte = reader.ReadBlock(1);
            if (!byte)
                return tl::unexpected(byte.error());
            number = std::to_integer<uint32_t>(byte->front());
        } else if (width == 2) {
            number = reader.ReadUInt16().value_or(0);
        } else {
            number = reader.ReadUInt32().value_or(0);
        }
        value(field.field + static_cast<int>(i), std::to_string(number));
    }
    return {};
}

} // namespace

bool ReadEpsonNote(std::span<const uint8_t> block, size_t noteOffset, bool bigEndian, const NoteValue& value)
{
    CByteReader reader(std::as_bytes(block), bigEndian ? ByteOrder::Big : ByteOrder::Little);
    if (!reader.Seek(noteOffset))
        return false;
    const auto header = reader.ReadBlock(HeaderSize);
    if (!header || !std::equal(Header.begin(), Header.end(), reinterpret_cast<const char*>(header->data())))
        return false;

    const uint16_t entries = reader.ReadUInt16().value_or(0);
    for (size_t at = reader.Position(), i = 0; i < entries && reader.Seek(at); at += 12, ++i) {
        const uint16_t tag = reader.ReadUInt16().value_or(0), type = reader.ReadUInt16().value_or(0);
        const uint32_t count = reader.ReadUInt32().value_or(0);
        for (const EpsonField& field : s_fields)
            if (field.tag == tag)
                (void)ReadValues(reader, type, count, field, value); // a bad value is left out
    }
    return true;
}

} // namespace orv
