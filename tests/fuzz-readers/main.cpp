// Takes made-up files for all that comes from outside but pictures, which `tests/fuzz/run` tries. READER names one.
#include "Common/Archives/CZipReader.h"
#include "Common/Archives/CZipWriter.h"
#include "Common/Catalog/Convert/ImageDatabaseReader.h"
#include "Common/Catalog/Records/ExchangeDocument.h"
#include "Common/Metadata/ExifMetadata.h"
#include "Common/Metadata/IptcMetadata.h"
#include "Common/Metadata/XmpPacket.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Develop/CDevelopProcessor.h"
#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/Platform/Files.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/Utils/CachedRecordFile.h"
#include "Common/Utils/MappedRecordFile.h"
#include "Common/XBase/XBase.h"
#include "Products/Mirell/DescriptionFiles/DescriptionFile.h"
#include "Products/Mirell/Lightroom/Engine/CLightroomCatalog.h"
#include "Products/Mirell/Lightroom/Tests/LightroomSample.h"
#include "tests/fuzz-readers/Reader.h"
#include "tray/MobileSync/Protocol/CMobileSyncSocketHandler.h"
#include "tray/MobileSync/Protocol/CMobileSyncTaggedDataStructureHandlerFactory.h"
#include "tray/MobileSync/Transfer/CMobileSyncSessionManager.h"

#include <QApplication>
#include <QDir>
#include <QJsonDocument>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QtEndian>

#include <sqlite3.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QString Home()
{
    static const QTemporaryDir s_home(
        QFileInfo(u"/dev/shm"_s).isWritable() ? u"/dev/shm/fuzzXXXXXX"_s : QDir::tempPath() + u"/fuzzXXXXXX"_s);
    return s_home.path();
}

QString Write(const QString& name, const QByteArray& bytes)
{
    const QString path = Home() + u'/' + name;
    QFile file(path);
    if (file.open(QIODevice::WriteOnly))
        file.write(bytes);
    return path;
}

// ---- archives

Samples MakeArchives()
{
    CZipWriter zip;
    zip.Add(u"a/b.txt"_s, "some text");
    zip.Add(u"../c.jpg"_s, QByteArray(3000, 'c'));
    return {zip.ToBytes().value_or(QByteArray())};
}

void ReadArchive(const QByteArray& input)
{
    CZipReader zip;
    if (zip.Open(input, 100))
        for (const CZipReader::Member& member : zip.GetMembers())
            (void)zip.Read(member, 1 << 20);
}

// ---- tables: the three files of one, each behind its length

constexpr std::array TableFiles{".dbf", ".fpt", ".cdx"};

Samples MakeTables()
{
    Samples samples;
    const std::string path = (Home() + u"/Sample"_s).toStdString();
    for (const int rows : {1, 200}) {
        xbase::Code4 engine;
        engine.safety = false;
        xbase::Field4info fields;
        fields.add("NAME", 'C', 30);
        fields.add("NUMBER", 'I');
        fields.add("MEMO", 'X');
        fields.add("ID", 'B', 8, 0, xbase::AutoIncrement);
        xbase::Tag4info tags;
        tags.add("NAME_TAG", "UPPER(NAME)");
        tags.add("ID_TAG", "ID");
        auto table = engine.create(path.c_str(), fields, tags);
        for (int i = 0; table && i < rows; ++i) {
            table->appendStart();
            table->blank();
            table->field("NAME")->assign("name " + std::to_string(i * 37 % 100));
            table->field("NUMBER")->assignLong(i);
            table->field("MEMO")->memoAssign(std::string(static_cast<size_t>(i), 'm'));
            table->append();
        }
        table.reset();
        QByteArray sample;
        for (const char* extension : TableFiles) {
            const QByteArray bytes
                = ReadWholeFile(QString::fromStdString(path) + QLatin1StringView(extension)).value_or(QByteArray());
            QByteArray length(4, '\0');
            qToLittleEndian(static_cast<quint32>(bytes.size()), length.data());
            sample += length + bytes;
        }
        samples.push_back(sample);
    }
    return samples;
}

