// Field4: one column of an open table, seen through the table's current record.
//
// Reading and assigning touch the record buffer alone; the table stores it with append or write, or by itself
// before it moves. Lives as long as its Data4.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace xbase {

class Data4;

class Field4 {
public:
    Field4(Data4& table, int index);

    [[nodiscard]] const std::string& name() const { return m_name; }
    [[nodiscard]] char type() const { return m_type; }
    [[nodiscard]] int len() const { return m_length; }
    [[nodiscard]] int decimals() const { return m_decimals; }
    [[nodiscard]] const char* ptr() const; // `len` bytes in the record buffer, not ended by a zero

    [[nodiscard]] double asDouble() const;
    [[nodiscard]] int32_t asInt() const;
    [[nodiscard]] int64_t asLong() const; // rounded half away from zero
    int assignDouble(double value);
    int assignLong(int64_t value);
    int assignField(const Field4& other);      // also between types and tables; memos with their contents
    int assign(std::string_view bytes);        // texts are cut between two characters, or padded with blanks
    int assignDateTime(std::string_view text); // "YYYYMMDDhh:mm:ss.ttt"; zeros are an empty time
    int assignWide(std::u16string_view text);  // type W

    // Work on every field: without a memo they read and assign the field itself.
    int memoAssign(std::string_view bytes);
    std::string_view memo(); // valid until the record moves or the memo changes

private:
    friend class Data4;

    Data4* m_table;
    std::string m_name;
    int m_index = 0;
    int m_offset = 0;
    int m_length = 0;
    int m_decimals = 0;
    char m_type = 'C';

    void Bind(int index);
};

} // namespace xbase
