// Files with random faults: whatever is in them, reading and changing them ends in an answer.
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/Tests/Samples.h"
#include "Common/Metadata/XmpPacket.h"

#include <chrono>
#include <random>

using namespace Qt::StringLiterals;

namespace {

using Bytes = std::vector<uint8_t>;

orv::ByteSource SourceOf(const Bytes& bytes)
{
    return {[&bytes](uint64_t offset, void* to, uint64_t count) {
                count = offset < bytes.size() ? std::min<uint64_t>(count, bytes.size() - offset) : 0;
                std::copy_n(bytes.begin() + static_cast<ptrdiff_t>(offset < bytes.size() ? offset : 0), count,
                    static_cast<uint8_t*>(to));
                return static_cast<int64_t>(count);
            },
        bytes.size()};
}

orv::MetaResult Write(const Bytes& file, const CMetadataList& list, Bytes& result)
{
    result.clear();
    const orv::ByteSink sink{[&result](uint64_t offset, const void* from, uint64_t count) {
        result.resize(std::max<size_t>(result.size(), offset + count));
        std::copy_n(static_cast<const uint8_t*>(from), count, result.begin() + static_cast<ptrdiff_t>(offset));
        return static_cast<int64_t>(count);
    }};
    return orv::WriteMetaBlocks(SourceOf(file), sink, list.ToBlocks(), 0xE);
}

std::shared_ptr<CMetadataList> Change(const CMetadataList& list, const QString& text)
{
    ExifMetadata exif;
    exif.Add(ExifMetadataItem::Text(270, text));
    exif.Add(ExifMetadataItem::Text(36867, u"2020:01:02 03:04:05"_s));
    ExifMetadataItem latitude(GpsTagBase + 2);
    EXPECT_TRUE(latitude.SetFromText(u"46, 30' 0\""_s));
    exif.Add(std::move(latitude));
    IptcMetadata iptc;
    iptc.Add({IptcKey(2, 25), {text, u"lake"_s}});
    iptc.Add({IptcKey(99, 1), {text}});
    OrvMetadata own;
    own.Set(OwnKey::Keywords, QStringList{text, u"lake"_s});
    return BuildMetadataList(&list, {.exif = &exif, .iptc = &iptc, .own = &own});
}

Bytes MakeFile(const QString& format)
{
    const QByteArray sample = MakeSample(format);
    const Bytes plain(sample.begin(), sample.end());
    Bytes file;
    EXPECT_EQ(Write(plain, *Change({}, QString(300, u'x')), file), orv::MetaResult::Ok);
    return file;
}

// Mostly where lengths and offsets stand: near the start.
Bytes Damage(Bytes file, std::mt19937& random)
{
    const auto below = [&random](size_t end) { return std::uniform_int_distribution<size_t>(0, end - 1)(random); };
    for (size_t count = 1 + below(6); count; --count) {
        const size_t at = below(2) ? below(file.size()) : below(std::min<size_t>(file.size(), 400));
        switch (below(4)) {
        case 0:
            file[at] = static_cast<uint8_t>(below(256));
            break;
        case 1:
            std::fill_n(file.begin() + static_cast<ptrdiff_t>(at), std::min<size_t>(4, file.size() - at), 0xFF);
            break;
        case 2:
            file[at] ^= static_cast<uint8_t>(1U << below(8));
            break;
        default:
            if (below(8) == 0)
                file.resize(std::max<size_t>(at, 1));
            break;
        }
    }
    return file;
}

TEST(DamagedFiles, EndInAnAnswer)
{
    constexpr int Rounds = 2000;
    for (const QString& format : {u"jpg"_s, u"png"_s, u"webp"_s, u"tif"_s}) {
        const Bytes good = MakeFile(format);
        std::mt19937 random(1);
        int changed = 0;
        for (int round = 0; round < Rounds; ++round) {
            SCOPED_TRACE(format.toStdString() + " " + std::to_string(round));
            const Bytes file = Damage(good, random);
            const auto start = std::chrono::steady_clock::now();
            std::vector<orv::MetaBlock> blocks;
            orv::PictureSize size;
            (void)orv::ReadPictureSize(SourceOf(file), size);
            (void)orv::ReadMetaBlocks(SourceOf(file), ~0U, blocks);
            const CMetadataList list(blocks);
            (void)ReadFieldValues(list.Split(), list);
            Bytes result;
            if (const auto edited = Change(list, u"changed"_s))
                changed += Write(file, *edited, result) == orv::MetaResult::Ok;
            EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
        }
        EXPECT_GT(changed, Rounds / 20); // else this tests little
    }
}

} // namespace
