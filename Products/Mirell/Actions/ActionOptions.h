// ActionOptions: how an action saves the pictures that it has changed. Each action has its own, stored by its name.
#pragma once

#include <QByteArray>
#include <QKeySequence>
#include <QString>
#include <QStringList>

#include <map>

[[nodiscard]] QString GetActionsKeyPath(); // of the settings

struct ActionOptions {
    // The numbers are stored.
    enum class Output { OverSource = 0, BesideSource = 1, Folder = 2 };
    enum class IfThere { Ask = 0, Skip = 1, Replace = 2, Rename = 3 };
    static constexpr int AsInPicture = -1; // of the pixel format

    Output output = Output::BesideSource;
    IfThere ifThere = IfThere::Rename;
    QString folder;
    bool keepsDate = false, keepsMetadata = true, keepsCatalogData = true;

    uint32_t format; // a code; of the sources that can't be written in their own, and of files beside them
    int pixelFormat = AsInPicture;
    QByteArray encoderOptions; // of that format; empty: its usual ones
    bool convertsColours = false;
    QString profile; // the file's name

    ActionOptions();                                                    // JPEG
    [[nodiscard]] static ActionOptions Load(const QString& actionName); // the usual ones when it has none
    void Save(const QString& actionName) const;

    static void Rename(const QString& from, const QString& to);
    static void Remove(const QString& actionName);
    static void RemoveAllBut(const QStringList& actionNames);

    // That play it, in every window.
    [[nodiscard]] static std::map<QString, QKeySequence> LoadKeys();
    static bool SaveKeys(const QString& actionName, const QKeySequence& keys);
};
