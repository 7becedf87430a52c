#include "Common/Platform/DesktopPrograms.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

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
