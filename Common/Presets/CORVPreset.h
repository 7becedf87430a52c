// CORVPreset: the base of named settings that lie in a JSON file of their own; the file's name is the preset's.
//
// A kind derives from it, adds its keys in ToJson and FromJson, and registers with the manager's class table.
// CDevelopPreset is the one to imitate.
#pragma once

#include <QJsonObject>
#include <QKeySequence>
#include <QStringList>

#include <map>
#include <memory>
#include <set>

namespace orv {

// The windows in which a preset can have a command and keys. Their names are stored.
enum class PresetFrame { Manage, View, Develop, Edit, Online, Media, Statistics, People };

enum class [[nodiscard]] PresetResult : int{
    Done = 0,
    Replaced = 1, // done too
    TooNew = -1,
    Unreadable = -3,
    BadKey = -4,
    WrongType = -8,
    CantWrite = -9,
    NameTaken = -10,
    CantDelete = -11,
    NotFound = -13, // or the file couldn't be renamed
    LegacyUnreadable = -15,
    NoCategories = -16,
};

[[nodiscard]] inline bool Succeeded(PresetResult result)
{
    return int(result) >= 0;
}

class CORVPreset {
public:
    enum PresetTypes {
#define PRESET_TYPE(name, folder) name,
#include "Common/Presets/PresetTypes.def"
#undef PRESET_TYPE
    };
    enum class CategoryGroup { None, Develop }; // the kinds of one group share their categories

    static constexpr int s_firstCommandId = 38500, s_lastCommandId = 40999;
    static constexpr int s_longestName = 100;
    static constexpr QStringView s_refusedCharacters = uR"(\/:*?"<>|)";

    explicit CORVPreset(PresetTypes type);
    virtual ~CORVPreset(); // its command numbers become free
    CORVPreset(const CORVPreset&) = delete;
    CORVPreset& operator=(const CORVPreset&) = delete;

    [[nodiscard]] static QString GetFolderName(PresetTypes type);
    [[nodiscard]] static CategoryGroup GetCategoryGroup(PresetTypes type);
    [[nodiscard]] static QString MakeValidName(QString name); // so that a file can have it

    [[nodiscard]] PresetTypes GetType() const
    {
        return m_type;
    }
    [[nodiscard]] const QString& GetName() const
    {
        return m_name;
    }
    [[nodiscard]] const QString& GetGuid() const
    {
        return m_guid;
    }
    void NewGuid();
    [[nodiscard]] bool IsInstalled() const
    {
        return m_isInstalled;
    } // came with the program

    [[nodiscard]] const QStringList& GetCategories() const
    {
        return m_categories;
    }
    [[nodiscard]] bool IsInCategory(const QString& name) const
    {
        return m_categories.contains(name, Qt::CaseInsensitive);
    }

    [[nodiscard]] int GetCommandId(PresetFrame frame) const; // 0: none
    [[nodiscard]] QList<QKeySequence> GetShortcuts(PresetFrame frame) const;

    // Overrides call these first.
    [[nodiscard]] virtual QJsonObject ToJson() const;
    virtual PresetResult FromJson(const QJsonObject& root);

    // Takes what older releases kept under this name in the settings store.
    virtual PresetResult ImportLegacyPreset(const QString& /*name*/)
    {
        return PresetResult::Done;
    }
    [[nodiscard]] virtual std::set<PresetFrame> GetShortcutModes() const
    {
        return {};
    }
    [[nodiscard]] virtual QString GetTypeDisplayName() const
    {
        return {};
    }

    // The "Version" of a file or of a kind's own object in it.
    [[nodiscard]] static QJsonObject MakeVersion(int major, int minor);
    static PresetResult ReadVersion(const QJsonObject& owner, int highestMajor, int* minor = nullptr);

protected:
    // False, and nothing changed, for a value of another sort.
    static bool ReadJson(const QJsonValue& value, int& number);
    static bool ReadJson(const QJsonValue& value, double& number);
    static bool ReadJson(const QJsonValue& value, bool& flag);
    static bool ReadJson(const QJsonValue& value, QString& text);

private:
    friend class CORVPresetManager;

    void TakeCommandIds();

    PresetTypes m_type;
    QString m_name, m_guid;
    bool m_isInstalled = false;
    QStringList m_categories;
    std::map<PresetFrame, int> m_commandIds;
    std::map<PresetFrame, QList<QKeySequence>> m_shortcuts;
};

using PresetPtr = std::shared_ptr<CORVPreset>;

} // namespace orv
