#include "Common/Platform/Files.h"
#include "Common/Utils/MappedRecordFile.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

class RecordFiles : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(MappedRecordFile::Create(path, 8), RecordResult::Done); }

    static int Add(CachedRecordFile& file, const QByteArray& payload, uint32_t tag = 0)
    {
        return file.AddRecord({payload.constData(), static_cast<size_t>(payload.size())}, tag);
    }
    std::string Read(int number) const
    {
        MappedRecordFile file;
        std::span<const char> payload;
        uint32_t tag = 0;
        if (file.Open(path) != RecordResult::Done || file.ReadRecord(number, payload, tag) != RecordResult::Done)
            return "none";
        return std::string(payload.begin(), payload.end()) + "/" + std::to_string(tag);
    }

    const QTemporaryDir folder;
    const QString path = folder.path() + u"/records"_s;
};

TEST_F(RecordFiles, KeepRecordsInAChainOfBlocks)
{
    EXPECT_EQ(GetFileInfo(path)->size, 4284U);
    EXPECT_EQ(Read(0), "none");
    CachedRecordFile file;
    ASSERT_EQ(file.Open(path), RecordResult::Done);
    file.UserHeader().replace(0, 3, "abc");
    for (int i = 0; i < 450; ++i)
        ASSERT_EQ(Add(file, QByteArray::number(i), static_cast<uint32_t>(i) * 2), i);
    ASSERT_EQ(file.Close(), RecordResult::Done);
    for (const int i : {0, 199, 200, 449})
        EXPECT_EQ(Read(i), std::to_string(i) + "/" + std::to_string(i * 2));
    EXPECT_EQ(Read(450), "none");

    ASSERT_EQ(file.Open(path), RecordResult::Done);
    for (int i = 449; i >= 390; --i) // the last block is empty then
        ASSERT_EQ(file.DeleteRecord(i), RecordResult::Done);
    for (int i = 390; i < 450; ++i)
        ASSERT_EQ(Add(file, "again"), i);
    ASSERT_EQ(file.Close(), RecordResult::Done);
    EXPECT_EQ(Read(449), "again/0");
    ASSERT_EQ(file.Open(path, CachedRecordFile::Access::ReadOnly), RecordResult::Done);
    EXPECT_TRUE(file.UserHeader().startsWith("abc"));
    EXPECT_EQ(Add(file, "x"), static_cast<int>(RecordResult::ReadOnly));
}

TEST_F(RecordFiles, GiveRoomAndNumbersAgain)
{
    CachedRecordFile file;
    ASSERT_EQ(file.Open(path), RecordResult::Done);
    for (int i = 0; i < 10; ++i)
        Add(file, "12345");
    for (const int i : {3, 5, 7})
        ASSERT_EQ(file.DeleteRecord(i), RecordResult::Done);
    EXPECT_EQ(file.DeleteRecord(5), RecordResult::NoRecord);
    EXPECT_EQ(Add(file, "longer than five"), 10);
    EXPECT_EQ(Add(file, "new"), 7); // the latest that was freed
    EXPECT_EQ(Add(file, "new"), 5);
    EXPECT_EQ(file.DeleteRecord(10), RecordResult::Done);
    EXPECT_EQ(Add(file, "longer than five"), 3 + 7);
    EXPECT_EQ(Add(file, "new"), 3);
    EXPECT_EQ(Add(file, "new"), 11);
    ASSERT_EQ(file.Close(), RecordResult::Done);
    EXPECT_EQ(Read(7), "new/0");
    EXPECT_EQ(Read(4), "12345/0");
}

TEST_F(RecordFiles, PinnedRecordsStayInMemoryAndAreWrittenBack)
{
    CachedRecordFile file;
    ASSERT_EQ(file.Open(path), RecordResult::Done);
    file.SetCacheBudget(10);
    for (const char* text : {"first", "second", "third"})
        Add(file, text);
    RecordView pinned, other;
    ASSERT_EQ(file.ReadRecord(0, pinned), RecordResult::Done);
    for (int i = 0; i < 10; ++i) {
        ASSERT_EQ(file.ReadRecord(1 + i % 2, other), RecordResult::Done);
        ASSERT_EQ(file.ReleaseRecord(1 + i % 2), RecordResult::Done);
    }
    pinned.payload[0] = 'F';
    ASSERT_EQ(file.ReleaseRecord(0, CachedRecordFile::WriteBack::Yes), RecordResult::Done);
    EXPECT_EQ(file.ReleaseRecord(0), RecordResult::NoRecord);
    ASSERT_EQ(file.Close(), RecordResult::Done);
    EXPECT_EQ(Read(0), "First/0");
}

TEST_F(RecordFiles, DamagedFilesAreRefusedOrReadWithoutHarm)
{
    {
        CachedRecordFile file;
        ASSERT_EQ(file.Open(path), RecordResult::Done);
        for (int i = 0; i < 250; ++i)
            Add(file, "payload");
    }
    EXPECT_EQ(CachedRecordFile(7).Open(path), RecordResult::WrongMagic);
    const QByteArray whole = *ReadWholeFile(path);
    for (qsizetype at = 8; at < 320; at += 4) { // each number of the headers and of the first entries
        for (const int32_t value : {-1, 0, 268, 0x7FFFFFFF}) {
            QByteArray damaged = whole;
            memcpy(damaged.data() + at, &value, 4);
            ASSERT_TRUE((*OpenFile(path, QIODevice::WriteOnly))->write(damaged) == damaged.size());
            Read(0);
            Read(249);
            CachedRecordFile file;
            if (file.Open(path) != RecordResult::Done)
                continue;
            RecordView record;
            static_cast<void>(file.ReadRecord(0, record));
            static_cast<void>(file.ReadRecord(249, record));
            static_cast<void>(file.DeleteRecord(1));
            Add(file, "more");
        }
    }
}

} // namespace
