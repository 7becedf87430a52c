#include "Products/Mirell/BatchRename/Run/RenamePlan.h"

#include "Common/Catalog/Folders/NameTemplate.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHash>
#include <QJsonArray>
#include <QSet>

using namespace Qt::StringLiterals;

namespace {

// Makes the chains of moves that don't change each other's folders.
class CChains {
public:
    explicit CChains(const std::vector<RenameStep>& moves)
        : m_moves(moves)
        , m_isTaken(moves.size())
    {
        for (size_t i = 0; i < moves.size(); ++i) {
            m_bySource.insert(KeyOf(moves[i].from), i);
            m_targets.insert(moves[i].to);
        }
    }

    void AddTo(std::vector<RenameStage>& stages)
    {
        RenameStage openings, chains;
        for (const size_t move : GetOrder())
            if (!m_isTaken[move])
                Follow(move, openings, chains);
        for (RenameStage* const stage : {&openings, &chains})
            if (!stage->chains.empty())
                stages.push_back(std::move(*stage));
    }

private:
    // Whether a name and its other spelling are the same file depends on the volume.
    [[nodiscard]] QString KeyOf(const QString& path)
    {
        const QString folder = orv::GetParentPath(path), name = orv::GetFileNamePart(path);
        auto known = m_ignoresCase.find(folder);
        if (known == m_ignoresCase.end()) {
            const QString other = name == name.toUpper() ? name.toLower() : name.toUpper();
            if (other == name || !orv::FileExists(path))
                return path;
            known = m_ignoresCase.insert(folder, orv::IsSameFile(path, orv::PathCombine(folder, other)));
        }
        return *known ? path.toCaseFolded() : path;
    }

    [[nodiscard]] std::optional<size_t> GetOccupant(const QString& path)
    {
        const auto found = m_bySource.constFind(KeyOf(path));
        return found == m_bySource.cend() ? std::nullopt : std::optional(*found);
    }

    // From the free end of each chain backwards, so that a picture's sidecar follows at once.
    [[nodiscard]] std::vector<size_t> GetOrder()
    {
        QHash<size_t, size_t> before; // who wants the name of a move's file
        for (size_t i = 0; i < m_moves.size(); ++i)
            if (const auto occupant = GetOccupant(m_moves[i].to))
                before.insert(*occupant, i);
        std::vector<size_t> order;
        std::vector<bool> isListed(m_moves.size());
        const auto list = [&](size_t first) {
            for (std::optional<size_t> move = first; move && !isListed[*move];) {
                isListed[*move] = true;
                order.push_back(*move);
                const auto next = before.constFind(*move);
                move = next == before.cend() ? std::nullopt : std::optional(*next);
            }
        };
        for (size_t i = 0; i < m_moves.size(); ++i)
            if (!GetOccupant(m_moves[i].to))
                list(i);
        for (size_t i = 0; i < m_moves.size(); ++i)
            list(i); // rings
        return order;
    }

    void Follow(size_t first, RenameStage& openings, RenameStage& chains)
    {
        QStringList names{m_moves[first].from}; // each goes to the next
        for (size_t move = first;;) {
            m_isTaken[move] = true;
            names << m_moves[move].to;
            const auto next = GetOccupant(m_moves[move].to);
            if (!next || (m_isTaken[*next] && *next != first))
                break;
            if (*next == first) { // a ring: the last name is the first
                const QString interim = MakeInterimName(names[0]);
                openings.chains.push_back({interim, names[0]});
                names[0] = interim;
                break;
            }
            move = *next;
        }
        std::ranges::reverse(names);
        chains.chains.push_back(names);
    }

    // People may come to see it: it says what goes on, and stays a picture.
    [[nodiscard]] QString MakeInterimName(const QString& path)
    {
        const QString folder = orv::GetParentPath(path);
        NameParts parts(orv::GetFileNamePart(path));
        const QString base = parts.base;
        for (int number = 1;; ++number) {
            parts.base = base + u" (%1 %2)"_s.arg(orv::Str(264001, "being renamed")).arg(number);
            for (qsizetype kept = base.size(); orv::ToFileBytes(parts.Join()).size() > 255 && kept > 0;)
                parts.base.remove(--kept, 1);
            const QString interim = orv::PathCombine(folder, parts.Join());
            if (!m_targets.contains(interim) && !orv::FileExists(interim)) {
                m_targets.insert(interim);
                return interim;
            }
        }
    }

