// From the text of an expression to its steps: or, and, not, comparison, sum, sign, single value.
#include "Common/Base/UpperCase.h"
#include "Common/XBase/Private/Expression.h"
#include "Common/XBase/Private/Failure.h"
#include "Common/XBase/Status.h"

#include <algorithm>
#include <cctype>
#include <charconv>

namespace xbase::Private {

namespace {

constexpr size_t s_longestText = 65'536; // phrases of a user become expressions
constexpr int s_deepestNesting = 100;
constexpr int s_widest = 65'536;

bool IsLetter(char c)
{
    return std::isalpha(static_cast<unsigned char>(c)) != 0 || c == '_';
}
bool IsDigit(char c)
{
    return c >= '0' && c <= '9';
}

} // namespace

class ExpressionParser {
public:
    ExpressionParser(Expression& result, const Names& names)
        : m_result(result)
        , m_names(names)
    {
    }

    FilterPart ParseAll(std::string_view text)
    {
        Node node = ParseText(text);
        m_result.m_kind = node.kind;
        m_result.m_width = node.width;
        return std::move(node.part);
    }

private:
    using Do = Expression::Do;
    using Step = Expression::Step;

    struct Node {
        Kind kind = Kind::Number;
        int width = 0; // of texts; 0: as long as the memo
        bool isConstant = false;
        size_t firstStep = 0;
        size_t firstLetter = 0; // in m_written
        FilterPart part{};
    };

    Expression& m_result;
    const Names& m_names;
    std::string_view m_text;
    size_t m_at = 0;
    int m_nesting = 0;
    int m_values = 0;
    std::string m_written; // what was read, without blanks and in upper case

    // --- Letters and words

    [[noreturn]] void Fail(const std::string& what) const
    {
        throw Failure(BadExpression, what + " in the expression " + std::string(m_text.substr(0, 200)));
    }

    [[nodiscard]] char Peek(size_t ahead = 0) const
    {
        return m_at + ahead < m_text.size() ? m_text[m_at + ahead] : '\0';
    }

    void SkipBlanks()
    {
        while (m_at < m_text.size() && std::isspace(static_cast<unsigned char>(m_text[m_at])))
            ++m_at;
    }

    bool Take(std::string_view word) // in upper case
    {
        SkipBlanks();
        const auto same = [](char a, char b) { return std::toupper(static_cast<unsigned char>(a)) == b; };
        const auto there = m_text.substr(m_at, word.size());
        if (!std::ranges::equal(there, word, same))
            return false;
        m_at += word.size();
        m_written += word;
        return true;
    }

    void Expect(char sign)
    {
        if (!Take({&sign, 1}))
            Fail(std::string("A ") + sign + " is missing");
    }

    std::string TakeWord()
    {
        const size_t start = m_at;
        while (IsLetter(Peek()) || IsDigit(Peek()))
            ++m_at;
        return orv::ToUpper(m_text.substr(start, m_at - start));
    }

    // --- Steps

    void Emit(Step step, int change)
    {
        m_values += change;
        if (m_values > Expression::s_mostValues)
            Fail("Too many values");
        m_result.m_steps.push_back(step);
    }

    Node Start() const { return {.firstStep = m_result.m_steps.size(), .firstLetter = m_written.size()}; }

    void AddConstant(const Value& value)
    {
        Emit({.what = Do::Constant, .a = static_cast<int32_t>(m_result.m_constants.size())}, 1);
        m_result.m_constants.push_back(value);
    }

    void AddText(std::string text)
    {
        const std::string& kept = m_result.m_texts.emplace_front(std::move(text));
        const auto length = static_cast<uint32_t>(kept.size());
        AddConstant({.number = 0, .text = kept.data(), .length = length, .width = length});
    }

    // What doesn't depend on a row is worked out now.
    void Fold(Node& node)
    {
        if (!node.isConstant || m_result.m_steps.size() == node.firstStep + 1)
            return;
        m_result.m_room = m_result.m_roomUsed = 0;
        const Value value = m_result.Run(node.firstStep, m_result.m_steps.size(), nullptr);
        m_result.m_steps.resize(node.firstStep);
        --m_values;
        if (node.kind == Kind::Text) {
            std::string text(value.text, value.length);
            text.resize(value.width, ' ');
            AddText(std::move(text));
        } else {
            AddConstant(value);
        }
    }

    [[nodiscard]] const Value& LastConstant() const
    {
        return m_result.m_constants[static_cast<size_t>(m_result.m_steps.back().a)];
    }

    // --- The language, from the weakest binding to the strongest

