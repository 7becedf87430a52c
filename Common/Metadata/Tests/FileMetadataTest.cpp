#include "Common/Metadata/FileMetadata.h"

#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/PixelSum.h"
#include "Common/Metadata/Private/XmpProperties.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Metadata/Tests/Samples.h"
#include "Common/Metadata/XmpPacket.h"
#include "Common/Platform/CFileReplacement.h"

#include <QTemporaryDir>
#include <QtEndian>

#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// Writes the blocks into a new picture of the folder.
QString SavePicture(const QTemporaryDir& folder, const QString& format, const std::vector<orv::MetaBlock>& blocks)
{
    const QByteArray picture = MakeSample(format);
    std::vector<uint8_t> result;
    const orv::ByteSource source{[&](uint64_t offset, void* to, uint64_t count) {
                                     count = std::min<uint64_t>(count, static_cast<uint64_t>(picture.size()) - offset);
                                     std::copy_n(picture.begin() + ptrdiff_t(offset), count, static_cast<uint8_t*>(to));
                                     return static_cast<int64_t>(count);
                                 },
        static_cast<uint64_t>(picture.size())};
    const orv::ByteSink sink{[&](uint64_t offset, const void* from, uint64_t count) {
        result.resize(std::max<size_t>(result.size(), offset + count));
        std::copy_n(static_cast<const uint8_t*>(from), count, result.begin() + ptrdiff_t(offset));
        return static_cast<int64_t>(count);
    }};
    EXPECT_EQ(orv::WriteMetaBlocks(source, sink, blocks, 1U << orv::kExif | 1U << orv::kXmp), orv::MetaResult::Ok);
    const QString path = folder.filePath(u"picture."_s + format);
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(reinterpret_cast<const char*>(result.data()), static_cast<qint64>(result.size()));
    return path;
}

orv::MetaBlock MakeExif()
{
    const auto text = [](uint16_t tag, const std::string& value) {
        return orv::ExifEdit{
            0, tag, 2, static_cast<uint32_t>(value.size() + 1), {value.c_str(), value.c_str() + value.size() + 1}};
    };
    orv::ExifEdit taken = text(36867, "2023:07:14 21:05:09");
    taken.directory = 0x8769;
    orv::MetaBlock block{orv::kExif, {}};
    EXPECT_TRUE(
        orv::EditExifBlock(block.bytes, {text(271, "Maker"), text(272, "Model 5"), {0, 274, 3, 1, {6, 0}}, taken}));
    return block;
}

orv::MetaBlock MakePacket()
{
    XmpPacket packet;
    packet.SetText(XmpPacket::Own, "rating", u"4"_s);
    packet.SetText(XmpPacket::Own, "caption", u"Über den See"_s);
    packet.SetTexts(XmpPacket::Own, "keywords", {u"lake"_s, u"summer, late"_s}, XmpPacket::ListKind::Unordered);
    packet.SetText(XmpPacket::Own, "categories", uR"(Places:Bern\, old town,Events)"_s);
    const QByteArray bytes = packet.Serialize();
    return {orv::kXmp, {bytes.begin(), bytes.end()}};
}

TEST(FileMetadata, IsFoundInFilesOfAKindOfTheirOwn)
{
    const auto bytesOf = [](const std::vector<orv::ExifEdit>& entries) {
        std::vector<uint8_t> block;
        EXPECT_TRUE(orv::EditExifBlock(block, entries));
        return QByteArray(reinterpret_cast<const char*>(block.data()), qsizetype(block.size()));
    };
    const auto number
        = [](qsizetype value) { return QByteArray::fromHex(QByteArray::number(value, 16).rightJustified(8, '0')); };
    const auto box = [&](const QByteArray& name, const QByteArray& content) {
        return number(4 + name.size() + content.size()) + name + content;
    };
    const std::string date = "2023:07:14 21:05:09";
    const QByteArray boxes = box("CMT1", bytesOf({{0, 274, 3, 1, {6, 0}}}))
        + box("CMT2", bytesOf({{0, 36867, 2, 20, {date.c_str(), date.c_str() + 20}}}))
        + box("CMT3", bytesOf({{0, 1, 3, 1, {7, 0}}}));
    const QTemporaryDir folder;
    const QByteArray jpeg = *orv::ReadWholeFile(SavePicture(folder, u"jpg"_s, {MakeExif()}));
    const std::pair<QString, QByteArray> files[] = {
        {u"a.cr3"_s,
            box("ftyp", QByteArray("crx ").leftJustified(16))
                + box("moov", box("uuid" + QByteArray::fromHex("85c0b687820f11e08111f4ce462b6a48"), boxes))},
        {u"a.jp2"_s,
            box("jP  ", "\r\n\x87\n") + box("uuidJpgTiffExif->JP2", QByteArrayView(MakeExif().bytes).toByteArray())},
        {u"a.raf"_s, QByteArray("FUJIFILMCCD-RAW").leftJustified(84) + number(92) + number(jpeg.size()) + jpeg},
    };
    for (const auto& [name, bytes] : files) {
        SCOPED_TRACE(name.toStdString());
        ASSERT_TRUE(orv::ReplaceFile(folder.filePath(name), bytes));
        const auto summary = ReadPictureSummary(folder.filePath(name));
        ASSERT_TRUE(summary);
        EXPECT_EQ(summary->dateTaken, ParseMetadataDate(QString::fromStdString(date)));
        EXPECT_EQ(summary->orientation, 6);
        EXPECT_FALSE(RemoveFileMetadata(folder.filePath(name), RemoveExif)) << "they are never changed";
    }
    EXPECT_EQ((*ReadFileMetadata(folder.filePath(u"a.cr3"_s)))->GetExif().GetMakerId(), 8U);
}

TEST(FileMetadata, TellsInOneCallWhatAListShows)
{
    const QTemporaryDir folder;
    for (const QString& format : {u"jpg"_s, u"png"_s}) {
        SCOPED_TRACE(format.toStdString());
        const auto summary = ReadPictureSummary(SavePicture(folder, format, {MakeExif(), MakePacket()}));
        ASSERT_TRUE(summary);
        EXPECT_EQ(summary->width, 40);
        EXPECT_EQ(summary->height, 30);
        EXPECT_EQ(summary->orientation, 6);
        EXPECT_EQ(summary->dateTaken, ParseMetadataDate(u"2023-07-14T21:05:09"));
        EXPECT_EQ(summary->cameraModel, u"Model 5"_s);
        EXPECT_EQ(summary->rating, 4);
        EXPECT_EQ(summary->caption, u"Über den See"_s);
        EXPECT_EQ(summary->keywords, QStringList({u"lake"_s, u"summer, late"_s}));
        EXPECT_EQ(summary->categories, QStringList({uR"(Places:Bern\, old town)"_s, u"Events"_s}));
        EXPECT_FALSE(summary->place);
    }
    EXPECT_FALSE(ReadPictureSummary(folder.filePath(u"missing.jpg"_s)));
}

