#include "Common/Presets/CORVPreset.h"

#include "Common/Presets/Private/PresetFiles.h"

#include <QUuid>

#include <bitset>
#include <mutex>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

struct TypeInfo {
    const char *name, *folder;
};
constexpr TypeInfo s_types[] = {
#define PRESET_TYPE(name, folder) {#name, folder},
#include "Common/Presets/PresetTypes.def"
#undef PRESET_TYPE
};

// Files of format 1.0 don't say whether they were installed.
constexpr std::array s_earlyInstalledGuids{"5decfd94-7466-41ef-9f1f-22f9b37265e9"_L1,
    "8ca3731c-7bac-4d28-9bf1-08b30215abf8"_L1, "035a04fb-1160-4529-b499-fbf70fad6834"_L1,
    "7bda3ddf-1330-4bbf-8cdb-ecabdd03d5d1"_L1, "4d9a1430-8577-4c57-b472-8d8e631b4478"_L1,
    "100b9a41-183c-4628-b9ff-2dcf0f0efe7b"_L1};

constinit std::mutex s_commandLock; // guards the one below
constinit std::array<std::bitset<CORVPreset::s_lastCommandId - CORVPreset::s_firstCommandId + 1>, 3> s_takenCommands;

} // namespace

CORVPreset::CORVPreset(PresetTypes type)
    : m_type(type)
{
    NewGuid();
}

CORVPreset::~CORVPreset()
{
    const std::scoped_lock lock(s_commandLock);
    for (const auto [frame, id] : m_commandIds)
        s_takenCommands[int(frame)].reset(id - s_firstCommandId);
}

void CORVPreset::TakeCommandIds()
{
    const std::scoped_lock lock(s_commandLock);
    for (const PresetFrame frame : GetShortcutModes()) {
        if (size_t(frame) >= s_takenCommands.size())
            continue;
        auto& taken = s_takenCommands[int(frame)];
        size_t free = 0;
        while (free < taken.size() && taken[free])
            ++free;
        if (free < taken.size()) {
            taken.set(free);
            m_commandIds[frame] = s_firstCommandId + int(free);
        }
    }
}

QString CORVPreset::GetFolderName(PresetTypes type)
{
    return QString::fromLatin1(s_types[type].folder);
}

CORVPreset::CategoryGroup CORVPreset::GetCategoryGroup(PresetTypes type)
{
    return type >= PRESET_DEVELOP_GLOBAL && type < PRESET_DEVELOP_GROUP_NOPRESET ? CategoryGroup::Develop
                                                                                 : CategoryGroup::None;
}

QString CORVPreset::MakeValidName(QString name)
{
    for (QChar& c : name)
        if (s_refusedCharacters.contains(c) || c < u' ')
            c = u'_';
    constexpr int MostBytes = 240; // a file's name has 255 at most, and other scripts need several for a character
    while (name.toUtf8().size() > MostBytes)
        name.chop(name.back().isLowSurrogate() ? 2 : 1);
    return name.isEmpty() ? u"_"_s : name;
}

void CORVPreset::NewGuid()
{
    m_guid = QUuid::createUuid().toString(QUuid::WithoutBraces);
}

int CORVPreset::GetCommandId(PresetFrame frame) const
{
    return m_commandIds.contains(frame) ? m_commandIds.at(frame) : 0;
}

QList<QKeySequence> CORVPreset::GetShortcuts(PresetFrame frame) const
{
    return m_shortcuts.contains(frame) ? m_shortcuts.at(frame) : QList<QKeySequence>();
}

QJsonObject CORVPreset::ToJson() const
{
    QJsonObject root = NewPresetDocument(1);
    root[u"Installed"] = m_isInstalled;
    root[u"GUID"] = m_guid;
    root[u"Type"] = QLatin1StringView(s_types[m_type].name);
    return root;
}

PresetResult CORVPreset::FromJson(const QJsonObject& root)
{
    int minor = 0;
    if (const PresetResult version = ReadVersion(root, 1, &minor); !Succeeded(version))
        return version;
    if (!root[u"ApplicationName"].isString() || !ReadJson(root[u"GUID"], m_guid))
        return PresetResult::BadKey;
    if (root[u"Version"][u"Major"].toInt() < 1 || minor < 1) {
        m_isInstalled = std::ranges::count(s_earlyInstalledGuids, m_guid) > 0;
        return PresetResult::Done;
    }
    const auto* type = std::ranges::find(s_types, root[u"Type"].toString().toStdString(), &TypeInfo::name);
    if (!ReadJson(root[u"Installed"], m_isInstalled) || type == std::end(s_types))
        return PresetResult::BadKey;
    return type == &s_types[m_type] ? PresetResult::Done : PresetResult::WrongType;
}

QJsonObject CORVPreset::MakeVersion(int major, int minor)
{
    return {{u"Major"_s, major}, {u"Minor"_s, minor}};
}

PresetResult CORVPreset::ReadVersion(const QJsonObject& owner, int highestMajor, int* minor)
{
    int first = 0, second = 0;
    if (!ReadJson(owner[u"Version"][u"Major"], first) || !ReadJson(owner[u"Version"][u"Minor"], second))
        return PresetResult::BadKey;
    if (minor)
        *minor = second;
    return first > highestMajor || first < 0 ? PresetResult::TooNew : PresetResult::Done;
}

bool CORVPreset::ReadJson(const QJsonValue& value, int& number)
{
    const bool fits = value.isDouble() && value.toDouble() >= INT32_MIN && value.toDouble() <= INT32_MAX;
    if (fits || value.isBool())
        number = fits ? int(value.toDouble()) : value.toBool();
    return fits || value.isBool();
}

bool CORVPreset::ReadJson(const QJsonValue& value, double& number)
{
    number = value.toDouble(number);
    return value.isDouble();
}

bool CORVPreset::ReadJson(const QJsonValue& value, bool& flag)
{
    flag = value.toBool(flag);
    return value.isBool();
}

bool CORVPreset::ReadJson(const QJsonValue& value, QString& text)
{
    text = value.toString(text);
    return value.isString();
}

} // namespace orv
