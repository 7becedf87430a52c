#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/Utils/RegKey.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

class FaultyModules : public testing::Test {
protected:
    void Install(const QString& module, const QString& name)
    {
        ASSERT_TRUE(
            CopyFile(GetProgramFolder() + u"/TestPlugIns/"_s + module, m_folder.filePath(name), IfThere::Replace));
    }

    void SetUp() override { Install(u"ID_Faulty.apl"_s, u"ID_Faulty.apl"_s); }

    // Each call makes a new file, unless it has a name.
    int Decode(const PlugInManager& manager, const char* order, QString name = {}, const PlugInProgress& progress = {})
    {
        const QString path = m_folder.filePath(name.isEmpty() ? QString::number(++m_files) : name);
        if (!FileExists(path))
            (void)ReplaceFile(path, "FLT " + QByteArray(order));
        const auto file = *OpenFile(path);
        ID_PlugIn* decoder = nullptr;
        std::unique_ptr<CDecoderHandle> handle;
        if (const int result = manager.OpenDecoder({path, file->handle(), {}}, decoder, handle))
            return result;
        DecodeOrder what;
        what.progress = progress;
        DecodeFrame frame;
        RowBlock rows;
        const int result = handle->Begin(what, frame);
        return result != PlugInOk                                       ? result
            : handle->NextRows(rows) == PlugInOk && *rows.pixels == 128 ? PlugInOk
                                                                        : PlugInFailed;
    }

    QTemporaryDir m_folder;
    int m_files = 0;
};

TEST_F(FaultyModules, CostOnePicture)
{
    const RegKey settings(RegRoot::User, u"Software\\Orv Systems\\PlugIns\\V2"_s);
    const PlugInManager patient({m_folder.path()});
    settings.SetDWORD(u"HangSeconds"_s, 1);
    const PlugInManager hasty({m_folder.path()});
    settings.DeleteValue(u"HangSeconds"_s);

    const struct {
        const char* order;
        int result;
    } cases[] = {
        {"crash at once", PlugInDecoderCrashed},
        {"crash", PlugInDecoderCrashed},
#ifndef __SANITIZE_ADDRESS__ // there the helper has no limit
        {"eat memory", PlugInNoMemory},
#endif
        {"be huge", PlugInNoMemory},
    };
    for (const auto& [order, result] : cases) {
        EXPECT_EQ(Decode(patient, order), result) << order;
        EXPECT_EQ(Decode(patient, "be good"), PlugInOk) << "after " << order;
    }
    EXPECT_EQ(Decode(hasty, "hang"), PlugInDecoderCrashed);
    EXPECT_EQ(Decode(patient, "hang", {}, [](int, int) { return false; }), PlugInCancelled);
    EXPECT_EQ(Decode(patient, "take long"), PlugInOk);
}

TEST_F(FaultyModules, SayWhatOnlyTheyKnow)
{
    const PlugInManager manager({m_folder.path()});
    const int error = Decode(manager, "complain");
    const ID_PlugIn& decoder = *manager.GetDecoderList().front();
    EXPECT_EQ(decoder.GetErrorText(error), u"The colours don’t match."_s);
    EXPECT_EQ(decoder.GetErrorText(error - 1), QString());
    EXPECT_EQ(decoder.GetErrorText(PlugInDamaged), QString());
}

TEST_F(FaultyModules, RestAfterFiveFiles)
{
    const PlugInManager manager({m_folder.path()});
    for (int again = 0; again < 5; ++again)
        EXPECT_EQ(Decode(manager, "crash at once", u"same"_s), PlugInDecoderCrashed);
    for (int other = 0; other < 4; ++other) {
        EXPECT_TRUE(manager.HasDecoderForPath(u"a.FLT"_s));
        EXPECT_EQ(Decode(manager, other % 2 ? "crash" : "crash at once"), PlugInDecoderCrashed);
    }
    EXPECT_FALSE(manager.HasDecoderForPath(u"a.FLT"_s));
    EXPECT_EQ(Decode(manager, "be good"), PlugInNoFormat);
}

TEST_F(FaultyModules, AreLookedAtAgainWhenTheyChange)
{
    const auto reads = [this] { return PlugInManager({m_folder.path()}).HasFormat(FormatId("FLT")); };
    ASSERT_TRUE(ReplaceFile(m_folder.filePath(u"Broken.apl"_s), "no module at all"));
    EXPECT_TRUE(reads());

    PlugInSettings settings;
    settings.SetEnabled(u"id_faulty.apl"_s, false);
    settings.Save();
    EXPECT_FALSE(reads());
    PlugInSettings().Save();
    EXPECT_TRUE(reads());

    const CodecLease used; // it has the old one loaded; a program starts with new helpers
    Install(u"ID_TooNew.apl"_s, u"ID_Faulty.apl"_s);
    ASSERT_TRUE(SetModifiedTime(m_folder.filePath(u"ID_Faulty.apl"_s), FileTime{130'000'000'000'000'000}));
    EXPECT_FALSE(reads());
    EXPECT_EQ(PlugInManager({m_folder.path()}).GetModules().size(), 2U) << "both are listed, as not usable";

    const QTemporaryDir own; // of the user
    for (const char* const name : {"id_faulty.apl", "Own.apl"})
        ASSERT_TRUE(ReplaceFile(own.filePath(QLatin1String(name)), "no module at all"));
    const std::vector<PlugInModule> all = PlugInManager({m_folder.path(), own.path()}).GetModules();
    ASSERT_EQ(all.size(), 3U) << "none takes the place of an earlier one";
    EXPECT_EQ(all.back().path, own.filePath(u"Own.apl"_s));
}

} // namespace
