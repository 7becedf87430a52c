#include "Common/Platform/DesktopPrograms.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <thread>

using namespace Qt::StringLiterals;

TEST(DesktopPrograms, CommandsAreSplitAndJoined)
{
    const std::pair<QString, QStringList> cases[] = {
        {u"gimp  --new %F"_s, {u"gimp"_s, u"--new"_s, u"%F"_s}},
        {u"\"/opt/My Editor/edit\" \"\" \"a \\\"b\\\" \\\\\""_s, {u"/opt/My Editor/edit"_s, u""_s, u"a \"b\" \\"_s}},
        {u"edit \"never closed"_s, {}},
    };
    for (const auto& [line, command] : cases) {
        EXPECT_EQ(orv::SplitCommand(line), command) << line.toStdString();
        EXPECT_EQ(orv::SplitCommand(orv::JoinCommand(command)), command) << line.toStdString();
    }
}

TEST(DesktopPrograms, ThoseInASandboxAreLetSeeTheFiles)
{
    const QTemporaryDir data;
    ASSERT_TRUE(QDir(data.path()).mkpath(u"applications"_s));
    ASSERT_TRUE(orv::ReplaceFile(data.filePath(u"applications/org.test.Paint.desktop"_s),
        "[Desktop Entry]\nType=Application\nName=Paint\nMimeType=image/jpeg;\n"
        "Exec=/bin/sh run --file-forwarding org.test.Paint @@u %U @@\n"));
    const QByteArray before = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", data.path().toUtf8());
    const auto programs = orv::ReadDesktopPrograms();
    before.isNull() ? qunsetenv("XDG_DATA_HOME") : qputenv("XDG_DATA_HOME", before);
    const auto found = std::ranges::find(programs, u"org.test.Paint.desktop"_s, &orv::DesktopProgram::id);
    ASSERT_NE(found, programs.end());
    EXPECT_EQ(found->command.mid(4), (QStringList{u"@@"_s, u"%F"_s, u"@@"_s}));
}

TEST(DesktopPrograms, FilesAreArgumentsWhateverTheirNames)
{
    const QTemporaryDir folder;
    const QString program = folder.filePath(u"edit it"_s), said = folder.filePath(u"said"_s);
    ASSERT_TRUE(orv::ReplaceFile(program,
        "#!/bin/sh\nfor one in \"$@\"; do printf '<%s>' \"$one\"; done > '" + said.toUtf8() + ".new'\nmv '"
            + said.toUtf8() + ".new' '" + said.toUtf8() + "'\n"));
    ASSERT_TRUE(QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    const QStringList files{u"/a b.jpg"_s, u"/$(reboot)\".jpg"_s, u"/-c;'.jpg"_s};
    const std::pair<QStringList, QByteArray> cases[] = {
        {{program, u"-n"_s}, "<-n></a b.jpg></$(reboot)\".jpg></-c;'.jpg>"},
        {{program, u"%F"_s, u"-n"_s}, "</a b.jpg></$(reboot)\".jpg></-c;'.jpg><-n>"},
        {{program, u"%f"_s}, "</a b.jpg>"},
    };
    for (const auto& [command, expected] : cases) {
        QFile::remove(said);
        ASSERT_TRUE(orv::StartProgramWithFiles({.name = u"Edit"_s, .command = command}, files));
        for (int i = 0; i < 500 && !QFile::exists(said); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_EQ(orv::ReadWholeFile(said).value_or(QByteArray()), expected);
    }
    EXPECT_FALSE(orv::StartProgramWithFiles({.name = u"Gone"_s, .command = {folder.filePath(u"gone"_s)}}, files));
}
