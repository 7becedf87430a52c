// CReceiveQuestion: asks whether a phone may send. It comes uninvited, so it takes no keyboard from anybody, and Enter
// means no.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"

#include <functional>
#include <optional>

class CReceiveQuestion : public CMirellDialog {
public:
    // Deletes itself when it is closed. Who uses neither button answers nothing.
    CReceiveQuestion(const QString& phone, const QString& address, std::function<void(std::optional<bool> yes)> answer);
};
