// A list of uploaders, as somebody keeps it on the internet: modules that send pictures to a service.
#pragma once

#include <QByteArray>
#include <QString>
#include <QUrl>
#include <QVersionNumber>

#include <optional>
#include <vector>

struct UploaderPlugInInfo {
    QString name; // of the module's file
    QString displayName;
    QUrl download, help, info; // the first over TLS only
    QVersionNumber version;    // null: none is offered
    bool isAlwaysCurrent = false, isInfoOnly = false;
    QByteArray sha256; // of the file; empty: the list doesn't say

    QVersionNumber installed = {}; // null: it isn't

    [[nodiscard]] bool IsInstalledAndCurrent() const
    {
        return !installed.isNull() && (isAlwaysCurrent || (!version.isNull() && version == installed));
    }
    // It is listed as installed, an update among them, or as one to get; neither means that it isn't shown.
    [[nodiscard]] bool IsShownAsInstalled() const
    {
        return !isInfoOnly && !installed.isNull() && (isAlwaysCurrent || !version.isNull());
    }
    [[nodiscard]] bool IsShownAsAvailable() const
    {
        return isInfoOnly || (installed.isNull() && (isAlwaysCurrent || !version.isNull()));
    }
};

// Nothing for another kind of document, or one that was cut. Entries whose file couldn't be one of ours are left out.
[[nodiscard]] std::optional<std::vector<UploaderPlugInInfo>> ReadUploaderCatalog(const QByteArray& document);
