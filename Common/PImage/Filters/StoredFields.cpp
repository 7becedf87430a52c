#include "Common/PImage/Filters/StoredFields.h"

#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"
#include "Common/PImage/Filters/Params/AnchorPositioningParams.h"
#include "Common/Utils/QtValues.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using Anchor = std::optional<AnchorPositioningParams>;

template<typename... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};
template<typename... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;

// The edges of a stranger's rectangle may be further apart than an int can say.
QRect TameRect(Rect rect)
{
    for (int32_t* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom})
        *edge = std::clamp(*edge, -(1 << 28), 1 << 28);
    return ToQRect(rect);
}

// In settings texts points, sizes and rectangles are plain lists of numbers.
template<typename Points>
auto Flat(const Points& points)
{
    std::vector<decltype(points[0].x())> numbers;
    for (const auto& point : points)
        numbers.insert(numbers.end(), {point.x(), point.y()});
    return numbers;
}

template<typename Number, typename Points>
void Pair(const std::vector<Number>& numbers, Points& points)
{
    points.clear();
    for (size_t i = 0; i + 1 < numbers.size(); i += 2)
        points.push_back({numbers[i], numbers[i + 1]});
}

void WriteSetting(const FilterField& field, const QString& key, CEITCCXMLParser& text)
{
    std::visit(
        Overloaded{
            [](std::monostate) {},
            [&](auto) { text.SetIntParameter(key, int(*field.GetNumber())); },
            [&](float* value) { text.SetFloatParameter(key, *value); },
            [&](double* value) { text.SetFloatParameter(key, *value); },
            [&](ColorQuad*) { text.SetDWORDParameter(key, uint32_t(*field.GetNumber())); },
            [&](QString* value) { text.SetStringParameter(key, *value); },
            [&](QPointF* value) {
                text.SetFloatArrayParameter(key, std::array{value->x(), value->y()});
            },
            [&](QSize* value) {
                text.SetIntArrayParameter(key, std::array{value->width(), value->height()});
            },
            [&](QRect* value) { text.SetIntArrayParameter(key, std::bit_cast<std::array<int, 4>>(ToRect(*value))); },
            [&](QPolygon* value) { text.SetIntArrayParameter(key, Flat(*value)); },
            [&](std::vector<int>* value) { text.SetIntArrayParameter(key, *value); },
            [&](std::vector<float>* value) { text.SetFloatingPointArrayParameter(key, *value); },
            [&](std::vector<double>* value) { text.SetFloatArrayParameter(key, *value); },
            [&](std::vector<QPointF>* value) { text.SetFloatArrayParameter(key, Flat(*value)); },
            [&](ConvolutionKernel* value) {
                text.SetIntParameter(key, value->id);
                text.SetStringParameter(key, ConvolutionKernelToText(*value));
            },
            [&](Anchor* value) {
                text.SetIntParameter(key, value->has_value());
                for (const FilterField& inner : *value ? (*value)->Fields() : FieldList())
                    WriteSetting(inner, key + u'.' + QLatin1StringView(inner.Key()), text);
            },
        },
        field.Get());
}

