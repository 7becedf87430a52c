#include "tray/MobileSync/Protocol/ServerInfo.h"

#include "Common/Platform/Usage.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QSysInfo>

using namespace Qt::StringLiterals;

void AddServerInfo(QJsonObject& json)
{
    // Of the four parts of a version, phones know the first, the second and the last.
    const QStringList parts = QString::fromLatin1(orv::ProgramVersion).split(u'.');
    const QString version = parts.value(0) + u'.' + parts.value(1) + u'.' + parts.value(3);
    json[u"ServerInfo"_s] = QJsonObject{{u"OperatingSystem"_s, u"Linux"_s}, {u"OSVersionSimple"_s, u"Linux"_s},
        {u"OSVersion"_s, QSysInfo::kernelVersion()}, {u"ProductSimple"_s, u"Mirell Hemlar"_s},
        {u"ProductFullLocalized"_s, orv::Str(121, "MirellDesk")}, {u"ProductVersion"_s, version},
        {u"ServerVersion"_s, version}, {u"DevelopModeSupport"_s, true}, {u"EditModeSupport"_s, true},
        {u"RawProcessingSupport"_s, true}, {u"HEIFSupport"_s, true}, {u"H265Support"_s, true}};
}

QString GetHostName()
{
    return QSysInfo::machineHostName();
}
