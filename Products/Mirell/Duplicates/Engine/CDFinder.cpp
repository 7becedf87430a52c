#include "Products/Mirell/Duplicates/Engine/CDFinder.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/SpecialFolders.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>
#include <numeric>
#include <thread>

#define XXH_INLINE_ALL
#include <xxhash.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr uint64_t BeginningSize = 64 << 10;
constexpr size_t BlockSize = 1 << 20;
constexpr unsigned MostReaders = 6; // more only wait for the disk

RegKey Settings()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath) + u"\\DuplicateFinder"_s};
}

bool IsPicture(const QString& name)
{
    const uint16_t flags = GetFormatFlags(name);
    return flags & FormatImage && !(flags & (FormatVideo | FormatAudio | FormatDocument | FormatArchive));
}

// The system shows itself as files, too; reading some of them never ends.
bool IsOfSystem(const QString& folder, const Result<FileInfo>& info)
{
    return info && info->isMountPoint
        && std::ranges::none_of(GetVolumes(), [&](const Volume& volume) { return volume.mountPoint == folder; });
}

bool LiesInSpecialFolder(const QString& path)
{
    return IsSpecialFolderName(GetFileNamePart(GetParentPath(path)));
}

// The next block of a file; fewer bytes at its end, nothing when it can't be read.
std::optional<size_t> ReadBlock(QFile& file, std::vector<char>& block)
{
    size_t size = 0;
    while (size < block.size()) {
        const qint64 read = file.read(block.data() + size, static_cast<qint64>(block.size() - size));
        if (read < 0)
            return {};
        if (read == 0)
            break;
        size += static_cast<size_t>(read);
    }
    return size;
}

std::vector<char>& GetBlock(int which)
{
    thread_local std::vector<char> s_blocks[2];
    s_blocks[which].resize(BlockSize);
    return s_blocks[which];
}

// Reads files, on several threads, and tells how far it is.
class CReader {
public:
    CReader(CDFinder::Step step, uint64_t total, const CDFinder::Progress& progress)
        : m_step(step)
        , m_total(std::max<uint64_t>(total, 1))
        , m_progress(progress)
    {
    }

    // False: cancelled.
    bool ForEach(const std::vector<int>& files, const std::function<void(int file)>& read)
    {
        std::atomic<size_t> next = 0;
        OnSeveralThreads(static_cast<int>(std::clamp(std::thread::hardware_concurrency(), 1U, MostReaders)), [&] {
            for (size_t i = next++; i < files.size() && !m_isCancelled; i = next++)
                read(files[i]);
        });
        return !m_isCancelled;
    }

    // Nothing when it can't be read.
    std::optional<uint64_t> Hash(const QString& path, uint64_t limit)
    {
        XXH3_state_t hash;
        XXH3_64bits_reset(&hash);
        const auto file = Open(path);
        std::vector<char>& block = GetBlock(0);
        block.resize(std::min(limit, uint64_t{BlockSize}));
        while (file && limit > 0) {
            const auto size = ReadBlock(*file, block);
            if (!size)
                return Complain(path);
            XXH3_64bits_update(&hash, block.data(), *size);
            limit -= std::min<uint64_t>(*size, limit);
            if (!Tell(*size))
                return {};
            if (*size < block.size())
                break;
        }
        return file ? std::optional(XXH3_64bits_digest(&hash)) : std::nullopt;
    }

    bool AreEqual(const QString& one, const QString& other)
    {
        const auto first = Open(one), second = Open(other);
        while (first && second) {
            const auto size = ReadBlock(*first, GetBlock(0)), otherSize = ReadBlock(*second, GetBlock(1));
            if (!size || !otherSize) {
                Complain(size ? other : one);
                return false;
            }
            if (*size != *otherSize || std::memcmp(GetBlock(0).data(), GetBlock(1).data(), *size) != 0
                || !Tell(2 * *size))
                return false;
            if (*size < BlockSize)
                return true;
        }
        return false;
    }