void ReadSetting(const CEITCCXMLParser& text, const QString& key, const FilterField& field)
{
    int32_t whole = 0;
    uint32_t bits = 0;
    double number = 0;
    std::vector<int> wholes;
    std::vector<double> numbers;
    std::visit(Overloaded{
                   [](std::monostate) {},
                   [&](auto) {
                       if (text.GetIntParameter(key, whole))
                           field.SetNumber(whole);
                       else if (text.GetDWORDParameter(key, bits))
                           field.SetNumber(bits);
                       else if (text.GetFloatParameter(key, number))
                           field.SetNumber(number);
                   },
                   [&](QString* value) { text.GetStringParameter(key, *value); },
                   [&](QPointF* value) {
                       if (text.GetFloatArrayParameter(key, numbers) && numbers.size() == 2)
                           *value = {numbers[0], numbers[1]};
                   },
                   [&](QSize* value) {
                       if (text.GetIntArrayParameter(key, wholes) && wholes.size() == 2)
                           *value = {wholes[0], wholes[1]};
                   },
                   [&](QRect* value) {
                       if (text.GetIntArrayParameter(key, wholes) && wholes.size() == 4)
                           *value = TameRect({wholes[0], wholes[1], wholes[2], wholes[3]});
                   },
                   [&](QPolygon* value) {
                       if (text.GetIntArrayParameter(key, wholes))
                           Pair(wholes, *value);
                   },
                   [&](std::vector<int>* value) { text.GetIntArrayParameter(key, *value); },
                   [&](std::vector<float>* value) { text.GetFloatingPointArrayParameter(key, *value); },
                   [&](std::vector<double>* value) { text.GetFloatArrayParameter(key, *value); },
                   [&](std::vector<QPointF>* value) {
                       if (text.GetFloatArrayParameter(key, numbers))
                           Pair(numbers, *value);
                   },
                   [&](ConvolutionKernel* value) {
                       if (text.GetIntParameter(key, whole) && !GetConvolutionKernel(*value, whole))
                           value->id = whole;
                       if (QString cells; text.GetStringParameter(key, cells))
                           ConvolutionKernelFromText(cells, *value);
                   },
                   [&](Anchor* value) {
                       if (text.GetIntParameter(key, whole))
                           *value = whole ? Anchor(std::in_place) : Anchor();
                       for (const FilterField& inner : *value ? (*value)->Fields() : FieldList())
                           ReadSetting(text, key + u'.' + QLatin1StringView(inner.Key()), inner);
                   },
               },
        field.Get());
    field.Clamp();
}

FieldList NumbersOf(ConvolutionKernel& kernel)
{
    return {{"Size", kernel.size}, {"Filter", kernel.id}, {"Factor", kernel.factor}, {"Bias", kernel.bias}};
}

void SaveKernel(ConvolutionKernel& kernel, CXMLNode& element)
{
    SaveFields(NumbersOf(kernel), element);
    CXMLNode* matrix = element.AddChild(u"Matrix"_s);
    for (int index = 0; const int cell : kernel.Cells())
        matrix->AddChildInt(u"Cell"_s, cell)->AddAttributeInt(u"Index"_s, index++);
}

bool LoadKernel(const CXMLNode* element, ConvolutionKernel& kernel)
{
    ConvolutionKernel read;
    const CXMLNode* matrix = element ? element->FindChild(u"Matrix") : nullptr;
    if (!matrix || !LoadFields(*element, NumbersOf(read)) || !read.HasValidSize())
        return false;
    for (const CXMLNode* cell : matrix->GetChildrenNamed(u"Cell")) {
        int index = 0;
        if (!cell->GetAttributeInt(u"Index", index))
            return false;
        if (index >= 0 && index < read.size * read.size)
            read.matrix[size_t(index)] = cell->Text().toInt();
    }
    kernel = read;
    return true;
}

void SaveField(const FilterField& field, const QString& key, CXMLNode& element)
{
    std::visit(Overloaded{
                   [](std::monostate) {},
                   [&](int* value) { element.AddChildInt(key, *value); },
                   [&](bool* value) { element.AddChildInt(key, *value); },
                   [&](float* value) { element.AddChildDouble(key, *value); },
                   [&](double* value) { element.AddChildDouble(key, *value); },
                   [&](FilterField::Choice choice) {
                       const double number = std::clamp(*field.GetNumber(), field.Low(), field.High());
                       if (choice.names.empty())
                           element.AddChildInt(key, int(number));
                       else
                           element.AddChildText(key, QLatin1StringView(choice.names[size_t(number - field.Low())]));
                   },
                   [&](ColorQuad*) { element.AddChildUInt(key, uint32_t(*field.GetNumber())); },
                   [&](QString* value) { element.AddChildText(key, *value); },
                   [&](QPointF* value) { element.AddChildPointD(key, *value); },
                   [&](QSize* value) {
                       element.AddChildPoint(key, {value->width(), value->height()});
                   },
                   [&](QRect* value) { element.AddChildRect(key, ToRect(*value)); },
                   [&](QPolygon* value) {
                       element.AddIndexedPoints(key, {value->constData(), size_t(value->size())});
                   },
                   [&](std::vector<int>* value) { element.AddIntTable(key, *value); },
                   [&](std::vector<float>* value) { element.AddFloatTable(key, *value); },
                   [&](std::vector<double>* value) { element.AddDoubleTable(key, *value); },
                   [&](std::vector<QPointF>* value) { element.AddIndexedPointsD(key, *value); },
                   [&](ConvolutionKernel* value) { SaveKernel(*value, *element.AddChild(key)); },
                   [&](Anchor* value) {
                       if (!*value)
                           return;
                       CXMLNode* group = element.AddChild(key);
                       group->SetVersionAttribute(1, 0);
                       SaveFields((*value)->Fields(), *group);
                   },
               },
        field.Get());
}

