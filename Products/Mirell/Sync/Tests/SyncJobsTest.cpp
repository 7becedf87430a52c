#include "Products/Mirell/Sync/Devices/AcquireSyncSettings.h"
#include "Products/Mirell/Sync/Devices/KnownCards.h"
#include "Products/Mirell/Sync/Jobs/SyncSchedule.h"

using namespace Qt::StringLiterals;
using Every = SyncSchedule::Every;

namespace {

TEST(SyncSchedule, IsWrittenAsSystemdReadsIt)
{
    const std::pair<SyncSchedule, QString> cases[] = {{{.time = {3, 5}}, u"*-*-* 03:05:00"_s},
        {{Every::Week, 7, {23, 0}}, u"Sun *-*-* 23:00:00"_s}, {{Every::Month, 5, {0, 0}}, u"*-*-05 00:00:00"_s},
        {{Every::Month, SyncSchedule::LastDay, {12, 30}}, u"*-*~01 12:30:00"_s}};
    for (const auto& [schedule, text] : cases) {
        EXPECT_EQ(schedule.ToCalendar(), text);
        EXPECT_EQ(SyncSchedule::FromCalendar(text), schedule) << text.toStdString();
    }
    EXPECT_FALSE(SyncSchedule::FromCalendar(u"hourly"_s));
}

TEST(AcquireSyncSettings, StayAsOlderCatalogsHaveThem)
{
    QByteArray block(AcquireSyncSettings::BlockSize, '\0');
    block[20] = 2; // deletes by rules
    block[32] = 3; // years
    block[48] = 7;
    block[52] = '*';
    block[564] = 'C';
    const auto settings = AcquireSyncSettings::FromBlock(block);
    ASSERT_TRUE(settings);
    EXPECT_EQ(settings->deletion, AcquireSyncSettings::Deletion::ByRules);
    EXPECT_EQ(std::pair(settings->unit, settings->age), std::pair(AcquireSyncSettings::Unit::Years, 7));
    EXPECT_EQ(std::pair(settings->nameTemplate, settings->folder), std::pair(u"*"_s, u"C"_s));
    EXPECT_EQ(settings->ToBlock(), block);
    EXPECT_FALSE(AcquireSyncSettings::FromBlock(block.chopped(1)));
}

TEST(KnownCards, LeaveWhatIsAskedToTheImport)
{
    AcquireSyncSettings settings;
    settings.turnsUpright = settings.renames = true; // of a time when the folder was set, too
    EXPECT_FALSE(ToKnownCard({}, settings));
    settings.deletion = AcquireSyncSettings::Deletion::ByRules;
    const auto card = ToKnownCard({}, settings);
    ASSERT_TRUE(card);
    EXPECT_EQ(card->deletes, false); // the first of the rules
    EXPECT_FALSE(card->place || card->names || card->turnsUpright);
}

} // namespace
