// Expression: a compiled text of the expression language, as tags, filters and relations use it.
//
//   fields, ALIAS->FIELD, numbers, "texts" or 'texts', ( ), + -, = <> # < <= > >= $, .NOT. .AND. .OR.,
//   DELETED() UPPER(s) LEFT(s,n) PADR(s,n) LTRIM(s) TRIM(s) STRZERO(n,w) DATETIME(y,mo,d,h,mi,s,ms), and NAME() for
//   a named calculation. Letter case doesn't count.
//
// A text that is compared covers as many bytes as the shorter side has; only a blank text equals an empty one.
// Evaluating allocates nothing after the first rows. An object serves one thread.
#pragma once

#include "Common/XBase/Private/Leaf.h"

#include <cstdint>
#include <forward_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace xbase::Private {

// Reads the memo whose number stands in a row. The text stays valid until the next row.
class MemoReader {
public:
    virtual std::string_view ReadMemo(const char* number) = 0;

protected:
    ~MemoReader() = default;
};

struct Row {
    const char* bytes = nullptr; // null: the relation has none for this table, so everything is blank
    MemoReader* memos = nullptr;
};

struct FieldPlace {
    int source = 0; // which of the rows
    char type = 'C';
    int offset = 0;
    int length = 0;
};

// Where an expression's names lead.
class Names {
public:
    virtual ~Names() = default;
    // An empty alias is the table that the expression belongs to.
    [[nodiscard]] virtual std::optional<FieldPlace> FindField(std::string_view alias, std::string_view name) const = 0;
    [[nodiscard]] virtual const std::string* FindCalculation(std::string_view) const { return nullptr; }
};

enum class Kind : uint8_t { Number, Time, Text, Logical }; // a Time is a number of milliseconds

struct Value {     // without initialisers: a row is evaluated on many of them
    double number; // also 0 or 1 of a logical
    const char* text;
    uint32_t length;
    uint32_t width; // `length` bytes and then blanks
};

// What the search for a tag needs to know about a filter: its parts, with the constants already worked out.
struct FilterPart {
    enum What { And, Or, Compare, Contains, Other };

    What what = Other;
    std::vector<FilterPart> parts{}; // of And and Or
    std::string text{};              // without blanks, in upper case outside texts
    std::string subject{};           // of Compare and Contains: the side that isn't constant, written like `text`
    char operation = 0;       // of Compare: one of = < l > g, where l and g also allow equality, with the subject first
    Kind kind = Kind::Number; // of the constant
    double number = 0;
    std::string constant{};
};

class Expression {
public:
    // Throws Failure(BadExpression) with what is wrong. `parts` is for filters.
    static std::unique_ptr<Expression> Compile(std::string_view text, const Names& names, FilterPart* parts = nullptr);

    [[nodiscard]] Kind ResultKind() const { return m_kind; }
    [[nodiscard]] Value Evaluate(const Row* rows) const;
    [[nodiscard]] bool IsTrue(const Row* rows) const { return Evaluate(rows).number != 0; }

    [[nodiscard]] std::span<const FieldPlace> Fields() const { return m_fields; } // that it reads
    [[nodiscard]] bool UsesOtherRows() const;                                     // than the first one
    [[nodiscard]] bool ReadsMemos() const;
    // How the results are sorted in a tag.
    [[nodiscard]] KeyFormat Format() const;
    void MakeKey(const Row* rows, uint8_t* key) const;
    // Whether the fields that the expression reads differ between two versions of a row.
    [[nodiscard]] bool Differs(const char* before, const char* after) const;

private:
    friend class ExpressionParser;

    enum class Do : uint8_t {
        Constant,
        Double,
        Integer,
        Decimal,
        TimeField,
        DateField,
        TextField,
        WideField,
        LogicalField,
        MemoField,
        Deleted,
        Upper,
        Left,
        PadRight,
        TrimLeft,
        TrimRight,
        StrZero,
        DateTime,
        Negate,
        Add,
        Subtract,
        Join,
        CompareNumbers,
        CompareWithConstant, // of numbers
        CompareTexts,
        Contains,
        Not,
        SkipIfFalse, // over the right side of .AND., which leaves its own value
        SkipIfTrue,
    };
    struct Step {
        Do what;
        char comparison = 0;
        uint8_t source = 0;
        int32_t a = 0, b = 0; // offset and length of a field; width; constant; steps to skip
    };

    static constexpr int s_mostValues = 256; // on the way to a result

    std::vector<Step> m_steps;
    std::vector<Value> m_constants;
    std::forward_list<std::string> m_texts; // of the constants
    std::vector<FieldPlace> m_fields;
    Kind m_kind = Kind::Number;
    int m_width = 0;

    // Room for texts that are made on the way; it stays where it is during an evaluation.
    mutable std::vector<std::unique_ptr<char[]>> m_rooms;
    mutable std::vector<size_t> m_roomSizes;
    mutable size_t m_room = 0, m_roomUsed = 0;
    mutable std::string m_text; // while its length isn't known

    Value Run(size_t from, size_t to, const Row* rows) const;
    char* Room(size_t length) const;
};

// Numbers as keys, whose bytes are in the order of the numbers.
void MakeNumberKey(double number, uint8_t* key);
double NumberOfKey(const uint8_t* key);

// Where a text begins in another one, or npos.
size_t FindText(std::string_view text, std::string_view wanted, size_t from = 0);

// Below 0, 0 or above 0, as the language compares texts.
int CompareTexts(const Value& left, const Value& right);

void AppendWide(std::string& utf8, const char* wide, int bytes); // UTF-16

// Milliseconds of a stored date-time, counted from the Julian day 0; 0 when it is empty.
double StoredTime(const char* field);
int32_t JulianDay(int year, int month, int day);
constexpr double MillisecondsOfDay = 86'400'000;

} // namespace xbase::Private
