#include "Common/MetadataBlocks/CTiffJoiner.h"

#include "Common/MetadataBlocks/Private/TiffDirectories.h"

#include <algorithm>
#include <set>

namespace orv {

using namespace blocks;

namespace {

constexpr uint16_t LongType = 4, DirectoryType = 13, LayersTag = 37724;
constexpr size_t MaxDirectories = 256;   // of one page
constexpr uint64_t MaxGap = 64U << 10;   // left empty so that a maker note keeps its place
constexpr uint64_t CopyStep = 16U << 20; // between two questions whether to go on

// Of a tag that lists where pieces of data lie: the tag with their lengths.
uint16_t LengthsTagOf(uint16_t tag)
{
    return tag == 273 ? 279 : tag == 324 ? 325 : tag == 513 ? 514 : 0;
}

bool LeadsToDirectories(const TiffEntry& entry)
{
    return entry.type == DirectoryType || entry.tag == 330 || entry.tag == 400 || entry.tag == ExifDirectory
        || entry.tag == GpsDirectory || entry.tag == InteropDirectory;
}

// An entry with all that it points to.
struct Branch {
    TiffEntry entry;
    std::vector<uint32_t> offsets, lengths;       // of strips or tiles
    std::vector<std::vector<Branch>> directories; // below it
};
using Tree = std::vector<Branch>;

// Finds what belongs to a page and checks it, before anything is written.
class CPageReader {
public:
    CPageReader(CBlockReader& file, bool big)
        : m_file(file)
        , m_big(big)
    {
    }

    MetaResult Read(uint32_t offset, uint32_t page, std::vector<Tree>& trees)
    {
        std::set<uint32_t> seen;
        int64_t number = -1;
        for (TiffDirectory directory; seen.insert(offset).second && LoadDirectory(m_file, m_big, 0, offset, directory);
             offset = directory.next) {
            if (!First(directory, 256) || !First(directory, 257))
                continue;
            const bool isReducedCopy = First(directory, 254) & 1;
            number += !isReducedCopy || number < 0;
            if (number > page)
                break;
            if (number == page)
                if (const MetaResult result = ReadTree(directory, trees.emplace_back()); result != MetaResult::Ok)
                    return result;
        }
        if (trees.empty())
            return MetaResult::Damaged;
        // Entries of a crafted file may name the same bytes a million times.
        return total > 2 * m_file.Total() ? MetaResult::Unsupported : MetaResult::Ok;
    }

    uint64_t total = 0; // bytes to copy

private:
    std::vector<uint32_t> Numbers(const TiffDirectory& directory, uint16_t tag)
    {
        return LoadNumbers(m_file, directory, tag, m_big);
    }

    uint32_t First(const TiffDirectory& directory, uint16_t tag)
    {
        const auto numbers = Numbers(directory, tag);
        return numbers.empty() ? 0 : numbers[0];
    }

    bool IsInside(uint64_t offset, uint64_t size) const { return offset + size <= m_file.Total(); }

    MetaResult ReadTree(const TiffDirectory& directory, Tree& tree)
    {
        constexpr uint32_t FirstJpegCompression = 6;
        if (++m_directories > MaxDirectories || First(directory, 259) == FirstJpegCompression)
            return MetaResult::Unsupported;
        for (const TiffEntry& entry : directory.entries) {
            const bool listsFreeRoom = entry.tag == 288 || entry.tag == 289;
            if (listsFreeRoom || !TypeSize(entry.type) || !IsInside(entry.offset, entry.size))
                continue;
            Branch branch{entry, {}, {}, {}};
            const MetaResult result = LengthsTagOf(entry.tag) ? ReadPieces(directory, branch)
                : LeadsToDirectories(entry)                   ? ReadDirectories(directory, branch)
                                                              : MetaResult::Ok;
            if (result != MetaResult::Ok)
                return result;
            total += entry.size;
            if (!LeadsToDirectories(entry) || !branch.directories.empty())
                tree.push_back(std::move(branch));
        }
        return MetaResult::Ok;
    }

    MetaResult ReadPieces(const TiffDirectory& directory, Branch& branch)
    {
        branch.offsets = Numbers(directory, branch.entry.tag);
        branch.lengths = Numbers(directory, LengthsTagOf(branch.entry.tag));
        if (branch.offsets.empty() || branch.offsets.size() != branch.lengths.size())
            return MetaResult::Unsupported;
        for (size_t i = 0; i < branch.offsets.size(); ++i) {
            if (!IsInside(branch.offsets[i], branch.lengths[i]))
                return MetaResult::Damaged;
            total += branch.lengths[i];
        }
        return MetaResult::Ok;
    }