TEST(FileMetadata, APictureStaysUprightWithoutItsCameraData)
{
    const QTemporaryDir folder;
    for (const QString& format : {u"jpg"_s, u"png"_s, u"tif"_s}) {
        SCOPED_TRACE(format.toStdString());
        const QString path = SavePicture(folder, format, {MakeExif()});
        ASSERT_TRUE(RemoveFileMetadata(path, RemoveExif));
        const auto summary = ReadPictureSummary(path);
        ASSERT_TRUE(summary);
        EXPECT_EQ(summary->orientation, 6);
        EXPECT_EQ(summary->cameraModel, QString());
        EXPECT_EQ(summary->dateTaken, orv::FileTime::None);
    }
}

TEST(FileMetadata, WhatOtherProgramsAddedToRemovedFieldsGoesAlong)
{
    const QByteArray packet = R"(<x:xmpmeta xmlns:x='adobe:ns:meta/'>
<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about=''
 xmlns:aux='http://ns.adobe.com/exif/1.0/aux/' xmlns:ext='http://iptc.org/std/Iptc4xmpExt/2008-02-29/'
 xmlns:lr='http://ns.adobe.com/lightroom/1.0/' xmlns:xmp='http://ns.adobe.com/xap/1.0/'
 xmlns:drone='http://www.dji.com/drone-dji/1.0/' drone:GpsLatitude='+46.94'
 aux:SerialNumber='777' aux:Lens='50 mm' xmp:Rating='3'>
<ext:PersonInImage><rdf:Bag><rdf:li>Anna</rdf:li></rdf:Bag></ext:PersonInImage>
<ext:LocationShown><rdf:Bag><rdf:li rdf:parseType='Resource'><ext:City>Bern</ext:City></rdf:li></rdf:Bag></ext:LocationShown>
<lr:hierarchicalSubject><rdf:Bag><rdf:li>Home|Garden</rdf:li></rdf:Bag></lr:hierarchicalSubject>
</rdf:Description></rdf:RDF></x:xmpmeta>)";
    const std::pair<unsigned, QByteArrayList> cases[] = {{RemoveExif, {"777", "50 mm", "46.94"}},
        {RemoveIptc, {"Anna", "Bern", "Garden"}}, {RemoveFaces, {"Anna"}}, {RemoveOwn, {}}};
    for (const auto& [removal, removed] : cases) {
        const QTemporaryDir folder;
        const QString path = SavePicture(folder, u"jpg"_s, {{orv::kXmp, {packet.begin(), packet.end()}}});
        ASSERT_TRUE(RemoveFileMetadata(path, removal));
        const QByteArray file = *orv::ReadWholeFile(path);
        for (const QByteArray& text : {"777", "50 mm", "46.94", "Anna", "Bern", "Garden", "Rating"})
            EXPECT_EQ(file.contains(text), !removed.contains(text)) << removal << text.toStdString();
    }
}

// Every key, among them texts that are hard to keep.
OrvMetadata MakeOwn()
{
    OrvMetadata own;
    own.Set(OwnKey::DevelopSettings, u"<a b=\"1\">&"_s + QString(5'000'000, u'x'));
    own.Set(OwnKey::Caption, u"Zwei\nZeilen"_s);
    own.Set(OwnKey::Date, u"2024-01-31T13:05:09.250"_s);
    own.Set(OwnKey::Author, u"Anna"_s);
    own.Set(OwnKey::Rating, 5);
    own.Set(OwnKey::Tagged, 1);
    own.Set(OwnKey::Notes, u"notes"_s);
    own.Set(OwnKey::Keywords, QStringList{u"a, b"_s, u"c"_s});
    own.Set(OwnKey::Categories, IMetadataNames::JoinPath({u"Trips: 2024"_s, u"Bern, Thun"_s}));
    own.Set(OwnKey::Edited, 1);
    own.Set(OwnKey::DevelopSettingsUsed, 1);
    own.Set(OwnKey::Label, u"Red"_s);
    own.Set(OwnKey::Collections, u"Best"_s);
    own.Set(OwnKey::Snapshots, QStringList{u"<s>1</s>"_s, u"<s>2</s>"_s});
    own.Set(OwnKey::Regions, u"40,30\n0,0.1,0.2,0.3,0.4,9999,0,1,0,0,0,Anna, the older"_s);
    return own;
}

TEST(FileMetadata, OurOwnMetadataComesBackFromFilesAndSidecars)
{
    const QTemporaryDir folder;
    const OrvMetadata own = MakeOwn();
    for (const QString& format : {u"jpg"_s, u"png"_s, u"tif"_s, u"webp"_s, u"heic"_s}) {
        SCOPED_TRACE(format.toStdString());
        const bool hasSidecar = format == u"heic";
        const QString path = hasSidecar ? folder.filePath(u"a.heic"_s) : SaveSample(folder.path(), format);
        if (hasSidecar) {
            ASSERT_TRUE(orv::ReplaceFile(path, "not a format whose files we change"));
        }
        const auto written = hasSidecar ? WriteSidecar(path, {.own = &own}) : WriteFileMetadata(path, {.own = &own});
        ASSERT_TRUE(written) << written.error().message;

        const auto list = ReadFileMetadata(path);
        ASSERT_TRUE(list);
        const OrvMetadata read = (*list)->GetOwn();
        for (const OrvMetadataItem& item : own) {
            const OrvMetadataItem* found = read.FindItem(item.key);
            ASSERT_TRUE(found) << static_cast<int>(item.key);
            EXPECT_TRUE(found->texts == item.texts) << static_cast<int>(item.key);
        }
    }
}

