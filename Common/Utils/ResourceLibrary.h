// Texts, menus and icons by number, from the packed file of the user's language beside the program.
//
//     1033/MirellDesk.rcc   :/1033/MirellDesk.texts   packed from Resources/1033/strings/20.json   {"984": "Folders"}
//                           :/1033/menus/410.json    [2009, 2012, 0, {"text": 1043, "items": [2101]}]
//                           :/icons/<name>.svg, :/theme/theme.json
//
// The program's own texts (84 tray, 85 single-image viewer, 86 slide show) are looked up before the common ones.
#pragma once

#include <QString>

namespace orv {

// The text of this number; arguments by .arg(count). A missing text shows as "#190" and is logged.
// The wording, or its beginning, is for whoever reads or searches the code: Str(984, "Folders"). What is shown comes
// from the catalogue alone; tools/check-texts compares the two, and with --write fills the wording in.
[[nodiscard]] QString Str(int number);
[[nodiscard]] inline QString Str(int number, const char* /*wording*/)
{
    return Str(number);
}

// The number of a text that is looked up later, in a table or as an argument: TextId(984, "Folders").
[[nodiscard]] constexpr int TextId(int number, const char* /*wording*/ = nullptr)
{
    return number;
}

// Button texts have several parts on lines of their own: 0 the sentence, 1 the short name.
[[nodiscard]] QString StrPart(int number, int part);

class ResourceLibrary {
public:
    // Finds the language and reads the texts. Programs call it once before their first window; without it the
    // first Str() does it. False when the packed file is missing: the path tells which.
    static bool Load(const QString& program = {}, QString* missingFile = nullptr);

    [[nodiscard]] static bool Has(int number);
    [[nodiscard]] static int LanguageId();           // 1033: English
    [[nodiscard]] static QString MenuPath(int menu); // of the JSON file, in the user's language or else in English
};

} // namespace orv
