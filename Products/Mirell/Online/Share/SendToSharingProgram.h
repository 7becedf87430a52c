// Hands pictures to the program that this computer has for sharing them, if its administrator has named one.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class QWidget;

[[nodiscard]] bool HasSharingProgram();
[[nodiscard]] bool CanSendToSharingProgram(const CDirRefTable& entries); // quick: names decide
// It gets copies: JPEG files and films as they are, of other pictures a JPEG.
void SendToSharingProgram(QWidget* owner, const CDirRefTable& entries);
