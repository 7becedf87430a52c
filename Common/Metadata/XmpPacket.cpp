#include "Common/Metadata/XmpPacket.h"

#include <QRegularExpression>

#include <exempi/xmp.h>

#include <algorithm>
#include <cstring>

// These addresses are never asked for. They are in the files of all users: they must not change.
#define OWN_NAMESPACES "http://ns.mirelldesk.invalid/"
const char XmpPacket::Own[] = OWN_NAMESPACES "Metadata/1.0/";
const char XmpPacket::OwnPreset[] = OWN_NAMESPACES "MetadataPreset/1.0/";

const char XmpPacket::DublinCore[] = "http://purl.org/dc/elements/1.1/";
const char XmpPacket::Photoshop[] = "http://ns.adobe.com/photoshop/1.0/";
const char XmpPacket::IptcCore[] = "http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/";
const char XmpPacket::Rights[] = "http://ns.adobe.com/xap/1.0/rights/";
const char XmpPacket::Basic[] = "http://ns.adobe.com/xap/1.0/";
const char XmpPacket::Tiff[] = "http://ns.adobe.com/tiff/1.0/";
const char XmpPacket::Exif[] = "http://ns.adobe.com/exif/1.0/";
const char XmpPacket::FaceRegions[] = "http://www.metadataworkinggroup.com/schemas/regions/";

namespace {

void Start()
{
    static const bool s_started = [] {
        xmp_init();
        xmp_register_namespace(XmpPacket::Own, "mirell", nullptr);
        xmp_register_namespace(XmpPacket::OwnPreset, "mirellmp", nullptr);
        xmp_register_namespace(XmpPacket::FaceRegions, "mwg-rs", nullptr);
        xmp_register_namespace("http://ns.adobe.com/xmp/sType/Area#", "stArea", nullptr);
        xmp_register_namespace("http://ns.adobe.com/xap/1.0/sType/Dimensions#", "stDim", nullptr);
        return true;
    }();
    (void)s_started;
}

// Other names of some properties. The library would drop them where both names are there, and garble some; so it
// gets them under names that it doesn't know.
struct Alias {
    const char *nameSpace, *name;
    const char *usualNameSpace, *usualName;
};
const Alias s_aliases[] = {
    {XmpPacket::Tiff, "Artist", XmpPacket::DublinCore, "creator"},
    {XmpPacket::Tiff, "Copyright", XmpPacket::DublinCore, "rights"},
    {XmpPacket::Tiff, "ImageDescription", XmpPacket::DublinCore, "description"},
    {XmpPacket::Tiff, "DateTime", XmpPacket::Basic, "ModifyDate"},
    {XmpPacket::Tiff, "Software", XmpPacket::Basic, "CreatorTool"},
    {XmpPacket::Exif, "DateTimeDigitized", XmpPacket::Basic, "CreateDate"},
    {XmpPacket::Photoshop, "Author", XmpPacket::DublinCore, "creator"},
    {XmpPacket::Photoshop, "Caption", XmpPacket::DublinCore, "description"},
    {XmpPacket::Photoshop, "Copyright", XmpPacket::DublinCore, "rights"},
    {XmpPacket::Photoshop, "Keywords", XmpPacket::DublinCore, "subject"},
    {XmpPacket::Photoshop, "Title", XmpPacket::DublinCore, "title"},
    {XmpPacket::Basic, "Author", XmpPacket::DublinCore, "creator"},
    {XmpPacket::Basic, "Description", XmpPacket::DublinCore, "description"},
    {XmpPacket::Basic, "Keywords", XmpPacket::DublinCore, "subject"},
    {XmpPacket::Basic, "Title", XmpPacket::DublinCore, "title"},
};
constexpr char Disguise[] = "-OrvAlias";

QByteArray DisguiseAliases(QByteArray packet)
{
    static const QRegularExpression binding(QStringLiteral(R"(xmlns:([\w.-]+)\s*=\s*["']([^"']*))"));
    const QString text = QString::fromLatin1(packet);
    for (const QRegularExpressionMatch& bound : binding.globalMatch(text))
        for (const Alias& alias : s_aliases) {
            if (bound.capturedView(2) != QLatin1StringView(alias.nameSpace))
                continue;
            const QByteArray name = bound.capturedView(1).toLatin1() + ':' + alias.name;
            for (qsizetype at = packet.indexOf(name); at > 0; at = packet.indexOf(name, at + 1)) {
                const char before = packet[at - 1];
                const QByteArrayView rest = QByteArrayView(packet).sliced(at + name.size());
                const bool endsName = !rest.isEmpty() && std::strchr(" \t\r\n=/>", rest[0]);
                if (endsName
                    && (before == '<' || before == '/'
                        || (std::isspace(uchar(before)) && rest.trimmed().startsWith('='))))
                    packet.insert(at + name.size(), Disguise);
            }
        }
    return packet;
}

