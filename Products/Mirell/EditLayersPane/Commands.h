// The commands that come with the layers pane.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

ORV_COMMAND(22840, LayersPane, "Layers", .keys = "F7")
ORV_COMMAND(146400, GoToLayers, "Work in the list of layers with the keyboard\nGo to the &layers", .keys = "Ctrl+F7")
ORV_COMMAND(
    29503, LayerEffects, "Give the layer a shadow, a glow, an outline, a bevel or a blur\n&Effects…", .icon = "stars")
ORV_COMMAND(29501, SelectByTargeting, "Select the pixels of certain tones and colours\nBy &pixel targeting…")
ORV_COMMAND(
    29502, MaskByTargeting, "Give the layer a mask that shows certain tones and colours\nFrom &pixel targeting…")

ORV_COMMAND(32596, AlignLayers, "Move the selected layers until they fit the top one\nAlign layers")
ORV_COMMAND(32600, BlendLayers, "Make one picture of the selected layers, by focus or as HDR\n&Blend layers…")
ORV_COMMAND(
    32876, FocusStackLayers, "Make one sharp picture of layers that are sharp in different places\nF&ocus stack…")
ORV_COMMAND(32946, HdrMergeLayers, "Make one picture of layers that are differently exposed\nHDR merge…")
ORV_COMMAND(
    32271, SaveAsLUT, "Save what the adjustment layers do to colours as a table for other pictures\nSave as &LUT…")