    [[nodiscard]] const QStringList& GetUnreadable() const { return m_unreadable; }

private:
    std::unique_ptr<QFile> Open(const QString& path)
    {
        auto file = OpenFile(path, QIODevice::ReadOnly | QIODevice::Unbuffered);
        if (!file)
            Complain(path);
        return file ? std::move(*file) : nullptr;
    }
    std::nullopt_t Complain(const QString& path)
    {
        const std::lock_guard guard(m_lock);
        if (!m_unreadable.contains(path))
            m_unreadable << path;
        return std::nullopt;
    }
    bool Tell(uint64_t bytes)
    {
        const uint64_t done = m_done += bytes;
        if (!m_progress(m_step, std::min(1.0, static_cast<double>(done) / static_cast<double>(m_total))))
            m_isCancelled = true;
        return !m_isCancelled;
    }

    const CDFinder::Step m_step;
    const uint64_t m_total;
    const CDFinder::Progress& m_progress;
    std::atomic<uint64_t> m_done = 0;
    std::atomic<bool> m_isCancelled = false;
    std::mutex m_lock; // guards the list
    QStringList m_unreadable;
};

} // namespace

// --- Settings

void CDFinder::LoadSettings()
{
    const RegKey key = Settings();
    options.type = key.GetDWORD(u"DupeType"_s, 0) != 0 ? DupeType::Names : DupeType::Contents;
    options.imagesOnly = key.GetDWORD(u"ImagesOnly"_s, 1) != 0;
    options.twoLists = key.GetDWORD(u"TwoLists"_s, 0) != 0;
    options.recursive = key.GetDWORD(u"Recursive"_s, 1) != 0;
    options.recursive2 = key.GetDWORD(u"Recursive2"_s, 1) != 0;
    QStringList second; // folders end in a slash
    static_cast<void>(key.GetMultiString(u"SecondListBox"_s, second));
    secondList.clear();
    for (const QString& item : second)
        secondList.push_back({SetTrailingSlash(item, Slash::Remove), item.endsWith(u'/')});
}

void CDFinder::SaveSettings() const
{
    const CRegistryTransaction together;
    const RegKey key = Settings();
    for (const auto& [name, value] : {std::pair(u"DupeType"_s, static_cast<uint32_t>(options.type)),
             {u"ImagesOnly"_s, options.imagesOnly}, {u"TwoLists"_s, options.twoLists},
             {u"Recursive"_s, options.recursive}, {u"Recursive2"_s, options.recursive2}})
        key.SetDWORD(name, value);
    QStringList second;
    for (const FinderSelectionItem& item : secondList)
        second << (item.isFolder ? SetTrailingSlash(item.path, Slash::Add) : item.path);
    key.SetMultiString(u"SecondListBox"_s, second);
}

// --- Which files

void CDFinder::Clear()
{
    m_entries.clear();
    m_known.clear();
    m_groups.clear();
    m_unreadable.clear();
}

bool CDFinder::AddListItems(const FinderItems& items, int list, const Progress& progress)
{
    for (const FinderSelectionItem& item : items) {
        const auto depth = static_cast<int>(item.path.count(u'/'));
        const auto path = GetRealPath(item.path); // the chosen one may be a link
        const auto info = path ? GetFileInfo(*path) : tl::unexpected(path.error());
        if (!info)
            m_unreadable << item.path;
        else if (info->kind == FileKind::Folder && !IsSpecialFolderName(GetFileNamePart(*path))) {
            if (!AddFolder(*path, list, depth, progress))
                return false;
        } else if (info->kind == FileKind::File && !LiesInSpecialFolder(*path))
            AddFile({.path = *path,
                .size = info->size,
                .device = info->device,
                .inode = info->inode,
                .list = list,
                .depth = depth});
    }
    return true;
}

