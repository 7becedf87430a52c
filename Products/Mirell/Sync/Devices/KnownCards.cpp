#include "Products/Mirell/Sync/Devices/KnownCards.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Products/Mirell/Sync/Devices/AcquireSyncSettings.h"
#include "Products/Mirell/Sync/Jobs/SyncJobs.h"

using Destination = AcquireSyncSettings::Destination;
using Deletion = AcquireSyncSettings::Deletion;
using Which = DeletionRule::Which;

namespace {

QDate GetLimit(const AcquireSyncSettings& settings)
{
    const QDate today = QDate::currentDate();
    switch (settings.unit) {
    case AcquireSyncSettings::Unit::Days:
        return today.addDays(-settings.age);
    case AcquireSyncSettings::Unit::Weeks:
        return today.addDays(-7 * settings.age);
    case AcquireSyncSettings::Unit::Months:
        return today.addMonths(-settings.age);
    case AcquireSyncSettings::Unit::Years:
        return today.addYears(-settings.age);
    }
    return {};
}

DeletionRule GetOldest(const AcquireSyncSettings& settings)
{
    switch (settings.rule) {
    case AcquireSyncSettings::Rule::KeepPercentFree:
        return {.which = Which::UntilPercentFree, .number = settings.percent};
    case AcquireSyncSettings::Rule::KeepRoomFor:
        return {.which = Which::UntilRoomFor, .number = settings.pictures};
    case AcquireSyncSettings::Rule::OlderThan:
        return {.which = Which::OlderThan, .limit = GetLimit(settings).toString(Qt::ISODate)};
    }
    return {};
}

// As the dialog of the rules offers them.
void SetRules(KnownCard& card, const AcquireSyncSettings& settings)
{
    enum Choice { Nothing, Oldest, Pictures, All };
    card.deletes = settings.deletionChoice >= Oldest && settings.deletionChoice <= All;
    if (settings.deletionChoice == Oldest)
        card.deletion = GetOldest(settings);
    else if (settings.deletionChoice == Pictures)
        card.deletion.which = Which::Pictures;
}

std::optional<KnownCard> FindFirst(CDatabaseAccess& database, const auto& isWanted)
{
    for (const CDBSyncDeviceRec& record :
        GetSyncRecords(database, SyncKind::Device).value_or(std::vector<CDBSyncDeviceRec>()))
        if (const auto settings = AcquireSyncSettings::FromBlock(record.SYNC_RULES); settings && isWanted(record))
            return ToKnownCard(record.NAME, *settings);
    return {};
}

} // namespace

std::optional<KnownCard> ToKnownCard(const QString& name, const AcquireSyncSettings& settings)
{
    if (settings.destination == Destination::AskEachTime && settings.deletion == Deletion::AskEachTime
        && !settings.letsChoose)
        return {};
    KnownCard card{.name = name, .letsChoose = settings.letsChoose};
    if (settings.destination == Destination::PicturesByDate) {
        card.place = {.folder = AcquireSyncSettings().GetFolder(), .hasDateFolders = true};
    } else if (settings.destination == Destination::Chosen) {
        card.place = {.folder = settings.GetFolder(), .hasDateFolders = settings.subfolder != 0};
        card.names
            = {.text = settings.renames ? settings.GetNameTemplate() : QString(), .skipVideo = settings.namingOption};
        card.turnsUpright = settings.turnsUpright;
    }
    if (settings.deletion == Deletion::All)
        card.deletes = true;
    else if (settings.deletion == Deletion::ByRules)
        SetRules(card, settings);
    return card;
}

std::optional<KnownCard> FindCardOfCatalog(CDataManager& data, const ImportSource& source)
{
    CDatabaseAccess* const database = data.GetDatabase();
    const auto volume = database ? orv::FindVolume(source.path) : std::nullopt;
    const uint32_t signature = volume && volume->mountPoint == source.path ? GetVolumeSignature(source.path) : 0;
    if (signature == 0)
        return {};
    return FindFirst(*database, [=](const auto& record) { return record.DEV_IDENT.toUInt() == signature; });
}

std::optional<KnownCard> GetCardOfCatalog(CDataManager& data, int64_t id)
{
    CDatabaseAccess* const database = data.GetDatabase();
    return database ? FindFirst(*database, [=](const auto& record) { return record.SYNCDEV_ID == id; }) : std::nullopt;
}
