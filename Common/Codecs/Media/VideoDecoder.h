// Films and sounds.
#pragma once

#include "Common/Codecs/FormatFamily.h"

namespace orv {

int IsFilm(std::span<const uint8_t> head);
int IsSound(std::span<const uint8_t> head);
int OpenFilm(const CInput& input, std::unique_ptr<CDecoder>& decoder);
int OpenSound(const CInput& input, std::unique_ptr<CDecoder>& decoder);

// The origin is the container. Of several formats with the same one the first is that of files whose names don't tell.
// clang-format off
inline constexpr std::array FilmFormats{
    FamilyFormat{ORV_CODE('M', 'P', '4', 0), "MP4", "MPEG-4 video", "mp4\0m4v\0", "mp4"},
    FamilyFormat{ORV_CODE('M', 'O', 'V', 0), "MOV", "QuickTime video", "mov\0", "qt"},
    FamilyFormat{ORV_CODE('3', 'G', 'P', 0), "3GP", "Phone video", "3gp\0", "3gp"},
    FamilyFormat{ORV_CODE('A', 'V', 'I', 0), "AVI", "AVI video", "avi\0", "avi"},
    FamilyFormat{ORV_CODE('M', 'T', 'S', 0), "MTS", "AVCHD video", "mts\0m2ts\0", "mpegts"},
    FamilyFormat{ORV_CODE('W', 'M', 'V', 0), "WMV", "Windows Media video", "wmv\0", "asf"},
    FamilyFormat{ORV_CODE('M', 'P', 'G', 0), "MPG", "MPEG video", "mpg\0mpeg\0", "mpeg"},
    FamilyFormat{ORV_CODE('M', 'K', 'V', 0), "MKV", "Matroska video", "mkv\0", "matroska"},
    FamilyFormat{ORV_CODE('W', 'E', 'B', 'M'), "WEBM", "WebM video", "webm\0", "matroska"},
};
// Their extensions are those of the program's own table of formats.
inline constexpr std::array SoundFormats{
    FamilyFormat{ORV_CODE('S', 'N', 'D', 0), "Sound", "Sound",
        "mp3\0wav\0flac\0ogg\0opus\0m4a\0aac\0wma\0aiff\0aif\0"},
};
// clang-format on

inline constexpr uint32_t MediaBlobs = 1U << ORV_BLOB_MEDIA | 1U << ORV_BLOB_EXIF;
inline constexpr auto MediaReaders
    = JoinReaders(MakeFamily(FilmFormats, {SharedFormat(ORV_F_VIDEO, 0x78503C, MediaBlobs), IsFilm, OpenFilm}),
        MakeFamily(SoundFormats, {SharedFormat(ORV_F_AUDIO, 0x3C5078, MediaBlobs), IsSound, OpenSound}));

} // namespace orv
