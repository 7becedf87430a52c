// CPresetControl: the strip in which a person chooses, saves and deletes named sets of a window's values.
//
// It knows nothing of the window: values travel as texts, and are kept by an IPresetStore.
#pragma once

#include <QWidget>

#include <functional>
#include <memory>

class QComboBox;
class QToolButton;

class IPresetStore {
public:
    virtual ~IPresetStore() = default;

    // Names are compared without regard to case. The empty one is that of the last used values, and isn't listed.
    [[nodiscard]] virtual QStringList GetNames() const = 0;
    [[nodiscard]] virtual QString Load(const QString& name) const = 0; // empty when there is none
    virtual bool Save(const QString& name, const QString& values) = 0;
    virtual bool Remove(const QString& name) = 0;
    [[nodiscard]] virtual bool IsReserved(const QString& /*name*/) const { return false; } // also in other letters

    // For as long as the listener lives: presets that others have changed.
    virtual void Watch(const QObject* /*listener*/, std::function<void()> /*changed*/) { }
};

// What differs from window to window.
struct PresetControlOptions {
    bool canSave = true, canDelete = true; // else there is no button for it
    bool hasLastUsed = true, hasDefault = true;
    bool asksAboutChanges = false; // before another preset takes the place of values that aren't saved
    struct Command {
        QString text;
        std::function<void()> run;
    };
    std::vector<Command> commands = {}; // below the presets; what was chosen before stays chosen
};

class CPresetControl : public QWidget {
    Q_OBJECT

public:
    struct Owner {
        std::function<QString()> read;
        std::function<bool(const QString& values)> apply; // empty values: the defaults. False: they are damaged
        // Before the person's choice takes the place of changed values, where the usual question (see the options)
        // doesn't do. False: they stay. May be missing.
        std::function<bool()> mayReplace = {};
    };
    CPresetControl(std::unique_ptr<IPresetStore> store, Owner owner, PresetControlOptions options = {});

    void SelectLastUsed(); // the defaults when there are no last values
    void SelectDefault();
    void SelectPreset(const QString& name); // nothing happens when there is none
    void StoreLastUsed();
    void RefreshModifiedMark(); // after every change of a value

    bool Store(const QString& name); // without questions; a failure is told
    bool Save();                     // asks for the name. False: the person would rather not
    // With `asksAboutChanges`: before its window takes the values. False: the person wants to go on with them.
    [[nodiscard]] bool LetGoOfChanges();

    [[nodiscard]] QString GetPresetName() const; // empty: none of the saved ones
    [[nodiscard]] bool IsModified() const { return m_owner.read() != m_chosenValues; }

private:
    enum class Entry { Preset, LastUsed, Default, Command };

    void Fill();
    void FollowStore();
    void Select(int index);
    void OnActivated(int index);
    void Choose(int index);
    void Delete();
    [[nodiscard]] Entry EntryAt(int index) const;
    [[nodiscard]] QString NameAt(int index) const;
    [[nodiscard]] int Find(Entry entry, const QString& name = {}) const;

    const std::unique_ptr<IPresetStore> m_pStore;
    const Owner m_owner;
    const PresetControlOptions m_options;
    QComboBox* m_pList;
    QToolButton* m_pDelete;
    int m_chosen = -1;      // the list shows another one while that is being decided
    QString m_chosenValues; // as the owner told them when the entry was chosen
};
