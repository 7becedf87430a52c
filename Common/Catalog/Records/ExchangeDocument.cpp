#include "Common/Catalog/Records/ExchangeDocument.h"

#include <QStringBuilder>
#include <QtEndian>

#include <fmt/format.h>

using namespace Qt::StringLiterals;

namespace {

enum class Field {
    Required, // written also without a value
    Optional,
    Open, // required, and others may write it as <Name/>
};
enum class List {
    Filled, // with one element at least
    Open,   // may be empty, also as <Name/>
};

// --- The elements: one description for the writer and the reader

struct TreeNames {
    QLatin1StringView list, element;
    bool hasIcon;
};
constexpr TreeNames s_keywords{"KeywordList"_L1, "Keyword"_L1, false};
constexpr TreeNames s_categories{"CategoryList"_L1, "Category"_L1, true};
constexpr TreeNames s_collections{"CollectionList"_L1, "Collection"_L1, true};

template<class Visitor, class Node>
void DescribeTree(Visitor& visitor, const TreeNames& names, Node& nodes)
{
    visitor.Elements(names.list, names.element, List::Filled, nodes, [&](auto& node) {
        visitor.Text("Name"_L1, node.Name, Field::Required);
        visitor.Number("Attributes"_L1, node.Attributes, Field::Required);
        if (names.hasIcon)
            visitor.Number("IconID"_L1, node.IconID, Field::Optional);
        visitor.Text("NewName"_L1, node.NewName, Field::Optional);
        DescribeTree(visitor, names, node.children);
    });
}

template<class Visitor, class Document>
void Describe(Visitor& visitor, Document& document)
{
    using enum Field;
    DescribeTree(visitor, s_keywords, document.Keywords);
    DescribeTree(visitor, s_categories, document.Categories);
    DescribeTree(visitor, s_collections, document.Collections);
    visitor.Elements("AssetList"_L1, "Asset"_L1, List::Open, document.Assets, [&](auto& asset) {
        visitor.Text("Name"_L1, asset.Name, Required);
        visitor.Text("Folder"_L1, asset.Folder, Required);
        visitor.Text("FileType"_L1, asset.FileType, Required);
        visitor.Text("ImageType"_L1, asset.ImageType, Required);
        visitor.Number("SortOrder"_L1, asset.SortOrder, Optional);
        visitor.Number("CRC"_L1, asset.CRC, Optional);
        visitor.Text("DBDate"_L1, asset.DBDate, Optional);
        visitor.Text("Caption"_L1, asset.Caption, Optional);
        visitor.Text("Label"_L1, asset.Label, Optional);
        visitor.Text("Author"_L1, asset.Author, Optional);
        visitor.Text("Notes"_L1, asset.Notes, Optional);
        visitor.Number("Rating"_L1, asset.Rating, Optional);
        const auto describeText = [&](auto& text) { visitor.Content(text); };
        visitor.Elements("AssetKeywordList"_L1, "AssetKeyword"_L1, List::Open, asset.Keywords, describeText);
        visitor.Elements("AssetCategoryList"_L1, "AssetCategory"_L1, List::Open, asset.Categories, describeText);
        visitor.Elements("AssetCollectionList"_L1, "AssetCollection"_L1, List::Open, asset.Collections, describeText);
    });
    visitor.Elements("FolderRootList"_L1, "FolderRoot"_L1, List::Open, document.FolderRoots, [&](auto& root) {
        visitor.Text("Name"_L1, root.Name, Required);
        visitor.Text("DiscID"_L1, root.DiscID, Required);
        visitor.Text("RootType"_L1, root.RootType, Required);
        visitor.Text("SysPath"_L1, root.SysPath, Required);
        visitor.Text("DBRootPath"_L1, root.DBRootPath, Required);
        visitor.Text("VolumeLabel"_L1, root.VolumeLabel, Required);
        visitor.Text("FileSystemType"_L1, root.FileSystemType, Open);
        visitor.Text("PNPID"_L1, root.PNPID, Open);
    });
}

// --- Writing

class CWriter {
public:
    QString m_text;