void ReadTable(const QByteArray& input)
{
    QByteArrayView left(input);
    for (const char* extension : TableFiles) {
        const auto length = left.size() < 4 ? 0 : qFromLittleEndian<quint32>(left.data());
        left = left.sliced(std::min<qsizetype>(4, left.size()));
        const QByteArrayView bytes = left.first(std::min<qsizetype>(length, left.size()));
        left = left.sliced(bytes.size());
        Write(u"Table"_s + QLatin1StringView(extension), bytes.toByteArray());
    }
    xbase::Code4 engine;
    engine.readOnly = true;
    engine.lockAttempts = 1;
    engine.lockDelayMs = 1;
    const auto table = engine.open((Home() + u"/Table"_s).toStdString());
    if (!table)
        return;
    const auto walk = [&] {
        int rows = 0;
        for (int status = table->top(); status == xbase::Done && ++rows < 1000; status = table->skip())
            for (int i = 0; i < table->fieldCount(); ++i)
                (void)table->field(i)->memo();
    };
    table->tagSelect(nullptr);
    walk();
    for (xbase::Tag4* tag = table->tagNext(nullptr); tag; tag = table->tagNext(tag)) {
        table->tagSelect(tag);
        walk();
        table->seek("NAME 1");
    }
}

// ---- other catalogs

Samples MakeExchange()
{
    const std::vector<CXMLTreeNode> tree{
        {.Name = u"Places"_s, .IconID = 1, .children = {{.Name = u"Rome"_s, .NewName = u"Roma"_s}}}};
    const CXMLORVDatabase document{.Version = u"1.20"_s,
        .Keywords = tree,
        .Categories = tree,
        .Collections = tree,
        .Assets = {{.Name = u"a.jpg"_s,
            .Folder = u"<Local\\0A1B2C3D>\\Pictures\\"_s,
            .DBDate = u"2026-01-02 03:04:05"_s,
            .Caption = u"Été & <so on>"_s,
            .Rating = 3,
            .Keywords = {u"Places\\Rome"_s}}},
        .FolderRoots = {{.Name = u"C:"_s, .DiscID = u"0A1B2C3D"_s, .RootType = u"Local"_s}}};
    // Half as long, see ReadExchange.
    const QByteArray text = ToExchangeText(document);
    return {QString(reinterpret_cast<const QChar*>(text.constData()), text.size() / 2).toUtf8()};
}

void ReadExchange(const QByteArray& input)
{
    // As UTF-8 it is half as long, and each change is one of a letter.
    const QString text = QString::fromUtf8(input);
    if (const auto document
        = ParseExchangeText(QByteArray(reinterpret_cast<const char*>(text.utf16()), text.size() * 2)))
        (void)ToExchangeText(*document);
    (void)ParseExchangeText(input);
}

Samples MakeImageDatabases()
{
    // Two folders, the second with a picture; the shape is that of ImageDatabaseReader.cpp.
    const auto folder = [](int32_t item, int32_t child, const char* name, int32_t kind) {
        QByteArray bytes(120, '\0');
        const std::array numbers{1, item, child, -1, -1};
        std::memcpy(bytes.data(), numbers.data(), sizeof numbers);
        std::strncpy(bytes.data() + sizeof numbers, name, 39);
        std::memcpy(bytes.data() + 112, &kind, sizeof kind);
        return bytes;
    };
    constexpr std::array<int32_t, 3> Head{2, 2, 0};
    const QByteArray tree = QByteArray(reinterpret_cast<const char*>(Head.data()), sizeof Head)
        + folder(-1, 1, "Root", 1) + folder(1, -1, "C:\\", CImageDatabaseReader::LocalDisks);
    QByteArray items = QByteArray::fromHex("0100000001000000"
                                           "56000000") // its length: the numbers, and five texts
        + QByteArray(56, '\1');
    for (const QByteArrayView text : {"a.jpg", "b", "", "", ""})
        items += QByteArray(1, static_cast<char>(text.size())) + QByteArray(3, '\0') + text.toByteArray();
    const QString path = Home() + u"/Sample.ddf"_s;
    CachedRecordFile file;
    if (MappedRecordFile::Create(path, 4) != RecordResult::Done || file.Open(path) != RecordResult::Done)
        return {};
    for (const QByteArray& record : {tree, items})
        (void)file.AddRecord({record.constData(), static_cast<size_t>(record.size())}, 0);
    (void)file.Close();
    return {ReadWholeFile(path).value_or(QByteArray())};
}

void ReadImageDatabase(const QByteArray& input)
{
    CImageDatabaseReader reader;
    if (!reader.Open(Write(u"ImageDB.ddf"_s, input)))
        return;
    for (size_t i = 0; i < std::min<size_t>(reader.GetCount(), 100); ++i) {
        (void)reader.GetChildren(static_cast<int>(i));
        (void)reader.ReadItems(static_cast<int>(i));
    }
    for (const auto kind :
        {CImageDatabaseReader::LocalDisks, CImageDatabaseReader::NetworkDisks, CImageDatabaseReader::RemovableDisks})
        (void)reader.GetDisks(kind);
}

