// CFreeNames: other names for the files of one operation whose own are taken.
//
// Files that came as a pair stay one: "x.CR2" and "x.jpg" get the same number.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Platform/Files.h"

#include <QHash>

#include <functional>

class CFreeNames {
public:
    using IsThere = std::function<bool(const QString& path)>; // as a file, or soon as one of this operation
    explicit CFreeNames(IsThere isThere = &orv::FileExists);

    void AddFiles(const CDirRefTable& entries);            // that the operation will come to
    [[nodiscard]] bool HasFile(const QString& path) const; // of those

    // "photo (2).jpg", with a separator "photo_2.jpg"; of a copy "photo - copy.jpg", "photo - copy (2).jpg". No file
    // has the name, nor that of its sidecar, and `suits` agrees.
    enum class Kind { Numbered, Copy };
    using Suits = std::function<bool(const QString& path)>;
    [[nodiscard]] QString Make(const IDirEntry& entry, const QString& folder, const QString& name,
        Kind kind = Kind::Numbered, QChar separator = {}, const Suits& suits = {});

    // What goes with the name that its partner got; empty when that kept its own.
    [[nodiscard]] QString FindOfPartner(const IDirEntry& entry) const;

    // Its name or that of its sidecar.
    [[nodiscard]] bool IsTaken(const IDirEntry& entry, const QString& path) const;

private:
    IsThere m_isThere;
    QMultiHash<QString, QString> m_extensions; // with their dots, by the path without them
    QHash<QString, QString> m_given;           // new names without extensions, by the same
};
