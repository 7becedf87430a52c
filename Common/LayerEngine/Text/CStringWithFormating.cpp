#include "Common/LayerEngine/Text/CStringWithFormating.h"

#include "Common/LayerEngine/Private/StoredValues.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// An enumeration as files hold it: by a name with a common beginning.
struct StoredEnum {
    QStringView key, prefix;
    std::vector<QStringView> names;

    template<typename Enum>
    void Write(CXMLNode& parent, Enum value) const
    {
        parent.AddChildText(key.toString(), prefix.toString() + names.at(size_t(value)).toString());
    }

    template<typename Enum>
    bool Read(const CXMLNode& parent, Enum& value) const
    {
        QString text;
        if (!parent.GetChildText(key, text) || !text.startsWith(prefix))
            return false;
        const auto found = std::ranges::find(names, QStringView(text).mid(prefix.size()));
        if (found != names.end())
            value = Enum(found - names.begin());
        return found != names.end();
    }
};

struct StoredEnums {
    StoredEnum renderType{u"RenderType", u"TEXT_RENDER_TYPE_", {u"SCALING", u"BOX", u"PATH", u"ELLIPSE", u"RECTANGLE"}};
    StoredEnum fontStyle{u"FontStyle", u"DWRITE_FONT_STYLE_", {u"NORMAL", u"OBLIQUE", u"ITALIC"}};
    StoredEnum alignment{
        u"TextAlignment", u"DWRITE_TEXT_ALIGNMENT_", {u"LEADING", u"TRAILING", u"CENTER", u"JUSTIFIED"}};
    StoredEnum paragraph{u"ParagraphAlignment", u"DWRITE_PARAGRAPH_ALIGNMENT_", {u"NEAR", u"FAR", u"CENTER"}};
    StoredEnum wrapping{u"WordWrapping", u"DWRITE_WORD_WRAPPING_",
        {u"WRAP", u"NO_WRAP", u"EMERGENCY_BREAK", u"WHOLE_WORD", u"CHARACTER"}};
    StoredEnum reading{u"ReadingDirection", u"DWRITE_READING_DIRECTION_",
        {u"LEFT_TO_RIGHT", u"RIGHT_TO_LEFT", u"TOP_TO_BOTTOM", u"BOTTOM_TO_TOP"}};
    StoredEnum flow{u"FlowDirection", u"DWRITE_FLOW_DIRECTION_",
        {u"TOP_TO_BOTTOM", u"BOTTOM_TO_TOP", u"LEFT_TO_RIGHT", u"RIGHT_TO_LEFT"}};
    StoredEnum spacing{u"LineSpacingMethod", u"DWRITE_LINE_SPACING_METHOD_", {u"DEFAULT", u"UNIFORM"}};
};

const StoredEnums& Enums()
{
    static const StoredEnums enums;
    return enums;
}

void WriteFormat(CXMLNode& to, const TextFormatProps& format, bool withLocale)
{
    to.AddChildText(u"FontFamilyName"_s, format.fontFamily);
    if (withLocale)
        to.AddChildText(u"LocaleName"_s, u"en-us"_s);
    to.AddChildDouble(u"FontSize"_s, format.fontSize);
    to.AddChildInt(u"FontWeight"_s, format.fontWeight);
    to.AddChildInt(u"FontStretch"_s, format.fontStretch);
    Enums().fontStyle.Write(to, format.fontStyle);
    to.AddChildInt(u"HasUnderline"_s, format.underline);
    to.AddChildInt(u"HasStrikethrough"_s, format.strikethrough);
    if (format.color == Qt::black && !format.fakeBold && !format.fakeItalic)
        return;
    CXMLNode* custom = to.AddChild(u"CustomSpecifierProps"_s);
    custom->AddAttributeDouble(u"ColorRed"_s, format.color.redF());
    custom->AddAttributeDouble(u"ColorGreen"_s, format.color.greenF());
    custom->AddAttributeDouble(u"ColorBlue"_s, format.color.blueF());
    custom->AddChildInt(u"HasFakeBold"_s, format.fakeBold);
    custom->AddChildInt(u"HasFakeItalic"_s, format.fakeItalic);
}

std::optional<TextFormatProps> ReadFormat(const CXMLNode& from)
{
    TextFormatProps format;
    from.GetChildText(u"FontFamilyName", format.fontFamily);
    if (!ReadNumber(from, u"FontSize", format.fontSize) || !ReadSwitch(from, u"HasUnderline", format.underline)
        || !ReadSwitch(from, u"HasStrikethrough", format.strikethrough)
        || !from.GetChildInt(u"FontWeight", format.fontWeight) || !from.GetChildInt(u"FontStretch", format.fontStretch)
        || !Enums().fontStyle.Read(from, format.fontStyle))
        return {};
    format.fontWeight = std::clamp(format.fontWeight, 1, 999);
    format.fontStretch = std::clamp(format.fontStretch, 1, 9);
    if (const CXMLNode* custom = from.FindChild(u"CustomSpecifierProps")) {
        const auto channel = [&](QStringView key) {
            float value = 0;
            return custom->GetAttributeFloat(key, value) && value > 0 ? std::min(value, 1.0F) : 0;
        };
        format.color = QColor::fromRgbF(channel(u"ColorRed"), channel(u"ColorGreen"), channel(u"ColorBlue"));
        ReadSwitch(*custom, u"HasFakeBold", format.fakeBold);
        ReadSwitch(*custom, u"HasFakeItalic", format.fakeItalic);
    }
    return format;
}

