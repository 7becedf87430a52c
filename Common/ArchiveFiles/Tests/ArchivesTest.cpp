#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <unistd.h>
#include <zip.h>

#include <cerrno>
#include <csignal>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using namespace orv;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;
using Kind = ContainedChange::Kind;

namespace {

class Archives : public testing::Test {
protected:
    static void SetUpTestSuite() { CArchives::Start(); }

    [[nodiscard]] QString Path(const QString& name) const { return m_folder.path() + u'/' + name; }
    QString Write(const QString& name, const QByteArray& bytes) const
    {
        const auto file = OpenFile(Path(name), QIODevice::WriteOnly);
        EXPECT_TRUE(file && (*file)->write(bytes) == bytes.size());
        return Path(name);
    }
    // Of files that have their name as their content.
    QString Make(const QString& archive, const QStringList& names, const QString& password = {}) const
    {
        std::vector<ContainedChange> changes;
        for (int i = 0; i < names.size(); ++i)
            changes.push_back({Kind::Add, names[i], Write(u"source%1"_s.arg(i), names[i].toUtf8())});
        const auto made = CArchives::Get().Create(Path(archive), changes, password);
        EXPECT_TRUE(made) << made.error().message;
        return Path(archive);
    }
    static Result<> Change(const QString& archive, const ContainedChange& change)
    {
        return CArchives::Get().Apply(archive, {&change, 1});
    }
    static std::vector<std::string> Names(const QString& folder)
    {
        std::vector<std::string> names;
        for (CFolderReader reader(folder); reader.Next();)
            names.push_back(reader.Name().toStdString() + (reader.Kind() == FileKind::Folder ? "/" : ""));
        return names;
    }
    static QByteArray Read(const QString& path) { return ReadWholeFile(path).value_or("(none)"); }