    void Text(QLatin1StringView name, const QString& value, Field field)
    {
        if (field == Field::Optional && value.isEmpty())
            return;
        m_text += u'<' % name % u'>';
        Content(value);
        m_text += u"</"_s % name % u">\n"_s;
    }
    void Number(QLatin1StringView name, int32_t value, Field field)
    {
        if (field != Field::Optional || value != 0)
            Text(name, QString::number(value), field);
    }
    void Content(const QString& value)
    {
        for (const QChar unit : value) {
            switch (unit.unicode()) {
            case u'"':
                m_text += "&quot;"_L1;
                break;
            case u'&':
                m_text += "&amp;"_L1;
                break;
            case u'\'':
                m_text += "&apos;"_L1;
                break;
            case u'<':
                m_text += "&lt;"_L1;
                break;
            case u'>':
                m_text += "&gt;"_L1;
                break;
            default:
                m_text += unit;
            }
        }
    }
    template<class Items, class Describe>
    void Elements(QLatin1StringView list, QLatin1StringView name, List, const Items& elements, const Describe& describe)
    {
        if (elements.empty())
            return;
        m_text += u'<' % list % u">\n"_s;
        for (const auto& element : elements) {
            m_text += u'<' % name % u'>';
            if constexpr (!std::is_same_v<Items, QStringList>)
                m_text += u'\n';
            describe(element);
            m_text += u"</"_s % name % u'>';
        }
        m_text += u"</"_s % list % u">\n"_s;
    }
};

// --- Reading

class CReader {
public:
    explicit CReader(QStringView text)
        : m_text(text)
    {
    }

    orv::Result<CXMLORVDatabase> Read()
    {
        CXMLORVDatabase document;
        Skip();
        Expect("<ORVDB"_L1);
        CheckNameEnds();
        ReadVersion(document.Version);
        if (Take("/"_L1)) { // without any list
            Expect(">"_L1);
        } else {
            Expect(">"_L1);
            Describe(*this, document);
            Expect("</ORVDB>"_L1);
        }
        if (!m_error.empty())
            return orv::Failure(fmt::format("at character {}: {}", m_errorAt, m_error));
        return document;
    }

    void Text(QLatin1StringView name, QString& value, Field field)
    {
        if (!Begin(name, field))
            return;
        Content(value);
        End(name);
    }
    void Number(QLatin1StringView name, int32_t& value, Field field)
    {
        if (!Begin(name, field))
            return;
        Skip();
        const bool isNegative = Take("-"_L1);
        if (!isNegative)
            Take("+"_L1);
        uint32_t number = 0; // a checksum may be written without its sign
        for (; Now() >= u'0' && Now() <= u'9'; ++m_at)
            number = number * 10 + (Now() - u'0');
        value = static_cast<int32_t>(isNegative ? 0 - number : number);
        End(name);
    }
    void Content(QString& value)
    {
        value.clear();
        while (m_error.empty()) {
            const qsizetype start = m_at;
            while (!AtEnd() && Now() != u'<' && Now() != u'&' && Now() != 0)
                ++m_at;
            value += m_text.sliced(start, m_at - start);
            if (Now() == u'&') {
                value += ReadReference();
            } else if (Take("<![CDATA["_L1)) {
                const qsizetype end = Find("]]>"_L1);
                value += m_text.sliced(m_at, end - m_at);
                m_at = end;
                Expect("]]>"_L1);
            } else {
                break;
            }
        }
    }
    template<class Items, class Describe>
    void Elements(QLatin1StringView list, QLatin1StringView name, List kind, Items& elements, const Describe& describe)
    {
        constexpr int deepest = 256;
        Skip();
        if (!TakeTag(list))
            return;
        if (kind == List::Open) {
            Skip();
            if (Take("/"_L1))
                return Expect(">"_L1);
        }
        Expect(">"_L1);
        if (++m_depth > deepest)
            Fail("more than 256 levels");
        for (Skip(); m_error.empty() && TakeTag(name); Skip()) {
            Skip();
            Expect(">"_L1);
            typename Items::value_type element{};
            describe(element);
            End(name);
            elements.push_back(std::move(element));
        }
        --m_depth;
        if (kind == List::Filled && elements.empty())
            Fail("At least one element expected in repetition");
        End(list);
    }

private:
    [[nodiscard]] bool AtEnd() const { return m_at >= m_text.size(); }
    [[nodiscard]] char16_t Now() const { return AtEnd() ? u'\0' : m_text[m_at].unicode(); }

