// Maker notes: what a camera tells in its maker's own words.
//
// The knowledge lies in a module that runs in the helper process; PlugIns hands it over at start. Without it no maker
// note is decoded, and lens names come from the EXIF data alone.
#pragma once

#include "Common/Metadata/CMetadataList.h"
#include "Common/Metadata/Fields.h"

#include <QByteArray>

#include <functional>
#include <optional>
#include <vector>

struct MakerNoteItem {
    METADATA_TAG field = 0; // 202 to 487
    QString raw;            // as the camera wrote it, as a number or text
    QString shown;          // for people; the lens's name for lens numbers
};

struct MakerNote {
    QByteArray bytes;
    uint32_t makerId = 0; // see ExifMetadata::GetMakerId
    QString make, model;
};

using MakerNoteDecoder = std::function<std::vector<MakerNoteItem>(const MakerNote&)>;
void SetMakerNoteDecoder(MakerNoteDecoder decoder); // at start, before other threads use it

[[nodiscard]] std::vector<MakerNoteItem> DecodeMakerNote(const MakerNote& note); // empty: it can't be decoded

// Of a picture; nothing when it has none. A DNG file may keep it among the private data of its converter.
[[nodiscard]] std::optional<MakerNote> FindMakerNote(const ExifMetadata& exif, const CMetadataList& list);

// Field MDSF_EXIF_STOREDMAKERNOTE keeps the note, so that it can be decoded again at any time.
[[nodiscard]] QByteArray StoreMakerNote(const MakerNote& note, uint32_t formatCode);
[[nodiscard]] std::optional<MakerNote> LoadMakerNote(
    const QByteArray& stored, const QString& make, const QString& model);
