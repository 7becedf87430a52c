// PlugIn: a module file (PlugIns/<name>.apl) as the program knows it, whether its code is loaded or not.
#pragma once

#include <QString>
#include <QStringList>

#include <atomic>
#include <cstdint>
#include <vector>

namespace orv {

enum class PlugInKind : uint32_t {
    Archive = 1,
    Camera = 2,
    Decoder = 4,
    Encoder = 8,
    Sharing = 16,
    Processing = 32,
    Filter = 64,
    MakerNotes = 128
};

// A file format that a module reads or writes.
struct PlugInFormat {
    uint32_t flags = 0;       // orv_format_flags
    uint32_t code = 0;        // four characters, the first in the lowest byte
    QString name;             // "JPEG"
    QString description;      // "Joint Photographic Experts Group"
    QStringList extensions;   // lower case, the usual one first
    int colour = -1;          // of the format's badge; -1 none
    uint32_t blobs = 0;       // bits 1 << orv_blob_kind: metadata that is read or written
    uint32_t nativeBlobs = 0; // ... and has a standard place in the format
};

class PlugIn {
public:
    PlugIn(QString path, PlugInKind kind)
        : m_path(std::move(path))
        , m_kind(kind)
    {
    }
    virtual ~PlugIn() = default;

    [[nodiscard]] const QString& GetPath() const { return m_path; }
    [[nodiscard]] QString GetFileName() const { return m_path.section(u'/', -1); }
    [[nodiscard]] bool IsFile(QLatin1String name) const
    {
        return GetFileName().compare(name, Qt::CaseInsensitive) == 0;
    }
    [[nodiscard]] PlugInKind GetKind() const { return m_kind; }
    [[nodiscard]] const QString& GetName() const { return m_name; } // "RAW Plug-in"
    [[nodiscard]] const std::vector<PlugInFormat>& GetFormats() const { return m_formats; }

    // -1 when the module doesn't have it.
    [[nodiscard]] int FindFormat(uint32_t code) const;

    // Refused modules failed on several files within a minute; they rest until the next start.
    [[nodiscard]] bool IsUsable() const { return m_enabled && !m_unusable; }
    void SetEnabled(bool enabled) { m_enabled = enabled; }
    void SetUnusable() { m_unusable = true; }

protected:
    friend class PlugInManager;

    QString m_path;
    PlugInKind m_kind;
    QString m_name;
    std::vector<PlugInFormat> m_formats;
    std::atomic<bool> m_enabled = true, m_unusable = false;
};

} // namespace orv
