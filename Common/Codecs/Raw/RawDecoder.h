// What the cameras write.
#pragma once

#include "Common/Codecs/FormatFamily.h"

namespace orv {

int IsRaw(std::span<const uint8_t> head); // also some ordinary TIFF files; the library refuses those
int OpenRaw(const CInput& input, std::unique_ptr<CDecoder>& decoder);

// Of several formats of one maker the first is the one of files whose names don't tell.
// clang-format off
inline constexpr std::string_view DngOrigin = "DNG";
inline constexpr std::array RawFormats{
    FamilyFormat{ORV_CODE('C', 'R', '2', 0), "CR2", "Canon CR2", "cr2\0", "Canon"},
    FamilyFormat{ORV_CODE('C', 'R', '3', 0), "CR3", "Canon CR3", "cr3\0", "Canon"},
    FamilyFormat{ORV_CODE('C', 'R', 'W', 0), "CRW", "Canon CRW", "crw\0", "Canon"},
    FamilyFormat{ORV_CODE('D', 'N', 'G', 0), "DNG", "Digital Negative", "dng\0", DngOrigin},
    FamilyFormat{ORV_CODE('G', 'P', 'R', 0), "GPR", "GoPro GPR", "gpr\0", DngOrigin},
    FamilyFormat{ORV_CODE('N', 'E', 'F', 0), "NEF", "Nikon NEF", "nef\0", "Nikon"},
    FamilyFormat{ORV_CODE('N', 'R', 'W', 0), "NRW", "Nikon NRW", "nrw\0", "Nikon"},
    FamilyFormat{ORV_CODE('A', 'R', 'W', 0), "ARW", "Sony ARW", "arw\0", "Sony"},
    FamilyFormat{ORV_CODE('S', 'R', '2', 0), "SR2", "Sony SR2", "sr2\0", "Sony"},
    FamilyFormat{ORV_CODE('S', 'R', 'F', 0), "SRF", "Sony SRF", "srf\0", "Sony"},
    FamilyFormat{ORV_CODE('R', 'A', 'F', 0), "RAF", "Fujifilm RAF", "raf\0", "Fujifilm"},
    FamilyFormat{ORV_CODE('O', 'R', 'F', 0), "ORF", "Olympus ORF", "orf\0", "Olympus"},
    FamilyFormat{ORV_CODE('R', 'W', '2', 0), "RW2", "Panasonic RW2", "rw2\0raw\0", "Panasonic"},
    FamilyFormat{ORV_CODE('R', 'W', 'L', 0), "RWL", "Leica RWL", "rwl\0", "Leica"},
    FamilyFormat{ORV_CODE('P', 'E', 'F', 0), "PEF", "Pentax PEF", "pef\0ptx\0", "Pentax"},
    FamilyFormat{ORV_CODE('S', 'R', 'W', 0), "SRW", "Samsung SRW", "srw\0", "Samsung"},
    FamilyFormat{ORV_CODE('X', '3', 'F', 0), "X3F", "Sigma X3F", "x3f\0", "Sigma"},
    FamilyFormat{ORV_CODE('3', 'F', 'R', 0), "3FR", "Hasselblad 3FR", "3fr\0", "Hasselblad"},
    FamilyFormat{ORV_CODE('F', 'F', 'F', 0), "FFF", "Hasselblad FFF", "fff\0", "Hasselblad"},
    FamilyFormat{ORV_CODE('I', 'I', 'Q', 0), "IIQ", "Phase One IIQ", "iiq\0", "Phase One"},
    FamilyFormat{ORV_CODE('M', 'O', 'S', 0), "MOS", "Leaf MOS", "mos\0", "Leaf"},
    FamilyFormat{ORV_CODE('M', 'E', 'F', 0), "MEF", "Mamiya MEF", "mef\0", "Mamiya"},
    FamilyFormat{ORV_CODE('M', 'R', 'W', 0), "MRW", "Minolta MRW", "mrw\0", "Minolta"},
    FamilyFormat{ORV_CODE('D', 'C', 'R', 0), "DCR", "Kodak DCR", "dcr\0", "Kodak"},
    FamilyFormat{ORV_CODE('K', 'D', 'C', 0), "KDC", "Kodak KDC", "kdc\0", "Kodak"},
    FamilyFormat{ORV_CODE('E', 'R', 'F', 0), "ERF", "Epson ERF", "erf\0", "Epson"},
};
// clang-format on

inline constexpr uint32_t RawBlobs = 1U << ORV_BLOB_EXIF | 1U << ORV_BLOB_IPTC | 1U << ORV_BLOB_XMP;
inline constexpr auto RawReaders
    = MakeFamily(RawFormats, {SharedFormat(ORV_F_RAW, 0xDC5A3C, RawBlobs), IsRaw, OpenRaw});

} // namespace orv
