// CFileReplacement: replaces a file whole or not at all.
//
// Everything that writes a file of the user goes this way: a killed program or a full disk leaves the old file.
//
//     CFileReplacement file(path);
//     if (auto done = file.Open(); !done) return done;
//     file.Write(bytes) ...                       every write is checked
//     return file.Commit();                       without it the original stays as it was
#pragma once

#include "Common/Base/Result.h"
#include "Common/Base/Values.h"
#include "Common/Platform/Files.h"

#include <QByteArrayView>
#include <QFile>
#include <QString>

#include <functional>
#include <memory>

namespace orv {

class CFileReplacement {
public:
    // What a name means that is a symbolic link. Follow: the file that it leads to is changed. Replace: a new file
    // takes the name, as copies and exports do; what the link led to stays as it is.
    enum class Links { Follow, Replace };
    explicit CFileReplacement(const QString& path, Links links = Links::Follow);
    ~CFileReplacement(); // without Commit(): removes the temporary file, the original is untouched
    CFileReplacement(const CFileReplacement&) = delete;
    CFileReplacement& operator=(const CFileReplacement&) = delete;

    // Waits while another thread of this program replaces the same file. The target may be missing; its
    // folder must be there.
    Result<> Open();

    Result<> Write(QByteArrayView bytes); // behind what was written last
    Result<> WriteAt(uint64_t position, QByteArrayView bytes);

    // For libraries that write by themselves: through a device, a descriptor or a name.
    [[nodiscard]] QFile& Device() { return *m_file; }
    [[nodiscard]] int Descriptor() const { return m_file->handle(); }
    [[nodiscard]] std::string TemporaryPath() const { return m_temporary; }

    // What Commit() carries over from the original beside permissions and attributes.
    void KeepTimes() { m_keepTimes = true; }
    void SetModifiedTime(FileTime time) { m_modified = time; }
    void TakePropertiesFrom(const QString& path); // of another file, times included: for copies. Before Open()

    // For many files at a time: Commit doesn't wait for the disk. The caller does, before he relies on any.
    void SyncLater() { m_syncs = false; }

    // Called when the new file is safe on disk and before it takes the original's place: the last moment for a
    // copy of the original. A failure ends the replacement.
    void BeforeRename(std::function<Result<>()> step) { m_beforeRename = std::move(step); }

    // Fails with ESTALE when somebody else changed the original since Open(). IfThere::Fail never overwrites:
    // EEXIST when the name is taken, since whenever and be it by a link.
    Result<> Commit(IfThere ifThere = IfThere::Replace);

    // For listings and watchers: such a file is nobody's yet.
    [[nodiscard]] static bool IsTemporaryName(std::string_view name);

private:
    struct Original;

    Result<> WriteOut(const QByteArrayView& bytes, int64_t position);
    Result<> CreateTemporary(const std::string& folder);
    void CopyProperties();
    void Drop();

    QString m_path;
    Links m_links;
    std::string m_target; // bytes, links followed as far as asked
    std::string m_temporary;
    std::string m_propertiesFrom; // empty: the original
    std::unique_ptr<QFile> m_file;
    std::unique_ptr<Original> m_original; // as Open() found it
    std::function<Result<>()> m_beforeRename;
    FileTime m_modified = FileTime::None;
    bool m_keepTimes = false;
    bool m_syncs = true;
    bool m_failed = false; // a write that failed once spoils the file, whatever the caller does next
};

// A small file in one call.
Result<> ReplaceFile(const QString& path, QByteArrayView bytes);

} // namespace orv
