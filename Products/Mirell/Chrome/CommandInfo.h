// A command is declared once, in the Commands.h of its folder, and everybody calls it by its name:
//
//     ORV_COMMAND(2024, NewWindow, "Open another window\nNew &window", .icon = "window-plus", .keys = "Ctrl+N")
//
// Code says Cmd::NewWindow, which is the number; menus say "NewWindow" (see Menus.h). Settings store the number, so it
// never changes. A program knows the commands whose header it includes.
#pragma once

#include <QString>

#include <span>

struct CommandInfo {
    int id;
    const char* name;
    const char* text;           // "&Name" or "Sentence for the status bar\n&Name"
    const char* icon = "";      // of the theme
    const char* keys = "";      // "Ctrl+1; 1", in every window whose menu bar names the command
    bool isFileCommand = false; // means the entries of the pane that has the keyboard, and never those of another
    bool pastes = false;        // a menu that holds it looks at the clipboard when it opens
};

// The linker gathers the declarations in one section: no list names them, and no code runs for them at the start.
#define ORV_COMMAND(number, Name, ...)                                                                                 \
    namespace Cmd {                                                                                                    \
    inline constexpr int Name = number;                                                                                \
    [[gnu::used, gnu::retain, gnu::section("orv_commands")]] inline constexpr CommandInfo Declared##number##Name{      \
        .id = number, .name = #Name, .text = __VA_ARGS__};                                                             \
    }

[[nodiscard]] std::span<const CommandInfo> GetDeclaredCommands(); // in no order
[[nodiscard]] const CommandInfo* FindCommand(int id);
[[nodiscard]] const CommandInfo* FindCommand(const QString& name);

// "Show as thumbnails"; with Mnemonic the "&" that marks its key in a menu stays in. Of a number that isn't declared,
// it is the text of that number.
enum class NameStyle { Plain, Mnemonic };
[[nodiscard]] QString CommandName(int id, NameStyle style = NameStyle::Plain);
[[nodiscard]] QString CommandHint(int id); // one sentence for the status bar, or empty