    MetaResult ReadDirectories(const TiffDirectory& directory, Branch& branch)
    {
        for (const uint32_t offset : Numbers(directory, branch.entry.tag))
            if (TiffDirectory child; LoadDirectory(m_file, m_big, branch.entry.tag, offset, child))
                if (const MetaResult result = ReadTree(child, branch.directories.emplace_back());
                    result != MetaResult::Ok)
                    return result;
        return MetaResult::Ok;
    }

    CBlockReader& m_file;
    bool m_big;
    size_t m_directories = 0;
};

class CTreeWriter {
public:
    CTreeWriter(CBlockReader& from, CBlockWriter& to, bool big, std::function<bool(uint64_t)> goOn)
        : m_from(from)
        , m_to(to)
        , m_big(big)
        , m_goOn(std::move(goOn))
    {
    }

    // The pointers inside many maker notes count from the start of the file.
    void KeepPlaceOfNote(Tree& tree, uint32_t wanted)
    {
        for (Branch& branch : tree) {
            for (Tree& child : branch.directories)
                KeepPlaceOfNote(child, wanted);
            TiffEntry& entry = branch.entry;
            const uint64_t place = wanted ? wanted : entry.offset;
            if (entry.tag != ExifTag::MakerNote || entry.size <= 4 || place < m_to.Position()
                || place - m_to.Position() > MaxGap)
                continue;
            m_to.Write(Bytes(place - m_to.Position()));
            Copy(entry.offset, entry.size);
            Store32(entry.inlined, static_cast<uint32_t>(place), m_big);
            entry.size = 4; // nothing more to copy
        }
    }

    void ReplacePixels(Tree& tree, const CTiffJoiner::NewPixels& pixels)
    {
        std::vector<uint32_t> places, lengths;
        for (const Bytes& strip : pixels.strips) {
            places.push_back(Align());
            lengths.push_back(static_cast<uint32_t>(strip.size()));
            m_to.Write(strip);
        }
        // Beside those that are set: the order of bits, the orientation, options of faxes, tiles, small copies.
        const std::set<uint16_t> gone{256, 257, 273, 278, 279, 266, 274, 292, 293, 322, 323, 324, 325, 330, 513, 514};
        std::erase_if(tree, [&](const Branch& branch) { return gone.contains(branch.entry.tag); });
        for (Branch& branch : tree)
            if (uint16_t& tag = branch.entry.tag; pixels.areSidesSwapped && (tag == 282 || tag == 283))
                tag = 282 + 283 - tag; // the resolutions
        const auto set = [&](uint16_t tag, const std::vector<uint32_t>& numbers) {
            SetOffsets(tree.emplace_back(Branch{{tag}, {}, {}, {}}).entry, numbers);
        };
        set(256, {pixels.width});
        set(257, {pixels.height});
        set(273, places);
        set(278, {pixels.rowsPerStrip});
        set(279, lengths);
        std::ranges::stable_sort(tree, {}, [](const Branch& branch) { return branch.entry.tag; });
    }

    void ChangeOrientation(Tree& tree, const std::function<uint16_t(uint32_t)>& change) const
    {
        constexpr uint16_t ShortType = 3;
        const auto tagOf = [](const Branch& branch) { return branch.entry.tag; };
        auto mark = std::ranges::find(tree, ExifTag::Orientation, tagOf);
        uint32_t old = 1;
        if (mark == tree.end())
            mark = tree.insert(std::ranges::lower_bound(tree, ExifTag::Orientation, {}, tagOf), Branch{});
        else
            old = mark->entry.type == ShortType ? Load16(mark->entry.inlined, m_big)
                                                : Load32(mark->entry.inlined, m_big);
        TiffEntry& entry = mark->entry = {ExifTag::Orientation};
        entry.type = ShortType;
        entry.count = 1;
        Store16(entry.inlined, change(old), m_big);
    }