Samples MakeLightroom()
{
    const QString path = Home() + u"/Sample.lrcat"_s;
    sqlite3* file = nullptr;
    if (sqlite3_open(path.toUtf8(), &file) == SQLITE_OK)
        sqlite3_exec(file, "pragma page_size=512", nullptr, nullptr, nullptr); // fewer bytes that mean nothing
    sqlite3_exec(file, LightroomSample, nullptr, nullptr, nullptr);
    sqlite3_close(file);
    return {ReadWholeFile(path).value_or(QByteArray())};
}

void ReadLightroom(const QByteArray& input)
{
    if (auto catalog = CLightroomCatalog::Read(Write(u"Catalog.lrcat"_s, input), {})) {
        (void)SortFromTheTop(catalog->collections);
        (void)SortFromTheTop(catalog->keywords);
    }
}

void ReadDescriptions(const QByteArray& input)
{
    const DescriptionFile file = DescriptionFile::Parse(input);
    (void)DescriptionFile::Parse(file.ToBytes());
}

// ---- presets

Samples MakePresets()
{
    Samples samples;
    for (const CDevelopPreset::PresetTypes type : CDevelopPreset::GetGroupPresetTypes()) {
        CDevelopPreset preset(type);
        preset.SetParams(CDevelopParams(), DevelopGroupSelection::All());
        samples.push_back(QJsonDocument(preset.ToJson()).toJson());
    }
    return samples;
}

void ReadPreset(const QByteArray& input)
{
    const CDIBPtr picture = CDIBFactory::GetInstance()->GetDIB(24, 16, 32);
    std::memset(picture->GetBits(), 120, picture->GetImageBytes());
    CDevelopPreset preset(CDevelopPreset::GetGroupPresetTypes().front());
    if (!Succeeded(preset.FromJson(QJsonDocument::fromJson(input).object())))
        return;
    CDevelopParams params;
    (void)preset.ApplyTo(params);
    CDevelopProcessor processor;
    (void)processor.Render(picture, params);
}

// ---- metadata

Samples MakeMetadata()
{
    IptcMetadata iptc;
    iptc.Add({IptcKey(2, 25), {u"one"_s, u"two"_s}});
    iptc.Add({IptcKey(2, 120), {u"Été"_s}});
    iptc.Add({Iptc::DateCreated, {u"20260102"_s}});
    XmpPacket packet;
    packet.SetText(XmpPacket::Basic, "Rating", u"3"_s);
    packet.SetTexts(XmpPacket::DublinCore, "subject", {u"one"_s, u"two"_s}, XmpPacket::ListKind::Unordered);
    packet.SetStandardLanguage(XmpPacket::DublinCore, "description", u"Été"_s);
    std::vector<uint8_t> exif;
    (void)EditExifBlock(exif,
        {{0, 271, 2, 4, {'A', 'b', 'c', 0}}, {0, 274, 3, 1, {6, 0}}, {1, 33434, 5, 1, {1, 0, 0, 0, 60, 0, 0, 0}}});
    return {iptc.MergeInto({}), packet.Serialize(),
        {reinterpret_cast<const char*>(exif.data()), static_cast<qsizetype>(exif.size())}};
}

void ReadMetadata(const QByteArray& input)
{
    (void)ExifMetadata::Parse(input);
    const IptcMetadata iptc = IptcMetadata::Parse(input);
    (void)iptc.MergeInto(input);
    if (const auto packet = XmpPacket::Parse(input))
        (void)packet->Serialize();
}

// ---- phones: lines of "TAG data", each a record; a blank line sends them. $ID is the session that began.

QByteArray Record(QByteArrayView tag, QByteArrayView data)
{
    QByteArray bytes(12, '\0');
    qToLittleEndian(static_cast<quint32>(tag.size()), bytes.data());
    qToLittleEndian(static_cast<quint64>(data.size()), bytes.data() + 4);
    return bytes.first(4) + tag.toByteArray() + bytes.sliced(4) + data.toByteArray();
}