// Without the outer element, which the standard leaves to the writer, the library would see an empty packet.
QByteArray Wrap(QByteArray packet)
{
    const qsizetype start = packet.indexOf("<rdf:RDF"), end = packet.lastIndexOf("</rdf:RDF>");
    if (start >= 0 && end > start && !QByteArrayView(packet).first(start).contains("adobe:ns:meta/"))
        packet.insert(end + qsizetype(std::strlen("</rdf:RDF>")), "</x:xmpmeta>")
            .insert(start, "<x:xmpmeta xmlns:x='adobe:ns:meta/'>");
    return packet;
}

// Of a text in two languages the library takes the second for a repetition, and overwrites it. A third entry stops it.
constexpr char NoLanguage[] = R"(<rdf:li xml:lang="x-orv"/>)";

QByteArray GuardTranslations(QByteArray packet)
{
    for (qsizetype start = 0; (start = packet.indexOf("<rdf:Alt>", start)) >= 0;) {
        const qsizetype end = packet.indexOf("</rdf:Alt>", start);
        const QByteArray entries = packet.sliced(start, std::max(end - start, qsizetype(0)));
        if (entries.contains("x-default") && entries.count("</rdf:li>") == 2)
            packet.insert(end, NoLanguage);
        start += entries.size() + 1;
    }
    return packet;
}

// Some programs reserve room for a packet that they never write.
bool IsOnlyRoom(QByteArray packet)
{
    packet = packet.trimmed();
    while (packet.startsWith("<?") && packet.contains("?>"))
        packet = packet.sliced(packet.indexOf("?>") + 2).trimmed();
    return packet.isEmpty();
}

template<typename Use>
void ForEachAlias(std::string_view nameSpace, std::string_view path, const Use& use)
{
    for (const Alias& alias : s_aliases)
        if (alias.usualName == path && alias.usualNameSpace == nameSpace)
            use(alias.nameSpace, (std::string(alias.name) + Disguise).c_str());
}

// A text that the library fills.
class CText {
public:
    CText()
        : m_text(xmp_string_new())
    {
    }
    ~CText() { xmp_string_free(m_text); }
    CText(const CText&) = delete;
    CText& operator=(const CText&) = delete;

    operator XmpStringPtr() const { return m_text; }
    [[nodiscard]] QByteArray Bytes() const
    {
        return {xmp_string_cstr(m_text), static_cast<qsizetype>(xmp_string_len(m_text))};
    }
    [[nodiscard]] QString Text() const { return QString::fromUtf8(Bytes()); }

private:
    XmpStringPtr m_text;
};

// "dc:subject" of "dc:subject[2]".
QByteArray GetProperty(const QByteArray& path)
{
    const auto end = std::ranges::find_if(path, [](char letter) { return letter == '[' || letter == '/'; });
    return path.first(end - path.begin());
}

// No packet has had anything of another one yet. The library would write a complaint.
bool IsKnown(const char* nameSpace)
{
    const CText prefix;
    return xmp_namespace_prefix(nameSpace, prefix);
}

