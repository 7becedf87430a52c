#include "Common/Codecs/MakerNotes/MakerFields.h"

#include <algorithm>
#include <array>
#include <map>
#include <string>
#include <vector>

namespace orv {

namespace {

constexpr uint16_t None = 0xFFFF; // this part of the note doesn't have the value

// Tags whose fields are numbered one after the other from `field` on.
struct Run {
    int field;
    std::vector<const char*> groups;
    std::vector<uint16_t> tags;
};

std::vector<uint16_t> Range(uint16_t first, uint16_t last)
{
    std::vector<uint16_t> tags;
    for (uint16_t tag = first; tag <= last; ++tag)
        tags.push_back(tag);
    return tags;
}

// Earlier runs win over later ones of the same fields.
const std::vector<Run>& Runs()
{
    static const std::vector<Run> runs{
        {202, {"CanonCs"}, {1, 2, 4, 5, 7, 10, 11, 13, 14, 15, 16, 17, 19, 20}},
        {216, {"CanonSi"}, {7, 15}},
        {218, {"Canon"}, {6, 7, 8, 9, 0xC, 0xB4}},
        {224, {"CanonCs"}, {22}},
        {225, {"Canon"}, {0x95}},

        {226, {"Casio"}, {1, 2, 3, 4, 5, 6, 7, 0xA, 0xB, 0xC, 0xD, 0x14}},

        {238, {"Olympus", "Olympus2"}, {0x200, 0x201, 0x202, 0x204, 0x207, 0x208}},

        {244, {"Nikon3", "Nikon1"}, {4, 3, 0x80, None, 5, None, 0x86, None}},
        {244, {"Nikon2"}, {3, 4, 5, 6, 7, 8, 0xA, 0xB}},
        {252, {"Nikon3", "Nikon1"}, {2, 6, 7, 8, 0xF, 0x82, 0x85, 0x88}},
        {260, {"Nikon3"}, {9, 0x12, 0x18, 0x81, 0x95, 0xA9, 0xAA, 0x8D}},
        {268, {"NikonLd1"}, {6}},
        {268, {"NikonLd2"}, {0xB}},
        {268, {"NikonLd3"}, {0xC}},
        {268, {"NikonLd4"}, {0xD}},
        {269, {"Nikon3"}, {0x84, 0x1E}},

        {271, {"Fujifilm"},
            {0x1000, 0x1001, 0x1002, 0x1003, 0x1004, 0x1010, 0x1011, 0x1020, 0x1021, 0x1030, 0x1031, 0x1100, 0x1300,
                0x1301, 0x1302}},

        {286, {"MinoltaCsNew", "MinoltaCsOld"}, Range(1, 14)},
        {300, {"MinoltaCsNew", "MinoltaCsOld"}, Range(16, 23)},
        {308, {"MinoltaCsNew", "MinoltaCsOld"}, Range(26, 50)},

        {333, {"Pentax", "PentaxDng"},
            {6, 7, 8, 0xC, 0xD, 0xE, 0x12, 0x13, 0x14, 0x16, 0x17, 0x19, 0x1A, 0x1D, 0x1F, 0x20, 0x21, 0x37, 0x3F}},

        {352, {"Sony1", "Sony2"}, {0x102, 0x104, 0x105, 0x112, 0x115}},
        {352, {"Sony1", "Sony2"}, {0xB047, None, None, None, 0xB054}},
        {357, {"Sony1Cs", "Sony2Cs"},
            {4, 0x11, 0x12, 0x15, 0x16, 0x18, 0x19, 0x1A, 0x1F, 0x23, 0x28, 0x2A, 0x2D, 0x3C, 0x58, 0x3F, 0x54, 0x55}},
        {357, {"Sony1Cs2", "Sony2Cs2"},
            {None, 0x11, 0x12, 0x13, 0x14, 0x16, 0x17, 0x18, None, 0x23, None, None, None, 0x3C, None, 0x3F, 0x54}},
        {375, {"Sony1", "Sony2"},
            {0x2004, 0x2005, 0x2006, 0x2007, 0xB024, 0x2008, 0x2009, 0x200A, 0x200B, 0x2011, 0x2012, 0x2013, 0xB001,
                0xB020, 0xB021, 0xB022, 0xB023, 0xB026, 0xB027, 0xB029, 0xB040, 0xB041, 0xB042, 0xB043, 0xB044, 0xB048,
                0xB049, 0xB04B, 0xB052}},
        {380, {"Sony1", "Sony2"}, {0xB04E}},

        {404, {"Panasonic"},
            {1, 2, 3, 7, 0xF, 0x1A, 0x1C, 0x1F, 0x20, 0x24, 0x25, 0x2A, 0x2C, 0x2D, 0x2E, 0x30, 0x31, 0x32, 0x34, 0x35,
                0x3D, 0x40, 0x41, 0x42, 0x46, 0x47, 0x4D, 0x51, 0x52, 0x53, 0x8012, 0x5D, 0x70, 0x79, 0x8001, 0x8004,
                0x8005, 0x8006, 0x8007}},

        {443, {"SamsungPictureWizard"}, Range(0, 4)},
        {448, {"Samsung2"},
            {0x30, 0x31, 0x43, 0xA001, 0xA003, 0xA004, 0xA010, 0xA011, 0xA012, 0xA013, 0xA014, 0xA018, 0xA019, 0xA01A}},
    };
    return runs;
}

using Fields = std::map<std::pair<std::string, uint16_t>, MakerField, std::less<>>;

Fields MakeFields()
{
    Fields fields;
    int rank = 0;
    for (const Run& run : Runs())
        for (const char* group : run.groups) {
            ++rank;
            for (size_t i = 0; i < run.tags.size(); ++i)
                if (run.tags[i] != None)
                    fields.try_emplace({group, run.tags[i]}, MakerField{run.field + static_cast<int>(i), rank});
        }
    return fields;
}

} // namespace

MakerField FindMakerField(std::string_view group, uint16_t tag)
{
    static const Fields fields = MakeFields();
    const auto found = fields.find(std::pair(std::string(group), tag));
    return found == fields.end() ? MakerField() : found->second;
}

int MakerOfField(int field)
{
    constexpr std::array firsts{202, 226, 238, 244, 271, 286, 333, 352, 404, 443, 462};
    const auto next = std::upper_bound(firsts.begin(), firsts.end(), field);
    return 12 + static_cast<int>(next - firsts.begin());
}

} // namespace orv