bool CDFinder::AddFolder(const QString& folder, int list, int depth, const Progress& progress)
{
    const bool isRecursive = list == 0 ? options.recursive : options.recursive2;
    QStringList folders{folder};
    while (!folders.isEmpty()) {
        const QString path = folders.takeLast();
        CFolderReader files(path);
        while (files.Next()) {
            if (!progress(Step::Looking, 0))
                return false;
            const QString name = files.Name();
            if (files.IsLink())
                continue;
            if (files.Kind() == FileKind::Folder) {
                if (isRecursive && !IsUsuallyHidden(name) && !IsOfSystem(PathCombine(path, name), files.Info()))
                    folders << PathCombine(path, name);
            } else if (files.Kind() == FileKind::File && (!options.imagesOnly || IsPicture(name))) {
                if (const auto info = files.Info())
                    AddFile({.path = PathCombine(path, name),
                        .size = info->size,
                        .device = info->device,
                        .inode = info->inode,
                        .list = list,
                        .depth = depth});
            }
        }
        if (!files.Outcome())
            m_unreadable << path;
    }
    return true;
}

// Of two items that both hold it, the deeper one has it, else the first.
void CDFinder::AddFile(CDFinderEntry file)
{
    if (options.imagesOnly && !IsPicture(GetFileNamePart(file.path)))
        return;
    const std::pair<quint64, quint64> identity(file.device, file.inode);
    if (const auto known = m_known.constFind(identity); known == m_known.cend()) {
        m_known.insert(identity, static_cast<int>(m_entries.size()));
        m_entries.push_back(std::move(file));
    } else if (CDFinderEntry& before = m_entries[static_cast<size_t>(*known)]; file.depth > before.depth) {
        before = std::move(file);
    }
}

// --- Which of them are equal

bool CDFinder::MayBeDupes(const CDupeList& files) const
{
    const auto isOfFirst = [this](int file) { return m_entries[static_cast<size_t>(file)].list == 0; };
    return files.size() > 1
        && (!options.twoLists || !(std::ranges::all_of(files, isOfFirst) || std::ranges::none_of(files, isOfFirst)));
}

// The parts whose files have one key; those without a key are left out.
template<class KeyOf>
std::vector<CDupeList> CDFinder::Split(const std::vector<CDupeList>& groups, KeyOf keyOf) const
{
    std::vector<CDupeList> parts;
    for (CDupeList group : groups) {
        std::erase_if(group, [&](int file) { return !keyOf(file); });
        std::ranges::stable_sort(group, {}, keyOf);
        for (auto first = group.begin(); first != group.end();) {
            const auto last = std::find_if(first, group.end(), [&](int file) { return keyOf(file) != keyOf(*first); });
            if (CDupeList part(first, last); MayBeDupes(part))
                parts.push_back(std::move(part));
            first = last;
        }
    }
    return parts;
}

bool CDFinder::FindDupes(const Progress& progress)
{
    m_groups.clear();
    m_known.clear();
    std::ranges::sort(m_entries, {}, &CDFinderEntry::path);
    CDupeList all(m_entries.size());
    std::iota(all.begin(), all.end(), 0);

    if (options.type == DupeType::Names) {
        std::vector<std::optional<QString>> names;
        for (const CDFinderEntry& entry : m_entries)
            names.emplace_back(GetFileNamePart(entry.path).toCaseFolded());
        m_groups = Split(
            {all}, [&](int file) -> const auto& { return names[static_cast<size_t>(file)]; });
    } else {
        auto groups = Split({all}, [&](int file) { return std::optional(m_entries[static_cast<size_t>(file)].size); });
        if (!CompareContents(groups, progress))
            return false;
        m_groups = std::move(groups);
    }
    if (!options.imagesOnly) // two pictures may have equal sidecars, and each needs its own
        m_groups = Split(m_groups, [&](int file) {
            const bool isFree = FindPicturesOf(m_entries[static_cast<size_t>(file)].path).isEmpty();
            return isFree ? std::optional(0) : std::nullopt;
        });
    NoteGroups();
    return true;
}

