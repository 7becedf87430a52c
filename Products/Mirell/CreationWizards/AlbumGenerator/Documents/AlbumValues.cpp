#include "Products/Mirell/CreationWizards/AlbumGenerator/Documents/AlbumValues.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QRegularExpression>

using namespace orv;
using namespace Qt::StringLiterals;

namespace album {

namespace {

// Leading digits, as the files have always been read.
int ReadNumber(const QString& text)
{
    static const QRegularExpression s_number(u"^\\s*([+-]?\\d{1,9})"_s);
    return s_number.match(text).captured(1).toInt();
}

// A style sheet sees it as the name of an element.
bool IsTagName(const QString& name)
{
    static const QRegularExpression s_name(u"^[A-Za-z_][A-Za-z0-9_-]*$"_s);
    return s_name.match(name).hasMatch();
}

template<typename Setting>
bool ReadNames(const CXMLNode& element, Setting& setting)
{
    if (!ReadTextElement(element, u"TagName", setting.tagName) || !IsTagName(setting.tagName)
        || !ReadTextElement(element, u"Description", setting.description) || !ReadColorElement(element, setting.color))
        return false;
    setting.descriptionId = ResolveStringReference(setting.description);
    return true;
}

template<typename Setting>
void AddNames(CXMLNode& element, const Setting& setting)
{
    element.AddChildText(u"TagName"_s, setting.tagName);
    element.AddChildText(u"Description"_s, MakeStringReference(setting.description, setting.descriptionId));
}

} // namespace

int ResolveStringReference(QString& text)
{
    if (!text.startsWith(u'#'))
        return -1;
    const int number = ReadNumber(text.sliced(1));
    text = Str(number);
    return number;
}

QString MakeStringReference(const QString& text, int number)
{
    return number < 0 ? text : u'#' + QString::number(number);
}

const CXMLNode* FindElement(const CXMLNode& above, QStringView name)
{
    for (const auto& child : above.GetChildren()) {
        if (child->Name() == name)
            return child.get();
        if (const CXMLNode* const found = FindElement(*child, name))
            return found;
    }
    return nullptr;
}

bool ReadTextElement(const CXMLNode& above, QStringView name, QString& text)
{
    const CXMLNode* const element = FindElement(above, name);
    if (!element || element->Text().isEmpty())
        return false;
    text = element->Text();
    return true;
}

bool ReadIntElement(const CXMLNode& above, QStringView name, int& value)
{
    QString text;
    if (!ReadTextElement(above, name, text))
        return false;
    value = ReadNumber(text);
    return true;
}

bool ReadColorElement(const CXMLNode& above, ColorRef& color)
{
    QString text;
    if (!ReadTextElement(above, u"ColorValue", text))
        return false;
    const auto part = [&text](int place) { return text.mid(place, 2).toInt(nullptr, 16); };
    color = MakeColorRef(part(0), part(2), part(4));
    return true;
}

QString FormatColor(ColorRef color)
{
    const auto bits = uint32_t(color);
    return QString::asprintf("%02X%02X%02X", bits & 255, bits >> 8 & 255, bits >> 16 & 255);
}

Result<> ReadColorsAndFonts(
    const CXMLNode& document, std::vector<CColorSetting>& colors, std::vector<CFontSetting>& fonts)
{
    const auto incomplete = [] {
        return Failure(Str(10806, "The colours, fonts or files of this album style are incomplete.").toStdString());
    };
    if (const CXMLNode* const all = FindElement(document, u"Colors"))
        for (const CXMLNode* const element : all->GetChildrenNamed(u"Color"))
            if (!ReadNames(*element, colors.emplace_back()))
                return incomplete();
    if (const CXMLNode* const all = FindElement(document, u"Fonts"))
        for (const CXMLNode* const element : all->GetChildrenNamed(u"Font"))
            if (CFontSetting& font = fonts.emplace_back(); !ReadNames(*element, font)
                || !ReadTextElement(*element, u"Family", font.family) || !ReadIntElement(*element, u"Size", font.size))
                return incomplete();
    return {};
}

void AddColorsAndFonts(
    CXMLNode& document, const std::vector<CColorSetting>& colors, const std::vector<CFontSetting>& fonts)
{
    CXMLNode* const allColors = document.AddChild(u"Colors"_s);
    for (const CColorSetting& color : colors) {
        CXMLNode* const element = allColors->AddChild(u"Color"_s);
        AddNames(*element, color);
        element->AddChildText(u"ColorValue"_s, FormatColor(color.color));
    }
    CXMLNode* const allFonts = document.AddChild(u"Fonts"_s);
    for (const CFontSetting& font : fonts) {
        CXMLNode* const element = allFonts->AddChild(u"Font"_s);
        AddNames(*element, font);
        element->AddChildText(u"Family"_s, font.family);
        element->AddChildInt(u"Size"_s, font.size);
        element->AddChildText(u"ColorValue"_s, FormatColor(font.color));
    }
}

bool ReadDocument(const QString& path, CXMLParser& document)
{
    constexpr qint64 Longest = 4 << 20;
    const Result<QByteArray> bytes = ReadWholeFile(path, Longest);
    return bytes && document.ParseUtf8(*bytes) && document.GetRoot()->Name() == u"Doc";
}

} // namespace album