TEST(FileMetadata, TheSumOfThePixelsStaysWhenTextsAreWritten)
{
    const QTemporaryDir folder;
    const OrvMetadata own = MakeOwn();
    IptcMetadata iptc;
    iptc.Add({IptcKey(2, 90), {u"Bern"_s}});
    const orv::MetaBlock block = MakeExif();
    const ExifMetadata exif = ExifMetadata::Parse(QByteArrayView(block.bytes).toByteArray());
    for (const QString& format : {u"jpg"_s, u"png"_s, u"tif"_s, u"webp"_s}) {
        SCOPED_TRACE(format.toStdString());
        const QString path = SaveSample(folder.path(), format), sum = GetPixelSum(path);
        EXPECT_FALSE(sum.isEmpty());
        const auto written = WriteFileMetadata(path, {.exif = &exif, .iptc = &iptc, .own = &own});
        ASSERT_TRUE(written) << written.error().message;
        EXPECT_EQ(GetPixelSum(path), sum);
    }
}

TEST(FileMetadata, TheSideThatWasChangedLastWins)
{
    const QTemporaryDir folder;
    const QString path = SaveSample(folder.path(), u"jpg"_s);
    const auto city = [&path] { return (*ReadFileMetadata(path))->GetIptc().FindItem(IptcKey(2, 90))->GetText(); };
    const auto write = [&path](const QString& text) {
        IptcMetadata iptc;
        iptc.Add({IptcKey(2, 90), {text}});
        iptc.Add({IptcKey(99, 2), {u"terms"_s}}); // exists in XMP only, so there is a packet
        return WriteFileMetadata(path, {.iptc = &iptc});
    };
    ASSERT_TRUE(write(u"Bern"_s));
    EXPECT_EQ(city(), u"Bern"_s);

    // A program that changes the packet alone.
    ASSERT_TRUE(RewriteFileMetadata(path, [](const CMetadataList& list, const NativeMetadata&) {
        auto changed = std::make_shared<CMetadataList>(list);
        auto packet = XmpPacket::Parse(list.FindItem(MetadataKind::Xmp)->Bytes());
        packet->SetText(XmpPacket::Photoshop, "City", u"Thun"_s);
        changed->Add(std::make_shared<CXmpMetadataItem>(packet->Serialize(), CXmpMetadataItem::Rank::Oldest));
        return changed;
    }));
    EXPECT_EQ(city(), u"Thun"_s);
    ASSERT_TRUE(write(u"Biel"_s));
    EXPECT_EQ(city(), u"Biel"_s);
}

TEST(FileMetadata, ContactInOneTextStaysAsTheAddressWhenFieldsCome)
{
    constexpr uint32_t Address = IptcKey(99, 3), ContactCity = IptcKey(99, 4);
    const QTemporaryDir folder;
    const QString path = SaveSample(folder.path(), u"jpg"_s);
    const auto leave = [&path](const QString& contact) {
        return RewriteFileMetadata(path, [&contact](auto&, auto&) {
            XmpPacket packet;
            packet.SetText(XmpPacket::IptcCore, "CreatorContactInfo", contact);
            auto list = std::make_shared<CMetadataList>();
            list->Add(std::make_shared<CXmpMetadataItem>(packet.Serialize(), CXmpMetadataItem::Rank::Oldest));
            return list;
        });
    };
    ASSERT_TRUE(leave(u"Anna, Harbour Road 1"_s));
    const auto text = [&path](uint32_t key) {
        const IptcMetadata iptc = (*ReadFileMetadata(path))->GetIptc();
        const IptcItem* const item = iptc.FindItem(key);
        return item ? item->GetText() : QString();
    };
    EXPECT_EQ(text(Address), u"Anna, Harbour Road 1"_s);

    IptcMetadata changes;
    changes.Add({ContactCity, {u"Bern"_s}});
    ASSERT_TRUE(WriteFileMetadata(path, {.iptc = &changes}));
    EXPECT_EQ(text(ContactCity), u"Bern"_s);
    EXPECT_EQ(text(Address), u"Anna, Harbour Road 1"_s);

    ASSERT_TRUE(leave({})); // an empty one has no room for them either
    ASSERT_TRUE(WriteFileMetadata(path, {.iptc = &changes}));
    EXPECT_EQ(text(ContactCity), u"Bern"_s);

    ASSERT_TRUE(leave(u"Anna, Harbour Road 1"_s));
    ASSERT_TRUE(RemoveFileMetadata(path, RemoveIptc));
    EXPECT_EQ(text(Address), QString()) << "who removes it doesn't want to be found by it";
}

constexpr uint32_t City = IptcKey(2, 90), Keywords = IptcKey(2, 25), Title = IptcKey(2, 5);

// Two programs have written about a picture, each in its own place and without a word about the other.
std::shared_ptr<CMetadataList> MakeDifferingTexts()
{
    IptcMetadata iptc;
    iptc.Add({Keywords, {u"harbour"_s}});
    iptc.Add({City, {u"Bern"_s}});
    XmpPacket packet;
    packet.SetTexts(XmpPacket::DublinCore, "subject", {u"boats"_s, u"masts"_s}, XmpPacket::ListKind::Unordered);
    packet.SetText(XmpPacket::Photoshop, "City", u"Thun"_s);
    auto list = std::make_shared<CMetadataList>();
    list->Add(std::make_shared<CMetadataItem>(MetadataKind::Iptc, iptc.MergeInto({})));
    list->Add(std::make_shared<CXmpMetadataItem>(packet.Serialize(), CXmpMetadataItem::Rank::Oldest));
    return list;
}

