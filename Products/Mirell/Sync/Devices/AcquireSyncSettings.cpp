#include "Products/Mirell/Sync/Devices/AcquireSyncSettings.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CAcquireOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Sync/Engine/CSettingsBlock.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int TextRoom = 512, SubfolderRoom = 600;

// Calls with each number of the block, in its order from the first byte on.
void VisitNumbers(auto& settings, const auto& visit)
{
    int at = 0;
    const auto next = [&](auto& member) {
        visit(at, member);
        at += 4;
    };
    next(settings.renames);
    next(settings.turnsUpright);
    next(settings.namingOption);
    next(settings.letsChoose);
    next(settings.destination);
    next(settings.deletion);
    next(settings.deletionChoice);
    next(settings.rule);
    next(settings.unit);
    next(settings.subfolder);
    next(settings.percent);
    next(settings.pictures);
    next(settings.age);
}

void VisitTexts(auto& settings, const auto& visit)
{
    constexpr int firstText = 52;
    visit(firstText, TextRoom, settings.nameTemplate);
    visit(firstText + TextRoom, TextRoom, settings.folder);
    visit(firstText + 2 * TextRoom, SubfolderRoom, settings.lastSubfolder);
}

} // namespace

QString AcquireSyncSettings::GetFolder() const
{
    return folder.startsWith(u'/') ? folder : orv::GetKnownFolder(orv::KnownFolder::Pictures);
}

QString AcquireSyncSettings::GetNameTemplate() const
{
    if (!nameTemplate.isEmpty())
        return nameTemplate;
    const QString usual = orv::COptions().Get<orv::CAcquireOptions>()->acquireNameTemplate;
    return usual.isEmpty() ? GetFieldPlaceholder(MDSF_EXIF_DATETIMEORIGINAL) + u"_####"_s : usual;
}

QByteArray AcquireSyncSettings::ToBlock() const
{
    CSettingsBlock block(BlockSize);
    VisitNumbers(*this, [&](int at, const auto& member) { block.PutNumber(at, uint32_t(member)); });
    VisitTexts(*this, [&](int at, int room, const QString& text) { block.PutText(at, room, text); });
    return block.GetBytes();
}

std::optional<AcquireSyncSettings> AcquireSyncSettings::FromBlock(const QByteArray& bytes)
{
    if (bytes.size() != BlockSize)
        return {};
    const CSettingsBlock block(bytes);
    AcquireSyncSettings settings;
    VisitNumbers(settings, [&]<class Member>(int at, Member& member) { member = Member(block.GetNumber(at)); });
    VisitTexts(settings, [&](int at, int room, QString& text) { text = block.GetText(at, room); });
    return settings;
}
