#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"

#include "Common/PImage/Effects/Colour/CColourCube.h"
#include "Common/PImage/Effects/Colour/CToneTable.h"
#include "Common/PImage/Effects/Colour/FloatHsl.h"
#include "Common/Utils/ResourceLibrary.h"

#include <mutex>

namespace orv {

namespace {

struct Tint {
    float hueDegrees = 0, amount = 0;
};

struct Recipe {
    QStringView name;
    int text;
    std::array<float, 6> saturation; // factors for red, yellow, green, cyan, blue, magenta
    TileColour midtones;             // how far each channel's curve is lifted at middle grey
    float contrast;                  // an S in all curves, -1 to 1
    Tint shadows, highlights;
    float black = 0, white = 1;
};

// clang-format off
const Recipe Recipes[CPhotoEffectResourceSource::Count] = {
    {u"110", TextId(8873, "Autumn"),       {1.15F, 1.25F, .55F, .6F, .7F, .9F},  {.05F, -.01F, -.06F},  .3F,   {15, .05F},  {38, .08F}},
    {u"121", TextId(8884, "Desert"),       {.85F, .85F, .4F, .45F, .45F, .6F},   {.1F, .06F, -.01F},    .1F,   {30, .05F},  {45, .14F},  .04F},
    {u"103", TextId(8868, "Sombre"),       {.6F, .5F, .45F, .5F, .55F, .5F},     {-.1F, -.1F, -.09F},   .3F,   {210, .03F}, {},          .01F, .88F},
    {u"106", TextId(8871, "Dusty"),        {.65F, .65F, .5F, .5F, .5F, .6F},     {.02F, 0, -.02F},      -.25F, {28, .08F},  {35, .05F},  .09F, .92F},
    {u"104", TextId(8869, "Lonely"),       {.45F, .3F, .25F, .5F, .6F, .35F},    {-.04F, -.02F, .01F},  0,     {215, .08F}, {190, .04F}, .05F, .95F},
    {u"111", TextId(8874, "Cold morning"), {.85F, .7F, .75F, 1, 1.05F, .85F},    {.01F, .05F, .1F},     -.05F, {220, .05F}, {200, .06F}, .03F},
    {u"113", TextId(8876, "Seaside"),      {1.05F, .95F, 1, 1.45F, 1.35F, 1},    {.01F, .06F, .06F},    .2F,   {188, .09F}, {50, .04F}},
    {u"114", TextId(8877, "Harvest"),      {1, 1.35F, .85F, .7F, .7F, .8F},      {.06F, .04F, -.07F},   .25F,  {40, .04F},  {50, .13F}},
    {u"115", TextId(8878, "Meadow"),       {1, 1.2F, 1.45F, 1.1F, 1, 1},         {.03F, .07F, .01F},    .05F,  {120, .03F}, {70, .05F}},
    {u"116", TextId(8879, "Old postcard"), {.95F, .75F, .6F, .95F, .7F, .7F},    {.04F, .01F, -.04F},   .35F,  {180, .1F},  {42, .18F},  .1F, .92F},
    {u"107", TextId(8872, "Warm evening"), {1.1F, 1.1F, .85F, .8F, .85F, 1.1F},  {.04F, -.04F, -.07F},  .15F,  {320, .05F}, {25, .16F},  0, .97F},
    {u"118", TextId(8881, "Silver"),       {.08F, .08F, .08F, .08F, .08F, .08F}, {.02F, .025F, .035F},  .55F,  {220, .02F}, {}},
    {u"119", TextId(8882, "Rose"),         {.95F, .7F, .65F, .7F, .8F, 1.1F},    {.07F, .025F, .035F},  -.1F,  {335, .05F}, {350, .08F}, .05F},
    {u"120", TextId(8883, "Steel"),        {.6F, .4F, .35F, .7F, .75F, .45F},    {-.04F, -.01F, .02F},  .65F,  {208, .07F}, {205, .05F}},
    {u"105", TextId(8870, "Forest"),       {.85F, .8F, 1.2F, .9F, .6F, .65F},    {-.07F, -.03F, -.07F}, .3F,   {150, .08F}, {65, .04F},  .02F, .95F},
    {u"112", TextId(8875, "Copper"),       {.65F, .45F, .25F, .25F, .25F, .4F},  {.05F, -.03F, -.08F},  .5F,   {14, .09F},  {28, .12F}},
    {u"117", TextId(8880, "Midnight"),     {.6F, .45F, .45F, .8F, 1, .6F},       {-.17F, -.14F, -.05F}, .2F,   {228, .1F},  {215, .07F}, 0, .88F},
    {u"100", TextId(8865, "Amber"),        {.8F, .8F, .6F, .45F, .4F, .6F},      {.09F, .02F, -.11F},   .15F,  {30, .1F},   {40, .2F},   .02F},
    {u"122", TextId(8885, "Faded film"),   {.85F, .75F, .7F, .8F, .75F, .8F},    {0, .01F, 0},          .3F,   {160, .06F}, {20, .05F},  .14F, .93F},
    {u"101", TextId(8866, "Violet dusk"),  {.9F, .7F, .55F, .7F, 1, 1.2F},       {-.01F, -.05F, .01F},  .15F,  {268, .1F}, {20, .09F},  .03F, .96F},
    {u"102", TextId(8867, "Washed out"),   {.55F, .5F, .5F, .55F, .55F, .5F},    {.11F, .11F, .11F},    -.15F, {},          {55, .03F},  .1F},
};
// clang-format on

// Adds a colour that has no brightness of its own.
TileColour Tinted(TileColour colour, Tint tint, float weight)
{
    const TileColour pure = FromHsl({tint.hueDegrees / 360, 1, 0.5F});
    return EachChannel(
        [&](float own, float added) { return own + (added - pure.Brightness()) * tint.amount * weight; }, colour, pure);
}

TileColour Cook(const Recipe& recipe, TileColour colour)
{
    const float sixths = ToHsl(colour).hue * 6, grey = colour.Brightness();
    const size_t band = size_t(sixths) % 6;
    const float saturation
        = Mix(recipe.saturation[band], recipe.saturation[(band + 1) % 6], sixths - std::floor(sixths));
    const auto curved = [&](float value, float lift) {
        value = Limited(Mix(grey, value, saturation));
        value = Mix(value, value * value * (3 - 2 * value), recipe.contrast);
        return Mix(recipe.black, recipe.white, value + 4 * lift * value * (1 - value));
    };
    colour = EachChannel(curved, colour, recipe.midtones);

    const float level = colour.Brightness();
    colour = Tinted(colour, recipe.shadows, (1 - level) * (1 - level) * std::min(1.0F, 8 * level));
    return EachChannel([](float value) { return Limited(value); }, Tinted(colour, recipe.highlights, level * level));
}

// A cast that suits a landscape makes a face green or grey. So the colours of skin take the look's brightness, but
// keep much of their own hue.
TileColour CookSparingSkin(const Recipe& recipe, TileColour colour)
{
    constexpr float skinHue = 22.0F / 360, hueWidth = 20.0F / 360, mostKept = 0.65F;
    const auto smooth = [](float x) { return Limited(x) * Limited(x) * (3 - 2 * Limited(x)); };
    const float away = std::remainder(ToHsl(colour).hue - skinHue, 1.0F) / hueWidth;
    const float skin = std::exp(-away * away / 2) * smooth((colour.Most() - colour.Least()) / 0.2F);

    const TileColour cooked = Cook(recipe, colour);
    const auto spared = [&](float look, float own) {
        const float natural = cooked.Brightness() + (own - colour.Brightness()) * recipe.saturation[0];
        return Mix(look, Limited(natural), mostKept * skin);
    };
    return EachChannel(spared, cooked, colour);
}

bool IsIndex(int index)
{
    return index >= 0 && index < CPhotoEffectResourceSource::Count;
}

} // namespace

CPhotoEffectResourceSource::Entry CPhotoEffectResourceSource::GetEntry(int index)
{
    return IsIndex(index) ? Entry{Recipes[index].name.toString(), Str(Recipes[index].text)} : Entry();
}

int CPhotoEffectResourceSource::IndexOf(QStringView name)
{
    return int(std::ranges::find(Recipes, name, &Recipe::name) - Recipes) % Count;
}

std::shared_ptr<const CColourCube> CPhotoEffectResourceSource::LoadLookupTable(int index)
{
    if (!IsIndex(index))
        return nullptr;
    static std::once_flag made[Count];
    static std::shared_ptr<const CColourCube> tables[Count];
    std::call_once(made[index], [index] {
        tables[index] = std::make_shared<CColourCube>(33, std::bind_front(&CookSparingSkin, Recipes[index]));
    });
    return tables[index];
}

} // namespace orv