TEST(FileMetadata, TextsThatDifferStayUntilTheirFieldIsChanged)
{
    const QTemporaryDir folder;
    for (const QString& format : {u"jpg"_s, u"tif"_s}) {
        SCOPED_TRACE(format.toStdString());
        const QString path = SaveSample(folder.path(), format);
        ASSERT_TRUE(RewriteFileMetadata(path, [](auto&, auto&) { return MakeDifferingTexts(); }));
        IptcMetadata changes;
        changes.Add({City, {u"Biel"_s}});
        changes.Add({Title, {u"Evening"_s}});
        ASSERT_TRUE(WriteFileMetadata(path, {.iptc = &changes}));

        const auto list = *ReadFileMetadata(path);
        EXPECT_EQ(list->GetIptc().FindItem(Keywords)->texts, QStringList{u"harbour"_s}) << "who wins stays the same";
        const IptcMetadata datasets = IptcMetadata::Parse(list->FindItem(MetadataKind::Iptc)->Bytes());
        const auto packet = XmpPacket::Parse(list->FindItem(MetadataKind::Xmp)->Bytes());
        EXPECT_EQ(datasets.FindItem(Keywords)->texts, QStringList{u"harbour"_s});
        EXPECT_EQ(packet->GetTexts(XmpPacket::DublinCore, "subject"), QStringList({u"boats"_s, u"masts"_s}));
        EXPECT_EQ(datasets.FindItem(City)->GetText(), u"Biel"_s);
        EXPECT_EQ(packet->GetText(XmpPacket::Photoshop, "City"), u"Biel"_s);
        EXPECT_EQ(packet->GetText(XmpPacket::DublinCore, "title"), u"Evening"_s);

        changes.Add({Keywords, {u"masts"_s, u"night"_s}});
        ASSERT_TRUE(WriteFileMetadata(path, {.iptc = &changes}));
        const auto later = *ReadFileMetadata(path);
        EXPECT_EQ(later->GetIptc().FindItem(Keywords)->texts, QStringList({u"masts"_s, u"night"_s}));
        EXPECT_EQ(
            XmpPacket::Parse(later->FindItem(MetadataKind::Xmp)->Bytes())->GetTexts(XmpPacket::DublinCore, "subject"),
            QStringList({u"masts"_s, u"night"_s, u"boats"_s}));
    }
}

TEST(FileMetadata, ANewSidecarHidesNothingOfItsFile)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.dng"_s), phone = folder.filePath(u"a.heic"_s);
    ASSERT_TRUE(
        RewriteFileMetadata(SaveSample(folder.path(), u"tif"_s), [](auto&, auto&) { return MakeDifferingTexts(); }));
    ASSERT_TRUE(QFile::rename(folder.filePath(u"sample.tif"_s), path));
    OrvMetadata own;
    own.Set(OwnKey::Rating, 3);
    ASSERT_TRUE(WriteSidecar(path, {.own = &own}));
    const auto list = *ReadFileMetadata(path);
    EXPECT_EQ(list->GetOwn().FindItem(OwnKey::Rating)->GetText(), u"3"_s);
    EXPECT_EQ(list->GetIptc().FindItem(Keywords)->texts, QStringList{u"harbour"_s});
    EXPECT_EQ(list->GetIptc().FindItem(City)->GetText(), u"Bern"_s);

    const auto decoded = MakeDifferingTexts();
    decoded->RemoveKind(MetadataKind::Iptc);
    ASSERT_TRUE(WriteSidecar(phone, {.own = &own}));
    AddSidecar(*decoded, phone);
    EXPECT_EQ(decoded->GetOwn().FindItem(OwnKey::Rating)->GetText(), u"3"_s);
    EXPECT_EQ(decoded->GetIptc().FindItem(City)->GetText(), u"Thun"_s);
}

TEST(FileMetadata, WhatWasDeletedBesideAFileStaysDeleted)
{
    const QTemporaryDir folder;
    const QString camera = folder.filePath(u"a.dng"_s), phone = folder.filePath(u"a.heic"_s);
    ASSERT_TRUE(
        RewriteFileMetadata(SaveSample(folder.path(), u"tif"_s), [](auto&, auto&) { return MakeDifferingTexts(); }));
    ASSERT_TRUE(QFile::rename(folder.filePath(u"sample.tif"_s), camera));
    ASSERT_TRUE(orv::ReplaceFile(phone, "what only a decoder knows"));
    SetMetadataDecoder([](const QString&) { return MakeDifferingTexts(); });
    IptcMetadata changes;
    changes.Add({Keywords, {}});
    for (const QString& path : {camera, phone}) {
        ASSERT_TRUE(WriteSidecar(path, {.iptc = &changes}));
        const auto list = path == camera ? *ReadFileMetadata(path) : MakeDifferingTexts();
        if (path == phone)
            AddSidecar(*list, path);
        EXPECT_EQ(list->GetIptc().FindItem(Keywords), nullptr);
        EXPECT_EQ(list->GetIptc().FindItem(City)->GetText(), u"Bern"_s);
    }
    changes.Add({City, {}}); // nothing remains, and that must be said
    ASSERT_TRUE(WriteSidecar(phone, {.iptc = &changes}));
    const auto list = MakeDifferingTexts();
    AddSidecar(*list, phone);
    EXPECT_TRUE(list->GetIptc().IsEmpty());
    SetMetadataDecoder(nullptr);
}

TEST(FileMetadata, CreatorsInOneTextAreSeveralBesideACameraFile)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.dng"_s);
    ASSERT_TRUE(orv::CopyFile(SaveSample(folder.path(), u"tif"_s), path));
    ExifMetadata changes;
    changes.Add(ExifMetadataItem::Text(315, u"Smith, Anna; Bert"_s));
    ASSERT_TRUE(WriteSidecar(path, {.exif = &changes}));
    const auto list = *ReadFileMetadata(path);
    EXPECT_EQ(list->GetIptc().FindItem(IptcKey(2, 80))->texts, QStringList({u"Smith, Anna"_s, u"Bert"_s}));
    EXPECT_EQ(list->GetExif().GetText(315), u"Smith, Anna; Bert"_s);
}

TEST(FileMetadata, CameraFilesOfOneNameKeepTheirTexts)
{
    const QTemporaryDir folder;
    const QString sample = SaveSample(folder.path(), u"tif"_s), one = folder.filePath(u"a.dng"_s),
                  other = folder.filePath(u"a.nef"_s);
    ASSERT_TRUE(orv::CopyFile(sample, one));
    ASSERT_TRUE(RewriteFileMetadata(sample, [](auto&, auto&) { return MakeDifferingTexts(); }));
    ASSERT_TRUE(orv::RenameFile(sample, other));
    const auto cityOf = [](const QString& path) {
        const IptcMetadata iptc = (*ReadFileMetadata(path))->GetIptc();
        return iptc.FindItem(City) ? iptc.FindItem(City)->GetText() : QString();
    };
    IptcMetadata changes;
    changes.Add({City, {u"Biel"_s}});
    ASSERT_TRUE(WriteSidecar(one, {.iptc = &changes}));
    EXPECT_EQ(cityOf(one), u"Biel"_s);
    EXPECT_EQ(cityOf(other), u"Bern"_s);
    changes.Add({City, {u"Thun"_s}});
    ASSERT_TRUE(WriteSidecar(other, {.iptc = &changes}));
    EXPECT_EQ(cityOf(one), u"Biel"_s);
    EXPECT_EQ(cityOf(other), u"Thun"_s);
    ASSERT_TRUE(orv::CopyFile(one + u".xmp"_s, folder.filePath(u"a.xmp"_s))); // by another program
    EXPECT_EQ(cityOf(other), u"Thun"_s);
}

