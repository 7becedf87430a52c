// How pictures are taken from one card or drive, as older catalogs keep it for each of them.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

struct AcquireSyncSettings {
    enum class Destination { AskEachTime, PicturesByDate, Chosen };
    enum class Deletion { AskEachTime, All, ByRules };
    enum class Rule { KeepPercentFree, KeepRoomFor, OlderThan };
    enum class Unit { Days, Weeks, Months, Years };

    bool renames = false; // by the template
    bool turnsUpright = false;
    bool namingOption = false;
    bool letsChoose = false; // else all new pictures are taken
    Destination destination = Destination::AskEachTime;
    Deletion deletion = Deletion::AskEachTime;
    int deletionChoice = 0; // never, after each time, or by the rule
    Rule rule = Rule::KeepPercentFree;
    Unit unit = Unit::Days;
    int subfolder = 0; // none, or by date
    int percent = 0, pictures = 0, age = 0;
    QString nameTemplate, folder;
    QString lastSubfolder;

    // What is used where nothing was set, or another system's folder, which began with a letter.
    [[nodiscard]] QString GetFolder() const;
    [[nodiscard]] QString GetNameTemplate() const;

    static constexpr int BlockSize = 1676, MostLetters = 255;
    [[nodiscard]] QByteArray ToBlock() const;
    [[nodiscard]] static std::optional<AcquireSyncSettings> FromBlock(const QByteArray& bytes);
};
