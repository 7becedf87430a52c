#include "Common/Settings/CScannerOptions.h"

#include "Common/Platform/KnownFolders.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// Folder n lies in three values, "<prefix>pidl-n" and two more; the first missing number ends the list.
std::vector<ScannerFolder> LoadFolders(const RegKey& key, const QString& prefix)
{
    std::vector<ScannerFolder> folders;
    for (int i = 0;; ++i) {
        const QString number = QString::number(i);
        const std::optional<QByteArray> place = key.QueryValue(prefix + u"pidl-"_s + number);
        if (!place || place->isEmpty())
            return folders;
        if (const ItemId folder = ItemId::FromStored(*place); !folder.IsEmpty())
            folders.push_back({folder, key.GetDWORD(prefix + u"rescan-"_s + number, 0) != 0,
                key.GetDWORD(prefix + u"subfolders-"_s + number, 1) != 0});
    }
}

void SaveFolders(const RegKey& key, const QString& prefix, const std::vector<ScannerFolder>& folders)
{
    for (int i = 0;; ++i) {
        const QString number = QString::number(i);
        const bool isThere = key.QueryValue(prefix + u"pidl-"_s + number).has_value();
        for (const QString& name : {u"pidl-"_s, u"subfolders-"_s, u"rescan-"_s})
            key.DeleteValue(prefix + name + number);
        if (!isThere)
            break;
    }
    for (size_t i = 0; i < folders.size(); ++i) {
        const QString number = QString::number(i);
        key.SetBinary(prefix + u"pidl-"_s + number, folders[i].folder.Url());
        key.SetDWORD(prefix + u"subfolders-"_s + number, folders[i].subFolders);
        key.SetDWORD(prefix + u"rescan-"_s + number, folders[i].rescan);
    }
}

} // namespace

void CScannerOptions::Load()
{
    COptionsTemplate::Load();
    folders = LoadFolders(OpenKey(), u"scanner-"_s);
}

void CScannerOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    if (!m_folders.TakeChange())
        return;
    SaveFolders(OpenKey(), u"scanner-"_s, folders);
}

QString CCrawlerOptions::ValueName(const char* name) const
{
    return m_catalog + u"-Crawler-"_s + QString::fromLatin1(name);
}

std::vector<ScannerFolder> CCrawlerOptions::GetFolders() const
{
    if (folders.empty() && setDefaultScanFolder)
        return {{.folder = ItemId::FromPath(GetKnownFolder(KnownFolder::Pictures))}};
    return folders;
}

bool CCrawlerOptions::LoadTrayIconSetting()
{
    return showTrayIcon = OpenKey().GetDWORD(TrayIconSetting, 1) != 0;
}

void CCrawlerOptions::Load()
{
    const RegKey key = OpenKey();
    LoadTrayIconSetting();
    scanImagesOnly = key.GetDWORD(ValueName("ScanImageOnly"), 1) != 0;
    enabled = key.GetDWORD(ValueName("Enable"), 1) != 0;
    setDefaultScanFolder = key.GetDWORD(ValueName("SetDefaultScanFolder"), 1) != 0;
    idleTimeMinutes = static_cast<int>(key.GetDWORD(ValueName("IdleTime"), 5));
    folders = LoadFolders(key, ValueName(""));
}

void CCrawlerOptions::Save()
{
    const CRegistryTransaction transaction;
    const RegKey key = OpenKey();
    key.SetDWORD(TrayIconSetting, LoadTrayIconSetting()); // the tray companion's word counts
    if (m_folders.TakeChange())
        SaveFolders(key, ValueName(""), folders);
    if (!m_switches.TakeChange())
        return;
    key.SetDWORD(ValueName("ScanImageOnly"), scanImagesOnly);
    key.SetDWORD(ValueName("Enable"), enabled);
    key.SetDWORD(ValueName("SetDefaultScanFolder"), setDefaultScanFolder);
    key.SetDWORD(ValueName("IdleTime"), static_cast<uint32_t>(idleTimeMinutes));
}

} // namespace orv
