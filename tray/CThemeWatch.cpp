#include "tray/CThemeWatch.h"

#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/Theme.h"

CThemeWatch::CThemeWatch()
    : m_theme(orv::COptions().Get<orv::CGenericOptions>()->theme)
{
    StartTheme(m_theme);
    m_monitor.Start({orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)}, [this, port = m_port] {
        port.Post([this] {
            const QString theme = orv::COptions().Get<orv::CGenericOptions>()->theme;
            if (std::exchange(m_theme, theme) != theme
                && CMirellThemeManager::Get().SetCurrentTheme(theme.toStdString()))
                ApplyThemeChangeToAllWindows();
        });
    });
}

CThemeWatch::~CThemeWatch()
{
    m_monitor.Stop();
    m_port.Close();
}
