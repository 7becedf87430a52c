#include "Products/Mirell/BatchProcess/Profile/CBatchProfile.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Products/Mirell/BatchProcess/Operations/Overlays.h"
#include "Products/Mirell/BatchProcess/Profile/OutputSettings.h"

#include <QRegularExpression>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include <ranges>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr auto s_root = "OrvSystems.Mirell.BatchProcess"_L1;
constexpr auto s_output = "OutputOption"_L1;
constexpr int Version = 2;
constexpr int CurveSide = 10'000; // curves are told in places of a square control, from its top left

bool IsStored(const FilterRow& row)
{
    return row.key.starts_with('.') || row.key.starts_with('@');
}

bool IsFraction(const FilterRow& row)
{
    return row.decimals > 0 && row.fieldFactor == 1;
}

// Texts as bytes in hexadecimal where XML or the form itself would change them: "a=b" is "a=3Db".

QString Encode(const QString& text)
{
    const auto coded = [](uint32_t byte) { return u"=%1"_s.arg(byte, 2, 16, QChar(u'0')).toUpper(); };
    QString all;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar letter = text[i];
        const uint32_t code = letter.unicode();
        if (letter.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate())
            all += text.sliced(i++, 2);
        else if (letter.isSurrogate() || code >= 0xFFFE) // of a file name that isn't UTF-8
            all += coded(0xE0 | code >> 12) + coded(0x80 | (code >> 6 & 0x3F)) + coded(0x80 | (code & 0x3F));
        else
            all += letter == u'=' || letter < u' ' ? coded(code) : QString(letter);
    }
    return all;
}

QString Decode(const QString& coded)
{
    static const QRegularExpression s_bytes(u"(=[0-9A-Fa-f]{2})+"_s);
    QString text;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& run : s_bytes.globalMatch(coded)) {
        text += QStringView(coded).sliced(done, run.capturedStart() - done);
        const QByteArray bytes = QByteArray::fromHex(run.captured().remove(u'=').toLatin1());
        // Either half of a pair may stand by itself, which UTF-8 proper doesn't allow.
        for (qsizetype i = 0; i < bytes.size(); ++i) {
            const auto byte = [&](qsizetype at) { return at < bytes.size() ? uint8_t(bytes[at]) : 0; };
            if (byte(i) >= 0xF0) {
                text += QString::fromUtf8(bytes.sliced(i, std::min<qsizetype>(4, bytes.size() - i)));
                i += 3;
            } else if (byte(i) >= 0xE0) {
                text += QChar((byte(i) & 0xF) << 12 | (byte(i + 1) & 0x3F) << 6 | (byte(i + 2) & 0x3F));
                i += 2;
            } else if (byte(i) >= 0xC0) {
                text += QChar((byte(i) & 0x1F) << 6 | (byte(i + 1) & 0x3F));
                i += 1;
            } else
                text += QChar(byte(i));
        }
        done = run.capturedEnd();
    }
    return text += QStringView(coded).sliced(done);
}

// Writing

struct Element {
    QString name;
    std::vector<std::pair<QString, QString>> attributes = {};
    std::vector<Element> children = {};

    Element& At(QStringView path)
    {
        Element* element = this;
        for (const QStringView part : path.split(u'.', Qt::SkipEmptyParts)) {
            const auto found = std::ranges::find(element->children, part, &Element::name);
            element = found != element->children.end() ? &*found
                                                       : &element->children.emplace_back(Element{part.toString()});
        }
        return *element;
    }

    void Write(QXmlStreamWriter& to) const
    {
        to.writeStartElement(name);
        for (const auto& [key, value] : attributes)
            to.writeAttribute(key, value);
        for (const Element& child : children)
            child.Write(to);
        to.writeEndElement();
    }
};

QString WordFor(const FilterRow& row, double value)
{
    const auto found = std::ranges::find(row.choices, int(value), &FilterChoice::value);
    return found != row.choices.end() && found->word ? QString::fromLatin1(found->word) : QString();
}

