// The module that knows camera maker notes. It sees the note alone, never the file.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/Module.h"

#include "Common/Codecs/MakerNotes/EpsonNote.h"
#include "Common/Codecs/MakerNotes/MakerFields.h"
#include "Common/MetadataBlocks/ExifTags.h"

#include <exiv2/exiv2.hpp>

#include <cstring>
#include <map>

namespace {

using namespace orv;

constexpr uint32_t BigEndian = 1U << 31;
constexpr uint64_t MaxBlock = 64U << 20;

struct Value {
    int rank = 0;
    std::string name, raw, shown;
};
using Values = std::map<int, Value>;

// A TIFF structure with the note at its old place, since many notes count their offsets from the start of the file.
// The directories stand behind it.
class CNoteBlock {
public:
    explicit CNoteBlock(const orv_note& note)
        : m_big(note.maker_id & BigEndian)
        , m_noteOffset(std::max(note.maker_id & ~BigEndian, 8U))
    {
        m_bytes.resize(m_noteOffset + note.length + note.length % 2);
        std::memcpy(&m_bytes[m_noteOffset], note.data, note.length);
        std::memcpy(m_bytes.data(), m_big ? "MM\0*" : "II*", 4);

        const Text make = AddText(note.make), model = AddText(note.model);
        const auto exif = static_cast<uint32_t>(m_bytes.size());
        Put(1, 2);
        PutEntry(ExifTag::MakerNote, 7, static_cast<uint32_t>(note.length), m_noteOffset);
        Put(0, 4);
        const auto first = static_cast<uint32_t>(m_bytes.size());
        Put(3, 2);
        PutEntry(ExifTag::Make, 2, make.count, make.offset);
        PutEntry(ExifTag::Model, 2, model.count, model.offset);
        PutEntry(34665, 4, 1, exif);
        Put(0, 4);
        Store(4, first, 4);
    }

    [[nodiscard]] const std::vector<uint8_t>& Bytes() const { return m_bytes; }
    [[nodiscard]] size_t NoteOffset() const { return m_noteOffset; }
    [[nodiscard]] bool IsBig() const { return m_big; }

private:
    void Store(size_t at, uint32_t value, size_t width)
    {
        for (size_t i = 0; i < width; ++i)
            m_bytes[at + i] = static_cast<uint8_t>(value >> 8 * (m_big ? width - 1 - i : i));
    }
    void Put(uint32_t value, size_t width)
    {
        m_bytes.resize(m_bytes.size() + width);
        Store(m_bytes.size() - width, value, width);
    }
    void PutEntry(uint16_t tag, uint16_t type, uint32_t count, uint32_t value)
    {
        Put(tag, 2);
        Put(type, 2);
        Put(count, 4);
        Put(value, 4);
    }
    struct Text {
        uint32_t offset, count;
    };
    // Zeros make it longer than four bytes: it would have to stand in its entry otherwise.
    Text AddText(std::string text)
    {
        const auto offset = static_cast<uint32_t>(m_bytes.size());
        text.resize(std::max<size_t>(text.size() + 1, 6));
        m_bytes.insert(m_bytes.end(), text.begin(), text.end());
        m_bytes.resize((m_bytes.size() + 1) & ~size_t(1));
        return {offset, static_cast<uint32_t>(text.size())};
    }

    bool m_big;
    uint32_t m_noteOffset;
    std::vector<uint8_t> m_bytes;
};

bool IsLens(int field)
{
    return field == 224 || field == 268 || field == 351 || field == 393 || field == 452 || field == 225 || field == 269
        || field == 431;
}

// A number in parentheses is one that the library can't name.
std::string ShownText(int field, std::string text)
{
    const bool isNothing = text == "n/a" || text == "None" || (text.starts_with('(') && text.ends_with(')'));
    return IsLens(field) && isNothing ? std::string() : text;
}

void ReadWithLibrary(const CNoteBlock& block, Values& values)
{
    Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute);
    Exiv2::ExifData data;
    Exiv2::ExifParser::decode(data, block.Bytes().data(), static_cast<uint32_t>(block.Bytes().size()));
    for (const Exiv2::Exifdatum& datum : data) {
        const MakerField field = FindMakerField(datum.groupName(), datum.tag());
        if (!field.field || datum.size() > 4096)
            continue;
        Value value{field.rank, datum.tagLabel(), datum.toString(), ShownText(field.field, datum.print(&data))};
        if (const auto known = values.find(field.field); known == values.end() || known->second.rank > value.rank)
            values[field.field] = std::move(value);
    }
}

int Decode(const orv_note* note, int (*each)(void* context, const orv_note_value* value), void* context)
{
    if (!note->data || !note->length || !note->make || !note->model
        || (note->maker_id & ~BigEndian) + note->length > MaxBlock)
        return ORV_E_ARGUMENT;
    Values values;
    try {
        const CNoteBlock block(*note);
        const auto addEpson = [&values](int field, const std::string& text) { values[field] = {0, {}, text, text}; };
        if (!ReadEpsonNote(block.Bytes(), block.NoteOffset(), block.IsBig(), addEpson))
            ReadWithLibrary(block, values);
    } catch (const std::exception&) { // the library's answer to a damaged note
        return ORV_E_DAMAGED;
    }
    for (const auto& [field, value] : values) {
        const orv_note_value answer{
            field, MakerOfField(field), value.name.c_str(), value.raw.c_str(), value.shown.c_str()};
        if (!each(context, &answer))
            break;
    }
    return ORV_OK;
}

} // namespace

const void* orv_plugin_query(uint32_t api, uint32_t kind, const orv_host*)
{
    static const orv_module module = DescribeModule(ORV_MAKERNOTES, "Camera maker notes", "GPL");
    static const orv_makernotes table{sizeof(orv_makernotes), 0, Decode};
    if (api != ORV_API)
        return nullptr;
    return kind == 0 ? static_cast<const void*>(&module) : kind == ORV_MAKERNOTES ? &table : nullptr;
}