TEST(FileMetadata, WhatOthersWroteOutsideTheUsualPlacesStays)
{
    const QTemporaryDir folder;
    IptcMetadata changes;
    changes.Add({City, {u"Bern"_s}});
    changes.Add({IptcKey(99, 2), {u"terms"_s}}); // exists in XMP only, so there is a packet

    // Two packets in one JPEG file.
    QByteArray packets;
    for (const QString& text : {u"first"_s, u"second"_s}) {
        XmpPacket packet;
        packet.SetText(XmpPacket::Photoshop, "Headline", text);
        const QByteArray payload = "http://ns.adobe.com/xap/1.0/" + QByteArray(1, '\0') + packet.Serialize();
        const qsizetype size = payload.size() + 2;
        packets += QByteArray("\xFF\xE1") + char(size >> 8) + char(size) + payload;
    }
    const QString photo = folder.filePath(u"a.jpg"_s);
    ASSERT_TRUE(orv::ReplaceFile(photo, MakeSample(u"jpg"_s).insert(2, packets)));
    ASSERT_TRUE(WriteFileMetadata(photo, {.iptc = &changes}));
    EXPECT_EQ((*ReadFileMetadata(photo))->GetIptc().FindItem(IptcKey(2, 105))->GetText(), u"first"_s);
    EXPECT_TRUE(orv::ReadWholeFile(photo)->contains("second"));

    // A title in several languages.
    const QString sidecar = folder.filePath(u"b.xmp"_s);
    ASSERT_TRUE(orv::ReplaceFile(sidecar,
        R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
        <rdf:Description xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title><rdf:Alt><rdf:li xml:lang="x-default">Quay
        </rdf:li><rdf:li xml:lang="de-DE">Kai</rdf:li></rdf:Alt></dc:title></rdf:Description></rdf:RDF></x:xmpmeta>)"));
    IptcMetadata harbour;
    harbour.Add({Title, {u"Harbour"_s}});
    ASSERT_TRUE(WriteSidecar(folder.filePath(u"b.crw"_s), {.iptc = &harbour}));
    EXPECT_TRUE(orv::ReadWholeFile(sidecar)->contains("Harbour"));
    EXPECT_TRUE(orv::ReadWholeFile(sidecar)->contains("Kai"));

    // A program that knows only one of the places in a TIFF file.
    const QString scan = SaveSample(folder.path(), u"tif"_s);
    ASSERT_TRUE(WriteFileMetadata(scan, {.iptc = &changes}));
    QByteArray bytes = *orv::ReadWholeFile(scan);
    const QByteArray city("\x1C\x02\x5A\0\4", 5);
    ASSERT_EQ(bytes.count(city + "Bern"), 1);
    ASSERT_TRUE(orv::ReplaceFile(scan, bytes.replace(city + "Bern", city + "Thun")));
    EXPECT_EQ((*ReadFileMetadata(scan))->GetIptc().FindItem(City)->GetText(), u"Thun"_s);

    // A description that is too long for the blocks that are edited.
    static constexpr uint16_t DescriptionTag = 270;
    const auto describe = [](const QByteArray& file, const std::vector<orv::ExifEdit>& edits) {
        std::vector<uint8_t> block(file.begin(), file.end());
        std::vector<orv::ExifEdit> entries;
        uint32_t makerId = 0;
        EXPECT_TRUE(orv::EditExifBlock(block, edits) && orv::ReadExifEntries(block, entries, makerId));
        const auto found = std::ranges::find(entries, DescriptionTag, &orv::ExifEdit::tag);
        return std::pair(QByteArrayView(block).toByteArray(), found == entries.end() ? 0 : found->bytes.size());
    };
    ASSERT_TRUE(orv::ReplaceFile(scan,
        describe(MakeSample(u"tif"_s), {{0, DescriptionTag, 2, 70'000, std::vector<uint8_t>(70'000, 'a')}}).first));
    const orv::MetaBlock block = MakeExif();
    const ExifMetadata exif = ExifMetadata::Parse(QByteArrayView(block.bytes).toByteArray());
    ASSERT_TRUE(WriteFileMetadata(scan, {.exif = &exif}));
    EXPECT_EQ(describe(*orv::ReadWholeFile(scan), {}).second, 70'000);

    // Russian in Windows-1251, as many older programs wrote it. A letter that needs an encoding turns all into UTF-8.
    const QByteArray foreign = QByteArray("\x1C\x02\x69\0\3\xEC\xE8\xF0", 8);
    EXPECT_TRUE(changes.MergeInto(foreign).contains(foreign));
    changes.Add({City, {u"Zürich"_s}});
    EXPECT_EQ(IptcMetadata::Parse(changes.MergeInto(foreign)).FindItem(City)->GetText(), u"Zürich"_s);
}

// Datasets among numbered resources.
QByteArray MakeResources(const QByteArray& datasets)
{
    return QByteArray::fromHex("3842494d040400000000") + char(datasets.size() >> 8) + char(datasets.size()) + datasets
        + QByteArray(datasets.size() % 2, '\0');
}

TEST(FileMetadata, DatasetsThatAConverterHasCutAreWholeInTheirCopy)
{
    IptcMetadata texts, changes;
    texts.Add({Title, {u"Old"_s}});
    texts.Add({City, {u"Ulm"_s}});
    changes.Add({Title, {u"New"_s}});
    const QByteArray datasets = texts.MergeInto({}), resources = MakeResources(datasets);
    const auto edit = [](uint16_t tag, const QByteArray& bytes) {
        return orv::ExifEdit{0, tag, 1, uint32_t(bytes.size()), {bytes.begin(), bytes.end()}};
    };
    const QByteArray sample = MakeSample(u"tif"_s);
    std::vector<uint8_t> file(sample.begin(), sample.end());
    ASSERT_TRUE(
        orv::EditExifBlock(file, {edit(33723, datasets.first(datasets.size() / 4 + 1)), edit(34377, resources)}));
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.tif"_s);
    ASSERT_TRUE(orv::ReplaceFile(path, QByteArrayView(file).toByteArray()));
    ASSERT_TRUE(WriteFileMetadata(path, {.iptc = &changes}));
    const IptcMetadata written = (*ReadFileMetadata(path))->GetIptc();
    EXPECT_EQ(written.FindItem(Title)->GetText(), u"New"_s);
    ASSERT_TRUE(written.FindItem(City));
    EXPECT_EQ(written.FindItem(City)->GetText(), u"Ulm"_s);
}

TEST(FileMetadata, WhatConvertersWriteAsDigitsIntoPngFilesIsSaidOnce)
{
    const auto chunk = [](const QByteArray& data) {
        QByteArray size(4, '\0');
        qToBigEndian(uint32_t(data.size()), size.data());
        return size + "tEXt" + data + QByteArray(4, '\0');
    };
    const auto profile = [&](const QByteArray& name, const QByteArray& bytes) {
        return chunk("Raw profile type " + name + '\0' + '\n' + name + "\n  " + QByteArray::number(bytes.size()) + '\n'
            + bytes.toHex() + '\n');
    };
    const auto packet = [](const QString& title, const QString& headline) {
        XmpPacket made;
        made.SetStandardLanguage(XmpPacket::DublinCore, "title", title);
        if (!headline.isEmpty())
            made.SetText(XmpPacket::Photoshop, "Headline", headline);
        return made.Serialize();
    };
    IptcMetadata texts, changes;
    texts.Add({Title, {u"Old"_s}});
    texts.Add({City, {u"Ulm"_s}});
    changes.Add({Title, {u"New"_s}});
    const QByteArray datasets = texts.MergeInto({}), resources = MakeResources(datasets);
    const QByteArray all = profile("xmp", packet(u"Old"_s, u"Lake"_s)),
                     changed = chunk("XML:com.adobe.xmp" + QByteArray(1, '\0') + packet(u"Mine"_s, {})); // by others
    const std::tuple<const char*, QByteArray, QString> cases[] = {
        {"a packet", all, u"Old"_s},
        {"a packet as JPEG files have it",
            profile("APP1", "http://ns.adobe.com/xap/1.0/" + QByteArray(1, '\0') + packet(u"Old"_s, u"Lake"_s)),
            u"Old"_s},
        {"beside a newer one with less in it", all + changed + profile("iptc", datasets), u"Mine"_s},
        {"beside one with other names for its namespaces",
            profile("xmp", packet(u"Old"_s, u"Lake"_s).replace("dc:", "old:").replace("xmlns:dc", "xmlns:old"))
                + changed,
            u"Mine"_s},
        {"with datasets", all + profile("8bim", resources) + profile("iptc", datasets), u"Old"_s},
        {"in resources alone", all + profile("iptc", resources), u"Old"_s},
    };
    const QTemporaryDir folder;
    for (const auto& [name, chunks, title] : cases) {
        SCOPED_TRACE(name);
        const QString path = folder.filePath(u"a.png"_s);
        ASSERT_TRUE(orv::ReplaceFile(path, MakeSample(u"png"_s).insert(33, chunks))); // behind the header
        const bool hasDatasets = chunks.contains("type iptc");
        const auto read = [&path](uint32_t key, unsigned kinds = ~0U) {
            const IptcMetadata iptc = (*ReadFileMetadata(path, kinds))->GetIptc();
            return iptc.FindItem(key) ? iptc.FindItem(key)->GetText() : QString();
        };
        for (const QString& expected : {title, u"New"_s}) {
            EXPECT_EQ(read(Title), expected);
            EXPECT_EQ(read(IptcKey(2, 105)), u"Lake"_s);
            EXPECT_EQ(read(City), hasDatasets ? u"Ulm"_s : QString());
            ASSERT_TRUE(WriteFileMetadata(path, {.iptc = &changes}));
        }
        const QByteArray written = *orv::ReadWholeFile(path);
        EXPECT_EQ(written.count("XML:com.adobe.xmp"), 1);
        EXPECT_FALSE(written.contains("Raw profile type xmp"));
        EXPECT_EQ(written.count("Raw profile type"), chunks.count("Raw profile type") - 1);
        EXPECT_EQ(read(Title, 1U << orv::kIptc), hasDatasets ? u"New"_s : QString());
        ASSERT_TRUE(RemoveFileMetadata(path, RemoveIptc));
        EXPECT_TRUE((*ReadFileMetadata(path))->GetIptc().IsEmpty());
        EXPECT_FALSE(orv::ReadWholeFile(path)->contains("Raw profile type"));
    }
}

TEST(FileMetadata, ALongPacketIsNoSecretForThoseWhoReadItsFirstPart)
{
    const QTemporaryDir folder;
    const QString path = SaveSample(folder.path(), u"jpg"_s);
    const auto title = [&path] { return (*ReadFileMetadata(path))->GetIptc().FindItem(Title)->GetText(); };
    const auto rate = [&path](int stars) {
        OrvMetadata own;
        own.Set(OwnKey::Rating, stars);
        return bool(WriteFileMetadata(path, {.own = &own}));
    };
    const auto dropExtension = [&path](int count) { // as programs do that copy only the packet
        QByteArray bytes = *orv::ReadWholeFile(path);
        for (; count > 0; --count) {
            const qsizetype name = bytes.indexOf("http://ns.adobe.com/xmp/extension/");
            ASSERT_GT(name, 0);
            bytes.remove(name - 4, 2 + (uint8_t(bytes[name - 2]) << 8 | uint8_t(bytes[name - 1])));
        }
        ASSERT_TRUE(orv::ReplaceFile(path, bytes));
    };
    ASSERT_TRUE(RewriteFileMetadata(path, [](auto&, auto&) {
        XmpPacket packet;
        packet.SetText(XmpPacket::DublinCore, "title", u"Quay"_s);
        packet.SetText(XmpPacket::Photoshop, "History", QString(70'000, u'a'));
        packet.SetTexts(
            XmpPacket::Photoshop, "Ancestors", {QString(70'000, u'b'), u"c"_s}, XmpPacket::ListKind::Unordered);
        auto list = std::make_shared<CMetadataList>();
        list->Add(std::make_shared<CXmpMetadataItem>(packet.Serialize(), CXmpMetadataItem::Rank::Oldest));
        return list;
    }));
    ASSERT_TRUE(rate(3));
    const auto packet = XmpPacket::Parse((*ReadFileMetadata(path))->FindItem(MetadataKind::Xmp)->Bytes());
    EXPECT_EQ(packet->GetText(XmpPacket::Photoshop, "History").size(), 70'000);
    EXPECT_EQ(packet->GetTexts(XmpPacket::Photoshop, "Ancestors").size(), 2);

    const QByteArray whole = *orv::ReadWholeFile(path);
    dropExtension(1);
    const QByteArray cut = *orv::ReadWholeFile(path);
    const QByteArray piece = cut.sliced(cut.lastIndexOf("http://ns.adobe.com/xmp/extension/"), 10'000);
    ASSERT_TRUE(rate(4));
    EXPECT_EQ(title(), u"Quay"_s);
    EXPECT_TRUE(orv::ReadWholeFile(path)->contains(piece)) << "what can't be read stays";
    ASSERT_TRUE(RewriteFileMetadata(path, [](auto&, auto&) { // the texts of an edited copy
        XmpPacket packet;
        packet.SetText(XmpPacket::DublinCore, "title", u"Pier"_s);
        auto list = std::make_shared<CMetadataList>();
        list->Add(std::make_shared<CXmpMetadataItem>(packet.Serialize(), CXmpMetadataItem::Rank::Oldest));
        return list;
    }));
    EXPECT_TRUE(orv::ReadWholeFile(path)->contains(R"(HasExtendedXMP=")" + piece.sliced(35, 32))) << "and is named";
    ASSERT_TRUE(orv::ReplaceFile(path, whole));
    dropExtension(3);
    EXPECT_EQ(title(), u"Quay"_s);
    ASSERT_TRUE(rate(4));
    EXPECT_EQ(title(), u"Quay"_s);

    // What can't be taken apart, as another program wrote it into a picture that is converted.
    const QByteArray strange
        = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><r:RDF xmlns:dc="http://purl.org/dc/elements/1.1/")"
          R"( xmlns:r="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><r:Description dc:source=")"
        + QByteArray(70'000, 'a') + R"("/></r:RDF></x:xmpmeta>)";
    const QByteArray room = R"(<?xpacket begin="" id="W5M0MpCehiHzreSzNTczkc9d"?>   <?xpacket end="w"?>)";
    const QByteArray damaged = strange.first(1000);
    for (const QByteArray& packet : {strange, damaged, room, QByteArray(300, '\0')}) {
        ASSERT_TRUE(RewriteFileMetadata(path, [&packet](auto&, auto&) {
            auto list = std::make_shared<CMetadataList>();
            list->Add(std::make_shared<CXmpMetadataItem>(packet, CXmpMetadataItem::Rank::Oldest));
            return list;
        }));
        EXPECT_EQ((*ReadFileMetadata(path))->FindItem(MetadataKind::Xmp)->Bytes(), packet);
        EXPECT_EQ(bool(RemoveFileMetadata(path, RemoveIptc)), packet != damaged) << "its texts would still be there";
        EXPECT_EQ(rate(4), packet != damaged);
    }
}

TEST(FileMetadata, AnExtensionIsReadWhereverItsNamespacesAreDeclared)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.jpg"_s);
    const QByteArray digest(32, 'A'), depth(70'000, 'd');
    const QByteArray headline = R"( xmlns:p="http://ns.adobe.com/photoshop/1.0/")",
                     camera = R"( xmlns:c='http://ns.example.com/camera/')";
    struct {
        QByteArray inStandard, aroundExtension, inExtension;
    } const cases[] = {{{}, headline + camera, {}}, {headline + camera, {}, {}}, {camera, headline, {}},
        {R"( xmlns:p="http://ns.example.com/other/")", headline, camera}};
    for (const auto& [inStandard, aroundExtension, inExtension] : cases) {
        const auto wrap = [](const QByteArray& around, const QByteArray& description) {
            return R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF)" + around
                + R"( xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about="")"
                + description + "/></rdf:RDF></x:xmpmeta>";
        };
        const QByteArray standard = wrap({},
            inStandard + R"( xmlns:n="http://ns.adobe.com/xmp/note/" n:HasExtendedXMP=")" + digest
                + R"(" xmlns:dc="http://purl.org/dc/elements/1.1/" dc:title="Quay")");
        const QByteArray extension
            = wrap(aroundExtension, inExtension + R"( p:Headline="Boats" c:Depth=")" + depth + '"');
        QByteArray segments;
        const auto add = [&segments](const QByteArray& payload) {
            const qsizetype size = payload.size() + 2;
            segments += QByteArray("\xFF\xE1") + char(size >> 8) + char(size) + payload;
        };
        add("http://ns.adobe.com/xap/1.0/" + QByteArray(1, '\0') + standard);
        for (qsizetype at = 0; at < extension.size(); at += 60'000) {
            QByteArray places(8, '\0');
            qToBigEndian(quint32(extension.size()), places.data());
            qToBigEndian(quint32(at), places.data() + 4);
            add("http://ns.adobe.com/xmp/extension/" + QByteArray(1, '\0') + digest + places
                + extension.mid(at, 60'000));
        }
        ASSERT_TRUE(orv::ReplaceFile(path, MakeSample(u"jpg"_s).insert(2, segments)));

        OrvMetadata own;
        own.Set(OwnKey::Rating, 4);
        for (const bool isRated : {false, true}) {
            ASSERT_TRUE(!isRated || WriteFileMetadata(path, {.own = &own}));
            const auto list = *ReadFileMetadata(path);
            EXPECT_EQ(list->GetIptc().FindItem(Title)->GetText(), u"Quay"_s);
            EXPECT_EQ(list->GetIptc().FindItem(IptcKey(2, 105))->GetText(), u"Boats"_s);
            const auto packet = XmpPacket::Parse(list->FindItem(MetadataKind::Xmp)->Bytes());
            EXPECT_EQ(packet->GetText("http://ns.example.com/camera/", "Depth").size(), depth.size());
        }
    }
}

TEST(FileMetadata, OldTextsAreReadInThePersonsLanguage)
{
    struct {
        const char *locale, *text, *read;
    } const cases[] = {
        {"C.UTF-8", "Jos\xE9", "José"},
        {"C.UTF-8",
            "\xC5\x81\xC3\xB3"
            "d\xC5",
            "Łód"}, // UTF-8 that was cut
        {"sl_SI.UTF-8", "\xC8rni vrh", "Črni vrh"},
        {"sr_RS@latin", "\x8Eu\xE6", "Žuć"},
        {"lt_LT.UTF-8", "Kur\xF0i\xF8", "Kuršių"},
        {"ru_RU.UTF-8", "\xCC\xEE\xF1\xEA\xE2\xE0", "Москва"},
        {"ja_JP.UTF-8", "\x95x\x8Em\x8ER", "富士山"},
        {"ja_JP.UTF-8", "Jos\xE9", "José"},
        {"ko_KR.UTF-8", "\x8C\x63\\\xB9\xE6", "똠\\방"},
    };
    const QByteArray before = qgetenv("LC_ALL");
    for (const auto& [locale, text, read] : cases) {
        qputenv("LC_ALL", locale);
        const QByteArray dataset = QByteArray("\x1C\x02\x69\0", 4) + char(strlen(text)) + text;
        const IptcMetadata found = IptcMetadata::Parse(dataset);
        ASSERT_TRUE(found.FindItem(IptcKey(2, 105)));
        EXPECT_EQ(found.FindItem(IptcKey(2, 105))->GetText(), QString::fromUtf8(read));
    }
    before.isNull() ? qunsetenv("LC_ALL") : qputenv("LC_ALL", before);
}

TEST(FileMetadata, WhatWasSpokenStaysInsideItsPicture)
{
    const QTemporaryDir folder;
    const QString path = SaveSample(folder.path(), u"jpg"_s);
    const QByteArray before = orv::ReadWholeFile(path).value();
    const auto speak = [&](const QByteArray& sound) {
        return RewriteFileMetadata(path, [&](const CMetadataList& list, const NativeMetadata&) {
            auto changed = std::make_shared<CMetadataList>(list);
            changed->Add(std::make_shared<CMetadataItem>(MetadataKind::Audio, sound));
            return changed;
        });
    };
    const auto heard = [&] {
        const auto item = ReadFileMetadata(path).value()->FindItem(MetadataKind::Audio);
        return item ? item->Bytes() : QByteArray();
    };
    QByteArray sound = "RIFF____WAVE" + QByteArray(150'000, 'a'); // more than two segments
    sound[sound.size() - 1] = 'z';
    ASSERT_TRUE(speak("RIFF____WAVE first"));
    ASSERT_TRUE(speak(sound));
    EXPECT_EQ(heard(), sound);
    OrvMetadata own;
    own.Set(OwnKey::Rating, 4);
    ASSERT_TRUE(WriteFileMetadata(path, {.own = &own}));
    EXPECT_EQ(heard(), sound);
    ASSERT_TRUE(RemoveFileMetadata(path, RemoveOwn));
    ASSERT_TRUE(speak({}));
    EXPECT_EQ(orv::ReadWholeFile(path).value().right(500), before.right(500));
    EXPECT_FALSE(orv::ReadWholeFile(path).value().contains("FPXR"));
}

TEST(FileMetadata, AFaceThatOnlyAnotherProgramNamesKeepsItsName)
{
    XmpPacket packet;
    const auto write = [&](OwnKey key, const QString& name) {
        OrvMetadata own;
        own.Set(key, u"300,200\n0,0.4,0.4,0.2,0.2,9999,0,-1,0,0,0,"_s + name);
        orv::SetInXmp(packet, own);
        return packet.GetText(XmpPacket::FaceRegions, "Regions/mwg-rs:RegionList[1]/mwg-rs:Name");
    };
    ASSERT_EQ(write(OwnKey::ForeignRegions, u"Mia"_s), u"Mia"_s);
    EXPECT_EQ(write(OwnKey::ForeignRegions, {}), u"Mia"_s) << "may be newer than what is known here";
    write(OwnKey::Regions, {});
    ASSERT_EQ(write(OwnKey::ForeignRegions, u"Berta"_s), u"Berta"_s);
    EXPECT_EQ(write(OwnKey::ForeignRegions, {}), u"Berta"_s) << "nobody has a name for it here";
    EXPECT_EQ(write(OwnKey::ForeignRegions, u"Anna"_s), u"Anna"_s);
    write(OwnKey::Regions, u"Anna"_s);
    EXPECT_EQ(write(OwnKey::ForeignRegions, {}), QString()) << "the name was ours, and was taken away";
}

TEST(FileMetadata, WhatOthersMarkedInACameraFileMovesThoughTheyLeaveOutAFewRows)
{
    OrvMetadata faces;
    faces.Set(OwnKey::ForeignRegions, u"6000,4000\n0,0.5,0.5,0.1,0.2,9999,0,-1,0,0,0,Anna"_s);
    const auto list = BuildMetadataList(nullptr, {.own = &faces});
    const auto toHalf = [](FaceRegion& region) { return region.x = 0, region.width *= 2, true; };
    MoveRegions(*list, {6024, 4024}, {3012, 4024}, toHalf);
    const QString moved = list->GetOwn().FindItem(OwnKey::ForeignRegions)->GetText();
    EXPECT_TRUE(moved.startsWith(u"3012,4024\n0,0,0.5,0.2,0.2,")) << moved.toStdString();
}

TEST(FileMetadata, LeavesAloneWhatItCannotReadOrWrite)
{
    const QTemporaryDir folder;
    OrvMetadata own;
    own.Set(OwnKey::Rating, 3);

    const QString picture = SaveSample(folder.path(), u"jpg"_s);
    ASSERT_TRUE(orv::SetReadOnly(folder.path(), true));
    if (::geteuid() != 0) { // the administrator may write everywhere
        EXPECT_FALSE(WriteFileMetadata(picture, {.own = &own}));
    }
    ASSERT_TRUE(orv::SetReadOnly(folder.path(), false));

    const QString camera = folder.filePath(u"IMG_1.CR2"_s), sidecar = folder.filePath(u"IMG_1.xmp"_s);
    ASSERT_TRUE(orv::ReplaceFile(sidecar, "<x:xmpmeta><cut off"));
    EXPECT_FALSE(WriteSidecar(camera, {.own = &own}));
    EXPECT_EQ(orv::ReadWholeFile(sidecar).value(), "<x:xmpmeta><cut off");

    ASSERT_TRUE(orv::DeleteFile(sidecar));
    ASSERT_TRUE(WriteSidecar(camera, {.own = &own}));
    EXPECT_TRUE(orv::FileExists(sidecar));
    own.Set(OwnKey::Rating, QStringList());
    ASSERT_TRUE(WriteSidecar(camera, {.own = &own})); // nothing remains
    EXPECT_FALSE(orv::FileExists(sidecar));
}

} // namespace
