#include "Products/Mirell/BatchRename/Run/CNamePlanner.h"

#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/FileNames.h"

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;
using Resolve = CBatchFileRenameParams::ResolveType;
using Outcome = BatchLogLine::Result;

namespace {

constexpr int LongestName = 255; // bytes

QString KeyOf(const QString& path)
{
    return path.toCaseFolded();
}

// That the picture would have if there were files of these names.
QStringList GetSidecarNames(const QString& picture)
{
    QStringList names{picture + u".xmp"_s};
    if (IsRawFileName(picture))
        names << SidecarPathFor(picture);
    return names;
}

NameParts PartsOf(const IDirEntry& entry, const QString& name)
{
    NameParts parts(entry.IsFolder() ? QString() : name);
    if (entry.IsFolder())
        parts.base = name;
    return parts;
}

} // namespace

bool CNamePlanner::CPaths::Contains(const QString& path) const
{
    const auto [first, last] = m_byKey.equal_range(KeyOf(path));
    return std::find(first, last, path) != last
        || std::any_of(first, last, [&](const QString& known) { return orv::IsSameFile(known, path); });
}

CNamePlanner::CNamePlanner(std::vector<File> files, const CBatchFileRenameParams& params, IBatchHost& host)
    : m_extensions(params.warnExtensionChanges)
    , m_conflicts(params.resolveNamingConflicts)
    , m_host(host)
{
    for (File& file : files) {
        const QString path = file.entry->GetPath();
        m_items.push_back({std::move(file), path, {}, {}});
        m_items.back().wanted = orv::PathCombine(orv::GetParentPath(path), m_items.back().newName);
    }
}

bool CNamePlanner::Plan()
{
    FindRelated();
    for (const Item& item : m_items)
        m_log.push_back({Outcome::Done, item.path, {}, Str(41200, "Renamed")});
    MakeUnits();
    if (m_host.IsCancelled())
        return false;

    // The first by its new name keeps it.
    std::vector<size_t> order;
    for (size_t unit = 0; unit < m_units.size(); ++unit)
        if (!m_units[unit].stays)
            order.push_back(unit);
    const auto rank = [&](size_t unit) {
        const Item& first = m_items[m_units[unit].items[0]];
        return std::pair(KeyOf(first.wanted), first.number);
    };
    std::ranges::sort(order, std::greater(), rank);
    m_open = std::move(order);
    while (!m_open.empty()) {
        const size_t unit = m_open.back();
        m_open.pop_back();
        if (m_host.IsCancelled() || (!m_units[unit].stays && !Settle(unit)))
            return false;
    }
    for (const Item& item : m_items)
        if (BatchLogLine& line = Line(item); line.result == Outcome::Done) {
            line.output = GetTarget(item, m_units[item.unit]);
            if (line.output == item.path)
                line.message = Str(41320, "The name stayed the same");
        }
    return true;
}

// What belongs to another chosen picture follows that one, whatever it was to be called itself.
void CNamePlanner::FindRelated()
{
    QSet<QString> followers;
    for (Item& item : m_items) {
        if (m_host.IsCancelled())
            return;
        m_host.OnProgress(0, int(m_items.size()), item.path);
        item.related = FindRelatedFiles(*item.entry);
        for (const RelatedFile& file : item.related)
            followers.insert(file.path);
    }
    std::erase_if(m_items, [&](const Item& item) { return followers.contains(item.path); });
}