std::vector<TextRangeProps> ReadRuns(const CXMLNode* container)
{
    std::vector<TextRangeProps> runs;
    for (const CXMLNode* element : container ? container->GetChildrenNamed(u"RangeProps") : std::vector<CXMLNode*>()) {
        uint32_t start = 0, length = 0;
        const std::optional<TextFormatProps> format = ReadFormat(*element);
        if (!format || !element->GetAttributeUInt(u"RangeStart", start)
            || !element->GetAttributeUInt(u"RangeLength", length))
            continue;
        const auto limited = [](uint32_t value) { return int(std::min<uint32_t>(value, INT32_MAX)); };
        runs.push_back({{limited(start), limited(length)}, *format, {}});
        if (const CXMLNode* stored = element->FindChild(u"InlineMetadataProps")) {
            InlineField& field = runs.back().field.emplace();
            if (!stored->GetChildBase64(u"TagString64", field.tag)) // the first version had them plain
                stored->GetChildText(u"TagString", field.tag);
            if (!stored->GetChildBase64(u"ValueString64", field.value))
                stored->GetChildText(u"ValueString", field.value);
        }
    }
    return runs;
}

} // namespace

CXMLNode* CStringWithFormating::Save(CXMLNode* parent) const
{
    if (!parent)
        return nullptr;
    CXMLNode* root = parent->AddChild(u"StringWithFormating"_s);
    root->SetVersionAttribute(2, 0);
    root->AddChildBase64(u"Text"_s, text.GetText());
    WriteMatrix(*root->AddChild(u"MatrixTransform"_s), transform);
    Enums().renderType.Write(*root, renderType);
    root->AddChildDouble(u"LayoutWidth"_s, layoutSize.width());
    root->AddChildDouble(u"LayoutHeight"_s, layoutSize.height());
    CXMLNode* path = root->AddChild(u"PathData"_s);
    for (const QPointF& point : pathPoints) {
        CXMLNode* element = path->AddChild(u"PathDataPoint"_s);
        element->AddChildDouble(u"PointX"_s, point.x());
        element->AddChildDouble(u"PointY"_s, point.y());
    }

    CXMLNode& global = *root->AddChild(u"GlobalProps"_s);
    const bool wraps = renderType == TextRenderType::Box;
    Enums().alignment.Write(global, alignment);
    Enums().paragraph.Write(global, wraps ? 0 : 1);
    Enums().wrapping.Write(global, wraps ? 2 : 1);
    Enums().reading.Write(global, isRightToLeft);
    Enums().flow.Write(global, 0);
    global.AddChildDouble(u"TabStop"_s, tabStop);
    Enums().spacing.Write(global, 0);
    global.AddChildDouble(u"LineSpacing"_s, 0);
    global.AddChildDouble(u"Baseline"_s, 0);

    WriteFormat(*root->AddChild(u"DefaultFormat"_s), defaultFormat, false);
    CXMLNode* container = root->AddChild(u"RangePropsContainer"_s);
    for (const TextRangeProps& run : text.GetRuns()) {
        CXMLNode* element = container->AddChild(u"RangeProps"_s);
        element->AddAttributeUInt(u"RangeStart"_s, uint32_t(run.range.start));
        element->AddAttributeUInt(u"RangeLength"_s, uint32_t(run.range.length));
        WriteFormat(*element, run.format, true);
        if (run.field) {
            CXMLNode* field = element->AddChild(u"InlineMetadataProps"_s);
            field->AddChildBase64(u"TagString64"_s, run.field->tag);
            field->AddChildBase64(u"ValueString64"_s, run.field->value);
        }
    }
    return root;
}

bool CStringWithFormating::Load(const CXMLNode* parent)
{
    const CXMLNode* root = parent ? parent->FindChild(u"StringWithFormating") : nullptr;
    uint32_t major = 0, minor = 0;
    if (!root || !root->CheckVersion(2, major, minor) || !root->FindChild(u"Text"))
        return false;
    *this = {};
    QString characters;
    root->GetChildBase64(u"Text", characters); // an empty text has an empty element
    text = CEditableTextLayout(characters, ReadRuns(root->FindChild(u"RangePropsContainer")));
    if (const CXMLNode* format = root->FindChild(u"DefaultFormat"))
        defaultFormat = ReadFormat(*format).value_or(TextFormatProps());
    if (const CXMLNode* matrix = root->FindChild(u"MatrixTransform"); matrix && !ReadMatrix(*matrix, transform))
        return false;

    if (major >= 2) {
        if (!Enums().renderType.Read(*root, renderType) || !ReadNumber(*root, u"LayoutWidth", layoutSize.rwidth())
            || !ReadNumber(*root, u"LayoutHeight", layoutSize.rheight()))
            return false;
        if (const CXMLNode* path = root->FindChild(u"PathData"))
            for (const CXMLNode* element : path->GetChildrenNamed(u"PathDataPoint"))
                if (QPointF point;
                    ReadNumber(*element, u"PointX", point.rx()) && ReadNumber(*element, u"PointY", point.ry()))
                    pathPoints << point;
    }

    const CXMLNode* global = root->FindChild(u"GlobalProps");
    if (!global)
        return true;
    int reading = 0, unused = 0; // wrapping and the place in the box follow from the render type
    const bool isWhole = Enums().alignment.Read(*global, alignment) && Enums().paragraph.Read(*global, unused)
        && Enums().wrapping.Read(*global, unused) && Enums().reading.Read(*global, reading)
        && Enums().flow.Read(*global, unused) && Enums().spacing.Read(*global, unused)
        && ReadNumber(*global, u"TabStop", tabStop);
    isRightToLeft = reading == 1;
    return isWhole;
}

} // namespace orv
