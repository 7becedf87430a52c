// CPackageManifest: what a package from the online storage says of itself.
#pragma once

#include "Common/Base/Values.h"

#include <QStringList>

#include <optional>

struct CPackageManifest {
    QString originalFileName;
    orv::FileTime modified{};
    bool isDeveloped = false, isEdited = false;
    QStringList members;
};

// Nothing for another kind of document, or a newer one.
[[nodiscard]] std::optional<CPackageManifest> ReadPackageManifest(const QByteArray& document);
