// A drive whose cable can be pulled out. Until the system notices, names and sizes are still there and files open, but
// nothing of them can be read.
#pragma once

#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"

#include <QFile>

#include <fcntl.h>

#include <atomic>

// The pictures of a folder seem to lie on it.
class LooseCable final : public orv::IContainedFiles {
public:
    static LooseCable& Get()
    {
        static LooseCable cable;
        static const bool isAdded = (orv::AddContainedFiles(cable), true);
        static_cast<void>(isAdded);
        return cable;
    }
    // Answers where the drive is: the path of an empty file beside them.
    QString Mount(const QString& pictures)
    {
        m_pictures = pictures;
        m_drive = pictures + QStringLiteral(".drive");
        QFile(m_drive).open(QFile::WriteOnly);
        return m_drive;
    }
    std::atomic<bool> isPlugged = true;

private:
    [[nodiscard]] QString Real(const QString& path) const { return m_pictures + path.mid(m_drive.size()); }

    bool Has(const QString& path) override { return !m_drive.isEmpty() && path.startsWith(m_drive + u'/'); }
    orv::Result<orv::FileInfo> GetInfo(const QString& path) override { return orv::GetFileInfo(Real(path)); }
    orv::Result<std::vector<Child>> List(const QString& /*path*/) override { return {}; }
    orv::Result<std::unique_ptr<QFile>> Open(const QString& path) override
    {
        auto file = std::make_unique<QFile>();
        const int descriptor = open(orv::ToFileBytes(Real(path)).c_str(), isPlugged ? O_RDONLY : O_WRONLY);
        file->open(descriptor, QFile::ReadOnly, QFile::AutoCloseHandle);
        return file;
    }

    QString m_drive, m_pictures;
};
