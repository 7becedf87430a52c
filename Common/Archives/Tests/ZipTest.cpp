#include "Common/Archives/CZipReader.h"
#include "Common/Archives/CZipWriter.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QByteArray MakeArchive(const std::vector<std::pair<QString, QByteArray>>& members)
{
    CZipWriter zip;
    for (const auto& [name, bytes] : members)
        zip.Add(name, bytes);
    return zip.ToBytes().value_or(QByteArray());
}

} // namespace

TEST(Zip, GivesBackWhatItGot)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"päck.zip"_s);
    CZipWriter writer;
    writer.Add(u"instructions.xml"_s, QByteArray(100'000, 'a'));
    writer.Add(u"Grün.orva"_s, "stored");
    ASSERT_TRUE(writer.Write(path));
    EXPECT_EQ(writer.Write(path, IfThere::Fail).error().code, EEXIST);
    CZipWriter outer;
    outer.AddFile(u"inner.zip"_s, path);

    CZipReader reader, inner;
    ASSERT_TRUE(reader.Open(*outer.ToBytes()));
    ASSERT_EQ(reader.GetMembers().size(), 1u);
    ASSERT_TRUE(inner.Open(*reader.Read(reader.GetMembers()[0], 1 << 20)));
    EXPECT_EQ(*inner.Read(*inner.Find(u"INSTRUCTIONS.XML"), 100'000), QByteArray(100'000, 'a'));
    EXPECT_EQ(*inner.Read(*inner.Find(u"Grün.orva"), 100), "stored");
    EXPECT_EQ(inner.Find(u"else"), nullptr);
}

// Whoever unpacks under these names writes anywhere, and fills memory and disk.
TEST(Zip, BelievesNeitherNamesNorSizes)
{
    QByteArray archive = MakeArchive({{u"../../.profile"_s, "evil"}, {u"C:\\a\\b.orva"_s, QByteArray(5 << 20, 'x')}});
    CZipReader reader;
    ASSERT_TRUE(reader.Open(archive));
    EXPECT_EQ(reader.GetMembers()[0].name, u".profile"_s);
    EXPECT_EQ(reader.GetMembers()[1].name, u"b.orva"_s);
    EXPECT_EQ(reader.Read(reader.GetMembers()[1], 1 << 20).error().code, EFBIG);
    EXPECT_EQ(CZipReader().Open(archive, 1).error().code, EFBIG);

    const int sizeInDirectory = int(archive.lastIndexOf("PK\x01\x02")) + 24;
    archive.replace(sizeInDirectory, 4, QByteArray("\x64\0\0\0", 4));
    CZipReader lying;
    if (lying.Open(archive)) {
        const Result<QByteArray> read = lying.Read(lying.GetMembers()[1], 1 << 20);
        EXPECT_TRUE(!read || read->size() <= 1 << 20);
    }
}

TEST(Zip, RefusesWhatIsNone)
{
    EXPECT_FALSE(CZipReader().Open(QByteArray("no archive")));
    EXPECT_EQ(CZipReader().Open(u"/nowhere/a.zip"_s).error().code, ENOENT);
    QByteArray cut = MakeArchive({{u"a"_s, QByteArray(9'000, 'a')}});
    cut.truncate(cut.size() / 2);
    EXPECT_FALSE(CZipReader().Open(cut));
}
