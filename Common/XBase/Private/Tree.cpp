#include "Common/XBase/Private/Tree.h"

#include "Common/XBase/Status.h"

#include <algorithm>

namespace xbase::Private {

namespace {

[[noreturn]] void Damaged(const char* what)
{
    throw Failure(IndexDamaged, what);
}

BlockHeader HeaderOf(const uint8_t* block)
{
    return Load<BlockHeader>(block);
}

struct RowAndChild { // behind each key of an inner block
    BigEndian<uint32_t> row;
    BigEndian<uint32_t> child;
};

} // namespace

void Tree::Children::Add(Key key, uint32_t row, uint32_t block)
{
    keys.insert(keys.end(), key.begin(), key.end());
    rowAndBlock.emplace_back(row, block);
}

Key Tree::Children::KeyOf(size_t index, int length) const
{
    return {keys.data() + index * static_cast<size_t>(length), static_cast<size_t>(length)};
}

Tree::Tree(IndexFile& file, uint32_t header, KeyFormat format)
    : m_file(file)
    , m_header(header)
    , m_format(format)
    , m_innerCapacity(static_cast<int>((BlockSize - sizeof(BlockHeader)) / (format.length + sizeof(RowAndChild))))
{
}

uint32_t Tree::Root() const
{
    return Load<uint32_t>(m_file.Block(m_header));
}

void Tree::SetRoot(uint32_t block)
{
    m_wayEpoch = 0;
    Store(m_file.Change(m_header), block);
}

size_t Tree::EntryOffset(int index) const
{
    return sizeof(BlockHeader) + static_cast<size_t>(index) * (m_format.length + sizeof(RowAndChild));
}

inline const uint8_t* Tree::InnerBlock(uint32_t block) const
{
    const uint8_t* bytes = m_file.Block(block);
    const int count = HeaderOf(bytes).count;
    if (count < 1 || count > m_innerCapacity)
        Damaged("The index has a damaged inner block");
    return bytes;
}

// --- Reading

// Whether (key, row) belongs before an entry of an inner block, or is that entry.
inline bool Tree::IsUpTo(Key key, uint32_t row, const uint8_t* entry) const
{
    const uint32_t entryRow = Load<RowAndChild>(entry + m_format.length).row;
    if (m_format.length == 8) { // numbers, ids, dates
        const auto joined = [](const uint8_t* number, uint32_t itsRow) {
            return static_cast<__uint128_t>(Swapped(Load<uint64_t>(number))) << 64 | itsRow;
        };
        return joined(key.data(), row) <= joined(entry, entryRow);
    }
    const int order = std::memcmp(key.data(), entry, key.size());
    return order < 0 || (order == 0 && row <= entryRow);
}

// Neighbouring keys are asked for one after the other: most lie in the leaf of the last one.
bool Tree::IsOnLastWay(Key key, uint32_t row) const
{
    if (m_wayEpoch != m_file.Files().Epoch())
        return false;
    const BlockHeader leaf = HeaderOf(m_file.Block(m_wayLeaf));
    bool isBehindStart = leaf.left == NoBlock;
    bool isBeforeEnd = leaf.right == NoBlock;
    for (int depth = m_way.depth - 1; depth >= 0 && !(isBehindStart && isBeforeEnd); --depth) {
        const auto [at, index] = m_way.steps[static_cast<size_t>(depth)];
        const uint8_t* block = InnerBlock(at);
        if (!isBeforeEnd) {
            isBeforeEnd = IsUpTo(key, row, block + EntryOffset(index));
            if (!isBeforeEnd)
                return false;
        }
        if (!isBehindStart && index > 0) {
            isBehindStart = !IsUpTo(key, row, block + EntryOffset(index - 1));
            if (!isBehindStart)
                return false;
        }
    }
    return isBehindStart && isBeforeEnd;
}

// The leaf where (key, row) belongs. The way there is m_way.
uint32_t Tree::Descend(Key key, uint32_t row) const
{
    if (IsOnLastWay(key, row))
        return m_wayLeaf;
    m_wayEpoch = 0;
    uint32_t at = Root();
    for (int depth = 0; depth < static_cast<int>(std::tuple_size_v<decltype(Way::steps)>); ++depth) {
        const uint8_t* block = m_file.Block(at);
        if (HeaderOf(block).attributes & BlockHeader::Leaf) {
            m_way.depth = depth;
            m_wayLeaf = at;
            m_wayEpoch = m_file.Files().Epoch();
            return at;
        }
        block = InnerBlock(at);
        int low = 0;
        // Without a jump that the processor would have to guess. Behind everything: the last child.
        for (int left = HeaderOf(block).count; left > 1; left -= left / 2)
            low += IsUpTo(key, row, block + EntryOffset(low + left / 2 - 1)) ? 0 : left / 2;
        m_way.steps[static_cast<size_t>(depth)] = {at, low};
        at = Load<RowAndChild>(block + EntryOffset(low) + key.size()).child;
    }
    Damaged("The index leads in circles");
}

Leaf::Place Tree::FindInLeaf(const Leaf& leaf, Key key, uint32_t row) const
{
    // New rows mostly come behind all others. The parent knows the last key, which the leaf would have to unpack.
    if (m_way.depth > 0 && leaf.Count() > 0) {
        const auto [parent, index] = m_way.steps[static_cast<size_t>(m_way.depth - 1)];
        if (const uint8_t* last = m_file.Block(parent) + EntryOffset(index); !IsUpTo(key, row, last))
            return leaf.PlaceAtEnd(SharedLength(key, last));
    }
    return leaf.Find(key, row);
}

uint32_t Tree::EdgeLeaf(bool last) const
{
    uint32_t at = Root();
    for (size_t depth = 0; depth < std::tuple_size_v<decltype(Way::steps)>; ++depth) {
        if (HeaderOf(m_file.Block(at)).attributes & BlockHeader::Leaf)
            return at;
        const uint8_t* block = InnerBlock(at);
        const int index = last ? HeaderOf(block).count - 1 : 0;
        at = Load<RowAndChild>(block + EntryOffset(index) + m_format.length).child;
    }
    Damaged("The index leads in circles");
}

Position Tree::Find(Key key, uint32_t row, int* shared) const
{
    const uint32_t at = Descend(key, row);
    const Leaf leaf(m_file.LeafBlock(at, m_format), m_format);
    const Leaf::Place place = FindInLeaf(leaf, key, row);
    if (place.index < leaf.Count()) {
        if (shared)
            *shared = place.sharedAfter;
        return {at, place.index};
    }
    if (place.index == 0)
        return {}; // an empty tree
    const Position next = Next({at, place.index - 1});
    if (next && shared) {
        std::array<uint8_t, LongestKey> there;
        KeyAt(next, there.data());
        *shared = static_cast<int>(std::ranges::mismatch(key, there).in1 - key.begin());
    }
    return next;
}

Position Tree::Beside(Key key, uint32_t row, bool behind) const
{
    const Position at = Find(key, row);
    if (!behind)
        return at ? Next(at, -1) : Last();
    std::array<uint8_t, LongestKey> there; // NOLINT: written by KeyAt
    if (!at || Row(at) != row)
        return at;
    KeyAt(at, there.data());
    return std::memcmp(there.data(), key.data(), key.size()) == 0 ? Next(at) : at;
}

Position Tree::First() const
{
    const uint32_t at = EdgeLeaf(false);
    return HeaderOf(m_file.LeafBlock(at, m_format)).count > 0 ? Position{at, 0} : Position{};
}

Position Tree::Last() const
{
    const uint32_t at = EdgeLeaf(true);
    const int count = HeaderOf(m_file.LeafBlock(at, m_format)).count;
    return count > 0 ? Position{at, count - 1} : Position{};
}

Position Tree::Next(Position position, long steps) const
{
    for (uint32_t blocks = 0; position; ++blocks) {
        const BlockHeader header = HeaderOf(m_file.LeafBlock(position.block, m_format));
        const long index = position.index + steps;
        if (index >= 0 && index < header.count)
            return {position.block, static_cast<int>(index)};
        if (blocks > m_file.End() / BlockSize)
            Damaged("The leaves of the index lead in circles");
        if (steps >= 0) {
            steps = index - header.count;
            position = {header.right, 0};
        } else {
            steps = index;
            position = {header.left, 0}; // "behind its last entry" once its count is known
            if (position)
                position.index = HeaderOf(m_file.LeafBlock(position.block, m_format)).count;
        }
    }
    return {};
}

uint32_t Tree::Row(Position position) const
{
    return Leaf(m_file.LeafBlock(position.block, m_format), m_format).Row(position.index);
}

void Tree::KeyAt(Position position, uint8_t* key) const
{
    Leaf(m_file.LeafBlock(position.block, m_format), m_format).KeyAt(position.index, key);
}

// --- Changing

void Tree::Insert(Key key, uint32_t row)
{
    const uint32_t at = Descend(key, row);
    const Leaf leaf(m_file.LeafBlock(at, m_format), m_format);
    const Leaf::Place place = FindInLeaf(leaf, key, row);
    if (place.exact)
        return;
    const bool isLast = place.index == leaf.Count();
    if (!Leaf(m_file.Change(at), m_format).Insert(place, key, row))
        SpreadLeaf(at, m_way, place, key, row);
    else if (isLast)
        SetLast(m_way, key, row);
}

bool Tree::Remove(Key key, uint32_t row)
{
    const uint32_t at = Descend(key, row);
    const Leaf::Place place = Leaf(m_file.LeafBlock(at, m_format), m_format).Find(key, row);
    if (!place.exact)
        return false;

    Leaf leaf(m_file.Change(at), m_format);
    if (!leaf.Remove(place.index)) { // the next key has to hold more itself than there is room for
        SpreadLeaf(at, m_way, place, {}, 0);
        return true;
    }
    const int count = leaf.Count();
    if (count == 0 && m_way.depth > 0) {
        Unlink(at);
        m_file.Free(at, m_header);
        ReplaceChild(m_way, {});
    } else if (count > 0 && place.index == count) {
        std::array<uint8_t, LongestKey> last;
        leaf.KeyAt(count - 1, last.data());
        SetLast(m_way, {last.data(), key.size()}, leaf.Row(count - 1));
    }
    return true;
}

void Tree::Clear()
{
    const uint32_t block = m_file.Allocate(m_header);
    uint8_t* bytes = m_file.Change(block);
    Store(bytes, BlockHeader{.attributes = BlockHeader::Root | BlockHeader::Leaf});
    Leaf::Clear(bytes, m_format, 0);
    SetRoot(block);
}

// Packs the entries of a full leaf anew, without the one at `place` or (with a key) with one more there.
void Tree::SpreadLeaf(uint32_t block, const Way& way, const Leaf::Place& place, Key key, uint32_t row)
{
    const auto length = static_cast<size_t>(m_format.length);
    std::vector<uint8_t> keys;
    std::vector<uint32_t> rows;
    const Leaf leaf(m_file.LeafBlock(block, m_format), m_format);
    keys.reserve((static_cast<size_t>(leaf.Count()) + 1) * length);
    rows.reserve(static_cast<size_t>(leaf.Count()) + 1);
    leaf.ForEach([&](Key entryKey, uint32_t entryRow) {
        keys.insert(keys.end(), entryKey.begin(), entryKey.end());
        rows.push_back(entryRow);
    });
    const bool growsAtEnd = place.index == leaf.Count();
    const auto at = static_cast<ptrdiff_t>(place.index);
    if (key.empty()) {
        keys.erase(keys.begin() + at * m_format.length, keys.begin() + (at + 1) * m_format.length);
        rows.erase(rows.begin() + at);
    } else {
        keys.insert(keys.begin() + at * m_format.length, key.begin(), key.end());
        rows.insert(rows.begin() + at, row);
    }

    // Ids and dates arrive in order: their leaves stay full, others get room on both sides.
    const uint32_t largestRow = std::max(m_file.Files().header.rowCount + 1, std::ranges::max(rows));
    int reserve = (BlockSize - LeafEntriesAt) / (growsAtEnd ? 10 : 2);
    BlockHeader header = HeaderOf(leaf.Block());
    header.attributes = BlockHeader::Leaf;
    const uint32_t rightOfAll = header.right;

    Children children;
    uint32_t current = block;
    for (size_t i = 0; i < rows.size();) {
        uint8_t* bytes = m_file.Change(current);
        Store(bytes, header);
        LeafWriter writer(bytes, m_format, largestRow);
        while (i < rows.size() && writer.Add({keys.data() + i * length, length}, rows[i], reserve))
            ++i;
        reserve = 0;
        children.Add(writer.Last(), writer.LastRow(), current);
        const uint32_t next = i < rows.size() ? m_file.Allocate(m_header) : rightOfAll;
        Store(m_file.Change(current) + offsetof(BlockHeader, right), next);
        header.left = current;
        current = next;
    }
    if (rightOfAll != NoBlock)
        Store(m_file.Change(rightOfAll) + offsetof(BlockHeader, left), children.rowAndBlock.back().second);
    ReplaceChild(way, children);
}

// Puts `children` in the place of the child to which the way leads.
void Tree::ReplaceChild(Way way, const Children& children)
{
    m_wayEpoch = 0;
    if (way.depth == 0) {
        if (children.Count() == 0)
            Clear();
        else
            SetRoot(BuildAbove(children));
        return;
    }

    const auto [block, index] = way.steps[static_cast<size_t>(--way.depth)];
    const uint8_t* bytes = InnerBlock(block);
    const BlockHeader header = HeaderOf(bytes);
    Children all;
    const auto addOld = [&](int from, int to) {
        for (int i = from; i < to; ++i) {
            const uint8_t* entry = bytes + EntryOffset(i);
            const auto behind = Load<RowAndChild>(entry + m_format.length);
            all.Add({entry, static_cast<size_t>(m_format.length)}, behind.row, behind.child);
        }
    };
    addOld(0, index);
    for (size_t i = 0; i < children.Count(); ++i)
        all.Add(children.KeyOf(i, m_format.length), children.rowAndBlock[i].first, children.rowAndBlock[i].second);
    addOld(index + 1, header.count);

    const auto capacity = static_cast<size_t>(m_innerCapacity);
    const size_t count = all.Count();
    if (count == 0) {
        Unlink(block);
        m_file.Free(block, m_header);
        ReplaceChild(way, {});
        return;
    }
    if (count == 1 && way.depth == 0) { // a root with one child isn't needed
        m_file.Free(block, m_header);
        const uint32_t root = all.rowAndBlock[0].second;
        uint8_t* newRoot = m_file.Change(root);
        Store(newRoot, static_cast<uint16_t>(HeaderOf(newRoot).attributes | BlockHeader::Root));
        SetRoot(root);
        return;
    }
    if (count <= capacity) {
        WriteInner(block, all, 0, count);
        SetLast(way, all.KeyOf(count - 1, m_format.length), all.rowAndBlock.back().first);
        return;
    }

    // Blocks with wide keys have two children. The new one must not go to the fuller half: keys that arrive in
    // order would split a block each time, and the tree would grow a level with every leaf.
    const bool growsAtEnd = header.right == NoBlock && static_cast<size_t>(index) + children.Count() == count;
    const size_t half = static_cast<size_t>(index) < count / 2 ? count / 2 : (count + 1) / 2;
    Children halves;
    size_t from = 0;
    size_t part = growsAtEnd ? capacity : half;
    uint32_t current = block;
    uint32_t left = header.left;
    while (from < count) {
        part = std::min(part, count - from);
        WriteInner(current, all, from, part);
        from += part;
        const uint32_t next = from < count ? m_file.Allocate(m_header) : header.right;
        uint8_t* written = m_file.Change(current);
        Store(written, BlockHeader{0, static_cast<uint16_t>(part), left, next});
        halves.Add(all.KeyOf(from - 1, m_format.length), all.rowAndBlock[from - 1].first, current);
        left = current;
        current = next;
        part = capacity;
    }
    if (header.right != NoBlock)
        Store(m_file.Change(header.right) + offsetof(BlockHeader, left), left);
    ReplaceChild(way, halves);
}

// The last entry below the way is another one now.
void Tree::SetLast(const Way& way, Key key, uint32_t row)
{
    for (int depth = way.depth - 1; depth >= 0; --depth) {
        const auto [block, index] = way.steps[static_cast<size_t>(depth)];
        const uint8_t* inner = InnerBlock(block);
        const uint8_t* entry = inner + EntryOffset(index);
        const bool isLast = index == HeaderOf(inner).count - 1;
        if (Load<RowAndChild>(entry + key.size()).row == row && std::memcmp(entry, key.data(), key.size()) == 0)
            return;
        uint8_t* changed = m_file.Change(block) + EntryOffset(index);
        std::memcpy(changed, key.data(), key.size());
        Store(changed + key.size(), BigEndian<uint32_t>(row));
        if (!isLast)
            return;
    }
}

// The header's count and the entries; neighbours and attributes stay.
void Tree::WriteInner(uint32_t block, const Children& children, size_t from, size_t count)
{
    uint8_t* bytes = m_file.Change(block);
    Store(bytes + offsetof(BlockHeader, count), static_cast<uint16_t>(count));
    uint8_t* at = bytes + sizeof(BlockHeader);
    for (size_t i = from; i < from + count; ++i) {
        const Key key = children.KeyOf(i, m_format.length);
        std::memcpy(at, key.data(), key.size());
        Store(at + key.size(), RowAndChild{children.rowAndBlock[i].first, children.rowAndBlock[i].second});
        at += key.size() + sizeof(RowAndChild);
    }
    std::fill(at, bytes + BlockSize, uint8_t{0});
}

// Makes the levels above these blocks and answers the root.
uint32_t Tree::BuildAbove(Children children)
{
    const auto capacity = static_cast<size_t>(m_innerCapacity);
    while (children.Count() > 1) {
        Children parents;
        uint32_t left = NoBlock;
        uint32_t current = m_file.Allocate(m_header);
        for (size_t from = 0; from < children.Count(); from += capacity) {
            const size_t count = std::min(capacity, children.Count() - from);
            const uint32_t next = from + count < children.Count() ? m_file.Allocate(m_header) : NoBlock;
            WriteInner(current, children, from, count);
            Store(m_file.Change(current), BlockHeader{0, static_cast<uint16_t>(count), left, next});
            const size_t last = from + count - 1;
            parents.Add(children.KeyOf(last, m_format.length), children.rowAndBlock[last].first, current);
            left = current;
            current = next;
        }
        children = std::move(parents);
    }
    const uint32_t root = children.rowAndBlock[0].second;
    uint8_t* bytes = m_file.Change(root);
    Store(bytes, static_cast<uint16_t>(HeaderOf(bytes).attributes | BlockHeader::Root));
    return root;
}

void Tree::Unlink(uint32_t block)
{
    const BlockHeader header = HeaderOf(m_file.Block(block));
    if (header.left != NoBlock)
        Store(m_file.Change(header.left) + offsetof(BlockHeader, right), header.right);
    if (header.right != NoBlock)
        Store(m_file.Change(header.right) + offsetof(BlockHeader, left), header.left);
}

// --- Checking

void Tree::Verify(const std::function<void(Key key, uint32_t row)>& entry) const
{
    struct Last {
        std::vector<uint8_t> key;
        uint32_t row = 0;
        bool operator==(const Last&) const = default;
    };
    Last before;
    uint32_t leafBefore = NoBlock;
    int leafDepth = -1;
    uint32_t blocks = 0;

    const std::function<Last(uint32_t, int)> check = [&](uint32_t at, int depth) -> Last {
        if (++blocks > m_file.End() / BlockSize || depth > 64)
            Damaged("A block of the index is used twice");
        const uint8_t* bytes = m_file.Block(at);
        const BlockHeader header = HeaderOf(bytes);
        if (((header.attributes & BlockHeader::Root) != 0) != (depth == 0))
            Damaged("A block of the index is wrongly marked as root");
        if (header.attributes & BlockHeader::Leaf) {
            if (leafDepth >= 0 && leafDepth != depth)
                Damaged("The leaves of the index lie at different depths");
            leafDepth = depth;
            if (header.left != leafBefore)
                Damaged("A leaf of the index has a wrong neighbour");
            leafBefore = at;
            if (header.count == 0 && depth > 0)
                Damaged("The index has an empty leaf");
            Leaf(m_file.LeafBlock(at, m_format), m_format).ForEach([&](Key key, uint32_t row) {
                const Last now{{key.begin(), key.end()}, row};
                if (!before.key.empty() && std::tie(now.key, now.row) <= std::tie(before.key, before.row))
                    Damaged("The index has entries in the wrong order");
                before = now;
                entry(key, row);
            });
            return before;
        }
        Last last;
        const int count = HeaderOf(InnerBlock(at)).count;
        for (int i = 0; i < count; ++i) {
            const uint8_t* item = InnerBlock(at) + EntryOffset(i);
            const auto behind = Load<RowAndChild>(item + m_format.length);
            const Last expected{{item, item + m_format.length}, behind.row};
            last = check(behind.child, depth + 1);
            if (last != expected)
                Damaged("The index has a wrong last key for a block");
        }
        return last;
    };
    check(Root(), 0);
    if (leafBefore != NoBlock && HeaderOf(m_file.Block(leafBefore)).right != NoBlock)
        Damaged("The last leaf of the index has a neighbour");
}

// --- Building

TreeBuilder::TreeBuilder(Tree& tree, uint32_t largestRow)
    : m_tree(tree)
    , m_largestRow(largestRow)
{
}

void TreeBuilder::Add(Key key, uint32_t row)
{
    if (m_writer && m_writer->Add(key, row))
        return;

    IndexFile& file = m_tree.m_file;
    const uint32_t next = file.Allocate(m_tree.m_header);
    if (m_writer)
        EndLeaf(next);
    constexpr int leavesInMemory = 1024;
    if (m_leaves.Count() % leavesInMemory == leavesInMemory - 1) {
        file.Write();
        file.Trim();
    }
    uint8_t* bytes = file.Change(next);
    Store(bytes, BlockHeader{.attributes = BlockHeader::Leaf, .left = m_block});
    m_block = next;
    m_writer = std::make_unique<LeafWriter>(bytes, m_tree.m_format, m_largestRow);
    m_writer->Add(key, row);
}

void TreeBuilder::EndLeaf(uint32_t next)
{
    Store(m_tree.m_file.Change(m_block) + offsetof(BlockHeader, right), next);
    m_leaves.Add(m_writer->Last(), m_writer->LastRow(), m_block);
}

void TreeBuilder::Finish()
{
    if (!m_writer) {
        m_tree.Clear();
        return;
    }
    EndLeaf(NoBlock);
    m_tree.SetRoot(m_tree.BuildAbove(std::move(m_leaves)));
}

} // namespace xbase::Private
