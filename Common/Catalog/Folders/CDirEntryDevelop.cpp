// How a picture was worked on: edits, develop settings and snapshots.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/DevelopState.h"

bool CDirEntry::IsImageEdited(LoadMode mode) const
{
    return HasFlag(AssetField::IMGEDITED, &CDBAssetRec::IMGEDITED, mode);
}

bool CDirEntry::IsDeveloped(LoadMode mode) const
{
    return HasFlag(AssetField::DEVELOPED, &CDBAssetRec::DEVELOPED, mode);
}

QString CDirEntry::GetDevelopSettings(LoadMode mode) const
{
    return OfRecord<QString>(AssetField::RPP, mode, [](const CDBAssetRec& record) { return record.RPP; });
}

bool CDirEntry::IsDevelopSettingsUsed(LoadMode mode) const
{
    return HasFlag(AssetField::RPPUSED, &CDBAssetRec::RPPUSED, mode);
}

bool CDirEntry::HasSnapshots(LoadMode mode) const
{
    return OfRecord<bool>(
        AssetField::SNAPSHOTS, mode, [](const CDBAssetRec& record) { return !record.SNAPSHOTS.isEmpty(); });
}

QStringList CDirEntry::GetSnapshots(LoadMode mode) const
{
    return SplitSnapshots(
        OfRecord<QString>(AssetField::SNAPSHOTS, mode, [](const CDBAssetRec& record) { return record.SNAPSHOTS; }));
}

bool CDirEntry::SetImageEdited(bool edited)
{
    return OfTarget<bool>([&](const CDirEntry& entry) {
        if (!WriteEditedMark(entry.GetPath(), edited))
            return false;
        entry.NoteInRecord(AssetField::IMGEDITED, [=](CDBAssetRec& record) { record.IMGEDITED = ToTriState(edited); });
        return true;
    });
}

bool CDirEntry::SaveDevelopSettings(const QString& settings, DevelopedVariant variant)
{
    return OfTarget<bool>([&](const CDirEntry& entry) {
        const bool staysUsed = variant == DevelopedVariant::Stays && !entry.CanSave()
            && entry.IsDevelopSettingsUsed(LoadMode::CatalogOrFile);
        OrvMetadata values;
        values.Set(OwnKey::DevelopSettings, settings.isEmpty() ? QStringList() : QStringList{settings});
        // The sidecar of a camera file stays: by its time, other computers hear of what was taken back.
        const bool tellsOthers = !entry.CanSave() && entry.IsDeveloped(LoadMode::File);
        if (!staysUsed)
            values.Set(OwnKey::DevelopSettingsUsed, tellsOthers ? QStringList{QString::number(0)} : QStringList());
        if (!settings.isEmpty())
            values.Set(OwnKey::Edited, QStringList());
        if (!WriteDevelopState(entry.GetPath(), values))
            return false;

        using namespace AssetField;
        entry.NoteInRecord(
            RPP | RPPUSED | DEVELOPED | (settings.isEmpty() ? 0 : Mask{IMGEDITED}), [&](CDBAssetRec& record) {
                record.RPP = settings;
                record.RPPUSED = ToTriState(staysUsed);
                record.DEVELOPED = ToTriState(!settings.isEmpty());
                if (!settings.isEmpty())
                    record.IMGEDITED = TriState::No;
            });
        return variant == DevelopedVariant::Stays
            || m_pDataManager->GetDevelopOutputController().DeleteDevelopedVariant(entry.Self()).has_value();
    });
}

bool CDirEntry::SetDevelopSettingsUsed(bool used)
{
    return OfTarget<bool>([&](const CDirEntry& entry) {
        OrvMetadata values;
        values.Set(OwnKey::DevelopSettingsUsed, QString::number(int(used)));
        if (!entry.CanSave() && entry.IsDevelopSettingsUsed(LoadMode::File) != used
            && !WriteDevelopState(entry.GetPath(), values))
            return false;
        entry.NoteInRecord(AssetField::RPPUSED, [=](CDBAssetRec& record) { record.RPPUSED = ToTriState(used); });
        return true;
    });
}

bool CDirEntry::SetSnapshots(const QStringList& snapshots)
{
    return OfTarget<bool>([&](const CDirEntry& entry) {
        OrvMetadata values;
        values.Set(OwnKey::Snapshots, snapshots);
        if (!WriteDevelopState(entry.GetPath(), values))
            return false;
        entry.NoteInRecord(
            AssetField::SNAPSHOTS, [&](CDBAssetRec& record) { record.SNAPSHOTS = BuildSnapshotsText(snapshots); });
        return true;
    });
}