void CNamePlanner::MakeUnits()
{
    QHash<QString, std::vector<size_t>> byName; // units, by the path without extension
    for (Item& item : m_items) {
        if (m_host.IsCancelled())
            return;
        const bool moves = item.wanted != item.path && Accept(item);
        const QString key
            = orv::PathCombine(orv::GetParentPath(item.path), PartsOf(*item.entry, item.entry->GetName()).base)
            + (item.entry->IsFolder() ? u"/"_s : QString());
        // Two that would get the very same name are no pair any more.
        std::vector<size_t>& known = byName[key];
        auto unit = std::ranges::find_if(known, [&](size_t each) {
            return m_units[each].stays == !moves && std::ranges::none_of(m_units[each].items, [&](size_t other) {
                return KeyOf(m_items[other].wanted) == KeyOf(item.wanted);
            });
        });
        if (unit == known.end()) {
            m_units.push_back({.stays = !moves});
            known.push_back(m_units.size() - 1);
            unit = known.end() - 1;
        }
        item.unit = *unit;
        m_units[*unit].items.push_back(size_t(&item - m_items.data()));
        if (moves)
            m_leaving.Insert(item.path);
    }
    for (const Unit& unit : m_units)
        for (const RenameStep& step : unit.stays ? std::vector<RenameStep>() : GetSteps(unit)) {
            if (m_host.IsCancelled())
                return;
            if (step.from == step.to)
                continue;
            const QStringList owners = m_leaving.Contains(step.from) ? QStringList() : FindPicturesOf(step.from);
            if (std::ranges::all_of(owners, [this](const QString& owner) { return m_leaving.Contains(owner); }))
                m_leaving.Insert(step.from); // else it stays with a picture that does
        }
    // "x.jpg", "x_1.jpg", …; of ten and more "x_01.jpg"
    QHash<QString, int> wishes;
    for (const Unit& unit : m_units)
        if (!unit.stays)
            ++wishes[KeyOf(m_items[unit.items[0]].wanted)];
    for (Unit& unit : m_units)
        unit.width = int(QString::number(std::max(1, wishes.value(KeyOf(m_items[unit.items[0]].wanted)))).size());
}

bool CNamePlanner::Accept(Item& item)
{
    const QString folder = orv::GetParentPath(item.path);
    if (!m_isWritable.contains(folder))
        m_isWritable.insert(folder, orv::IsFolderWritable(folder));
    int fault = 0;
    if (!m_isWritable[folder])
        fault = TextId(41192, "The file couldn't be renamed. It may be in use or in a folder you may not write to.");
    else if (orv::ToFileBytes(item.newName).size() > LongestName)
        fault = TextId(41193, "The new name is too long.");
    else if (!ValidateFileName(nullptr, item.newName, item.entry->GetName()))
        fault = TextId(41196, "The new name contains characters that a file name can't have.");
    BatchLogLine& line = Line(item);
    if (fault != 0) {
        line.result = Outcome::Failed;
        line.message = Str(fault) + u" ("_s + orv::ToDisplayName(item.newName) + u')';
    } else if (!AgreesToExtension(item)) {
        line.result = Outcome::Skipped;
        line.message = Str(41197, "Skipped, because the extension would change");
    }
    return line.result == Outcome::Done;
}

bool CNamePlanner::AgreesToExtension(const Item& item)
{
    const NameParts now = PartsOf(*item.entry, item.entry->GetName()), then = PartsOf(*item.entry, item.newName);
    if (now.hasExtension == then.hasExtension && now.extension.compare(then.extension, Qt::CaseInsensitive) == 0)
        return true;
    if (m_extensions != Resolve::Ask)
        return m_extensions == Resolve::Auto;
    const BatchAnswer answer = m_host.Ask(item.path,
        {.text = u"→ "_s + orv::ToDisplayName(item.newName) + u"\n\n"_s
                + Str(41099, "The new name changes the extension of the file. Some"),
            .action = Str(41094, "Rename"),
            .isForOneOfMany = m_items.size() > 1});
    if (answer == BatchAnswer::YesToAll || answer == BatchAnswer::NoToAll)
        m_extensions = answer == BatchAnswer::YesToAll ? Resolve::Auto : Resolve::Skip;
    return answer == BatchAnswer::Yes || answer == BatchAnswer::YesToAll;
}

// ---- which names are free

QString CNamePlanner::GetTarget(const Item& item, const Unit& unit) const
{
    if (unit.stays)
        return item.path;
    if (unit.suffix == 0)
        return item.wanted;
    NameParts parts = PartsOf(*item.entry, item.newName);
    parts.base += u'_' + QString::number(unit.suffix).rightJustified(unit.width, u'0');
    return orv::PathCombine(orv::GetParentPath(item.path), parts.Join());
}

