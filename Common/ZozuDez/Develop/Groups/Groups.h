// What stands in each group of Develop's panel. DevelopGroupTable.cpp lists them.
#pragma once

#include "Common/PImage/Develop/Settings/CDevelopParams.h"

namespace orv {

class CDevelopGroup;
struct DevelopNumber;

// SliderGroups.cpp
void FillGeneral(CDevelopGroup& group);
void FillSoftFocus(CDevelopGroup& group);
void FillSplitTone(CDevelopGroup& group);
void FillVignette(CDevelopGroup& group);
void FillSharpening(CDevelopGroup& group);
void FillNoiseReduction(CDevelopGroup& group);
void FillSkinTune(CDevelopGroup& group);
void FillFringes(CDevelopGroup& group);
void FillPerspective(CDevelopGroup& group);
void FillLensVignette(CDevelopGroup& group);

// ColourGroups.cpp
void FillColourBands(CDevelopGroup& group);
void FillBlackAndWhite(CDevelopGroup& group);
void FillColourWheel(CDevelopGroup& group);
void FillToneWheels(CDevelopGroup& group);
using LocalBand = std::function<DevelopNumber(std::array<int, 8> CSelectiveAdjustmentSettings::*values, int band)>;
void AddLocalColourBands(
    CDevelopGroup& group, std::function<bool(const CDevelopParams&)> isShown, const LocalBand& number);

// LocalGroups.cpp
void FillLocalGroup(CDevelopGroup& group, MaskKind kind, AdjustmentFamily family);

// EffectGroups.cpp
void FillEffects(CDevelopGroup& group);
void FillColourTable(CDevelopGroup& group);
void FillOutputSpace(CDevelopGroup& group);

// GeometryGroups.cpp
void FillRotation(CDevelopGroup& group);
void FillCrop(CDevelopGroup& group);

// RepairGroups.cpp
void FillHealing(CDevelopGroup& group);
void FillRedEyes(CDevelopGroup& group);

// Each in a file of its name
void FillDetailPreview(CDevelopGroup& group);
void FillLensCorrection(CDevelopGroup& group);
void FillWhiteBalance(CDevelopGroup& group);
void FillLighting(CDevelopGroup& group);
void FillToneCurves(CDevelopGroup& group);

} // namespace orv
