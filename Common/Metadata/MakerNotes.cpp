#include "Common/Metadata/MakerNotes.h"

#include "Common/MetadataBlocks/ExifTags.h"

#include <QtEndian>

using namespace Qt::StringLiterals;

namespace {

MakerNoteDecoder s_decoder;

constexpr uint32_t BigEndian = 1U << 31;
constexpr qsizetype StoredHeader = 8;
constexpr QByteArrayView Pentax("PENTAX \0", 8), PentaxAsSamsung("SAMSUNG\0", 8); // the same cameras under two names

// A camera that writes DNG files itself begins with its name, and what follows is the note. A converter writes
// "Adobe\\0MakN", the size, the byte order, the note's old offset and the note.
std::optional<MakerNote> FindInPrivateData(const QByteArray& data)
{
    constexpr qsizetype Header = 20;
    if (data.size() > 10 && (data.startsWith(Pentax) || data.startsWith(PentaxAsSamsung)))
        return MakerNote{Pentax.toByteArray() + data.mid(8), data.mid(8, 2) == "MM" ? BigEndian : 0, {}, {}};
    if (data.size() <= Header || !data.startsWith(QByteArrayView("Adobe\0MakN", 10)))
        return {};
    const uint32_t size = qFromBigEndian<uint32_t>(data.constData() + 10);
    if (size <= 6 || size >= static_cast<uint32_t>(data.size()) - 6)
        return {};
    const uint32_t order = data.mid(14, 2) == "MM" ? BigEndian : 0;
    return MakerNote{data.mid(Header, size - 6), qFromBigEndian<uint32_t>(data.constData() + 16) | order, {}, {}};
}

} // namespace

void SetMakerNoteDecoder(MakerNoteDecoder decoder)
{
    s_decoder = std::move(decoder);
}

std::vector<MakerNoteItem> DecodeMakerNote(const MakerNote& note)
{
    if (s_decoder && note.bytes.startsWith(Pentax) && !note.make.startsWith(u"PENTAX"_s))
        return s_decoder({note.bytes, note.makerId, u"PENTAX"_s, note.model});
    return s_decoder && !note.make.isEmpty() ? s_decoder(note) : std::vector<MakerNoteItem>();
}

std::optional<MakerNote> FindMakerNote(const ExifMetadata& exif, const CMetadataList& list)
{
    std::optional<MakerNote> note;
    if (const ExifMetadataItem* item = exif.FindItem(ExifTag::MakerNote)) {
        const auto place
            = std::dynamic_pointer_cast<const CMakerNoteMetadataItem>(list.FindItem(MetadataKind::MakerNote));
        note = MakerNote{item->bytes, place ? place->GetMakerId() : exif.GetMakerId(), {}, {}};
    } else if (const ExifMetadataItem* data = exif.FindItem(ExifTag::DngPrivateData)) {
        note = FindInPrivateData(data->bytes);
    }
    if (note) {
        note->make = exif.GetText(ExifTag::Make).trimmed();
        note->model = exif.GetText(ExifTag::Model).trimmed();
    }
    return note;
}

QByteArray StoreMakerNote(const MakerNote& note, uint32_t formatCode)
{
    QByteArray stored(StoredHeader, '\0');
    qToLittleEndian(formatCode, stored.data());
    qToLittleEndian(note.makerId, stored.data() + 4);
    return stored + note.bytes;
}

std::optional<MakerNote> LoadMakerNote(const QByteArray& stored, const QString& make, const QString& model)
{
    if (stored.size() <= StoredHeader)
        return {};
    return MakerNote{stored.mid(StoredHeader), qFromLittleEndian<uint32_t>(stored.constData() + 4), make, model};
}
