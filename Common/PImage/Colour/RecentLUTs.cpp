#include "Common/PImage/Colour/RecentLUTs.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/RegKey.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

RegKey ListKey()
{
    return {RegRoot::User, uR"(Software\Orv Systems\ZozuDez\Version 1.0\RecentLUTs)"_s};
}

RegKey EntryKey(const QString& name)
{
    RegKey key;
    key.OpenSubKey(ListKey(), name);
    return key;
}

} // namespace

RecentLUTList ReadRecentLUTs()
{
    QStringList names = ListKey().EnumSubKeys();
    std::ranges::sort(names, {}, [](const QString& name) { return std::pair(name.size(), name); }); // 2 before 10
    RecentLUTList list;
    for (const QString& name : names) {
        const RegKey key = EntryKey(name);
        const auto file = key.GetString(u"filename"_s), time = key.GetString(u"lastusedtime"_s);
        if (!file || !time)
            continue;
        if (key.GetDWORD(u"selected"_s, 0))
            list.selected = int(list.entries.size());
        list.entries.push_back({ToDisplayName(file->section(u'/', -1).section(u'.', 0, -2)), *file, time->toUInt()});
    }
    return list;
}

void WriteRecentLUTs(const RecentLUTList& list)
{
    const CRegistryTransaction together;
    for (const QString& name : ListKey().EnumSubKeys())
        ListKey().DeleteSubKey(name);
    for (int index = 0; const RecentLUTInfo& entry : list.entries) {
        const RegKey key = EntryKey(u"LUTFile%1"_s.arg(index));
        (void)key.SetDWORD(u"selected"_s, index++ == list.selected);
        (void)key.SetString(u"label"_s, entry.label);
        (void)key.SetString(u"filename"_s, entry.filename);
        (void)key.SetString(u"lastusedtime"_s, QString::number(uint32_t(entry.lastUsedTime)));
    }
}

void AddRecentLUT(const RecentLUTInfo& entry)
{
    RecentLUTList list = ReadRecentLUTs();
    if (const auto known = std::ranges::find(list.entries, entry.filename, &RecentLUTInfo::filename);
        known != list.entries.end())
        *known = entry;
    else
        list.entries.push_back(entry);
    WriteRecentLUTs(list);
}

QString GetLUTFolder()
{
    const QString folder = ListKey().GetString(u"LUTpath"_s, {});
    return folder.isEmpty() ? LocalDataPath(u"Orv Systems/LUTs/V10"_s) : folder;
}

QString FindLUTFolder()
{
    const QString folder = GetLUTFolder();
    return FileExists(folder) ? folder : QString();
}

void SetLUTFolder(const QString& folder)
{
    (void)ListKey().SetString(u"LUTpath"_s, folder);
}

} // namespace orv
