// CActionCategoryManager: the categories of actions, for all windows.
//
// Each folder of actions has a document "ActionsCategories.json" with the categories that its actions need. An action
// that nobody has filed is in the default category, which is in no document. Any thread may ask; whatever changes
// something writes the documents, and isn't called on the window's thread.
#pragma once

#include "Common/Base/Result.h"

#include <QHash>
#include <QObject>
#include <QStringList>

#include <map>
#include <memory>
#include <mutex>

class CActionScriptManager;
class QJsonObject;
struct Action;

enum class ActionCategoryType {
    General,
    Protected, // can't be deleted
    Phantom,   // the default one: neither deleted nor stored
    Error,     // a document names a type that we don't know
};

class CActionCategoryManager final : public QObject {
    Q_OBJECT

public:
    explicit CActionCategoryManager(CActionScriptManager& actions);

    void Load();                      // when the actions are known; again for another folder
    void Reload();                    // another program may have changed the documents
    orv::Result<> LoadAndTakeAlong(); // the same for actions that have moved: what was known holds there too

    [[nodiscard]] QStringList GetCategoryNames() const; // sorted; letter case doesn't count in any name
    [[nodiscard]] bool CategoryExists(const QString& name) const;
    [[nodiscard]] ActionCategoryType GetCategoryType(const QString& name) const;
    [[nodiscard]] QString GetActionCategory(const QString& guid) const;
    [[nodiscard]] std::vector<std::shared_ptr<const Action>> GetActionsOf(const QString& category) const;

    [[nodiscard]] static QString GetDefaultCategory();
    [[nodiscard]] QString GetInitialCategory() const; // that people see first

    // A category that isn't there is made. A failure means that the documents couldn't be written: then nothing has
    // changed.
    orv::Result<> AddCategory(const QString& name);
    orv::Result<> DeleteCategory(const QString& name); // its actions go to the default one
    orv::Result<> MoveActions(const QStringList& guids, const QString& category);
    orv::Result<> MoveActions(const QHash<QString, QString>& categories); // by GUID
    orv::Result<> Save();                                                 // the documents name the actions too

    // The document that a package has for its actions: of those of the person that are filed.
    [[nodiscard]] QByteArray ExportCategories(const QStringList& guids) const;
    // What such a document says, by the GUIDs that the package has. Nothing when it can't be read.
    [[nodiscard]] static QHash<QString, QString> ReadPackageCategories(const QByteArray& document);

Q_SIGNALS:
    void CategoriesChanged(); // on the thread that made the change

private:
    struct Category {
        ActionCategoryType type = ActionCategoryType::General;
        int origins = 0; // of the documents that have it: bits of ActionOrigin

        bool operator==(const Category&) const = default;
    };
    struct LessWithoutCase {
        bool operator()(const QString& a, const QString& b) const { return a.compare(b, Qt::CaseInsensitive) < 0; }
    };
    struct State {
        std::map<QString, Category, LessWithoutCase> categories;
        QHash<QString, QString> filed; // the category of an action, by its GUID

        bool operator==(const State&) const = default;
    };

    // What the documents say. Of one that is missing or damaged, such as that of a folder whose drive is away, what was
    // known counts on.
    [[nodiscard]] State Read(const State& known) const;
    [[nodiscard]] static bool ReadDocument(State& state, const QString& path, int origin);
    static void Merge(State& state, const QJsonObject& document, int origin);
    orv::Result<> Write(const State& state, int origin) const;
    // Makes the change, writes both documents and tells everybody.
    orv::Result<> Change(const std::function<void(State&)>& change);
    void File(State& state, const QString& guid, const QString& category) const;

    CActionScriptManager& m_actions;
    mutable std::recursive_mutex m_lock; // guards the state, and is held while it is written
    State m_state;
};