// Never each with each: camera files often have one size.
bool CDFinder::CompareContents(std::vector<CDupeList>& groups, const Progress& progress)
{
    const auto entry = [this](int file) -> const CDFinderEntry& { return m_entries[static_cast<size_t>(file)]; };
    std::vector<std::optional<uint64_t>> keys(m_entries.size());
    const auto keyOf = [&](int file) { return keys[static_cast<size_t>(file)]; };
    // As they lie on the disk, more or less.
    const auto gather = [&](auto isWanted) {
        std::vector<int> files;
        for (const CDupeList& group : groups)
            if (isWanted(group))
                files.insert(files.end(), group.begin(), group.end());
        std::ranges::sort(files, {}, [&](int file) { return entry(file).inode; });
        return files;
    };
    const auto count = [&](const std::vector<int>& files, uint64_t limit) {
        return std::accumulate(files.begin(), files.end(), uint64_t{0},
            [&](uint64_t sum, int file) { return sum + std::min(entry(file).size, limit); });
    };

    std::vector<int> files = gather([](const CDupeList&) { return true; });
    CReader beginnings(Step::Beginnings, count(files, BeginningSize), progress);
    const bool hasBegun = beginnings.ForEach(
        files, [&](int file) { keys[static_cast<size_t>(file)] = beginnings.Hash(entry(file).path, BeginningSize); });
    m_unreadable << beginnings.GetUnreadable();
    if (!hasBegun)
        return false;
    groups = Split(groups, keyOf);

    // Two are compared at once. Of more, a hash tells which ones are worth it.
    files = gather([&](const CDupeList& group) { return group.size() > 2 && entry(group[0]).size > BeginningSize; });
    std::vector<int> all = gather([](const CDupeList&) { return true; });
    CReader contents(Step::Contents, count(files, UINT64_MAX) + 2 * count(all, UINT64_MAX), progress);
    if (!contents.ForEach(
            files, [&](int file) { keys[static_cast<size_t>(file)] = contents.Hash(entry(file).path, UINT64_MAX); }))
        return false;
    groups = Split(groups, keyOf);

    std::vector<int> models(m_entries.size(), -1), others; // the file that each one is held against
    for (const CDupeList& group : groups)
        for (const int file : group) {
            models[static_cast<size_t>(file)] = group[0];
            if (file != group[0])
                others.push_back(file);
        }
    const bool isDone = contents.ForEach(others, [&](int file) {
        if (!contents.AreEqual(entry(models[static_cast<size_t>(file)]).path, entry(file).path))
            keys[static_cast<size_t>(file)] = {};
    });
    m_unreadable << contents.GetUnreadable();
    groups = Split(groups, keyOf);
    return isDone;
}

// --- Afterwards

void CDFinder::NoteGroups()
{
    m_groupOf.assign(m_entries.size(), -1);
    for (size_t group = 0; group < m_groups.size(); ++group)
        for (const int file : m_groups[group])
            m_groupOf[static_cast<size_t>(file)] = static_cast<int>(group);
}

bool CDFinder::HasCopyThatStays(int wanted, const Condition& condition) const
{
    const QString& path = m_entries[static_cast<size_t>(wanted)].path;
    const auto info = GetFileInfo(path);
    const int group = m_groupOf[static_cast<size_t>(wanted)];
    return info && group >= 0 && std::ranges::any_of(m_groups[static_cast<size_t>(group)], [&](int index) {
        const CDFinderEntry& copy = m_entries[static_cast<size_t>(index)];
        if (copy.isMarked)
            return false;
        // By now it may be a link to just this file.
        const auto there = GetFileInfo(copy.path);
        if (!there || there->isLink || there->kind != FileKind::File || there->size != info->size
            || MayBeOneFile(copy.path, path))
            return false;
        const Progress goOn = [](Step, double) { return true; };
        return (!condition || condition(copy.path)) && CReader(Step::Contents, 0, goOn).AreEqual(copy.path, path);
    });
}

void CDFinder::Forget(const std::vector<int>& gone)
{
    for (const int file : gone)
        m_groupOf[static_cast<size_t>(file)] = -1;
    for (CDupeList& group : m_groups)
        std::erase_if(group, [&](int file) { return m_groupOf[static_cast<size_t>(file)] < 0; });
    std::erase_if(m_groups, [](const CDupeList& group) { return group.size() < 2; });
    NoteGroups();
}
