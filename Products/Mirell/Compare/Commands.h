// The commands of the window that compares pictures.
#pragma once

#include "Products/Mirell/SubModes/Commands.h"

// clang-format off
ORV_COMMAND(2528, ComparePictures, "Look at the selected pictures side by side, and keep the best\nCompare…", .icon = "layout-split", .keys = "Ctrl+Shift+M")

ORV_COMMAND(2164, OnePicture, "Show one picture\n&One picture", .icon = "square", .keys = "O")
ORV_COMMAND(2165, TwoPictures, "Show two pictures side by side\n&Two pictures", .icon = "layout-split", .keys = "F2")
ORV_COMMAND(2166, ThreePictures, "Show three pictures side by side\nT&hree pictures", .icon = "layout-three-columns", .keys = "F3")
ORV_COMMAND(2167, FourPictures, "Show four pictures at once\n&Four pictures", .icon = "grid", .keys = "F4")
ORV_COMMAND(268201, LockZoom, "All pictures zoom together\n&Zoom together", .icon = "lock", .keys = "L")
ORV_COMMAND(268202, LockPosition, "All pictures move together\nM&ove together", .icon = "arrows-move", .keys = "M")
ORV_COMMAND(268203, SquarePixels, "Show enlarged pixels as squares\nPixels as s&quares")

ORV_COMMAND(268204, PaneHistograms, "Show the tones of each picture below it\n&Histograms", .icon = "bar-chart", .keys = "Shift+H")
ORV_COMMAND(2089, HistogramOfGrey, "&Grey")
ORV_COMMAND(2090, HistogramOfRed, "&Red")
ORV_COMMAND(2091, HistogramOfGreen, "Gree&n")
ORV_COMMAND(2092, HistogramOfBlue, "&Blue")
ORV_COMMAND(2351, PaneTexts, "Tell about each picture below it; what differs is bold\nTe&xts", .icon = "card-text", .keys = "I")
ORV_COMMAND(10385, PaneButtons, "Show buttons below each picture\n&Buttons", .keys = "B")
ORV_COMMAND(2492, ChooseComparedTexts, "Choose what is told about the pictures\n&Choose the texts…")
ORV_COMMAND(10422, OnePicturePane, "Properties, histogram, navigator and magnifier of the one picture that is shown\n&Properties", .icon = "info-circle", .keys = "P")
ORV_COMMAND(268205, ComparedPicturesPane, "Compared pictures")

ORV_COMMAND(2491, KeepPicture, "Keep the picture, or don't; at the end the kept ones are tagged\n&Keep", .icon = "check-square", .keys = "K")
ORV_COMMAND(268206, KeepAllPictures, "Keep all pictures\nKeep &all", .keys = "Ctrl+Shift+K")
ORV_COMMAND(268207, KeepNoPicture, "Keep no picture\nKeep &none")
ORV_COMMAND(268216, KeepOnlyThis, "Keep this picture, and none of the others\nKeep &only this", .keys = "Shift+K")
ORV_COMMAND(268208, AcceptComparison, "Tag the pictures that you keep, and go back with them selected\nKeep &selected", .keys = "Ctrl+Return")
ORV_COMMAND(2326, LeaveComparison, "Go back; nothing is tagged\n&Close", .keys = "Escape")

ORV_COMMAND(268209, ShowInPane, "Show the picture that is selected below in the pane that is used\n&Show it here", .keys = "S")
ORV_COMMAND(268210, MoveItForward, "Put the picture before the one on its left\nMove to the &left", .keys = "Ctrl+Left")
ORV_COMMAND(268211, MoveItBack, "Put the picture behind the one on its right\nMove to the &right", .keys = "Ctrl+Right")
ORV_COMMAND(268212, NextComparedPane, "Go to the next pane\nNe&xt pane", .keys = "F6")
ORV_COMMAND(268213, AddComparedPictures, "Compare further pictures, too\n&Add pictures…", .icon = "plus-lg", .keys = "Insert")
ORV_COMMAND(268214, ViewAlone, "Look at the pictures one by one in a plain window\n&View alone", .icon = "eye", .keys = "V")
ORV_COMMAND(10419, StoreToneCurve, "Write into a text file how the tones of the first picture became those of the second\nStore the &tone curve…")
ORV_COMMAND(268215, HelpOnComparing, "Help on comparing\nHelp on &comparing", .keys = "Shift+F1")

namespace Topic {
inline constexpr int Comparing = 9000;
}
