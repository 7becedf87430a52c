#include "Common/Utils/CHelpLauncher.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/RegKey.h"

using namespace Qt::StringLiterals;

namespace orv {

CHelpLauncher::CHelpLauncher(const QString& programKeyPath, const QString& defaultLanguage)
{
    const RegKey key(RegRoot::User, programKeyPath + u"\\Info\\Help"_s);
    const QString language = key.GetString(u"langCode"_s, defaultLanguage);
    if (!language.isEmpty())
        m_location = key.GetString(u"url"_s, {}).replace(u"%s"_s, language);
}

QString CHelpLauncher::GetAddress(int topic) const
{
    if (!m_location.isEmpty())
        return m_location + u"#cshid="_s + QString::number(topic);
    const QString manual = GetProgramFolder() + u"/manual/"_s, page = manual + u"topic-%1.html"_s.arg(topic);
    return FileExists(page) ? page : manual + u"index.html"_s;
}

} // namespace orv
