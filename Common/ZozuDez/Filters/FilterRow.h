// FilterRow: one line of a filter page, and the value that it stands for.
//
//     Rows::Slider("Amount", Str(26723, "Amount"), 0, 100).Field("Size", 0.01).ShownIf(Rows::Is("Type", 2))
//
// The key is that of the settings text, and of the field in the filter's parameters unless another is named. A row
// without a default has that of the field.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/Filters/FilterValues.h"

#include <functional>
#include <optional>
#include <vector>

class QWidget;
enum class TrackGradient;

namespace orv {

class CSliderTabFilterPage;
struct FilterCall;

struct FilterChoice {
    int value;
    QString text;
    const char* word = nullptr; // in documents that name it
};

struct FilterRow {
    enum class Kind { Slider, Number, Choice, Switch, Colour, Angle, Seed, Stored, Group, Note, Button, Control };
    using Condition = std::function<bool(const FilterValues&)>;
    using Action = std::function<void(CSliderTabFilterPage&)>;

    FilterRow(Kind kind, std::string key, QString label, double least = 0, double greatest = 0);
    FilterRow(const FilterRow&);
    FilterRow& operator=(const FilterRow&);
    ~FilterRow();

    FilterRow& Default(double number);
    FilterRow& Decimals(int count);
    FilterRow& Field(const char* name, double factor = 1); // null: its own key; "": none
    FilterRow& Percent(); // the field and the settings text have a hundredth of what is shown
    FilterRow& Turns();   // in degrees: what lies beyond the range is the same angle within it
    FilterRow& Track(TrackGradient gradient);
    FilterRow& Logarithmic();                // small values get more room on the slider
    FilterRow& ShownIf(Condition condition); // a hidden row leaves its field alone
    FilterRow& EnabledIf(Condition condition);
    FilterRow& Then(Action action); // after a person has changed it
    // While its slider is dragged, the view shows this in the place of the page's preview.
    FilterRow& WhileDragged(std::function<CDIBPtr(const FilterCall&)> look);
    FilterRow& Remembered(); // how a person likes to look at pages: each begins as the last one ended, and no reset
                             // changes it

    FilterRow& OfPicture(); // what was done to this one: no part of a preset, and neither that nor a reset changes it

    // Brings a value into the row's range; the default for one of the wrong type, or one that can't be chosen.
    [[nodiscard]] FilterValues::Value Tame(const FilterValues::Value& value) const;

    Kind kind;
    std::string key, field; // no key: no value
    QString label;
    double least, greatest, fieldFactor = 1;
    int decimals = 0;
    bool isPercent = false, isAngle = false, isLogarithmic = false, isRemembered = false, isOfPicture = false;
    std::optional<FilterValues::Value> standard;
    TrackGradient track{};
    std::vector<QColor> trackColours;
    std::vector<FilterChoice> choices;
    Condition shownIf, enabledIf;
    Action action;
    std::function<CDIBPtr(const FilterCall&)> whileDragged;
    std::function<QWidget*(CSliderTabFilterPage&)> makeControl;
};

namespace Rows {

FilterRow Slider(std::string key, const QString& label, double least, double greatest);
FilterRow Number(std::string key, const QString& label, double least, double greatest); // to be typed
FilterRow Choice(const char* key, const QString& label, std::vector<FilterChoice> choices);
FilterRow Options(const char* key, const QString& label, const QStringList& texts); // numbered from 0
FilterRow Switch(const char* key, const QString& label);
FilterRow Colour(const char* key, const QString& label);
FilterRow KeepOriginal(const char* key); // the switch below a colour that is EnabledIf(Is(key, 0))
FilterRow Angle(const char* key = "Angle");
FilterRow Seed(const char* key = "RandomSeed");
// "HorizontalPos" and "VerticalPos", in thousandths from the left and from the bottom; see PickCentre.
FilterRow CentreAcross();
FilterRow CentreUp();

// Values without a line of their own: a Control or a tool shows them.
FilterRow Stored(std::string key, double least, double greatest, int decimals = 0);
FilterRow StoredText(const char* key, const QString& standard = {});
FilterRow StoredList(std::string key, double least, double greatest, const QList<double>& standard = {});

FilterRow Group(const QString& title); // of the rows up to the next one
FilterRow Hint(const QString& text);
FilterRow Button(const QString& text, FilterRow::Action action);
FilterRow Control(std::function<QWidget*(CSliderTabFilterPage&)> make);

FilterRow::Condition Is(std::string key, int value);
FilterRow::Condition IsAny(const char* key, std::vector<int> values);
FilterRow::Condition IsSet(std::vector<std::string> keys); // one of them isn't 0

} // namespace Rows

} // namespace orv
