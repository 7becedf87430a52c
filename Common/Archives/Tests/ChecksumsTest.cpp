#include "Common/Archives/Checksums.h"

#include "Common/Archives/CZipReader.h"
#include "Common/Archives/CZipWriter.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace orv;

// Names from anywhere: what sha256sum reads is what we mean, and what it writes is understood.
TEST(Checksums, AgreeWithTheUsualTool)
{
    const QTemporaryDir folder;
    ChecksumList list;
    const std::string names[] = {"plain.jpg", "two words.jpg", "back\\slash.jpg", "line\nbreak.jpg", "latin\xE9.jpg"};
    for (const std::string& bytes : names) {
        const QString name = FromFileBytes(bytes), path = folder.path() + u'/' + name;
        auto file = OpenFile(path, QIODevice::WriteOnly);
        ASSERT_TRUE(file);
        (*file)->write(QByteArray::fromStdString(bytes).repeated(100'000));
        file->reset();
        const auto sum = HashFile(path);
        ASSERT_TRUE(sum);
        list.Set(name, *sum);
    }
    const auto run = [&](const QStringList& arguments, const QByteArray& input = {}) {
        QProcess tool;
        tool.setWorkingDirectory(folder.path());
        tool.start("sha256sum", arguments);
        tool.write(input);
        tool.closeWriteChannel();
        EXPECT_TRUE(tool.waitForFinished());
        EXPECT_EQ(tool.exitCode(), 0) << tool.readAllStandardError().toStdString();
        return tool.readAllStandardOutput();
    };
    run({"--check", "--strict"}, list.ToBytes());
    const auto theirs = ChecksumList::FromBytes(run({"plain.jpg", "back\\slash.jpg"}));
    ASSERT_TRUE(theirs);
    const QString backslash = FromFileBytes(names[2]);
    EXPECT_EQ(theirs->Find(backslash), list.Find(backslash));
    EXPECT_FALSE(ChecksumList::FromBytes("0123  cut.jpg\n"));
    EXPECT_TRUE(DeleteFolderTree(folder.path())); // QTemporaryDir leaves such names behind
}

TEST(Archives, LargeOnesComeBackAndTellWhenTheyAreDamaged)
{
    const QTemporaryDir folder;
    const QString path = folder.path() + "/a.zip", back = folder.path() + "/back";
    CZipWriter writer;
    const QByteArray bytes = QByteArray("0123456789abcdef").repeated(200'000);
    writer.Add("table.dbf", bytes);
    EXPECT_EQ(writer.WriteLarge(path, [](double) { return false; }).error().code, ECANCELED);
    ASSERT_TRUE(writer.WriteLarge(path));
    EXPECT_EQ(writer.WriteLarge(path).error().code, EEXIST);
    {
        CZipReader reader;
        ASSERT_TRUE(reader.Open(path));
        ASSERT_TRUE(reader.Extract(reader.GetMembers()[0], back));
        EXPECT_EQ(*ReadWholeFile(back), bytes);
    }
    auto file = OpenFile(path, QIODevice::ReadWrite);
    (*file)->seek(2000);
    (*file)->write("x");
    file->reset();
    CZipReader reader;
    ASSERT_TRUE(reader.Open(path));
    EXPECT_FALSE(reader.Extract(reader.GetMembers()[0], back + "2"));
}
