// CSnapshotController: the named versions of one picture's develop settings, in the order in which they were made.
//
// Each is stored as one text: its name, then the settings; ">" in front marks the one that the picture shows.
#pragma once

#include <QObject>
#include <QStringList>

namespace orv {

struct Snapshot {
    QString name, settings;
};

class CSnapshotController final : public QObject {
    Q_OBJECT

public:
    static constexpr QStringView s_refusedCharacters = u"<>";

    [[nodiscard]] const std::vector<Snapshot>& GetSnapshots() const { return m_snapshots; }
    [[nodiscard]] const Snapshot* Find(const QString& name) const;
    [[nodiscard]] const QString& GetCurrentName() const { return m_current; }

    // False for a name that is taken or couldn't be read back.
    bool AddSnapshot(const QString& name, const QString& settings); // it becomes the current one
    bool RenameSnapshot(const QString& name, const QString& newName);
    void OverwriteSnapshot(const QString& name, const QString& settings);
    void DeleteSnapshot(const QString& name);
    void SelectSnapshot(const QString& name);
    void ClearCurrentSnapshot() { SelectSnapshot({}); }

    [[nodiscard]] QStringList SaveSnapshots() const;
    void ReplaceSnapshots(const QStringList& texts);
    [[nodiscard]] bool IsModified() const { return m_isModified; }
    void MarkSaved() { m_isModified = false; }

Q_SIGNALS:
    void Changed();

private:
    [[nodiscard]] bool IsFree(const QString& name) const;
    void Modified(const QString& current);

    std::vector<Snapshot> m_snapshots;
    QString m_current;
    bool m_isModified = false;
};

} // namespace orv