std::vector<RenameStep> CNamePlanner::GetSteps(const Unit& unit) const
{
    std::vector<RenameStep> steps;
    for (const size_t each : unit.items) {
        const Item& item = m_items[each];
        const QString target = GetTarget(item, unit);
        steps.push_back({item.path, target});
        for (const RelatedFile& file : item.related)
            if (const QString path = GetRelatedNewPath(file, item.path, target); !path.isEmpty())
                // "x.xmp" and "x.CR2.xmp" may want one name: the first is the one that counts.
                if (std::ranges::none_of(steps, [&](const RenameStep& step) { return step.to == path; }))
                    steps.push_back({file.path, path});
    }
    return steps;
}

void CNamePlanner::ReadFolder(const QString& folder)
{
    if (m_readFolders.contains(folder))
        return;
    m_readFolders.insert(folder);
    for (orv::CFolderReader reader(folder); reader.Next();)
        if (const QString path = orv::PathCombine(folder, reader.Name()); !m_leaving.Contains(path))
            m_taken.insert(KeyOf(path));
}

bool CNamePlanner::IsTaken(const RenameStep& step, size_t unit)
{
    ReadFolder(orv::GetParentPath(step.to));
    const QString key = KeyOf(step.to);
    const auto claim = m_claimed.constFind(key);
    return (step.from != step.to && m_taken.contains(key)) || (claim != m_claimed.cend() && *claim != unit);
}

// A picture has every sidecar as its own that has the right name.
bool CNamePlanner::WouldMixCompanions(size_t unit, const std::vector<RenameStep>& steps)
{
    const auto isOwn = [&](const QString& path) {
        return std::ranges::any_of(steps,
            [key = KeyOf(path)](const RenameStep& step) { return KeyOf(step.from) == key || KeyOf(step.to) == key; });
    };
    const auto isOfOther = [&](const QHash<QString, size_t>& names, const QString& path) {
        const auto found = names.constFind(KeyOf(path));
        return found != names.cend() && *found != unit;
    };
    for (const size_t each : m_units[unit].items) {
        const Item& item = m_items[each];
        const QString target = GetTarget(item, m_units[unit]);
        if (item.entry->IsFolder())
            continue;
        for (const RelatedPath& file :
            FindRelatedPaths(target)) // what a picture that stays has, or one has left behind
            if (!m_leaving.Contains(file.path) && !isOwn(file.path)
                && std::ranges::find(item.related, file.path, &RelatedFile::path) == item.related.end())
                return true;
        for (const QString& name : GetSidecarNames(target))
            if (!isOwn(name) && isOfOther(m_claimed, name))
                return true;
    }
    return std::ranges::any_of(steps, [&](const RenameStep& step) {
        const QStringList owners = FindPicturesOf(step.to);
        return isOfOther(m_sidecarNames, step.to) || std::ranges::any_of(owners, [&](const QString& owner) {
            return !m_leaving.Contains(owner) && !isOwn(owner);
        });
    });
}

CNamePlanner::Fit CNamePlanner::Try(size_t unit)
{
    const std::vector<RenameStep> steps = GetSteps(m_units[unit]);
    for (const RenameStep& step : steps)
        if (orv::ToFileBytes(orv::GetFileNamePart(step.to)).size() > LongestName)
            return Fit::TooLong;
    for (const RenameStep& step : steps)
        if (IsTaken(step, unit))
            return Fit::Taken;
    if (WouldMixCompanions(unit, steps))
        return Fit::Taken;
    for (const RenameStep& step : steps) {
        m_claimed[KeyOf(step.to)] = unit;
        for (const QString& name : GetSidecarNames(step.to))
            m_sidecarNames[KeyOf(name)] = unit;
    }
    return Fit::Free;
}