    // Answers where the directory lies. Its pointer to the next one is the last thing written.
    uint32_t Write(Tree& tree)
    {
        Bytes directory;
        Append16(directory, static_cast<uint32_t>(tree.size()), m_big);
        for (Branch& branch : tree) {
            TiffEntry& entry = branch.entry;
            if (!branch.offsets.empty()) {
                SetOffsets(entry, WritePieces(branch));
            } else if (!branch.directories.empty()) {
                std::vector<uint32_t> places;
                for (Tree& child : branch.directories)
                    places.push_back(Write(child));
                SetOffsets(entry, places);
            } else if (entry.size > 4) {
                Store32(entry.inlined, Align(), m_big);
                Copy(entry.offset, entry.size);
            }
            Append16(directory, entry.tag, m_big);
            Append16(directory, entry.type, m_big);
            Append32(directory, entry.count, m_big);
            directory.insert(directory.end(), entry.inlined, entry.inlined + 4);
        }
        Append32(directory, 0, m_big);
        const uint32_t place = Align();
        m_to.Write(directory);
        return place;
    }

    bool isStopped = false;

private:
    uint32_t Align()
    {
        m_to.Write(Bytes(m_to.Position() % 2));
        return static_cast<uint32_t>(m_to.Position());
    }

    void Copy(uint64_t offset, uint64_t size)
    {
        for (uint64_t at = 0; at < size && !isStopped; at += CopyStep) {
            const uint64_t now = std::min(CopyStep, size - at);
            m_to.Copy(m_from, offset + at, now);
            isStopped = !m_goOn(m_done += now);
        }
    }

    // Pieces that lie one behind the other are copied at once.
    std::vector<uint32_t> WritePieces(const Branch& branch)
    {
        std::vector<uint32_t> places;
        uint64_t start = 0, size = 0;
        Align();
        for (size_t i = 0; i < branch.offsets.size(); ++i) {
            if (branch.offsets[i] != start + size) {
                Copy(start, size);
                start = branch.offsets[i];
                size = 0;
            }
            places.push_back(branch.lengths[i] ? static_cast<uint32_t>(m_to.Position() + size) : 0);
            size += branch.lengths[i];
        }
        Copy(start, size);
        return places;
    }

    void SetOffsets(TiffEntry& entry, const std::vector<uint32_t>& places)
    {
        if (entry.type != DirectoryType)
            entry.type = LongType;
        entry.count = static_cast<uint32_t>(places.size());
        Store32(entry.inlined, places.size() == 1 ? places[0] : Align(), m_big);
        if (places.size() == 1)
            return;
        Bytes list;
        for (const uint32_t place : places)
            Append32(list, place, m_big);
        m_to.Write(list);
    }

    CBlockReader& m_from;
    CBlockWriter& m_to;
    bool m_big;
    std::function<bool(uint64_t)> m_goOn;
    uint64_t m_done = 0;
};

} // namespace

MetaResult CTiffJoiner::AddPage(const ByteSource& source, uint32_t page, const Wishes& wishes)
{
    CBlockReader file(source);
    uint8_t header[8];
    if (!file.Read(0, header, 8) || header[0] != header[1] || (header[0] != 'I' && header[0] != 'M'))
        return MetaResult::Format;
    const bool big = header[0] == 'M';
    if (Load16(header + 2, big) != 42 || (m_end && big != m_big))
        return MetaResult::Unsupported;
    CPageReader reader(file, big);
    std::vector<Tree> trees;
    if (const MetaResult result = reader.Read(Load32(header + 4, big), page, trees); result != MetaResult::Ok)
        return result;

    if (wishes.pixels
        && std::ranges::any_of(trees.front(), [](const Branch& one) { return one.entry.tag == LayersTag; }))
        return MetaResult::Unsupported;

    CBlockWriter writer(m_sink, m_end);
    if (!m_end)
        writer.Write(header, 8);
    m_big = big;
    CTreeWriter copier(
        file, writer, big, [&](uint64_t done) { return !wishes.progress || wishes.progress(done, reader.total); });
    copier.KeepPlaceOfNote(trees.front(), wishes.noteOffset);
    if (wishes.pixels) {
        trees.resize(1);
        copier.ReplacePixels(trees.front(), *wishes.pixels);
    }
    for (Tree& tree : trees) {
        if (wishes.orientation)
            copier.ChangeOrientation(tree, wishes.orientation);
        uint8_t place[4];
        Store32(place, copier.Write(tree), big);
        if (copier.isStopped)
            return MetaResult::Cancelled;
        if (writer.Outcome() != MetaResult::Ok)
            return writer.Outcome();
        if (writer.Position() > UINT32_MAX || m_sink.writeAt(m_link, place, 4) != 4)
            return MetaResult::Io;
        m_end = writer.Position();
        m_link = m_end - 4;
    }
    return MetaResult::Ok;
}

} // namespace orv
