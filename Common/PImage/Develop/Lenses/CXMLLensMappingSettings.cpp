#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"

#include "Common/PImage/Develop/Lenses/LensDatabase.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using Key = LensProfileMapping::Key;

// The elements that lie one within the other, down to a "Profile".
constexpr std::array<std::pair<QLatin1StringView, QString Key::*>, 4> s_levels{
    {{"ImageType"_L1, &Key::imageType}, {"Maker"_L1, &Key::maker}, {"Model"_L1, &Key::model}, {"Lens"_L1, &Key::lens}}};

// The file is UTF-16, whatever it says of itself.
std::optional<std::vector<LensProfileMapping>> Parse(const QByteArray& bytes)
{
    QXmlStreamReader xml(QString::fromUtf16(reinterpret_cast<const char16_t*>(bytes.constData()), bytes.size() / 2));
    if (!xml.readNextStartElement() || xml.name() != u"MappedFields")
        return {};
    std::vector<LensProfileMapping> mappings;
    Key key;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        const auto value = [&](const char* name) { return xml.attributes().value(QLatin1StringView(name)).toString(); };
        for (const auto& [element, member] : s_levels)
            if (xml.name() == element)
                key.*member = value("Name");
        if (xml.name() == u"Profile")
            mappings.push_back({key, value("Maker"), value("Model"), CorrectLensName(value("Lens")),
                value("LensDisplay"), value("UseAutoTCA").toInt() != 0, value("AutoApply").toInt() != 0});
    }
    return xml.hasError() ? std::nullopt : std::optional(mappings);
}

void WriteLevel(QXmlStreamWriter& xml, std::vector<LensProfileMapping> mappings, size_t level)
{
    if (level == s_levels.size()) {
        const LensProfileMapping& one = mappings.front();
        xml.writeEmptyElement(u"Profile"_s);
        for (const auto& [name, text] : {std::pair{u"Maker"_s, one.profileMaker}, {u"Model"_s, one.profileModel},
                 {u"Lens"_s, one.profileLens}, {u"LensDisplay"_s, one.lensDisplay},
                 {u"UseAutoTCA"_s, QString::number(one.useAutoTCA)}, {u"AutoApply"_s, QString::number(one.autoApply)}})
            xml.writeAttribute(name, text);
        return;
    }
    const auto& [element, member] = s_levels[level];
    for (auto first = mappings.begin(); first != mappings.end();) {
        const QString name = first->key.*member;
        const auto end = std::stable_partition(
            first, mappings.end(), [&](const LensProfileMapping& one) { return one.key.*member == name; });
        xml.writeStartElement(element);
        xml.writeAttribute(u"Name"_s, name);
        WriteLevel(xml, {std::exchange(first, end), end}, level + 1);
        xml.writeEndElement();
    }
}

QByteArray Format(const std::vector<LensProfileMapping>& mappings)
{
    QString text = uR"(<?xml version="1.0" encoding="utf-8"?>)"_s;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement(u"MappedFields"_s);
    xml.writeAttribute(u"Version"_s, u"1.0"_s);
    xml.writeAttribute(u"ProfileCount"_s, QString::number(mappings.size()));
    WriteLevel(xml, mappings, 0);
    xml.writeEndElement();
    return {reinterpret_cast<const char*>(text.utf16()), 2 * text.size()};
}

} // namespace

Key Key::Of(const ShotInfo& shot)
{
    const auto named = [](const QString& name) { return name.isEmpty() ? Str(26307, "Unknown") : name; };
    return {shot.fileKind, named(shot.maker), named(shot.model), named(shot.lens)};
}

QString LensProfileMapping::GetColumnText(int column) const
{
    const auto word = [](bool isSet) { return isSet ? Str(26291, "Yes") : Str(26292, "No"); };
    return QStringList{key.imageType, key.maker, key.model, key.lens, profileMaker, profileModel, profileLens,
        lensDisplay, word(useAutoTCA), word(autoApply)}
        .value(column);
}

CXMLLensMappingSettings& CXMLLensMappingSettings::GetInstance()
{
    static CXMLLensMappingSettings s_settings(PathCombine(
        GetKnownFolder(KnownFolder::LocalData), u"Orv Systems/LensCorrection/250Hemlar/LensMappingSettings.xml"_s));
    return s_settings;
}

CXMLLensMappingSettings::CXMLLensMappingSettings(QString path)
    : m_path(std::move(path))
{
    if (auto mappings = Parse(ReadWholeFile(m_path).value_or(QByteArray())))
        m_mappings = std::move(*mappings);
    else
        m_isUnreadable = FileExists(m_path);
}

Result<> CXMLLensMappingSettings::AddMapping(const LensProfileMapping& mapping)
{
    return Change(mapping.key, &mapping);
}

Result<> CXMLLensMappingSettings::RemoveMapping(const Key& key)
{
    return Change(key, nullptr);
}

Result<> CXMLLensMappingSettings::Change(const Key& key, const LensProfileMapping* mapping)
{
    const std::scoped_lock lock(m_lock);
    std::vector<LensProfileMapping> mappings = m_mappings;
    std::erase_if(mappings, [&](const LensProfileMapping& one) { return one.key == key; });
    if (mapping)
        mappings.push_back(*mapping);

    Result<> done = m_isUnreadable ? RenameFile(m_path, MakeUniqueFileName(m_path + u".unreadable"_s), IfThere::Fail)
                                   : CreateFolders(GetParentPath(m_path));
    if (!done)
        return done;
    m_isUnreadable = false;
    if ((done = ReplaceFile(m_path, Format(mappings))))
        m_mappings = std::move(mappings);
    return done;
}

std::optional<LensProfileMapping> CXMLLensMappingSettings::GetMapping(const Key& key) const
{
    const std::scoped_lock lock(m_lock);
    const auto found = std::ranges::find(m_mappings, key, &LensProfileMapping::key);
    return found == m_mappings.end() ? std::nullopt : std::optional(*found);
}

std::vector<LensProfileMapping> CXMLLensMappingSettings::GetAllMappings() const
{
    const std::scoped_lock lock(m_lock);
    return m_mappings;
}

void ApplyLensProfileDefaults(
    const ShotInfo& shot, CDevelopLensDistortionParams& group, const CXMLLensMappingSettings& mappings)
{
    AutoLensCorrectionParams& profile = group.Auto;
    profile.m_focalLength = shot.focalLength;
    profile.m_aperture = shot.fNumber;
    auto names = std::tie(profile.m_cameraMaker, profile.m_cameraModel, profile.m_lensModel);
    const auto mapping = mappings.GetMapping(Key::Of(shot));
    if (mapping)
        names = std::tie(mapping->profileMaker, mapping->profileModel, mapping->profileLens);
    else if (!group.IsAutoCorrectionEnabled || profile.m_cameraModel.isEmpty())
        names = std::tie(shot.maker, shot.model, shot.lens);
    if (!group.IsAutoCorrectionEnabled)
        return;
    LookUpLensProfile(profile);
    if (mapping)
        profile.m_doTCA = mapping->useAutoTCA;
}

} // namespace orv
