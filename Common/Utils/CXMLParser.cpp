#include "Common/Utils/CXMLParser.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr size_t s_deepest = 500; // elements within elements; trees are walked and freed by recursion

QStringView Trim(QStringView text)
{
    const auto isBlank = [](QChar c) { return c == u' ' || c == u'\r' || c == u'\n' || c == u'\t'; };
    while (!text.isEmpty() && isBlank(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && isBlank(text.back()))
        text.chop(1);
    return text;
}

QString Unescape(QStringView text)
{
    QString result;
    result.reserve(text.size());
    while (!text.isEmpty()) {
        const qsizetype mark = text.indexOf(u'&');
        result += text.first(mark < 0 ? text.size() : mark);
        if (mark < 0)
            break;
        text = text.sliced(mark);
        qsizetype length = 1;
        QChar character = u'&'; // every other entity stays as it is written
        if (text.startsWith(u"&amp;"))
            length = 5;
        else if (text.startsWith(u"&lt;"))
            length = 4, character = u'<';
        else if (text.startsWith(u"&gt;"))
            length = 4, character = u'>';
        result += character;
        text = text.sliced(length);
    }
    return result;
}

// The attributes of a tag. False when a quote is missing.
bool ReadAttributes(QStringView text, CXMLNode& node)
{
    for (qsizetype equals = text.indexOf(u'='); equals >= 0; equals = text.indexOf(u'=')) {
        const qsizetype open = text.indexOf(u'"', equals + 1);
        const qsizetype close = open < 0 ? -1 : text.indexOf(u'"', open + 1);
        if (close < 0)
            return false;
        node.AddAttribute(Trim(text.first(equals)).toString(), text.sliced(open + 1, close - open - 1).toString());
        text = text.sliced(close + 1);
    }
    return true;
}

void Write(const CXMLNode& node, QString& out)
{
    const bool isEmpty = node.GetChildren().empty() && node.Text().isEmpty();
    out += u'<';
    if (node.IsDeclaration())
        out += u'?';
    out += node.Name();
    for (const CXMLAttribute& attribute : node.GetAttributes())
        out += u' ' + attribute.name + u"=\""_s + attribute.value + u'"';
    if (node.IsDeclaration())
        out += u'?';
    if (isEmpty)
        out += u" /";
    out += u'>';
    for (const QChar c : node.Text()) {
        if (c == u'&')
            out += u"&amp;";
        else if (c == u'<')
            out += u"&lt;";
        else if (c == u'>')
            out += u"&gt;";
        else
            out += c;
    }
    for (const auto& child : node.GetChildren())
        Write(*child, out);
    if (!node.IsDeclaration() && !isEmpty)
        out += u"</"_s + node.Name() + u'>';
}

} // namespace

bool CXMLParser::Parse(QStringView text)
{
    std::unique_ptr<CXMLNode> root;
    std::unique_ptr<CXMLNode> stray; // a second top element belongs to no tree; it lives until it is closed
    std::vector<CXMLNode*> open;     // the innermost one last
    for (;;) {
        const qsizetype begin = text.indexOf(u'<');
        if (begin < 0)
            break;
        if (const QStringView content = Trim(text.first(begin)); !content.isEmpty()) {
            if (open.empty())
                return false;
            const QString plain = Unescape(content);
            QString translated;
            open.back()->SetText(TranslateText(plain, translated) ? translated : plain);
        }

        const qsizetype end = text.indexOf(u'>', begin);
        QStringView tag = end < 0 ? QStringView() : text.sliced(begin + 1, end - begin - 1);
        if (tag.isEmpty())
            return false;
        text = text.sliced(end + 1);

        const bool isDeclaration = tag.startsWith(u'?');
        if (isDeclaration) {
            while (tag.startsWith(u'?'))
                tag = tag.sliced(1);
            while (tag.endsWith(u'?'))
                tag.chop(1);
        }
        if (tag.startsWith(u'/')) { // closes the innermost element, whatever name follows
            if (open.empty())
                return false;
            open.pop_back();
            continue;
        }
        const bool isClosed = tag.endsWith(u'/');
        if (isClosed)
            tag = Trim(tag.chopped(1));

        std::unique_ptr<CXMLNode> node;
        if (!tag.contains(u'=')) {
            node = std::make_unique<CXMLNode>(tag.toString());
        } else {
            const qsizetype blank = tag.indexOf(u' ');
            if (blank < 0 || blank > tag.indexOf(u'='))
                return false; // attributes of no element
            node = std::make_unique<CXMLNode>(tag.first(blank).toString());
            if (!ReadAttributes(tag.sliced(blank), *node))
                return false;
        }
        node->m_isDeclaration = isDeclaration;

        if (open.size() >= s_deepest)
            return false;
        CXMLNode* element = node.get();
        if (!root)
            root = std::move(node);
        else if (!open.empty())
            open.back()->AddChildNode(std::move(node));
        else
            stray = std::move(node);
        if (!isClosed)
            open.push_back(element);
    }
    m_root = std::move(root);
    return m_root != nullptr;
}

bool CXMLParser::ParseUtf8(QByteArrayView bytes)
{
    if (bytes.startsWith("\xEF\xBB\xBF"))
        bytes = bytes.sliced(3);
    return Parse(QString::fromUtf8(bytes));
}

void CXMLParser::CreateDocument()
{
    m_root = std::make_unique<CXMLNode>(u"xml"_s);
    m_root->m_isDeclaration = true;
    m_root->AddAttribute(u"version"_s, u"1.0"_s);
    m_root->AddAttribute(u"encoding"_s, u"utf-8"_s);
}

QString CXMLParser::ToString(const CXMLNode* node) const
{
    QString text;
    if (const CXMLNode* top = node ? node : m_root.get())
        Write(*top, text);
    return text;
}

} // namespace orv