    Node ParseText(std::string_view text)
    {
        if (text.size() > s_longestText)
            throw Failure(BadExpression, "An expression is longer than 64 KB");
        const auto outerText = std::exchange(m_text, text);
        const auto outerAt = std::exchange(m_at, 0);
        Node node = ParseOr();
        SkipBlanks();
        if (m_at != m_text.size())
            Fail("Something that doesn't belong there");
        m_text = outerText;
        m_at = outerAt;
        return node;
    }

    Node ParseOr()
    {
        if (++m_nesting > s_deepestNesting)
            Fail("Too many parentheses");
        Node node = ParseChain(FilterPart::Or, ".OR.", Do::SkipIfTrue, [this] { return ParseAnd(); });
        --m_nesting;
        return node;
    }

    Node ParseAnd()
    {
        return ParseChain(FilterPart::And, ".AND.", Do::SkipIfFalse, [this] { return ParseNot(); });
    }

    template<typename Parse>
    Node ParseChain(FilterPart::What what, std::string_view word, Do skip, Parse parse)
    {
        Node node = parse();
        while (Take(word)) {
            if (node.kind != Kind::Logical)
                Fail("A condition is missing");
            const size_t skipStep = m_result.m_steps.size();
            Emit({.what = skip}, -1);
            Node right = parse();
            if (right.kind != Kind::Logical)
                Fail("A condition is missing");
            m_result.m_steps[skipStep].a = static_cast<int32_t>(m_result.m_steps.size() - skipStep - 1);
            node.isConstant = node.isConstant && right.isConstant;

            if (node.part.what != what) {
                FilterPart chain{.what = what};
                chain.parts.push_back(std::move(node.part));
                node.part = std::move(chain);
            }
            node.part.parts.push_back(std::move(right.part));
            Fold(node);
            node.part.text = m_written.substr(node.firstLetter);
        }
        return node;
    }

    Node ParseNot()
    {
        Node node = Start();
        if (!Take(".NOT."))
            return ParseComparison();
        if (++m_nesting > s_deepestNesting)
            Fail("Too many .NOT.");
        const Node inner = ParseNot();
        --m_nesting;
        if (inner.kind != Kind::Logical)
            Fail("A condition is missing");
        Emit({.what = Do::Not}, 0);
        node.kind = Kind::Logical;
        node.isConstant = inner.isConstant;
        Fold(node);
        node.part.text = m_written.substr(node.firstLetter);
        return node;
    }

    char TakeComparison()
    {
        struct {
            std::string_view sign;
            char comparison;
        } const signs[]
            = {{"<>", '#'}, {"<=", 'l'}, {">=", 'g'}, {"#", '#'}, {"=", '='}, {"<", '<'}, {">", '>'}, {"$", '$'}};
        for (const auto& [sign, comparison] : signs)
            if (Take(sign))
                return comparison;
        return 0;
    }

    Node ParseComparison()
    {
        Node left = ParseSum();
        const size_t leftEnd = m_written.size();
        const Value leftValue = left.isConstant ? LastConstant() : Value{};
        const char comparison = TakeComparison();
        if (comparison == 0)
            return left;
        const size_t rightStart = m_written.size();
        Node right = ParseSum();
        const Value rightValue = right.isConstant ? LastConstant() : Value{};

        const bool areTexts = left.kind == Kind::Text;
        if (areTexts != (right.kind == Kind::Text) || (comparison == '$' && !areTexts))
            Fail("A text and a number are compared");
        if (comparison == '$')
            Emit({.what = Do::Contains}, -1);
        else if (!areTexts && right.isConstant && !left.isConstant)
            CompareWithLastConstant(comparison);
        else
            Emit({.what = areTexts ? Do::CompareTexts : Do::CompareNumbers, .comparison = comparison}, -1);

        Node node{.kind = Kind::Logical,
            .isConstant = left.isConstant && right.isConstant,
            .firstStep = left.firstStep,
            .firstLetter = left.firstLetter};
        node.part.text = m_written.substr(node.firstLetter);
        if (left.isConstant != right.isConstant && comparison != '#') {
            const bool swapped = left.isConstant;
            if (comparison != '$') {
                node.part.what = FilterPart::Compare;
                node.part.operation = swapped ? Mirrored(comparison) : comparison;
            } else if (swapped) {
                node.part.what = FilterPart::Contains;
            }
            const Value& constant = swapped ? leftValue : rightValue;
            node.part.kind = swapped ? left.kind : right.kind;
            node.part.number = constant.number;
            if (areTexts)
                node.part.constant.assign(constant.text, constant.length);
            node.part.subject = swapped ? m_written.substr(rightStart)
                                        : m_written.substr(node.firstLetter, leftEnd - node.firstLetter);
        }
        Fold(node);
        return node;
    }

