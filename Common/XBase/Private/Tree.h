// Tree: the sorted entries (key, row number) of one tag, in the blocks of an IndexFile.
//
// Inner blocks hold for each child its last key and row number. Equal keys are ordered by row number. Every block
// but the root has at least one entry; half-empty blocks are only put together by a rebuild.
#pragma once

#include "Common/XBase/Private/IndexFile.h"
#include "Common/XBase/Private/Leaf.h"

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

namespace xbase::Private {

// An entry of a tree, or none: before the first and behind the last one.
struct Position {
    uint32_t block = NoBlock;
    int index = 0;

    explicit operator bool() const { return block != NoBlock; }
    bool operator==(const Position&) const = default;
};

class Tree {
public:
    // `header` is the offset of the tag's header, which knows the root.
    Tree(IndexFile& file, uint32_t header, KeyFormat format);

    [[nodiscard]] KeyFormat Format() const { return m_format; }
    [[nodiscard]] uint32_t HeaderOffset() const { return m_header; }

    // The first entry that isn't before (key, row). `shared`: how many leading bytes of the key it has.
    Position Find(Key key, uint32_t row, int* shared = nullptr) const;
    // The entry behind (key, row), or the one before it, whether that is there or not.
    Position Beside(Key key, uint32_t row, bool behind) const;
    [[nodiscard]] Position First() const;
    [[nodiscard]] Position Last() const;
    [[nodiscard]] Position Next(Position position, long steps = 1) const; // also backwards
    [[nodiscard]] uint32_t Row(Position position) const;
    void KeyAt(Position position, uint8_t* key) const;

    // The row numbers from `from` up to `end`, which may be none. False: `visit` answered so and ended it early.
    template<typename Visit>
    bool ForEachRow(Position from, Position end, Visit&& visit) const;
    template<typename Visit>
    void ForEachText(Visit&& visit) const; // see Leaf
    // visit(Key, row), from the first entry of the position's block on, until it answers false
    template<typename Visit>
    void ForEachEntry(Position at, Visit&& visit) const;

    void Insert(Key key, uint32_t row);
    bool Remove(Key key, uint32_t row); // false: there was no such entry
    void Clear();                       // an empty leaf; the old blocks lie idle until a rebuild

    // Every entry in its order, with a look at the structure on the way. Throws at the first fault.
    void Verify(const std::function<void(Key key, uint32_t row)>& entry) const;

private:
    friend class TreeBuilder;

    // The inner blocks from the root to a leaf, each with the index of the child that comes next.
    struct Way {
        struct Step {
            uint32_t block;
            int index;
        };
        std::array<Step, 64> steps; // even with two children to a block, four billion rows need fewer
        int depth = 0;
    };
    // Blocks of one level as their parents have them: last key, last row, block.
    struct Children {
        std::vector<uint8_t> keys;
        std::vector<std::pair<uint32_t, uint32_t>> rowAndBlock;

        void Add(Key key, uint32_t row, uint32_t block);
        [[nodiscard]] size_t Count() const { return rowAndBlock.size(); }
        [[nodiscard]] Key KeyOf(size_t index, int length) const;
    };

    IndexFile& m_file;
    uint32_t m_header;
    KeyFormat m_format;
    int m_innerCapacity; // children of one block
    mutable Way m_way;   // the last one, and the leaf to which it led
    mutable uint32_t m_wayLeaf = NoBlock;
    mutable uint64_t m_wayEpoch = 0; // of the storage when they were true; 0: no longer

    [[nodiscard]] uint32_t Root() const;
    void SetRoot(uint32_t block);
    [[nodiscard]] const uint8_t* InnerBlock(uint32_t block) const;
    [[nodiscard]] size_t EntryOffset(int index) const;
    [[nodiscard]] bool IsUpTo(Key key, uint32_t row, const uint8_t* entry) const;
    [[nodiscard]] bool IsOnLastWay(Key key, uint32_t row) const;
    uint32_t Descend(Key key, uint32_t row) const;
    [[nodiscard]] Leaf::Place FindInLeaf(const Leaf& leaf, Key key, uint32_t row) const; // the one that Descend found
    [[nodiscard]] uint32_t EdgeLeaf(bool last) const;

    void SpreadLeaf(uint32_t block, const Way& way, const Leaf::Place& place, Key key, uint32_t row);
    void ReplaceChild(Way way, const Children& children);
    void SetLast(const Way& way, Key key, uint32_t row);
    void WriteInner(uint32_t block, const Children& children, size_t from, size_t count);
    uint32_t BuildAbove(Children children);
    void Unlink(uint32_t block);
};

template<typename Visit>
bool Tree::ForEachRow(Position from, Position end, Visit&& visit) const
{
    for (uint32_t blocks = 0; from && blocks <= m_file.End() / BlockSize; ++blocks) {
        const uint8_t* block = m_file.LeafBlock(from.block, m_format);
        const Leaf leaf(block, m_format);
        const bool isLast = from.block == end.block;
        if (!leaf.ForEachRow(from.index, isLast ? end.index : leaf.Count(), visit))
            return false;
        if (isLast)
            break;
        from = {Load<BlockHeader>(block).right, 0};
    }
    return true;
}

template<typename Visit>
void Tree::ForEachText(Visit&& visit) const
{
    Position at = First();
    for (uint32_t blocks = 0; at && blocks <= m_file.End() / BlockSize; ++blocks) {
        const uint8_t* block = m_file.LeafBlock(at.block, m_format);
        Leaf(block, m_format).ForEachText(visit);
        at = {Load<BlockHeader>(block).right, 0};
    }
}

template<typename Visit>
void Tree::ForEachEntry(Position at, Visit&& visit) const
{
    for (uint32_t blocks = 0; at && blocks <= m_file.End() / BlockSize; ++blocks) {
        const uint8_t* block = m_file.LeafBlock(at.block, m_format);
        bool goesOn = true;
        Leaf(block, m_format).ForEach([&](Key key, uint32_t row) { goesOn = goesOn && visit(key, row); });
        if (!goesOn)
            return;
        at = {Load<BlockHeader>(block).right, 0};
    }
}

// Builds a tree from entries that come in order, with full blocks.
class TreeBuilder {
public:
    TreeBuilder(Tree& tree, uint32_t largestRow);

    void Add(Key key, uint32_t row);
    void Finish();

private:
    Tree& m_tree;
    uint32_t m_largestRow;
    uint32_t m_block = NoBlock; // the leaf that is being filled
    std::unique_ptr<LeafWriter> m_writer;
    Tree::Children m_leaves;

    void EndLeaf(uint32_t next);
};

} // namespace xbase::Private
