// CMirellModeToolBar: one button for each mode, at the right end of the caption bar.
//
// A mode that the program doesn't have is missing here: nobody takes its command.
#pragma once

#include "Products/Mirell/Chrome/IModeInterface.h"

#include <QWidget>

#include <vector>

class CommandActions;

// The command that switches to a mode, and back; 0 and None for others.
[[nodiscard]] int ModeCommand(AppMode mode);
[[nodiscard]] QString ModeSwitchTimingLine(int command); // for CStopwatch; empty for other commands

// How the buttons look is the same in all windows, and kept by itself.
enum class ModeButtonLook { IconAndName, Name, Icon, Hidden };
[[nodiscard]] std::vector<AppMode> GetModes(); // in the order of the buttons
[[nodiscard]] ModeButtonLook GetModeButtonLook(AppMode mode);
[[nodiscard]] ModeButtonLook GetUsualModeButtonLook(AppMode mode);
void SetModeButtonLook(AppMode mode, ModeButtonLook look);

class CMirellModeToolBar : public QWidget {
    Q_OBJECT
public:
    CMirellModeToolBar(CommandActions& actions, QWidget* parent);

    // The names give way to their icons, that of the active mode last. False: there isn't even room for that.
    bool FitInto(int width);
};
