#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Session/Tests/TestSession.h"

#include <QRandomGenerator>

#include <gtest/gtest.h>

#include <set>

namespace orv {

namespace {

using Kind = FilterRow::Kind;

std::vector<double> OtherValues(const FilterRow& row, double value)
{
    std::vector<double> others;
    for (const FilterChoice& choice : row.choices)
        others.push_back(choice.value);
    if (row.kind == Kind::Switch)
        others = {1 - value};
    else if (row.kind == Kind::Colour)
        others = {0x2080E0};
    else if (row.kind != Kind::Choice)
        others = {std::lerp(value, row.greatest, 0.37), std::lerp(value, row.least, 0.8)};
    return others;
}

// All hues and tones, with noise, an edge and lights.
CDIBPtr MakeColourfulPicture()
{
    QImage image(240, 180, QImage::Format_RGB32);
    QRandomGenerator dice(1);
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            image.setPixelColor(x, y,
                x % 60 < 3 && y % 60 < 3 ? QColor(225, 225, 225)
                                         : QColor::fromHsl(x * 3 / 2, 100 + dice.bounded(60),
                                             10 + y + (x > 150 ? 40 : 0) + dice.bounded(20)));
    return IP_ConvertToAlphaFormat(FromQImage(image));
}

// Every slider does something, and then each choice and switch is tried in turn.
std::vector<FilterValues> Situations(const FilterDescription& page, QSize picture)
{
    FilterValues base = FilterValues(page.defaults).Set("Text", QStringLiteral("Wide\nAg"));
    double share = 0.1; // no two alike
    for (const FilterRow& row : page.rows)
        if (row.kind == Kind::Slider)
            base.Set(row.key,
                base[row.key] == 0 ? row.greatest * (share += 0.005) : base[row.key] * (0.75 + (share += 0.01)));
        else if (row.kind == Kind::Colour)
            base.Set(row.key, double(0x905030));
    if (page.fitToPicture)
        page.fitToPicture(base, picture);
    std::vector<FilterValues> all{base};
    for (const FilterRow& row : page.rows)
        if (row.kind == Kind::Choice || row.kind == Kind::Switch)
            for (const double other : OtherValues(row, base[row.key]))
                all.push_back(FilterValues(base).Set(row.key, other));
    // Some rows need two others.
    all.push_back(FilterValues(base).Set("MonochromeNoise", 0.0).Set("AdjustColor", 1.0));
    all.push_back(FilterValues(base).Set("ApplyEffect", 1.0).Set("Effect", 9.0));
    all.push_back(FilterValues(base).Set("Strength", -300.0).Set("Radius", 900.0));
    return all;
}

} // namespace

TEST(FilterRows, EveryRowChangesTheResult)
{
    // These need a file, a click or their page; and these rows only steer their page.
    const std::set<std::string> otherwiseTried{"Crop", "Resize", "Watermark", "RedEye", "PerspectiveCorrection",
        "RefineSelection", "ImageDifference", "LensCorrection", "Liquify"};
    const std::set<std::string> steering{"Channel", "Shown", "Pick", "Tolerance", "NumToneBands", "AddAsNewLayer"};
    const CDIBPtr picture = MakeColourfulPicture();
    for (const FilterDescription& page : GetFilterDescriptions()) {
        if (page.info.traits.paintsInView || otherwiseTried.contains(page.info.name))
            continue;
        const std::vector<FilterValues> situations = Situations(page, picture->GetSize());
        for (const FilterRow& row : page.rows) {
            if (row.key.empty() || row.kind == Kind::Stored || row.action || steering.contains(row.key))
                continue;
            const auto changes = [&](const FilterValues& values) {
                if ((row.shownIf && !row.shownIf(values)) || (row.enabledIf && !row.enabledIf(values)))
                    return false;
                const CDIBPtr before = page.Apply(values, picture);
                return std::ranges::any_of(OtherValues(row, values[row.key]), [&](double other) {
                    const CDIBPtr after = page.Apply(FilterValues(values).Set(row.key, other), picture);
                    return before && after && !IP_PixelsEqual(before, after);
                });
            };
            EXPECT_TRUE(std::ranges::any_of(situations, changes)) << page.info.name << ": " << row.key;
        }
    }
}

} // namespace orv