    const std::vector<RenameStep>& m_moves;
    std::vector<bool> m_isTaken;
    QHash<QString, size_t> m_bySource;
    QSet<QString> m_targets;
    QHash<QString, bool> m_ignoresCase; // by folder
};

QJsonArray ToJson(const std::vector<QStringList>& chains)
{
    QJsonArray list;
    for (const QStringList& names : chains)
        list << QJsonArray::fromStringList(names);
    return list;
}

} // namespace

std::vector<RenameStep> RenameStage::GetSteps() const
{
    std::vector<RenameStep> steps;
    for (const QStringList& names : chains)
        for (qsizetype i = 1; i < names.size(); ++i)
            steps.push_back({names[i], names[i - 1]});
    return steps;
}

// Chains are done one after the other, so the last that has begun tells of all.
size_t RenameStage::CountDone(orv::FileTime since) const
{
    const auto isLater = [&](const QString& path) {
        const auto info = orv::GetFileInfo(path);
        return info && info->created > since;
    };
    size_t before = GetSteps().size();
    for (auto names = chains.rbegin(); names != chains.rend(); ++names) {
        before -= size_t(names->size() - 1);
        std::vector<size_t> free;
        for (qsizetype i = 0; i < names->size(); ++i)
            if (!orv::FileExists((*names)[i]))
                free.push_back(size_t(i));
        for (qsizetype i = 0; free.empty() && kind == Kind::Rename && i < names->size(); ++i)
            if (isLater((*names)[i])) // others have taken the free one
                free.push_back(size_t(i));
        const size_t done = kind == Kind::Copy ? free.empty() : free.size() == 1 ? free[0] : 0;
        if (done > 0)
            return before + done;
    }
    return 0;
}

int RenamePlan::CountSteps() const
{
    int steps = 0;
    for (const RenameStage& stage : stages)
        for (const QStringList& names : stage.chains)
            steps += int(names.size()) - 1;
    return steps;
}

QJsonObject RenamePlan::ToJson() const
{
    QJsonArray list;
    for (const RenameStage& stage : stages)
        list << QJsonObject{
            {u"copies"_s, stage.kind == RenameStage::Kind::Copy}, {u"chains"_s, ::ToJson(stage.chains)}};
    QJsonArray linkList;
    for (const LinkChange& change : links)
        linkList << QJsonArray{change.link, change.now, change.then};
    return {{u"stages"_s, list}, {u"links"_s, linkList}};
}

std::optional<RenamePlan> RenamePlan::FromJson(const QJsonObject& object)
{
    RenamePlan plan;
    for (const QJsonValue each : object[u"stages"].toArray()) {
        RenameStage stage{each[u"copies"].toBool() ? RenameStage::Kind::Copy : RenameStage::Kind::Rename};
        for (const QJsonValue chain : each[u"chains"].toArray()) {
            QStringList names;
            for (const QJsonValue name : chain.toArray())
                names << name.toString();
            if (names.size() < 2 || names.contains(QString()))
                return {};
            stage.chains.push_back(names);
        }
        plan.stages.push_back(std::move(stage));
    }
    for (const QJsonValue each : object[u"links"].toArray())
        plan.links.push_back({each[0].toString(), each[1].toString(), each[2].toString()});
    return plan.stages.empty() ? std::nullopt : std::optional(plan);
}

RenamePlan MakeRenamePlan(const RenameMoves& moves)
{
    RenamePlan plan;
    CChains(moves.files).AddTo(plan.stages);
    if (!moves.copies.empty()) {
        RenameStage copies{RenameStage::Kind::Copy};
        for (const RenameStep& copy : moves.copies)
            copies.chains.push_back({copy.to, copy.from});
        plan.stages.push_back(std::move(copies));
    }
    std::map<qsizetype, std::vector<RenameStep>, std::greater<>> levels;
    for (const RenameStep& folder : moves.folders)
        levels[folder.from.count(u'/')].push_back(folder);
    for (const auto& [depth, folders] : levels)
        CChains(folders).AddTo(plan.stages);
    QHash<QString, QString> newNames;
    for (const auto* steps : {&moves.files, &moves.folders})
        for (const RenameStep& step : *steps)
            newNames.insert(step.from, orv::GetFileNamePart(step.to));
    plan.links = FindLinksToRenamed(newNames);
    return plan;
}
