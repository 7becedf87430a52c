// The commands that open filter pages. Which page, the list of filters says (ZozuDez/Filters/FilterTable.cpp).
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
// In View: Edit opens with the filter.
ORV_COMMAND(2305, ExposureInEdit, "Edit the picture, and begin with its brightness and contrast\nExposure in Edit", .icon = "brightness-high")
ORV_COMMAND(2880, EffectsInEdit, "Edit the picture, and begin with the special effects\nSpecial effects in Edit", .icon = "stars")

ORV_COMMAND(27314, FilterRedEye, "Take the red out of eyes\n&Red eye")
ORV_COMMAND(27315, FilterHeal, "Paint over a flaw with another part of the picture\n&Heal and clone")
ORV_COMMAND(28022, FilterSkinTune, "Smooth skin and let it glow\n&Skin tune")
ORV_COMMAND(28139, FilterColourFringes, "Take coloured fringes off edges\n&Colour fringes")

ORV_COMMAND(27244, FilterText, "Write on the picture\n&Text")
ORV_COMMAND(27243, FilterWatermark, "Place a picture over the photo\n&Watermark")
ORV_COMMAND(27242, FilterBorder, "Put a border around the picture\n&Border")
ORV_COMMAND(27685, FilterTiltShift, "Make a scene look like a model\nTi&lt-shift")
ORV_COMMAND(27241, FilterVignette, "Let the corners fade\n&Vignette")

ORV_COMMAND(27299, FilterCrop, "Keep a part of the picture\n&Crop")
ORV_COMMAND(27295, FilterRotate, "Turn or straighten the picture\n&Rotate")
ORV_COMMAND(27300, FilterResize, "Change the number of pixels\nRe&size")
ORV_COMMAND(27296, FilterFlip, "Mirror the picture\n&Flip")
ORV_COMMAND(27297, FilterPerspective, "Set leaning lines upright\n&Perspective")
ORV_COMMAND(45011, FilterLens, "Correct the picture by the profile of its lens\nLe&ns correction")
ORV_COMMAND(27298, FilterDistortion, "Straighten what the lens has bent\n&Distortion")
ORV_COMMAND(28225, FilterLiquify, "Push, pinch and bulge parts of the picture with a brush\n&Liquify")

ORV_COMMAND(27239, FilterExposure, "Change brightness and contrast\n&Exposure")
ORV_COMMAND(27237, FilterAutoExposure, "Let MirellDesk set the exposure\n&Auto exposure")
ORV_COMMAND(27236, FilterLevels, "Set the black point, the midtones and the white point\n&Levels")
ORV_COMMAND(27245, FilterCurves, "Change the tones with a curve\n&Curves")
ORV_COMMAND(27246, FilterEqualiser, "Brighten and darken parts of the picture and keep their detail\nLight e&qualiser")
ORV_COMMAND(27545, FilterDodgeAndBurn, "Paint places brighter or darker\nDodge and &burn")
ORV_COMMAND(28048, FilterDehaze, "Clear away haze\n&Dehaze")

ORV_COMMAND(27994, FilterWhiteBalance, "Make the light warmer or cooler\n&White balance")
ORV_COMMAND(27289, FilterColourCast, "Take away the tint of one colour\n&Colour cast")
ORV_COMMAND(27290, FilterAutoColour, "Let MirellDesk set the colours\n&Auto colour")
ORV_COMMAND(28219, FilterHueSaturation, "Change all colours at once\n&Hue and saturation")
ORV_COMMAND(27284, FilterRGB, "Strengthen or weaken red, green and blue\n&RGB")
ORV_COMMAND(27378, FilterAdvancedColour, "Change single colours of the picture\nA&dvanced colour")
ORV_COMMAND(27565, FilterColourWheel, "Change a range of colours\nColour wh&eel")
ORV_COMMAND(28218, FilterBlackAndWhite, "Choose how bright each colour becomes in grey\n&Black and white")
ORV_COMMAND(27563, FilterSplitTone, "Tint shadows and highlights apart\n&Split tone")
ORV_COMMAND(45126, FilterColourTable, "Give the picture the look of a LUT file\nColour &table")

ORV_COMMAND(27292, FilterSharpen, "Bring out fine detail\n&Sharpen")
ORV_COMMAND(27595, FilterClarity, "Change the contrast of the midtones\n&Clarity")
ORV_COMMAND(27250, FilterBlur, "Soften or smear the picture\n&Blur")
ORV_COMMAND(27689, FilterDetailBrush, "Paint places softer or sharper\n&Detail brush")
ORV_COMMAND(27294, FilterNoise, "Take noise out, or add some\n&Noise")
ORV_COMMAND(28144, FilterGrain, "Add film grain to the picture\n&Grain")

ORV_COMMAND(27317, FilterEffects, "See all effects on this picture\nSpecial &effects")
ORV_COMMAND(28233, RefineSelection, "Grow, shrink or soften the selection\nRefine the selection")
// clang-format on
