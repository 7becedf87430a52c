// What a program that was killed while a catalog took another's place leaves to the next one.
#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CStagedCatalog.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <filesystem>

TEST(StagedCatalog, IsFinishedOrForgotten)
{
    // Each folder has a file that tells which catalog it is, and perhaps the note of an exchange.
    struct Folder {
        std::string name, catalog; // an empty folder without
        std::optional<std::string> note = {};
    };
    const struct {
        const char* when;
        std::vector<Folder> before, after;
    } cases[] = {
        {"before there was a note", {{"C", "old"}, {"C.new", ""}}, {{"C", "old"}}},
        {"while it was filled", {{"C", "old"}, {"C.new", "new", ""}}, {{"C", "old"}}},
        {"just before the exchange", {{"C", "old"}, {"C.new", "new", "C before"}}, {{"C", "old"}}},
        {"after it", {{"C", "new", "C before"}, {"C.new", "old"}}, {{"C", "new"}, {"C before", "old"}}},
        {"between two renames", {{"C before", "old"}, {"C.new", "new", "C before"}},
            {{"C", "new"}, {"C before", "old"}}},
        {"before the note went", {{"C", "new", "C before"}, {"C before", "old"}}, {{"C", "new"}, {"C before", "old"}}},
        {"while the first one was made", {{"C.new", "new", ""}}, {}},
        {"somebody else's folder", {{"C", "old"}, {"C.new", "a person's"}}, {{"C", "old"}, {"C.new", "a person's"}}},
    };
    for (const auto& [when, before, after] : cases) {
        const QTemporaryDir home;
        const std::filesystem::path top = home.path().toStdString();
        const auto write = [&](const std::string& path, const std::string& text) {
            EXPECT_TRUE(
                orv::ReplaceFile(home.path() + u'/' + QString::fromStdString(path), QByteArray::fromStdString(text)));
        };
        for (const Folder& folder : before) {
            std::filesystem::create_directory(top / folder.name);
            if (!folder.catalog.empty())
                write(folder.name + "/catalog", folder.catalog);
            if (folder.note)
                write(folder.name + "/Replacement.txt", *folder.note);
        }
        FinishStagedCatalog(home.path() + "/C");

        std::map<std::string, std::string> found, expected;
        for (const auto& entry : std::filesystem::directory_iterator(top))
            if (entry.is_directory()) {
                found[entry.path().filename()]
                    = orv::ReadWholeFile(QString::fromStdString(entry.path().native() + "/catalog"))->toStdString();
                EXPECT_FALSE(std::filesystem::exists(entry.path() / "Replacement.txt")) << when;
            }
        for (const Folder& folder : after)
            expected[folder.name] = folder.catalog;
        EXPECT_EQ(found, expected) << when;
    }
}

TEST(CatalogDescriptor, ACatalogThatCannotBeMadeLeavesNoFolder)
{
    const QTemporaryDir home;
    const QString parent = home.path() + "/new";
    EXPECT_EQ(
        CheckCatalogDescriptor(parent + '/' + QString(252, 'x')), DescriptorState::CannotBeMade); // "….dbin" is longer
    EXPECT_FALSE(orv::FileExists(parent));
}
