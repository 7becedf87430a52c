#include "Common/Messaging/ReceivedFiles.h"

#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

const QString s_mainKey = u"Software\\Orv Systems\\Mirell Hemlar\\250"_s;
constexpr int s_lastList = 4999;

// The paths stand behind each other with "|" between them, which a folder's name may hold, too.
QString ToText(const QStringList& paths)
{
    QStringList escaped;
    for (QString path : paths)
        escaped.append(path.replace(u'%', u"%25"_s).replace(u'|', u"%7C"_s));
    return escaped.join(u'|');
}

QStringList FromText(const QString& text)
{
    QStringList paths = text.split(u'|', Qt::SkipEmptyParts);
    for (QString& path : paths)
        path.replace(u"%7C"_s, u"|"_s).replace(u"%25"_s, u"%"_s);
    return paths;
}

std::vector<int> GetListNumbers()
{
    std::vector<int> numbers;
    for (const QString& name : ReceivedFilesKey().Values())
        if (const int number = name.toInt(); number > 0)
            numbers.push_back(number);
    std::ranges::sort(numbers);
    // The numbers begin again at 1 behind the last one: those before the gap are the newer ones then.
    for (size_t i = numbers.size(); i-- > 1;)
        if (numbers[i] - numbers[i - 1] != 1) {
            std::ranges::rotate(numbers, numbers.begin() + static_cast<ptrdiff_t>(i));
            break;
        }
    return numbers;
}

} // namespace

CRegistryKey TrayKey()
{
    return {RegRoot::User, u"Software\\Orv Systems\\MirellTovrin Hemlar\\250"_s};
}

CRegistryKey ReceiverKey()
{
    return TrayKey().SubKey(u"MobileSync"_s);
}

CRegistryKey ReceivedFilesKey()
{
    return ReceiverKey().SubKey(u"FileScan"_s);
}

bool IsReceivingWanted()
{
    return RegKey(RegRoot::User, ReceiverKey().Path()).GetDWORD(u"Receive"_s, 0) != 0;
}

RegResult SetReceivingWanted(bool wanted)
{
    CRegistryTransaction told;
    RegKey(RegRoot::User, ReceiverKey().Path()).SetDWORD(u"Receive"_s, wanted);
    return told.Commit();
}

bool IsReceivingAllowed()
{
    RegKey settings;
    settings.OpenWithMachineDefaults(s_mainKey);
    return settings.GetDWORD(u"DisableMobileSync"_s, 0) != 1;
}

MobileSyncServerInfo ReadMobileSyncServerInfo()
{
    const RegKey key(RegRoot::User, ReceiverKey().Path());
    return {key.GetString(u"HostName"_s, {}), key.GetString(u"IPAddress"_s, {}),
        static_cast<int>(key.GetDWORD(u"Port"_s, 0)), key.GetDWORD(u"Announced"_s, 0) != 0,
        key.GetString(u"Problem"_s, {})};
}

void PublishMobileSyncServerInfo(const MobileSyncServerInfo& info)
{
    if (info == ReadMobileSyncServerInfo())
        return;
    const RegKey key(RegRoot::User, ReceiverKey().Path());
    const CRegistryTransaction transaction; // others see all of it or nothing
    const auto set = [&](const QString& name, const QString& text) {
        if (text.isEmpty())
            key.DeleteValue(name);
        else
            key.SetString(name, text);
    };
    set(u"HostName"_s, info.hostName);
    set(u"IPAddress"_s, info.address);
    set(u"Problem"_s, info.problem);
    for (const auto& [name, number] : {std::pair{u"Port"_s, info.port}, {u"Announced"_s, int(info.isAnnounced)}})
        if (number == 0)
            key.DeleteValue(name);
        else
            key.SetDWORD(name, static_cast<uint32_t>(number));
}

QByteArray BuildMobileSyncLink(const MobileSyncServerInfo& info)
{
    if (!info.IsAvailable())
        return {};
    const RegKey testing(RegRoot::User, s_mainKey + u"\\MobileSyncTesting"_s);
    QString prefix = testing.GetString(u"DeepLinkURL"_s, {});
    if (prefix.isEmpty() || prefix.size() > 998)
        prefix = Str(41378, "mirelldesk://mobile-sync") + u'?';
    const QString link
        = prefix + u"host="_s + info.hostName + u"&port="_s + QString::number(info.port) + u"&ip="_s + info.address;
    return QUrl::toPercentEncoding(link, "!#$&'()*+,/:;=?@[]%"); // what may stand in a link stays as it is
}

bool CFileScanNotifier::Notify(const QStringList& paths)
{
    if (paths.isEmpty())
        return true;
    CRegistryTransaction transaction; // nobody else takes the same number meanwhile
    const std::vector<int> taken = GetListNumbers();
    const int newest = taken.empty() ? 0 : taken.back(), next = newest % s_lastList + 1;
    const bool isFull = std::ranges::find(taken, next) != taken.end(); // then the newest one becomes longer
    const RegKey key(RegRoot::User, ReceivedFilesKey().Path());
    const QString name = QString::number(isFull ? newest : next);
    key.SetString(name, ToText((isFull ? FromText(key.GetString(name, {})) : QStringList()) + paths));
    return transaction.Commit() == RegResult::Done;
}

bool HasPendingFileScanLists()
{
    return !GetListNumbers().empty();
}

std::vector<ReceivedFileList> GetReceivedFileLists()
{
    const RegKey key(RegRoot::User, ReceivedFilesKey().Path());
    std::vector<ReceivedFileList> lists;
    for (const int number : GetListNumbers())
        lists.push_back({number, FromText(key.GetString(QString::number(number), {}))});
    return lists;
}

void DeleteReceivedFileList(const ReceivedFileList& list)
{
    const CRegistryTransaction transaction;
    const RegKey key(RegRoot::User, ReceivedFilesKey().Path());
    const QString name = QString::number(list.number);
    if (FromText(key.GetString(name, {})) == list.paths) // else more files have come into it
        key.DeleteValue(name);
}

} // namespace orv