bool LoadField(const CXMLNode& element, const QString& key, const FilterField& field)
{
    const CXMLNode* child = element.FindChild(key);
    const auto whole = [&] {
        int32_t number = 0;
        return element.GetChildInt(key, number) && field.SetNumber(number);
    };
    return std::visit(Overloaded{
                          [](std::monostate) { return true; },
                          [&](int*) { return whole(); },
                          [&](bool*) { return whole(); },
                          [&](float* value) { return element.GetChildFloat(key, *value); },
                          [&](double* value) { return element.GetChildDouble(key, *value); },
                          [&](FilterField::Choice choice) {
                              for (size_t i = 0; child && i < choice.names.size(); ++i)
                                  if (child->Text() == QLatin1StringView(choice.names[i]))
                                      return field.SetNumber(field.Low() + double(i));
                              return choice.names.empty() && whole();
                          },
                          [&](ColorQuad*) {
                              uint32_t bits = 0;
                              return element.GetChildUInt(key, bits) && field.SetNumber(bits);
                          },
                          [&](QString* value) {
                              *value = child ? child->Text() : *value;
                              return child != nullptr;
                          },
                          [&](QPointF* value) { return element.GetChildPointD(key, *value); },
                          [&](QSize* value) {
                              QPoint sides(value->width(), value->height());
                              const bool isRead = element.GetChildPoint(key, sides);
                              *value = {sides.x(), sides.y()};
                              return isRead;
                          },
                          [&](QRect* value) {
                              Rect rect = ToRect(*value);
                              const bool isRead = element.GetChildRect(key, rect);
                              *value = TameRect(rect);
                              return isRead;
                          },
                          [&](QPolygon* value) {
                              std::vector<QPoint> points;
                              const bool isRead = !child || element.GetIndexedPoints(key, points);
                              *value = QList<QPoint>(points.begin(), points.end());
                              return isRead;
                          },
                          [&](std::vector<int>* value) { return element.GetIntTable(key, *value); },
                          [&](std::vector<float>* value) { return element.GetFloatTable(key, *value); },
                          [&](std::vector<double>* value) { return element.GetDoubleTable(key, *value); },
                          [&](std::vector<QPointF>* value) {
                              value->clear();
                              return !child || element.GetIndexedPointsD(key, *value);
                          },
                          [&](ConvolutionKernel* value) { return LoadKernel(child, *value); },
                          [&](Anchor* value) {
                              value->reset();
                              return !child || LoadFields(*child, value->emplace().Fields());
                          },
                      },
        field.Get());
}

} // namespace

void WriteSettings(const FieldList& fields, CEITCCXMLParser& text)
{
    for (const FilterField& field : fields)
        WriteSetting(field, QLatin1StringView(field.Key()), text);
}

void ReadSettings(const CEITCCXMLParser& text, const FieldList& fields)
{
    for (const FilterField& field : fields)
        ReadSetting(text, QLatin1StringView(field.Key()), field);
}

void SaveFields(const FieldList& fields, CXMLNode& element)
{
    for (const FilterField& field : fields)
        SaveField(field, QLatin1StringView(field.Key()), element);
}

bool LoadFields(const CXMLNode& element, const FieldList& fields)
{
    return std::ranges::all_of(fields, [&](const FilterField& field) {
        const bool isRead = LoadField(element, QLatin1StringView(field.Key()), field);
        field.Clamp();
        return isRead;
    });
}

} // namespace orv