    // One step for two: most filters are made of these.
    void CompareWithLastConstant(char comparison)
    {
        Step& step = m_result.m_steps.back();
        step.what = Do::CompareWithConstant;
        step.comparison = comparison;
        --m_values;
    }

    static char Mirrored(char comparison)
    {
        switch (comparison) {
        case '<':
            return '>';
        case '>':
            return '<';
        case 'l':
            return 'g';
        case 'g':
            return 'l';
        default:
            return comparison;
        }
    }

    Node ParseSum()
    {
        Node node = ParseSign();
        for (;;) {
            const bool adds = Take("+");
            if (!adds && !Take("-"))
                return node;
            const Node right = ParseSign();
            const bool areTexts = node.kind == Kind::Text;
            if (areTexts != (right.kind == Kind::Text) || (areTexts && !adds) || node.kind == Kind::Logical
                || right.kind == Kind::Logical)
                Fail("Only numbers can be added, or texts joined");
            Emit({.what = areTexts ? Do::Join : adds ? Do::Add : Do::Subtract}, -1);
            node.width = std::min(node.width + right.width, s_widest);
            if (right.kind == Kind::Time && node.kind == Kind::Number)
                node.kind = Kind::Time;
            node.isConstant = node.isConstant && right.isConstant;
            Fold(node);
            node.part = {.text = m_written.substr(node.firstLetter)};
        }
    }

    Node ParseSign()
    {
        Node node = Start();
        bool negative = false;
        while (Take("-") || Take("+"))
            negative ^= m_written.back() == '-';
        const size_t firstLetter = node.firstLetter;
        node = ParseValue();
        node.firstLetter = firstLetter;
        if (negative) {
            if (node.kind != Kind::Number)
                Fail("Only a number has a sign");
            Emit({.what = Do::Negate}, 0);
            Fold(node);
        }
        return node;
    }

    Node ParseValue()
    {
        SkipBlanks();
        Node node = Start();
        const char first = Peek();
        if (first == '(') {
            const size_t firstLetter = node.firstLetter;
            Take("(");
            node = ParseOr();
            Expect(')');
            node.firstLetter = firstLetter;
            return node;
        }
        if (first == '"' || first == '\'')
            ParseTextConstant(node);
        else if (IsDigit(first) || (first == '.' && IsDigit(Peek(1))))
            ParseNumber(node);
        else if (IsLetter(first))
            ParseName(node);
        else
            Fail("A value is missing");
        node.part.text = m_written.substr(node.firstLetter);
        return node;
    }

    void ParseTextConstant(Node& node)
    {
        const size_t end = m_text.find(Peek(), m_at + 1);
        if (end == std::string_view::npos)
            Fail("A text has no end");
        m_written += m_text.substr(m_at, end + 1 - m_at);
        std::string text(m_text.substr(m_at + 1, end - m_at - 1));
        m_at = end + 1;
        node.kind = Kind::Text;
        node.width = static_cast<int>(text.size());
        node.isConstant = true;
        AddText(std::move(text));
    }

    void ParseNumber(Node& node)
    {
        const size_t start = m_at;
        while (IsDigit(Peek()))
            ++m_at;
        if (Peek() == '.' && !IsLetter(Peek(1))) { // else an operator begins: 5.AND.
            ++m_at;
            while (IsDigit(Peek()))
                ++m_at;
        }
        const auto digits = m_text.substr(start, m_at - start);
        double number = 0;
        std::from_chars(digits.data(), digits.data() + digits.size(), number);
        m_written += digits;
        node.isConstant = true;
        AddConstant({.number = number, .text = nullptr, .length = 0, .width = 0});
    }

    void ParseName(Node& node)
    {
        const std::string name = TakeWord();
        if (Peek() == '-' && Peek(1) == '>') {
            m_at += 2;
            const std::string field = TakeWord();
            m_written += name + "->";
            ParseField(node, name, field);
            return;
        }
        const size_t afterName = m_at;
        SkipBlanks();
        if (Peek() == '(') {
            ++m_at;
            ParseFunction(node, name);
            return;
        }
        m_at = afterName;
        ParseField(node, {}, name);
    }

