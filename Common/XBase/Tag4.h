// Tag4: one sorted index of an open table. Lives as long as its Data4, also when the index is made anew.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace xbase {

class Data4;

class Tag4 {
public:
    Tag4(Data4& table, int index, std::string name);

    [[nodiscard]] const std::string& name() const { return m_name; }
    [[nodiscard]] int index() const { return m_index; } // among the table's tags

    // Seeks that leave the selected tag, the current record and its buffer alone. Done, AfterKey or EndOfFile.
    // `partial`: the key is the beginning of a longer one. On a numeric tag the key is the number as text.
    int find(std::string_view key, bool partial, uint32_t* recNo = nullptr);
    int findDouble(double key, uint32_t* recNo = nullptr);

    // Adds the numbers of all rows with exactly this key, ascending. No row is read.
    int rowsWith(std::string_view key, std::vector<int64_t>& recNos);

    // For keys made of zero-filled numbers: adds what stands behind `prefix` in each key that begins so, ascending.
    // No row is read.
    int numbersBehind(std::string_view prefix, std::vector<int64_t>& numbers);

    // Changes for this open table what happens to a second row with the same key: 0 stored, 20 refused.
    // Answers the former value.
    int uniqueSet(int unique);

private:
    friend class Data4;

    Data4* m_table;
    std::string m_name;
    int m_index;
};

} // namespace xbase