Samples MakePhoneRequests()
{
    const QByteArray begin
        = R"(REQUEST_JSON8 {"AppId":"a","Request":"FILE_TRANSFER","RequestVersion":"1.0","RequestClientId":"1",)"
          R"("DisplayName":"p","RequestData":{"CollisionResolution":"Rename","Manifest":{"FileSetCount":2}}})"
          "\n\n";
    const auto chunk = [](int set, int number, int chunks) {
        return uR"(FILE_TRANSFER_JSON8 {"SessionId":"$ID","FileSetNum":%1,"FileNum":1,"ChunkNum":%2,"FilePath":"2024/05",)"
               R"("FileName":"a.jpg","FirstByteIndex":"%3","FileSize":"%4","FileCount":1,"ChunkCount":%5,)"
               R"("Representation":"Current","FileModificationDate":"2024-05-01 13:45:10.250"})"_s.arg(set)
                   .arg(number)
                   .arg(number * 4 - 4)
                   .arg(chunks * 4)
                   .arg(chunks)
                   .toUtf8()
            + "\nFILE_CHUNK_BIN abcd\n\n";
    };
    const QByteArray end = "FILE_TRANSFER_COMPLETE_JSON8 {\"SessionId\":\"$ID\"}\n\n";
    return {"SERVER_STATUS ?\n\n", begin + chunk(1, 1, 1) + chunk(2, 1, 1) + end,
        begin + chunk(1, 1, 2) + chunk(1, 2, 2) + "SKIP_FILE_SET_JSON8 {\"SessionId\":\"$ID\",\"FileSetNum\":[2]}\n\n"
            + end,
        begin + chunk(1, 1, 3) + "CANCEL_FILE_TRANSFER_JSON8 {\"SessionId\":\"$ID\"}\n\n"};
}

void ReadPhoneRequests(const QByteArray& input)
{
    const QHostAddress phone(u"192.168.1.7"_s);
    const auto permissions = std::make_shared<CReceivePermissions>(
        [](const QString&, const QHostAddress&, const CReceivePermissions::Answer& answer) { answer(true); }, [] {});
    const auto manager = std::make_shared<CMobileSyncSessionManager>(ReceiverNews{}, permissions);
    const CMobileSyncTaggedDataStructureHandlerFactory factory(manager, phone);
    QByteArray id;
    CMobileSyncSocketHandler connection(
        1, [&](const QByteArray& tag, const auto& earlier) { return factory.CreateHandler(tag, earlier); },
        [&](const QByteArray& answer) {
            static const QRegularExpression s_session(u"\"SessionId\":\"([^\"]+)"_s);
            if (const auto match = s_session.match(QString::fromUtf8(answer)); match.hasMatch())
                id = match.captured(1).toUtf8();
            return true;
        });
    if (!input.contains("\n\n")) { // bytes of the connection itself
        connection.OnDataReceived(input);
        connection.OnServerShutdown();
        return;
    }
    QByteArray body;
    for (const QByteArray& line : input.split('\n')) {
        if (!line.isEmpty()) {
            const qsizetype blank = std::max<qsizetype>(line.indexOf(' '), 0);
            body += Record(line.first(blank), line.sliced(std::min(blank + 1, line.size())).replace("$ID", id));
            continue;
        }
        if (!connection.OnDataReceived("POST / HTTP/1.1\r\nContent-Type: application/octet-stream\r\nContent-Length: "
                + QByteArray::number(body.size()) + "\r\n\r\n" + std::exchange(body, {})))
            break;
    }
    connection.OnServerShutdown();
    QDir(Home() + u"/Pictures"_s).removeRecursively();
}

// ----

struct Reader {
    const char* name;
    void (*read)(const QByteArray& input);
    Samples (*makeSamples)() = [] { return Samples{}; };
};

constexpr Reader Readers[]{
    {"archives", ReadArchive, MakeArchives},
    {"tables", ReadTable, MakeTables},
    {"exchange", ReadExchange, MakeExchange},
    {"image-databases", ReadImageDatabase, MakeImageDatabases},
    {"lightroom", ReadLightroom, MakeLightroom},
    {"descriptions", ReadDescriptions},
    {"presets", ReadPreset, MakePresets},
    {"metadata", ReadMetadata, MakeMetadata},
    {"phones", ReadPhoneRequests, MakePhoneRequests},
    {"actions", ReadActionFile, MakeActions},
    {"layers", ReadLayerText, MakeLayerTexts},
};

const Reader* s_reader = nullptr;

} // namespace

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    s_reader = std::ranges::find_if(Readers, [](const Reader& reader) { return qgetenv("READER") == reader.name; });
    if (s_reader == std::end(Readers)) {
        std::fputs("READER is one of:", stderr);
        for (const Reader& reader : Readers)
            std::fprintf(stderr, " %s", reader.name);
        std::fputs("\n", stderr);
        std::exit(2);
    }
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("HOME", QFile::encodeName(Home()));
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    static int one = 1;
    new QApplication(one, *argv);
    if (const QDir corpus(QFile::decodeName((*argv)[*argc - 1])); corpus.exists() && corpus.isEmpty())
        for (int number = 0; const QByteArray& sample : s_reader->makeSamples())
            if (QFile file(corpus.filePath(QString::number(++number))); file.open(QIODevice::WriteOnly))
                file.write(sample);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    s_reader->read(QByteArray(reinterpret_cast<const char*>(data), static_cast<qsizetype>(size)));
    return 0;
}
