#include "Common/PImage/Colour/ProfileFiles.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"

#include <QStandardPaths>

#include <lcms2.h>

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;

Profile Open(const QString& path)
{
    return {cmsOpenProfileFromFile(ToFileBytes(path).c_str(), "r"), cmsCloseProfile};
}

QString Describe(const Profile& profile)
{
    std::array<char, 512> text{};
    if (profile)
        cmsGetProfileInfoASCII(profile.get(), cmsInfoDescription, "en", "US", text.data(), text.size());
    return QString::fromLatin1(text.data());
}

// The system's and the user's come first.
QStringList ProfileFolders()
{
    QStringList folders;
    for (const QString& place : QStandardPaths::standardLocations(QStandardPaths::GenericDataLocation))
        folders << place + u"/color/icc"_s << place + u"/icc"_s;
    folders << GetProgramFolder() + u"/color"_s;
    return folders;
}

void ListProfiles(const QString& folder, QStringList& paths, int depth = 0)
{
    for (CFolderReader reader(folder); reader.Next();) {
        const QString path = folder + u'/' + reader.Name();
        if (reader.Kind() == FileKind::Folder && depth < 3)
            ListProfiles(path, paths, depth + 1);
        else if (path.endsWith(u".icc"_s, Qt::CaseInsensitive) || path.endsWith(u".icm"_s, Qt::CaseInsensitive))
            paths << path;
    }
}

QStringList ListProfiles()
{
    QStringList paths;
    for (const QString& folder : ProfileFolders())
        ListProfiles(folder, paths);
    return paths;
}

} // namespace

QString GetColorProfilePath(const QString& fileName)
{
    for (const QString& folder : ProfileFolders()) // the usual places need no search
        if (FileExists(folder + u'/' + fileName))
            return folder + u'/' + fileName;
    const QStringList paths = ListProfiles();
    const auto found = std::ranges::find_if(paths, [&](const QString& path) { return path.endsWith(u'/' + fileName); });
    return found == paths.end() ? QString() : *found;
}

QString GetColorProfileDescription(const QString& path)
{
    return Describe(Open(path));
}

QString DescribeColorProfile(const QByteArray& profile)
{
    return Describe({cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size())), cmsCloseProfile});
}

bool IsPrinterProfile(const QString& path)
{
    const Profile profile = Open(path);
    return profile && cmsGetDeviceClass(profile.get()) == cmsSigOutputClass;
}

bool SameColorProfile(const QString& a, const QString& b)
{
    const auto one = ReadWholeFile(a), other = ReadWholeFile(b);
    return one && other && *one == *other && Open(a);
}

std::vector<ColorProfileFile> EnumerateColorProfiles(bool forPrinters)
{
    std::vector<ColorProfileFile> profiles;
    for (const QString& path : ListProfiles()) {
        const QString name = path.section(u'/', -1);
        const QString description = GetColorProfileDescription(path);
        const bool isKnown = std::ranges::any_of(profiles, [&](const ColorProfileFile& other) {
            return other.description == description
                || other.path.section(u'/', -1).compare(name, Qt::CaseInsensitive) == 0;
        });
        if (!isKnown && !description.isEmpty()
            && (!forPrinters || IsPrinterProfile(path) || name == QStringView(StandardProfileName)))
            profiles.push_back({description, path});
    }
    return profiles;
}

std::vector<ColorProfileFile> GetStandardColorProfiles()
{
    std::vector<ColorProfileFile> profiles;
    for (const QString& name :
        {u"ColorMatchRGB.icc"_s, u"ZezPhoto.icm"_s, u"AdobeRGB1998.icc"_s, QString::fromUtf16(StandardProfileName)})
        if (const QString path = GetColorProfilePath(name); !path.isEmpty())
            profiles.push_back({GetColorProfileDescription(path), path});
    return profiles;
}

} // namespace orv