Element Describe(const QString& name, const FilterDescription& settings, const FilterValues& values)
{
    Element all{name};
    for (const FilterRow& row : settings.rows) {
        if (!IsStored(row))
            continue;
        const QString key = QString::fromStdString(row.key);
        const QString path = key.section(u'@', 0, 0), attribute = key.section(u'@', 1);
        Element& element = all.At(path);
        if (row.kind == FilterRow::Kind::Colour) {
            const QColor colour = values.Colour(row.key);
            for (const auto& [part, level] :
                {std::pair(u"red"_s, colour.red()), {u"green"_s, colour.green()}, {u"blue"_s, colour.blue()}})
                element.attributes.emplace_back(part, QString::number(level));
        } else if (std::holds_alternative<QList<double>>(*row.standard)) {
            for (const QPointF point : values.Points(row.key))
                element.children.push_back({u"Point"_s,
                    {{u"x"_s, QString::number(qRound(point.x() * CurveSide))},
                        {u"y"_s, QString::number(qRound((1 - point.y()) * CurveSide))}}});
            Element& parent = all.At(path.left(path.lastIndexOf(u'.')));
            if (std::ranges::find(parent.attributes, u"ControlWidth"_s, &std::pair<QString, QString>::first)
                == parent.attributes.end())
                for (const QString& side : {u"ControlWidth"_s, u"ControlHeight"_s})
                    parent.attributes.emplace_back(side, QString::number(CurveSide));
        } else if (std::holds_alternative<QString>(*row.standard)) {
            element.attributes.emplace_back(attribute, Encode(values.Text(row.key)));
        } else {
            const double value = values[row.key];
            const QString word = WordFor(row, value);
            element.attributes.emplace_back(attribute,
                !word.isEmpty()                           ? word
                    : row.kind == FilterRow::Kind::Switch ? (value != 0 ? u"true"_s : u"false"_s)
                    : IsFraction(row)                     ? QString::number(value, 'f', 6)
                                                          : QString::number(qRound64(value * row.fieldFactor)));
        }
    }
    return all;
}

// Reading

class Document {
public:
    Result<> Read(const QString& text)
    {
        QXmlStreamReader reader(text);
        QStringList path;
        while (!reader.atEnd()) {
            switch (reader.readNext()) {
            case QXmlStreamReader::StartElement: {
                path << reader.name().toString();
                const QString place = path.join(u'.').toLower();
                m_places.push_back(place);
                for (const QXmlStreamAttribute& attribute : reader.attributes())
                    m_values.push_back({place + u'@' + attribute.name().toString().toLower(),
                        attribute.value().toString(), m_places.size()});
                break;
            }
            case QXmlStreamReader::EndElement:
                path.removeLast();
                break;
            default:
                break;
            }
        }
        if (reader.hasError())
            return Failure("line " + std::to_string(reader.lineNumber()) + ": " + reader.errorString().toStdString());
        if (!m_places.contains(QString(s_root).toLower()))
            return Failure("there is no batch profile in it");
        return {};
    }

    // The last one counts where several stand.
    [[nodiscard]] const QString* Find(const QString& key) const
    {
        const auto found = std::ranges::find(m_values.rbegin(), m_values.rend(), key.toLower(), &Value::key);
        return found == m_values.rend() ? nullptr : &found->text;
    }
    // Of all elements of this name. What is no number is 0.
    [[nodiscard]] std::vector<QPointF> Points(const QString& name) const
    {
        const QString place = name.toLower(), across = place + u"@x"_s, down = place + u"@y"_s;
        std::map<qsizetype, QPointF> points;
        for (const Value& value : m_values)
            if (value.key == across || value.key == down) {
                const double number = value.text.toDouble();
                QPointF& point = points[value.element];
                (value.key == across ? point.rx() : point.ry()) = std::isfinite(number) ? number : 0;
            }
        std::vector<QPointF> found;
        std::ranges::copy(points | std::views::values, std::back_inserter(found));
        return found;
    }

private:
    struct Value {
        QString key, text;
        qsizetype element; // its number in the document
    };
    QStringList m_places;
    std::vector<Value> m_values;
};

std::optional<bool> ToSwitch(const QString& text)
{
    const auto says = [&](QLatin1StringView word) { return text.compare(word, Qt::CaseInsensitive) == 0; };
    return says("true"_L1) || says("1"_L1) ? std::optional(true)
        : says("false"_L1) || says("0"_L1) ? std::optional(false)
                                           : std::nullopt;
}

// Nothing when the text names no choice, and is no number where none has a word.
std::optional<double> ToNumber(const FilterRow& row, const QString& text)
{
    if (row.kind == FilterRow::Kind::Switch)
        return ToSwitch(text);
    if (std::ranges::any_of(row.choices, [](const FilterChoice& choice) { return choice.word; })) {
        const auto found = std::ranges::find_if(row.choices, [&](const FilterChoice& choice) {
            return text.compare(QLatin1StringView(choice.word), Qt::CaseInsensitive) == 0;
        });
        return found == row.choices.end() ? std::nullopt : std::optional<double>(found->value);
    }
    bool isNumber = false;
    const double number = text.toDouble(&isNumber) / row.fieldFactor;
    if (!isNumber || !std::isfinite(number) || (IsFraction(row) && row.least > 0 && number <= 0)) // such as a gamma
        return {};
    if (row.choices.empty())
        return number;
    const auto distance = [&](const FilterChoice& choice) { return std::abs(choice.value - number); };
    return std::ranges::min_element(row.choices, {}, distance)->value;
}

