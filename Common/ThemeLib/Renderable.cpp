#include "Common/ThemeLib/Renderable.h"

#include "Common/Utils/QtValues.h"

#include <fmt/format.h>
#include <json/json.h>

#include <algorithm>
#include <cstdio>

namespace Theme {

namespace {

// "#RRGGBB", as in "#6495B4"; anything else is black.
orv::ColorRef ParseColor(const std::string& text)
{
    unsigned rgb = 0;
    if (std::sscanf(text.c_str(), "#%6X", &rgb) != 1)
        return orv::MakeColorRef(0, 0, 0);
    return orv::MakeColorRef(static_cast<int>(rgb >> 16), static_cast<int>(rgb >> 8), static_cast<int>(rgb));
}

std::string FormatColor(orv::ColorRef color)
{
    const auto bits = static_cast<uint32_t>(color);
    return fmt::format("#{:02X}{:02X}{:02X}", bits & 255, bits >> 8 & 255, bits >> 16 & 255);
}

} // namespace

Renderable::Renderable(std::string name)
    : m_name(std::move(name))
{
}

const Renderable::Color* Renderable::Find(const std::string& key) const
{
    const auto found = std::ranges::find(m_colors, key, &Color::key);
    return found == m_colors.end() ? nullptr : &*found;
}

orv::ColorRef Renderable::GetColorRef(const std::string& key) const
{
    const Color* const found = Find(key);
    return found ? found->Get() : InvalidColor;
}

QColor Renderable::GetColor(const std::string& key, int alpha) const
{
    const Color* const found = Find(key);
    if (!found)
        return Qt::black;
    QColor color = orv::ToQColor(found->Get());
    color.setAlpha(alpha & 255);
    return color;
}

Renderable::Color& Renderable::FindOrAdd(const std::string& key)
{
    const auto found = std::ranges::find(m_colors, key, &Color::key);
    return found == m_colors.end() ? m_colors.emplace_back(Color{key, InvalidColor, {}, {}}) : *found;
}

void Renderable::SetColor(const std::string& key, orv::ColorRef color)
{
    FindOrAdd(key).ofPerson = color;
}

void Renderable::ResetColor(const std::string& key)
{
    FindOrAdd(key).ofPerson.reset();
}

bool Renderable::IsColorSet(const std::string& key) const
{
    const Color* const found = Find(key);
    return found && found->ofPerson;
}

void Renderable::SetThemeColor(const std::string& key, orv::ColorRef color)
{
    FindOrAdd(key).ofTheme = color;
}

std::shared_ptr<Renderable> Renderable::GetChild(const std::string& key) const
{
    const auto found = std::ranges::find(m_children, key, &Renderable::GetName);
    return found == m_children.end() ? std::make_shared<Renderable>("Dummy") : *found;
}

std::shared_ptr<Renderable> Renderable::AddChild(const std::string& key)
{
    const auto found = std::ranges::find(m_children, key, &Renderable::GetName);
    return found == m_children.end() ? m_children.emplace_back(std::make_shared<Renderable>(key)) : *found;
}

void Renderable::ForEachColor(const std::function<void(const std::string&, orv::ColorRef)>& visit) const
{
    for (const Color& color : m_colors)
        visit(color.key, color.Get());
}

void Renderable::ForEachChild(
    const std::function<void(const std::string&, const std::shared_ptr<Renderable>&)>& visit) const
{
    for (const auto& child : m_children)
        visit(child->m_name, child);
}

void Renderable::Load(const Json::Value& parent, GivenBy giver)
{
    if (!parent.isObject() || !parent[m_name].isObject())
        return;

    const Json::Value& own = parent[m_name];
    for (Color& color : m_colors)
        if (const Json::Value& text = own[color.key]; text.isString())
            (giver == GivenBy::Person ? color.ofPerson : color.ofDocument) = ParseColor(text.asString());
    for (const auto& child : m_children)
        child->Load(own, giver);
}

void Renderable::Save(Json::Value& parent) const
{
    Json::Value own(Json::objectValue);
    for (const Color& color : m_colors)
        if (color.ofPerson)
            own[color.key] = FormatColor(*color.ofPerson);
    for (const auto& child : m_children)
        child->Save(own);
    if (!own.empty())
        parent[m_name] = std::move(own);
}

} // namespace Theme
