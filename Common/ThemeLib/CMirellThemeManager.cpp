#include "Common/ThemeLib/CMirellThemeManager.h"

#include "Common/Platform/CFileReplacement.h"

#include <QFile>

#include <json/json.h>

using orv::Failure;
using orv::Result;

CMirellThemeManager& CMirellThemeManager::Get()
{
    static CMirellThemeManager manager;
    return manager;
}

CMirellThemeManager::CMirellThemeManager()
{
    m_themes["Light"] = std::make_shared<CMirellTheme>("Light", CMirellTheme::Template::Light, 22127);
    m_themes["Medium"] = std::make_shared<CMirellTheme>("Medium", CMirellTheme::Template::Medium, 22128);
    m_themes["Dark"] = std::make_shared<CMirellTheme>("Dark", CMirellTheme::Template::Dark, 22129);
    m_current = m_themes["Dark"];
}

bool CMirellThemeManager::SetCurrentTheme(const std::string& name)
{
    const auto theme = GetTheme(name);
    if (!theme)
        return false;
    m_current = theme;
    OnColorsChanged();
    return true;
}

std::shared_ptr<CMirellTheme> CMirellThemeManager::GetTheme(const std::string& name) const
{
    const auto found = m_themes.find(name);
    return found == m_themes.end() ? nullptr : found->second;
}

void CMirellThemeManager::ForEachTheme(
    const std::function<void(const std::string&, const std::shared_ptr<CMirellTheme>&)>& visit) const
{
    for (const auto& [name, theme] : m_themes)
        visit(name, theme);
}

Result<> CMirellThemeManager::LoadFromFile(const QString& path, CMirellTheme::GivenBy giver)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return Failure("theme document: " + file.errorString().toStdString());

    const QByteArray text = file.readAll();
    const std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
    Json::Value document;
    std::string errors;
    try {
        if (!reader->parse(text.data(), text.data() + text.size(), &document, &errors))
            return Failure("theme document: " + errors);
    } catch (const Json::Exception& error) { // nested too deeply
        return Failure(std::string("theme document: ") + error.what());
    }
    ReadDocument(document, giver);
    return {};
}

void CMirellThemeManager::ReadDocument(const Json::Value& document, CMirellTheme::GivenBy giver)
{
    if (!document.isObject())
        return;
    for (const std::string& name : document.getMemberNames()) {
        const Json::Value& entry = document[name];
        if (!entry.isObject() || !entry["Colors"].isObject())
            continue;

        auto& theme = m_themes[name];
        if (!theme) {
            const bool light = entry["Template"].isString() && entry["Template"].asString() == "Light";
            const int stringId = entry["StringID"].isUInt() ? static_cast<uint16_t>(entry["StringID"].asUInt()) : 0;
            theme = std::make_shared<CMirellTheme>(
                name, light ? CMirellTheme::Template::Light : CMirellTheme::Template::Dark, stringId);
        }
        theme->Load(entry["Colors"], giver);
    }
    OnColorsChanged();
}

Result<> CMirellThemeManager::SaveToFile(const QString& path) const
{
    Json::Value document(Json::objectValue);
    for (const auto& [name, theme] : m_themes) {
        Json::Value colors(Json::objectValue);
        theme->Save(colors);
        if (colors.empty())
            continue;
        Json::Value& entry = document[name];
        entry["Template"] = theme->IsDark() ? "Dark" : "Light";
        entry["StringID"] = theme->GetStringId();
        entry["Colors"] = std::move(colors);
    }
    return orv::ReplaceFile(path, QByteArrayView(document.toStyledString()));
}
