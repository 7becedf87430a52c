// The commands for faces, in Manage and in View.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(31070, ShowFaces, "Show the faces on the picture, with their names\nFaces", .icon = "person-bounding-box", .keys = "Shift+F")
ORV_COMMAND(31071, FaceTool, "Draw, move and name faces on the picture\nFace &tool", .icon = "plus-square", .keys = "Shift+D")
ORV_COMMAND(31085, FacesPane, "Faces")
ORV_COMMAND(31167, NameTheseFaces, "Type the names of the people in this picture\n&Name the faces", .icon = "input-cursor-text", .keys = "Shift+N")

ORV_COMMAND(31179, FindFacesAgain, "Look for faces once more; names that you gave stay\n&Find faces again", .icon = "arrow-repeat")
ORV_COMMAND(32266, RecognizeFacesAgain, "Forget the names that were given automatically, and look for matching ones anew\n&Recognise faces again", .icon = "person-check")
ORV_COMMAND(31182, RemoveFacesOfFiles, "Forget all faces in these pictures, also those that you named\nRe&move the faces…", .icon = "person-x")
ORV_COMMAND(32590, ReadOwnFaceRegions, "Take over the faces that MirellDesk has written into the files\nRead faces from the f&iles", .icon = "file-earmark-person")
ORV_COMMAND(41348, ReadForeignFaceRegions, "Take over the faces that other programs have written into the files\nRead faces of &other programs")
ORV_COMMAND(225100, EmbedFaceNames, "Write the faces and their names into the files, for other programs\n&Write the names into the files")
ORV_COMMAND(32582, CancelFaceWork, "Stop looking for faces in the pictures that wait\n&Stop looking for faces")