// Empty when nothing is in the namespace; null: in any.
QByteArray FindFirst(_Xmp* tree, const char* nameSpace)
{
    if (nameSpace && !IsKnown(nameSpace))
        return {};
    XmpIteratorPtr properties = xmp_iterator_new(tree, nameSpace, nullptr, XMP_ITER_JUSTLEAFNODES);
    if (!properties)
        return {};
    CText schema, path, value;
    uint32_t options = 0;
    const bool found = xmp_iterator_next(properties, schema, path, value, &options);
    xmp_iterator_free(properties);
    return found ? GetProperty(path.Bytes()) : QByteArray();
}

} // namespace

void XmpPacket::Free::operator()(_Xmp* tree) const
{
    xmp_free(tree);
}

XmpPacket::XmpPacket()
{
    Start();
    m_tree.reset(xmp_new_empty());
}

std::optional<XmpPacket> XmpPacket::Parse(const QByteArray& packet)
{
    XmpPacket parsed;
    // Some programs fill up with zeros, which no XML parser takes.
    qsizetype size = packet.size();
    while (size > 0 && packet[size - 1] == '\0')
        --size;
    if (!packet.isEmpty() && IsOnlyRoom(packet.first(size)))
        return parsed;
    const QByteArray text = GuardTranslations(DisguiseAliases(Wrap(packet.first(size))));
    if (!size || !xmp_parse(parsed.m_tree.get(), text.constData(), static_cast<size_t>(text.size())))
        return {};
    return parsed;
}

QByteArray XmpPacket::Serialize() const
{
    CText text;
    if (!xmp_serialize(m_tree.get(), text, XMP_SERIAL_USECOMPACTFORMAT | XMP_SERIAL_OMITALLFORMATTING, 0))
        return {};
    return text.Bytes().replace(Disguise, "").replace(NoLanguage, "");
}

bool XmpPacket::IsEmpty() const
{
    return !HasNameSpace(nullptr);
}

bool XmpPacket::HasNameSpace(const char* nameSpace) const
{
    return !FindFirst(m_tree.get(), nameSpace).isEmpty();
}

bool XmpPacket::Has(const char* nameSpace, const char* path) const
{
    bool has = xmp_has_property(m_tree.get(), nameSpace, path);
    ForEachAlias(nameSpace, path, [&](auto... alias) { has = has || Has(alias...); });
    return has;
}

bool XmpPacket::HasAllOf(const XmpPacket& other) const
{
    XmpIteratorPtr properties = xmp_iterator_new(other.m_tree.get(), nullptr, nullptr, XMP_ITER_JUSTLEAFNODES);
    if (!properties)
        return true;
    CText schema, path, value;
    uint32_t options = 0;
    bool hasAll = true;
    while (hasAll && xmp_iterator_next(properties, schema, path, value, &options)) {
        hasAll = xmp_has_property(m_tree.get(), schema.Bytes().constData(), GetProperty(path.Bytes()).constData());
    }
    xmp_iterator_free(properties);
    return hasAll;
}

bool XmpPacket::IsStructure(const char* nameSpace, const char* path) const
{
    CText text;
    uint32_t options = 0;
    return xmp_get_property(m_tree.get(), nameSpace, path, text, &options) && XMP_IS_PROP_STRUCT(options);
}

QString XmpPacket::GetText(const char* nameSpace, const char* path) const
{
    CText text;
    uint32_t options = 0;
    if (!xmp_get_property(m_tree.get(), nameSpace, path, text, &options)) {
        QString other;
        ForEachAlias(nameSpace, path, [&](auto... alias) { other = other.isEmpty() ? GetText(alias...) : other; });
        return other;
    }
    if (XMP_IS_ARRAY_ALTTEXT(options)) {
        CText language;
        return xmp_get_localized_text(m_tree.get(), nameSpace, path, "", "x-default", language, text, &options)
            ? text.Text()
            : QString();
    }
    if (XMP_IS_PROP_ARRAY(options))
        return xmp_get_array_item(m_tree.get(), nameSpace, path, 1, text, &options) ? text.Text() : QString();
    return text.Text();
}