    const QTemporaryDir m_folder;
};

TEST_F(Archives, WhatTheyHoldIsReadLikeAnyFile)
{
    const QString zip = Make(u"trip.zip"_s, {u"a.txt"_s, u"rome/b.txt"_s, u"rome/old/c.txt"_s});
    EXPECT_THAT(Names(zip), UnorderedElementsAre("a.txt", "rome/"));
    EXPECT_THAT(Names(zip + u"/rome"_s), UnorderedElementsAre("b.txt", "old/"));
    EXPECT_EQ(Read(zip + u"/rome/old/c.txt"_s), "rome/old/c.txt");
    EXPECT_EQ(GetFileInfo(zip + u"/rome/b.txt"_s)->size, 10U);
    EXPECT_TRUE(IsFolder(zip + u"/rome"_s));
    EXPECT_TRUE(FileExists(zip + u"/a.txt"_s));
    EXPECT_FALSE(FileExists(zip + u"/A.txt"_s));
    EXPECT_TRUE(CopyFile(zip + u"/a.txt"_s, Path(u"copy.txt"_s)));
    EXPECT_TRUE(CopyFile(zip, Path(u"copy.zip"_s))); // itself a file like others
    EXPECT_EQ(Read(Path(u"copy.txt"_s)), "a.txt");
    EXPECT_EQ(GetFileInfo(Path(u"copy.txt"_s))->modified, GetFileInfo(zip + u"/a.txt"_s)->modified);

    const QString outer = Path(u"outer.zip"_s);
    const ContainedChange add{Kind::Add, u"in/trip.zip"_s, zip};
    ASSERT_TRUE(CArchives::Get().Create(outer, {&add, 1}, {}));
    EXPECT_EQ(Read(outer + u"/in/trip.zip/rome/b.txt"_s), "rome/b.txt");
    EXPECT_THAT(Names(outer + u"/in/trip.zip"_s), UnorderedElementsAre("a.txt", "rome/"));
}

TEST_F(Archives, OtherProgramsGetWhatTheyHoldNow)
{
    const auto getFile
        = [](const QString& path) { return CFileToTempFileManager::Get().GetFile(path).value_or(u""_s); };
    const QString zip = Make(u"trip.zip"_s, {u"a.txt"_s}), inside = zip + u"/a.txt"_s;
    EXPECT_EQ(getFile(zip), zip); // itself a file like others
    const QString old = getFile(inside);
    EXPECT_EQ(Read(old), "a.txt");
    ASSERT_TRUE(Change(zip, {Kind::Add, u"a.txt"_s, Write(u"new"_s, "a new one")}));
    const QString now = getFile(inside);
    EXPECT_EQ(Read(now), "a new one");
    CFileToTempFileManager::Get().Forget(zip); // the private folder closes
    EXPECT_FALSE(FileExists(old) || FileExists(now));
    Write(u"trip.zip"_s, "no archive any more");
    EXPECT_EQ(getFile(inside), u"");
}

TEST_F(Archives, AreChangedAsAWholeAlsoOneInTheOther)
{
    const QString inner = Make(u"inner.zip"_s, {u"a/x.txt"_s, u"a/y/z.txt"_s, u"ab/w.txt"_s});
    const QString outer = Path(u"outer.zip"_s);
    const ContainedChange add{Kind::Add, u"inner.zip"_s, inner};
    ASSERT_TRUE(CArchives::Get().Create(outer, {&add, 1}, {}));

    for (const QString& archive : {inner, outer + u"/inner.zip"_s}) {
        SCOPED_TRACE(archive.toStdString());
        ASSERT_TRUE(Change(archive, {Kind::Rename, u"a"_s, {}, u"b"_s}));
        EXPECT_THAT(Names(archive), UnorderedElementsAre("b/", "ab/"));
        EXPECT_EQ(Read(archive + u"/b/y/z.txt"_s), "a/y/z.txt");
        ASSERT_TRUE(Change(archive, {Kind::Add, u"b/x.txt"_s, Write(u"new"_s, "new")}));
        EXPECT_EQ(Read(archive + u"/b/x.txt"_s), "new");
        ASSERT_TRUE(Change(archive, {Kind::AddFolder, u"empty"_s}));
        ASSERT_TRUE(Change(archive, {Kind::Remove, u"ab/w.txt"_s}));
        EXPECT_THAT(Names(archive), UnorderedElementsAre("b/", "ab/", "empty/")); // the folder stays
        EXPECT_EQ(Change(archive, {Kind::AddFolder, u"empty"_s}).error().code, EEXIST);
        EXPECT_EQ(Change(archive, {Kind::Rename, u"b"_s, {}, u"empty"_s}).error().code, EEXIST);
        for (const QString& all : {u"b"_s, u"ab"_s, u"empty"_s})
            ASSERT_TRUE(Change(archive, {Kind::Remove, all}));
        EXPECT_THAT(Names(archive), ElementsAre());
        ASSERT_TRUE(Change(archive, {Kind::Add, u"again.txt"_s, Write(u"new"_s, "new")})); // an empty one is one
        EXPECT_THAT(Names(archive), ElementsAre("again.txt"));
    }
    EXPECT_EQ(Change(Path(u"source0"_s), {Kind::Remove, u"x"_s}).error().code, ENOTSUP);
}

TEST_F(Archives, OpenTheirSecretsWithThePasswordOnly)
{
    CArchives& archives = CArchives::Get();
    const QString zip = Make(u"secret.zip"_s, {u"diary.txt"_s}, u"pässword"_s);
    EXPECT_THAT(Names(zip), ElementsAre("diary.txt"));
    EXPECT_TRUE(archives.NeedsPassword(zip));
    EXPECT_EQ(Read(zip + u"/diary.txt"_s), "(none)");
    EXPECT_FALSE(Change(zip, {Kind::Add, u"plain.txt"_s, Path(u"source0"_s)})); // nobody expects it among secrets
    EXPECT_FALSE(archives.SetPassword(zip, u"password"_s));
    ASSERT_TRUE(archives.SetPassword(zip, u"pässword"_s));
    EXPECT_EQ(Read(zip + u"/diary.txt"_s), "diary.txt");
    ASSERT_TRUE(Change(zip, {Kind::Add, u"more.txt"_s, Path(u"source0"_s)}));

    EXPECT_FALSE(archives.NeedsPassword(zip));
    EXPECT_FALSE(archives.SetPassword(zip, u"password"_s)); // what has been read with the right one proves nothing
    const QByteArray mine = Read(zip);
    ASSERT_TRUE(RenameFile(Make(u"other.zip"_s, {u"diary.txt"_s}, u"another"_s), zip, IfThere::Replace));
    EXPECT_TRUE(archives.NeedsPassword(zip));
    Write(u"secret.zip"_s, mine);

    archives.ForgetBelow(m_folder.path());
    EXPECT_EQ(Read(zip + u"/diary.txt"_s), "(none)");
    EXPECT_EQ(Read(zip + u"/more.txt"_s), "(none)");
}

// Most others store no checksum beside what they encrypt.
TEST_F(Archives, OpenTheSecretsOfOtherPrograms)
{
    const QByteArray text = QByteArray("many words that can be packed. ").repeated(5000);
    Write(u"long.txt"_s, text);
    Write(u"short.txt"_s, "short");
    for (const auto& [name, method] : {std::pair(u"packed"_s, u"-mx5"_s), {u"stored"_s, u"-mx0"_s}})
        for (const QString& cipher : {u"AES128"_s, u"AES192"_s, u"AES256"_s, u"ZipCrypto"_s}) {
            const QString zip = Path(name + cipher + u".zip"_s);
            SCOPED_TRACE(zip.toStdString());
            if (QProcess::execute(u"7zz"_s,
                    {u"a"_s, u"-bso0"_s, u"-bsp0"_s, method, u"-mem="_s + cipher, u"-psecret"_s, zip,
                        Path(u"long.txt"_s), Path(u"short.txt"_s)})
                != 0)
                GTEST_SKIP() << "no 7zz";
            EXPECT_FALSE(CArchives::Get().SetPassword(zip, u"another"_s));
            ASSERT_TRUE(CArchives::Get().SetPassword(zip, u"secret"_s));
            EXPECT_EQ(Read(zip + u"/long.txt"_s), text);
            EXPECT_EQ(Read(zip + u"/short.txt"_s), "short");

            // Bytes that somebody has changed aren't the picture.
            QByteArray bytes = Read(zip);
            const auto at = bytes.indexOf("long.txt") + 200;
            bytes[at] = char(~bytes[at]);
            const QString changed = Write(name + cipher + u"-changed.zip"_s, bytes);
            ASSERT_TRUE(CArchives::Get().SetPassword(changed, u"secret"_s));
            const auto damaged = OpenFile(changed + u"/long.txt"_s);
            ASSERT_FALSE(damaged);
            if (name == u"stored") // its password is known, and people aren't told otherwise
                EXPECT_THAT(damaged.error().message, HasSubstr("damaged"));
        }
}

TEST_F(Archives, TakeAPasswordAsItWasWrittenInAnOldCodePage)
{
    int number = 0;
    for (const char* const password : {"sch\x94n", "sch\xF6n", "schön"}) // as the command line had it, a window, and we
        for (const uint16_t cipher : {ZIP_EM_TRAD_PKWARE, ZIP_EM_AES_256}) {
            const QString archive = Path(u"old%1.zip"_s.arg(++number));
            zip_t* const zip = zip_open(ToFileBytes(archive).c_str(), ZIP_CREATE, nullptr);
            ASSERT_TRUE(zip);
            for (const char* const name : {"a.txt", "b.txt"}) {
                const auto index = zip_file_add(zip, name, zip_source_buffer(zip, "secret", 6, 0), 0);
                ASSERT_EQ(zip_file_set_encryption(zip, zip_uint64_t(index), cipher, password), 0);
            }
            ASSERT_EQ(zip_close(zip), 0);
            EXPECT_FALSE(CArchives::Get().SetPassword(archive, u"schon"_s));
            EXPECT_FALSE(CArchives::Get().SetPassword(archive, u"schøn"_s));
            ASSERT_TRUE(CArchives::Get().SetPassword(archive, u"schön"_s)) << password << ", " << cipher;
            EXPECT_EQ(Read(archive + u"/b.txt"_s), "secret");
        }
}

TEST_F(Archives, MayHaveAPasswordForEachFile)
{
    CArchives& archives = CArchives::Get();
    const QString zip = Path(u"mixed.zip"_s);
    for (const QString& name : {u"1"_s, u"two"_s, u"three"_s})
        if (QProcess::execute(u"7zz"_s,
                {u"a"_s, u"-bso0"_s, u"-bsp0"_s, u"-mem=AES256"_s, u"-p"_s + name, zip, Write(name, name.toUtf8())})
            != 0)
            GTEST_SKIP() << "no 7zz";
    EXPECT_FALSE(archives.SetPassword(zip, u"four"_s));
    ASSERT_TRUE(archives.SetPassword(zip, u"two"_s));
    EXPECT_FALSE(archives.NeedsPassword(zip)); // as far as one knows
    for (const QString& name : {u"1"_s, u"three"_s}) {
        EXPECT_EQ(Read(zip + u'/' + name), "(none)");
        EXPECT_TRUE(archives.NeedsPassword(zip));
        EXPECT_EQ(archives.GetNameOfSecret(zip), name);
        EXPECT_FALSE(archives.SetPassword(zip, u"two"_s));
        ASSERT_TRUE(archives.SetPassword(zip, name));
        EXPECT_FALSE(archives.NeedsPassword(zip));
    }
    for (const QString& name : {u"1"_s, u"two"_s, u"three"_s})
        EXPECT_EQ(Read(zip + u'/' + name), name.toUtf8());
}

TEST_F(Archives, FromStrangersLeadNowhereAndStayAsTheyWere)
{
    const QString zip = Make(u"bad.zip"_s,
        {u"../../up.txt"_s, u"/etc/passwd"_s, u"./a/./b.txt"_s, u"back\\slash.txt"_s, u"a/b.txt"_s,
            QStringLiteral("a/").repeated(3000) + u"deep.txt"_s});
    EXPECT_THAT(Names(zip),
        UnorderedElementsAre("up.txt", "etc/", "a/", FromFileBytes("back\\slash.txt").toStdString())); // a letter here
    QByteArray elsewhere = Read(zip);
    for (qsizetype at = 0; (at = elsewhere.indexOf("PK\1\2", at)) >= 0; at += 4)
        elsewhere[at + 5] = 0; // the system that made it, where it parts names
    EXPECT_THAT(Names(Write(u"elsewhere.zip"_s, elsewhere)), UnorderedElementsAre("up.txt", "etc/", "a/", "back/"));
    EXPECT_THAT(Names(zip + u"/a"_s), UnorderedElementsAre("b.txt", "b (2).txt"));

    // In tape archives of such systems, backslashes also stand behind a slash.
    QDir(m_folder.path()).mkdir(u"tape"_s);
    for (const char* const name : {"Rome\\", "Rome\\a.txt", "..\\up.txt"})
        Write(u"tape/"_s + FromFileBytes(name), "text");
    const QString tape = Path(u"tape.tar"_s);
    ASSERT_EQ(QProcess::execute(u"tar"_s, {u"-C"_s, Path(u"tape"_s), u"-cf"_s, tape, u"."_s}), 0);
    EXPECT_THAT(Names(tape), UnorderedElementsAre("Rome/", "up.txt"));
    EXPECT_THAT(Names(tape + u"/Rome"_s), ElementsAre("a.txt"));
    EXPECT_EQ(Read(tape + u"/Rome/a.txt"_s), "text");

    // A bomb: it says that it is small, and isn't.
    QByteArray bytes = Read(Make(u"bomb.zip"_s, {u"0123456789"_s.repeated(20)}));
    const QByteArray length("\xC8\0\0\0", 4); // 200
    for (qsizetype at = bytes.indexOf(length); at >= 0; at = bytes.indexOf(length, at + 4))
        bytes.replace(at, 4, QByteArray("\x10\0\0\0", 4));
    Write(u"bomb.zip"_s, bytes);
    for (const std::string& name : Names(Path(u"bomb.zip"_s)))
        EXPECT_EQ(Read(Path(u"bomb.zip/"_s) + QString::fromStdString(name)), "(none)");

    // What is changed meanwhile stays as it is, and a failure changes nothing.
    const QByteArray before = Read(zip);
    EXPECT_FALSE(Change(zip, {Kind::Add, u"x.txt"_s, Path(u"missing"_s)}));
    const ContainedChange add{Kind::Add, u"x.txt"_s, Path(u"source0"_s)};
    EXPECT_EQ(CArchives::Get().Apply(zip, {&add, 1}, [](uint64_t, uint64_t) { return false; }).error().code, ECANCELED);
    ASSERT_TRUE(QFile::setPermissions(zip, QFile::ReadOwner));
    EXPECT_EQ(CArchives::Get().Apply(zip, {&add, 1}, {}).error().code, EACCES);
    EXPECT_EQ(Read(zip), before);

    // What is left of one can still be read, and is all that happens to it.
    const QString cut = Write(u"cut.zip"_s, Read(Make(u"whole.zip"_s, {u"a.txt"_s, u"b.txt"_s})).first(60));
    EXPECT_EQ(Read(cut + u"/a.txt"_s), "a.txt");
    EXPECT_TRUE(CArchives::Get().IsDamaged(cut));
    EXPECT_FALSE(CArchives::Get().IsDamaged(Path(u"whole.zip"_s)));
    EXPECT_FALSE(Change(cut, {Kind::Remove, u"a.txt"_s}));
    // As programs write them that don't know yet how long a file gets.
    const QByteArray streamed = "PK\3\4\x14\0\x8\0\x8\0\0\0\x21\0"_ba + QByteArray(12, 0) + "\5\0\0\0a.txt"_ba
        + "\1\5\0\xFA\xFFhello"_ba + "PK\7\x8\x86\xA6\x10\x36\xA\0\0\0\5\0\0\0"_ba + QByteArray(30, 0);
    EXPECT_EQ(Read(Write(u"streamed.zip"_s, streamed) + u"/a.txt"_s), "hello");
}

// A drive with an open file on it can't be taken out.
TEST_F(Archives, AreClosedAsSoonAsNobodyReads)
{
    const QString zip = Make(u"trip.zip"_s, {u"a.txt"_s, u"b.txt"_s});
    EXPECT_EQ(Read(zip + u"/a.txt"_s), "a.txt");
    const auto isOpen = [&] { // here, or in a helper
        QStringList processes{u"self"_s};
        processes += QString::fromUtf8(ReadWholeFile(u"/proc/self/task/%1/children"_s.arg(getpid())).value())
                         .split(u' ', Qt::SkipEmptyParts);
        return std::ranges::any_of(processes, [&](const QString& process) {
            const auto files = QDir(u"/proc/%1/fd"_s.arg(process)).entryInfoList(QDir::System | QDir::Files);
            return std::ranges::any_of(files, [&](const QFileInfo& file) { return file.symLinkTarget() == zip; });
        });
    };
    EXPECT_TRUE(isOpen());
    for (int i = 0; i < 100 && isOpen(); ++i)
        std::this_thread::sleep_for(100ms);
    EXPECT_FALSE(isOpen());
    EXPECT_EQ(Read(zip + u"/b.txt"_s), "b.txt");
}

// The system does so when memory runs out.
TEST_F(Archives, DontMissAHelperThatWasKilled)
{
    const QString zip = Make(u"trip.zip"_s, {u"a.txt"_s, u"b.txt"_s});
    const auto killHelpers = [] {
        const QByteArray children = ReadWholeFile(u"/proc/self/task/%1/children"_s.arg(getpid())).value();
        for (const QByteArray& child : children.simplified().split(' '))
            kill(child.toInt(), SIGKILL);
    };
    EXPECT_EQ(Read(zip + u"/a.txt"_s), "a.txt");
    killHelpers();
    EXPECT_EQ(Read(zip + u"/b.txt"_s), "b.txt");
}

} // namespace