FilterValues ReadValues(
    const Document& document, const QString& element, const FilterDescription& settings, QStringList& problems)
{
    const QString root = s_root + u'.' + element;
    FilterValues values = settings.defaults;
    for (const FilterRow& row : settings.rows) {
        if (!IsStored(row))
            continue;
        const QString key = root + QString::fromStdString(row.key);
        if (row.kind == FilterRow::Kind::Colour) {
            QColor colour = values.Colour(row.key);
            const auto part = [&](const char* name, int standard) {
                const QString* text = document.Find(key + u'@' + QLatin1StringView(name));
                return text ? std::clamp(text->toInt(), 0, 255) : standard;
            };
            values.SetColour(
                row.key, {part("red", colour.red()), part("green", colour.green()), part("blue", colour.blue())});
        } else if (std::holds_alternative<QList<double>>(*row.standard)) {
            const auto side = [&, control = key.left(key.lastIndexOf(u'.'))](QLatin1StringView name, double standard) {
                const QString* text = document.Find(control + u'@' + name);
                const double length = text ? text->toDouble() : 0;
                return length > 0 && std::isfinite(length) ? length : standard;
            };
            const double width = side("ControlWidth"_L1, 191), height = side("ControlHeight"_L1, 197);
            QList<QPointF> points;
            for (const QPointF point : document.Points(key + u".Point"_s))
                points << QPointF(point.x() / width, 1 - point.y() / height);
            if (points.size() > 1) // else the straight curve
                values.SetPoints(row.key, points);
        } else if (const QString* text = document.Find(key)) {
            if (std::holds_alternative<QString>(*row.standard))
                values.Set(row.key, Decode(*text));
            else if (const auto number = ToNumber(row, *text))
                values.Set(row.key, *number);
            else
                problems << u"%1 = %2"_s.arg(key, *text);
        }
    }
    return settings.Tame(values);
}

} // namespace

CBatchProfile::CBatchProfile()
    : output(GetOutputSettings().defaults)
{
    for (size_t i = 0; i < steps.size(); ++i)
        steps[i].values = GetBatchOperations()[i].page.defaults;
}

std::vector<BatchOperationId> CBatchProfile::GetActive() const
{
    std::vector<BatchOperationId> active;
    for (size_t i = 0; i < steps.size(); ++i)
        if (steps[i].isActive)
            active.push_back(BatchOperationId(i));
    return active;
}

QString CBatchProfile::ToXml() const
{
    QString text;
    QXmlStreamWriter writer(&text);
    writer.setAutoFormatting(true);
    writer.writeStartDocument(u"1.0"_s, true);
    writer.writeStartElement(u"OrvSystems"_s);
    writer.writeStartElement(u"Mirell"_s);
    writer.writeAttribute(u"version"_s, u"%1.0"_s.arg(Version));
    writer.writeStartElement(u"BatchProcess"_s);
    for (size_t i = 0; i < steps.size(); ++i) {
        const BatchOperation& operation = GetBatchOperations()[i];
        Element element = Describe(QString::fromLatin1(operation.element), operation.page, steps[i].values);
        element.attributes.emplace(
            element.attributes.begin(), u"Activated"_s, steps[i].isActive ? u"true"_s : u"false"_s);
        element.Write(writer);
    }
    Describe(s_output, GetOutputSettings(), output).Write(writer);
    writer.writeEndDocument();
    return text;
}

Result<CBatchProfile> CBatchProfile::FromXml(const QString& text, QStringList* problems)
{
    Document document;
    if (const Result<> read = document.Read(text); !read)
        return Failure(read.error().message);
    if (const QString* version = document.Find(u"OrvSystems.Mirell@version"_s);
        version && version->section(u'.', 0, 0).toInt() > Version)
        return Failure("it was made by a later version");
    CBatchProfile profile;
    QStringList unusable;
    for (size_t i = 0; i < profile.steps.size(); ++i) {
        const BatchOperation& operation = GetBatchOperations()[i];
        const QString element = QString::fromLatin1(operation.element);
        profile.steps[i].values = ReadValues(document, element, operation.page, unusable);
        const QString* activated = document.Find(s_root + u'.' + element + u"@Activated"_s);
        profile.steps[i].isActive = activated && ToSwitch(*activated).value_or(false);
    }
    profile.output = ReadValues(document, s_output, GetOutputSettings(), unusable);
    if (problems)
        *problems = unusable;
    return profile;
}

CBatchProfile FilledInFor(CBatchProfile profile, const IDirEntry& picture)
{
    CBatchProfile::Step& step = profile[BatchOperationId::Text];
    const QString text = step.values.Text(TextOverlayKey);
    if (step.isActive && text.contains(u'<'))
        step.values.Set(TextOverlayKey, ExpandFieldPlaceholders(text, picture));
    return profile;
}
