#include "Common/ZozuDez/Filters/FilterRow.h"

#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"

#include <cmath>

namespace orv {

FilterRow::FilterRow(Kind rowKind, std::string rowKey, QString text, double low, double high)
    : kind(rowKind)
    , key(std::move(rowKey))
    , field(key)
    , label(std::move(text))
    , least(low)
    , greatest(high)
{
}

// Not inline: the tables of pages hold hundreds of these.
FilterRow::FilterRow(const FilterRow&) = default;
FilterRow& FilterRow::operator=(const FilterRow&) = default;
FilterRow::~FilterRow() = default;

FilterRow& FilterRow::Default(double number)
{
    standard = number;
    return *this;
}

FilterRow& FilterRow::Decimals(int count)
{
    decimals = count;
    return *this;
}

FilterRow& FilterRow::Field(const char* name, double factor)
{
    field = name ? name : key;
    fieldFactor = factor;
    return *this;
}

FilterRow& FilterRow::Percent()
{
    isPercent = true;
    fieldFactor = 0.01;
    return *this;
}

FilterRow& FilterRow::Turns()
{
    isAngle = true;
    return *this;
}

FilterRow& FilterRow::Logarithmic()
{
    isLogarithmic = true;
    return *this;
}

FilterRow& FilterRow::Track(TrackGradient gradient)
{
    track = gradient;
    return *this;
}

FilterRow& FilterRow::ShownIf(Condition condition)
{
    shownIf = std::move(condition);
    return *this;
}

FilterRow& FilterRow::EnabledIf(Condition condition)
{
    enabledIf = std::move(condition);
    return *this;
}

FilterRow& FilterRow::Then(Action then)
{
    action = std::move(then);
    return *this;
}

FilterRow& FilterRow::WhileDragged(std::function<CDIBPtr(const FilterCall&)> look)
{
    whileDragged = std::move(look);
    return *this;
}

FilterRow& FilterRow::Remembered()
{
    isRemembered = true;
    return *this;
}

FilterRow& FilterRow::OfPicture()
{
    isOfPicture = true;
    return *this;
}

FilterValues::Value FilterRow::Tame(const FilterValues::Value& value) const
{
    const FilterValues::Value usual = standard.value_or(0.0);
    if (value.index() != usual.index())
        return usual;
    const auto within = [this](double number) { return std::clamp(std::isnan(number) ? 0 : number, least, greatest); };
    if (const auto* list = std::get_if<QList<double>>(&value)) {
        if (std::ranges::all_of(*list, [&](double number) { return within(number) == number; }))
            return value;
        QList<double> tamed = *list;
        std::ranges::transform(tamed, tamed.begin(), within);
        return tamed;
    }
    const double* number = std::get_if<double>(&value);
    if (!number)
        return value;
    if (kind == Kind::Choice)
        return std::ranges::any_of(choices, [&](const FilterChoice& one) { return one.value == *number; }) ? value
                                                                                                           : usual;
    const double steps = std::pow(10, decimals);
    const bool isBeyond = isAngle && (*number < least || *number > greatest);
    return std::round(
               within(isBeyond ? least + std::fmod(std::fmod(*number - least, 360) + 360, 360) : *number) * steps)
        / steps;
}

namespace Rows {

using Kind = FilterRow::Kind;

FilterRow Slider(std::string key, const QString& label, double least, double greatest)
{
    return {Kind::Slider, std::move(key), label, least, greatest};
}

FilterRow Number(std::string key, const QString& label, double least, double greatest)
{
    return {Kind::Number, std::move(key), label, least, greatest};
}

FilterRow Choice(const char* key, const QString& label, std::vector<FilterChoice> choices)
{
    FilterRow row(Kind::Choice, key, label);
    row.choices = std::move(choices);
    return row;
}

FilterRow Options(const char* key, const QString& label, const QStringList& texts)
{
    std::vector<FilterChoice> choices;
    for (const QString& text : texts)
        choices.push_back({int(choices.size()), text});
    return Choice(key, label, choices);
}

FilterRow Switch(const char* key, const QString& label)
{
    return {Kind::Switch, key, label, 0, 1};
}

FilterRow Colour(const char* key, const QString& label)
{
    return {Kind::Colour, key, label, 0, 0xFFFFFF};
}

FilterRow KeepOriginal(const char* key)
{
    return Switch(key, Str(143210, "Keep the picture's own colours"));
}

FilterRow Angle(const char* key)
{
    return FilterRow(Kind::Angle, key, Str(26782, "Angle"), 0, 359).Turns();
}

FilterRow Seed(const char* key)
{
    return {Kind::Seed, key, Str(143211, "Another pattern"), 0, 999};
}

FilterRow CentreAcross()
{
    return Slider("HorizontalPos", Str(143212, "Centre across"), 0, 1000);
}

FilterRow CentreUp()
{
    return Slider("VerticalPos", Str(143213, "Centre up"), 0, 1000);
}

FilterRow Stored(std::string key, double least, double greatest, int decimals)
{
    return FilterRow(Kind::Stored, std::move(key), {}, least, greatest).Decimals(decimals);
}

FilterRow StoredText(const char* key, const QString& standard)
{
    FilterRow row(Kind::Stored, key, {});
    row.standard = standard;
    return row;
}

FilterRow StoredList(std::string key, double least, double greatest, const QList<double>& standard)
{
    FilterRow row(Kind::Stored, std::move(key), {}, least, greatest);
    row.standard = standard;
    return row;
}

FilterRow Group(const QString& title)
{
    return {Kind::Group, {}, title};
}

FilterRow Hint(const QString& text)
{
    return {Kind::Note, {}, text};
}

FilterRow Button(const QString& text, FilterRow::Action action)
{
    return FilterRow(Kind::Button, {}, text).Then(std::move(action));
}

FilterRow Control(std::function<QWidget*(CSliderTabFilterPage&)> make)
{
    FilterRow row(Kind::Control, {}, {});
    row.makeControl = std::move(make);
    return row;
}

FilterRow::Condition Is(std::string key, int value)
{
    return [key = std::move(key), value](const FilterValues& values) { return values.Int(key) == value; };
}

FilterRow::Condition IsAny(const char* key, std::vector<int> wanted)
{
    return [key, wanted = std::move(wanted)](
               const FilterValues& values) { return std::ranges::count(wanted, values.Int(key)) > 0; };
}

FilterRow::Condition IsSet(std::vector<std::string> keys)
{
    return [keys = std::move(keys)](const FilterValues& values) {
        return std::ranges::any_of(keys, [&](const std::string& key) { return values[key] != 0; });
    };
}

} // namespace Rows

} // namespace orv
