#include "Products/Mirell/Properties/PropsFieldSlot.h"

#include <algorithm>

namespace {

constexpr int LongText = 3072;

struct Row {
    METADATA_TAG tag;
    PropsFieldSlot slot;
};
constexpr Row s_rows[] = {
    {MDSF_DB_KEYWORDS, {0, 382}},
    {MDSF_EXIF_IMAGEDESCRIPTION, {LongText, 0}},
    {MDSF_EXIF_ARTIST, {255, 0}},
    {MDSF_EXIF_COPYRIGHT, {LongText, 0}},
    {491, {LongText, 380}}, // title
    {492, {64, 0}},
    {493, {1, 0}},
    {494, {3, 0}},
    {496, {32, 0}},
    {497, {0, 365}}, // keywords
    {499, {LongText, 370}},
    {501, {32, 0}},
    {502, {1, 0}},
    {503, {255, 372}}, // author
    {504, {255, 373}},
    {505, {LongText, 362}}, // city
    {506, {LongText, 369}},
    {507, {LongText, 366}},
    {508, {3, 374}},
    {509, {LongText, 375}},
    {510, {LongText, 376}},
    {511, {LongText, 363}}, // headline
    {512, {LongText, 371}},
    {513, {LongText, 353}},
    {514, {LongText, 381}}, // copyright
    {515, {LongText, 377}}, // description
    {516, {255, 378}},
    {517, {LongText, 364}},
    {518, {255, 368}},
    {519, {255, 367}},
    {520, {LongText, 379}},
    {521, {LongText, 356}}, // how to reach the author
    {522, {LongText, 354}},
    {523, {LongText, 355}},
    {524, {LongText, 357}},
    {525, {LongText, 358}},
    {526, {LongText, 359}},
    {527, {LongText, 360}},
    {528, {LongText, 361}},
};

} // namespace

PropsFieldSlot GetPropsFieldSlot(METADATA_TAG tag)
{
    const auto* row = std::lower_bound(std::begin(s_rows), std::end(s_rows), tag,
        [](const Row& one, METADATA_TAG wanted) { return one.tag < wanted; });
    return row != std::end(s_rows) && row->tag == tag ? row->slot : PropsFieldSlot();
}
