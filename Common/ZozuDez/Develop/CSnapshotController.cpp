#include "Common/ZozuDez/Develop/CSnapshotController.h"

using namespace Qt::StringLiterals;

namespace orv {

const Snapshot* CSnapshotController::Find(const QString& name) const
{
    const auto found = std::ranges::find(m_snapshots, name, &Snapshot::name);
    return found == m_snapshots.end() ? nullptr : &*found;
}

bool CSnapshotController::IsFree(const QString& name) const
{
    return !name.isEmpty() && !Find(name)
        && std::ranges::none_of(s_refusedCharacters, [&](QChar refused) { return name.contains(refused); });
}

bool CSnapshotController::AddSnapshot(const QString& name, const QString& settings)
{
    if (!IsFree(name))
        return false;
    m_snapshots.push_back({name, settings});
    Modified(name);
    return true;
}

bool CSnapshotController::RenameSnapshot(const QString& name, const QString& newName)
{
    const auto found = std::ranges::find(m_snapshots, name, &Snapshot::name);
    if (found == m_snapshots.end() || !IsFree(newName))
        return false;
    const bool isCurrent = name == m_current;
    found->name = newName;
    Modified(isCurrent ? newName : m_current);
    return true;
}

void CSnapshotController::OverwriteSnapshot(const QString& name, const QString& settings)
{
    const auto found = std::ranges::find(m_snapshots, name, &Snapshot::name);
    if (found == m_snapshots.end())
        return;
    found->settings = settings;
    Modified(name);
}

void CSnapshotController::DeleteSnapshot(const QString& name)
{
    const auto found = std::ranges::find(m_snapshots, name, &Snapshot::name);
    if (found == m_snapshots.end())
        return;
    const bool isCurrent = name == m_current;
    m_snapshots.erase(found);
    Modified(isCurrent ? QString() : m_current);
}

void CSnapshotController::SelectSnapshot(const QString& name)
{
    if (std::exchange(m_current, name) != m_current)
        Q_EMIT Changed();
}

void CSnapshotController::Modified(const QString& current)
{
    m_current = current;
    m_isModified = true;
    Q_EMIT Changed();
}

QStringList CSnapshotController::SaveSnapshots() const
{
    QStringList texts;
    for (const Snapshot& snapshot : m_snapshots)
        texts << (!m_current.isEmpty() && snapshot.name == m_current ? u'>' + snapshot.name : snapshot.name)
                + snapshot.settings;
    return texts;
}

void CSnapshotController::ReplaceSnapshots(const QStringList& texts)
{
    m_snapshots.clear();
    m_current.clear();
    m_isModified = false;
    for (const QString& text : texts) {
        const QString marked = text.first(std::max<qsizetype>(text.indexOf(u'<'), 0));
        const QString given = QString(marked).remove(u'>');
        QString name = given;
        for (int number = 2; Find(name); ++number) // other programs may write two of one name
            name = given + u" (%1)"_s.arg(number);
        if (marked != given)
            m_current = name;
        m_snapshots.push_back({name, text.sliced(marked.size())});
    }
    Q_EMIT Changed();
}

} // namespace orv
