#include "Common/Utils/CHelpLauncher.h"

#include "Common/Platform/Programs.h"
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
    return HasHelp() ? m_location + u"#cshid="_s + QString::number(topic) : QString();
}

bool CHelpLauncher::ShowTopic(int topic) const
{
    return HasHelp() && OpenWithUserProgram(GetAddress(topic)).has_value();
}

} // namespace orv