// Its old names are taken from now on: who has got one of them must look for another.
void CNamePlanner::KeepName(size_t unit, int reason)
{
    Unit& own = m_units[unit];
    const std::vector<RenameStep> steps = GetSteps(own);
    own.stays = true;
    for (const size_t item : own.items) {
        Line(m_items[item]).result = reason == 41194 ? Outcome::Skipped : Outcome::Failed;
        Line(m_items[item]).message = Str(reason);
    }
    const auto evict = [this, unit](const QHash<QString, size_t>& names, const QString& path) {
        const auto found = names.constFind(KeyOf(path));
        if (found == names.cend() || *found == unit)
            return;
        const size_t other = *found;
        for (const RenameStep& given : GetSteps(m_units[other])) {
            m_claimed.remove(KeyOf(given.to));
            for (const QString& name : GetSidecarNames(given.to))
                m_sidecarNames.remove(KeyOf(name));
        }
        m_open.push_back(other);
    };
    for (const RenameStep& step : steps) {
        m_leaving.Remove(step.from);
        m_taken.insert(KeyOf(step.from));
        evict(m_claimed, step.from);
        evict(m_sidecarNames, step.from);
        for (const QString& name : GetSidecarNames(step.from))
            evict(m_claimed, name);
    }
}

bool CNamePlanner::Settle(size_t unit)
{
    Unit& own = m_units[unit];
    own.suffix = 0;
    Fit fit = Try(unit);
    if (fit == Fit::Taken && !own.isNumbered && m_conflicts == Resolve::Ask) {
        const Item& first = m_items[own.items[0]];
        const BatchAnswer answer = m_host.Ask(first.path,
            {.text = u"→ "_s + orv::ToDisplayName(first.newName) + u"\n\n"_s
                    + Str(41103, "Another file already has the new name. Add a"),
                .action = Str(133127, "Add a number"),
                .isForOneOfMany = m_units.size() > 1});
        if (m_host.IsCancelled())
            return false;
        if (answer == BatchAnswer::YesToAll || answer == BatchAnswer::NoToAll)
            m_conflicts = answer == BatchAnswer::YesToAll ? Resolve::Auto : Resolve::Skip;
        own.isNumbered = answer == BatchAnswer::Yes || answer == BatchAnswer::YesToAll;
        if (!own.isNumbered) {
            KeepName(unit, TextId(41194, "Skipped, because another file has this name"));
            return true;
        }
    }
    if (fit == Fit::Taken && !own.isNumbered && m_conflicts == Resolve::Skip) {
        KeepName(unit, TextId(41194, "Skipped, because another file has this name"));
        return true;
    }
    int& next = m_nextSuffix[KeyOf(m_items[own.items[0]].wanted)];
    while (fit == Fit::Taken) {
        own.suffix = ++next;
        fit = Try(unit);
    }
    if (fit == Fit::TooLong)
        KeepName(unit, TextId(41193, "The new name is too long."));
    return true;
}

// ---- the result

RenameMoves CNamePlanner::GetMoves() const
{
    // A sidecar that pictures share goes with the first, or stays with one that does; the others get a copy.
    QHash<QString, QStringList> targets; // of related files
    QSet<QString> staying;
    CPaths moving;
    for (const Item& item : m_items)
        if (!m_units[item.unit].stays && GetTarget(item, m_units[item.unit]) != item.path)
            moving.Insert(item.path);
    for (const Item& item : m_items)
        for (const RelatedFile& file : item.related)
            if (file.isShared)
                for (const QString& picture : FindPicturesOf(file.path))
                    if (!moving.Contains(picture))
                        staying.insert(file.path);

    RenameMoves moves;
    for (const Unit& unit : m_units) {
        if (unit.stays)
            continue;
        for (const RenameStep& step : GetSteps(unit)) {
            if (step.from == step.to)
                continue;
            const bool isPicture = moving.Contains(step.from);
            if (isPicture && m_items[unit.items[0]].entry->IsFolder()) {
                moves.folders.push_back(step);
                continue;
            }
            QStringList& known = targets[step.from];
            if (known.contains(step.to))
                continue;
            if (staying.contains(step.from))
                moves.copies.push_back(step);
            else if (known.isEmpty())
                moves.files.push_back(step);
            else
                moves.copies.push_back({known[0], step.to}); // from where it is by then
            known << step.to;
        }
    }
    return moves;
}
