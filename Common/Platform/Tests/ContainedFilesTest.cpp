#include "Common/Platform/ContainedFiles.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <cerrno>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

// "x.box" holds one file with the name "inside".
class Boxes : public IContainedFiles {
public:
    bool Has(const QString& path) override { return path.contains(u".box"_s); }
    Result<FileInfo> GetInfo(const QString& path) override
    {
        FileInfo info;
        info.size = 5;
        return path.endsWith(u"/inside"_s) ? Result<FileInfo>(info) : Failure("no such file", ENOENT);
    }
    Result<std::vector<Child>> List(const QString&) override { return std::vector<Child>{{u"inside"_s, {}}}; }
    Result<std::unique_ptr<QFile>> Open(const QString&) override { return OpenFile(source); }

    QString source;
};

TEST(ContainedFiles, AreReadLikeAllOthers)
{
    const QTemporaryDir folder;
    static Boxes s_boxes;
    s_boxes.source = folder.path() + u"/source"_s;
    AddContainedFiles(s_boxes);
    const QString box = folder.path() + u"/x.box"_s, inside = box + u"/inside"_s;
    for (const QString& path : {s_boxes.source, box})
        (*OpenFile(path, QIODevice::WriteOnly))->write("hello");

    EXPECT_EQ(GetFileInfo(inside)->size, 5U);
    EXPECT_TRUE(FileExists(inside));
    EXPECT_FALSE(FileExists(box + u"/outside"_s));
    EXPECT_EQ(ReadWholeFile(inside).value_or("none"), "hello");
    EXPECT_TRUE(CopyFile(inside, folder.path() + u"/copy"_s));
    CFolderReader reader(box);
    ASSERT_TRUE(reader.Next());
    EXPECT_EQ(reader.Name(), u"inside");
    EXPECT_FALSE(reader.Next());
    EXPECT_FALSE(OpenFile(inside, QIODevice::WriteOnly));
    EXPECT_FALSE(FileExists(s_boxes.source + u"/inside"_s)); // nobody has that
}

} // namespace