    // Only the first one counts: what follows comes of it.
    void Fail(std::string error)
    {
        if (!m_error.empty())
            return;
        m_error = AtEnd() ? "Unexpected end of file" : std::move(error);
        m_errorAt = m_at;
    }
    bool Take(QLatin1StringView text)
    {
        if (!m_error.empty() || !m_text.sliced(std::min(m_at, m_text.size())).startsWith(text))
            return false;
        m_at += text.size();
        return true;
    }
    void Expect(QLatin1StringView text)
    {
        if (!Take(text))
            Fail("String expected: " + text.toString().toStdString());
    }
    // The start of a tag with exactly this name.
    bool TakeTag(QLatin1StringView name)
    {
        const qsizetype start = m_at;
        if (Take("<"_L1) && Take(name) && (Now() <= u' ' || Now() == u'/' || Now() == u'<' || Now() == u'>'))
            return true;
        m_at = start;
        return false;
    }
    void CheckNameEnds()
    {
        const char16_t unit = Now();
        if ((unit >= u'0' && unit <= u'9') || (unit >= u'A' && unit <= u'Z') || (unit >= u'a' && unit <= u'z'))
            Fail("White space expected after TAG");
    }
    [[nodiscard]] qsizetype Find(QLatin1StringView text)
    {
        const qsizetype found = m_text.indexOf(text, m_at);
        return found < 0 ? m_text.size() : found;
    }

    // Space, comments and declarations
    void Skip()
    {
        while (m_error.empty() && !AtEnd()) {
            if (Now() <= u' ' || Now() == u'\xFEFF') {
                ++m_at;
            } else if (Take("<!--"_L1)) {
                m_at = Find("-->"_L1);
                Expect("-->"_L1);
            } else if (const QStringView rest = m_text.sliced(m_at); rest.startsWith(u"<?") || rest.startsWith(u"<!")) {
                int open = 0;
                do {
                    open += (Now() == u'<') - (Now() == u'>');
                    ++m_at;
                } while (open > 0 && !AtEnd());
                if (open > 0)
                    Fail({});
            } else {
                return;
            }
        }
    }

    bool Begin(QLatin1StringView name, Field field)
    {
        Skip();
        if (field == Field::Optional) {
            if (!TakeTag(name))
                return false;
        } else {
            Expect("<"_L1);
            Expect(name);
            CheckNameEnds();
        }
        if (field == Field::Open) {
            Skip();
            if (Take("/"_L1)) {
                Expect(">"_L1);
                return false;
            }
        }
        Expect(">"_L1);
        return m_error.empty();
    }
    void End(QLatin1StringView name)
    {
        Skip();
        if (Take("</"_L1) && Take(name) && Take(">"_L1))
            return Skip();
        Fail(fmt::format("String expected: </{}>", std::string_view(name.data(), static_cast<size_t>(name.size()))));
    }

    QChar ReadReference()
    {
        static constexpr std::pair<QLatin1StringView, char16_t> s_references[] = {{"&amp;"_L1, u'&'},
            {"&apos;"_L1, u'\''}, {"&gt;"_L1, u'>'}, {"&lt;"_L1, u'<'}, {"&quot;"_L1, u'"'}, {"&nbsp;"_L1, u' '}};
        for (const auto& [name, unit] : s_references)
            if (Take(name))
                return unit;
        Fail("Other character expected after &");
        return {};
    }

    void ReadVersion(QString& version)
    {
        Skip();
        if (!Take("Version="_L1))
            return Fail("Mandatory attribute missing: Version in ORVDB");
        const QLatin1StringView quote = Now() == u'"' ? "\""_L1 : "'"_L1;
        if (!Take(quote))
            return Fail("Quote expected");
        const qsizetype end = Find(quote);
        version = m_text.sliced(m_at, end - m_at).toString();
        m_at = end;
        Expect(quote);
        Skip();
        if (Take("Version="_L1))
            Fail("Duplicate attribute: Version");
    }

    const QStringView m_text;
    qsizetype m_at = 0, m_errorAt = 0;
    int m_depth = 0;
    std::string m_error;
};

} // namespace

QByteArray ToExchangeText(const CXMLORVDatabase& document)
{
    CWriter writer;
    writer.m_text = u"<ORVDB Version=\""_s % document.Version % u"\">\n"_s;
    Describe(writer, document);
    writer.m_text += "</ORVDB>"_L1;
    QByteArray bytes(writer.m_text.size() * 2, Qt::Uninitialized);
    qToLittleEndian<char16_t>(writer.m_text.utf16(), writer.m_text.size(), bytes.data());
    return bytes;
}

orv::Result<CXMLORVDatabase> ParseExchangeText(const QByteArray& bytes)
{
    QString text(bytes.size() / 2, Qt::Uninitialized);
    qFromLittleEndian<char16_t>(bytes.constData(), text.size(), text.data());
    return CReader(text).Read();
}