    void ParseField(Node& node, std::string_view alias, std::string name)
    {
        // The two halves of a fraction are fields whose names end in -N and -D.
        std::optional<FieldPlace> place;
        const auto half = static_cast<char>(std::toupper(static_cast<unsigned char>(Peek(1))));
        if (Peek() == '-' && (half == 'N' || half == 'D') && !IsLetter(Peek(2)) && !IsDigit(Peek(2))) {
            place = m_names.FindField(alias, name + '-' + half);
            if (place) {
                name += {'-', half};
                m_at += 2;
            }
        }
        if (!place)
            place = m_names.FindField(alias, name);
        if (!place)
            Fail("There is no field " + name);
        m_written += name;
        m_result.m_fields.push_back(*place);

        Do what = Do::TextField;
        switch (place->type) {
        case 'B':
            what = Do::Double;
            break;
        case 'I':
            what = Do::Integer;
            break;
        case 'N':
        case 'F':
            what = Do::Decimal;
            break;
        case '7':
        case 'T':
            what = Do::TimeField;
            node.kind = Kind::Time;
            break;
        case 'D':
            what = Do::DateField;
            node.kind = Kind::Time;
            break;
        case 'L':
            what = Do::LogicalField;
            node.kind = Kind::Logical;
            break;
        case 'M':
        case 'X':
            what = Do::MemoField;
            node.kind = Kind::Text;
            break;
        case 'W':
            what = Do::WideField;
            node.kind = Kind::Text;
            node.width = place->length / 2 * 3;
            break;
        default:
            node.kind = Kind::Text;
            node.width = place->length;
        }
        Emit({what, 0, static_cast<uint8_t>(place->source), place->offset, place->length}, 1);
    }

    // A number in the text: the width of a result has to be known for all rows.
    int ParseWidth()
    {
        Expect(',');
        const Node node = ParseOr();
        if (!node.isConstant || node.kind != Kind::Number || !(LastConstant().number >= 0)
            || LastConstant().number > s_widest)
            Fail("A width has to be a number from 0 to 65536");
        const auto width = static_cast<int>(LastConstant().number);
        m_result.m_steps.pop_back();
        --m_values;
        return width;
    }

    void ParseFunction(Node& node, const std::string& name)
    {
        if (name == "DELETED") {
            m_written += name + '(';
            Expect(')');
            node.kind = Kind::Logical;
            m_result.m_fields.push_back({.length = 1});
            Emit({.what = Do::Deleted}, 1);
            return;
        }
        if (const std::string* calculation = m_names.FindCalculation(name)) {
            SkipBlanks();
            if (Peek() != ')')
                Fail("A calculation has no arguments");
            ++m_at;
            const size_t firstLetter = node.firstLetter;
            if (++m_nesting > s_deepestNesting)
                Fail("A calculation uses itself");
            m_written += '(';
            node = ParseText(*calculation);
            m_written += ')';
            --m_nesting;
            node.firstLetter = firstLetter;
            return;
        }
        m_written += name + '(';
        if (name == "DATETIME") {
            node.isConstant = true;
            for (int i = 0; i < 7; ++i) {
                if (i > 0)
                    Expect(',');
                const Node part = ParseOr();
                if (part.kind != Kind::Number)
                    Fail("A time is made of numbers");
                node.isConstant = node.isConstant && part.isConstant;
            }
            Expect(')');
            node.kind = Kind::Time;
            Emit({.what = Do::DateTime}, -6);
            Fold(node);
            return;
        }

        struct {
            std::string_view name;
            Do what;
            Kind argument;
            bool hasWidth;
        } const functions[] = {
            {"UPPER", Do::Upper, Kind::Text, false},
            {"LTRIM", Do::TrimLeft, Kind::Text, false},
            {"TRIM", Do::TrimRight, Kind::Text, false},
            {"LEFT", Do::Left, Kind::Text, true},
            {"PADR", Do::PadRight, Kind::Text, true},
            {"STRZERO", Do::StrZero, Kind::Number, true},
        };
        const auto* function
            = std::ranges::find(functions, std::string_view(name), [](const auto& f) { return f.name; });
        if (function == std::end(functions))
            Fail("There is no function " + name);
        const Node argument = ParseOr();
        if (argument.kind != function->argument)
            Fail("The function " + name + " gets a wrong kind of value");
        const int width = function->hasWidth ? ParseWidth() : argument.width;
        Expect(')');
        node.kind = Kind::Text;
        node.width = function->what == Do::Left && argument.width > 0 ? std::min(width, argument.width) : width;
        node.isConstant = argument.isConstant;
        Emit({.what = function->what, .a = width}, 0);
        Fold(node);
    }
};

std::unique_ptr<Expression> Expression::Compile(std::string_view text, const Names& names, FilterPart* parts)
{
    auto result = std::make_unique<Expression>();
    FilterPart part = ExpressionParser(*result, names).ParseAll(text);
    if (parts)
        *parts = std::move(part);
    return result;
}

} // namespace xbase::Private