QStringList XmpPacket::GetTexts(const char* nameSpace, const char* path) const
{
    CText text;
    uint32_t options = 0;
    if (!xmp_get_property(m_tree.get(), nameSpace, path, text, &options)) {
        QStringList others;
        ForEachAlias(nameSpace, path, [&](auto... alias) { others = others.isEmpty() ? GetTexts(alias...) : others; });
        return others;
    }
    if (!XMP_IS_PROP_ARRAY(options))
        return {text.Text()};
    if (XMP_IS_ARRAY_ALTTEXT(options))
        return {GetText(nameSpace, path)};
    QStringList texts;
    for (int i = 1; xmp_get_array_item(m_tree.get(), nameSpace, path, i, text, &options); ++i)
        texts += text.Text();
    return texts;
}

void XmpPacket::SetText(const char* nameSpace, const char* path, const QString& text)
{
    Remove(nameSpace, path); // it could be a list
    xmp_set_property(m_tree.get(), nameSpace, path, text.toUtf8().constData(), 0);
}

void XmpPacket::SetTexts(const char* nameSpace, const char* path, const QStringList& texts, ListKind kind)
{
    Remove(nameSpace, path);
    const uint32_t options
        = XMP_PROP_VALUE_IS_ARRAY | (kind == ListKind::Ordered ? static_cast<uint32_t>(XMP_PROP_ARRAY_IS_ORDERED) : 0U);
    for (const QString& text : texts)
        xmp_append_array_item(m_tree.get(), nameSpace, path, options, text.toUtf8().constData(), 0);
}

void XmpPacket::SetStandardLanguage(const char* nameSpace, const char* path, const QString& text)
{
    CText old;
    uint32_t options = 0;
    if (xmp_get_property(m_tree.get(), nameSpace, path, old, &options) && !XMP_IS_ARRAY_ALTTEXT(options))
        Remove(nameSpace, path);
    ForEachAlias(nameSpace, path, [this](auto... alias) { Remove(alias...); });
    xmp_set_localized_text(m_tree.get(), nameSpace, path, "", "x-default", text.toUtf8().constData(), 0);
}

void XmpPacket::AddStructure(const char* nameSpace, const char* list)
{
    xmp_append_array_item(m_tree.get(), nameSpace, list, XMP_PROP_VALUE_IS_ARRAY, nullptr, XMP_PROP_VALUE_IS_STRUCT);
}

void XmpPacket::AddItem(const char* nameSpace, const char* list, const XmpPacket& other, int number)
{
    const auto itemOf = [list](int item) { return QByteArray(list) + '[' + QByteArray::number(item) + ']'; };
    const QByteArray from = itemOf(number);
    XmpIteratorPtr properties = xmp_iterator_new(other.m_tree.get(), nameSpace, from.constData(), XMP_ITER_PROPERTIES);
    if (!properties)
        return;
    AddStructure(nameSpace, list);
    int count = 1;
    while (Has(nameSpace, itemOf(count + 1).constData()))
        ++count;
    CText schema, path, value;
    uint32_t options = 0;
    while (xmp_iterator_next(properties, schema, path, value, &options))
        if (const qsizetype end = path.Bytes().indexOf("]/"); end > 0) // of a field
            xmp_set_property(m_tree.get(), nameSpace, (itemOf(count) + path.Bytes().sliced(end + 1)).constData(),
                value.Bytes().constData(), options & XMP_PROP_COMPOSITE_MASK);
    xmp_iterator_free(properties);
}

void XmpPacket::Remove(const char* nameSpace, const char* path)
{
    if (IsKnown(nameSpace))
        xmp_delete_property(m_tree.get(), nameSpace, path);
    ForEachAlias(nameSpace, path, [this](auto... alias) { Remove(alias...); });
}

void XmpPacket::RemoveNameSpace(const char* nameSpace)
{
    QByteArray name;
    do
        name = FindFirst(m_tree.get(), nameSpace);
    while (!name.isEmpty() && xmp_delete_property(m_tree.get(), nameSpace, name.constData()));
}
