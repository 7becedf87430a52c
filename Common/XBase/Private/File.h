// File: bytes on disk, or in memory for temporary tables, and the locks on them.
//
// Every byte that the engine writes goes through here or a FileView, so that a test can end the writing at any point
// (WriteStop). Several threads may read and write one File: it has no position of its own.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <tuple>
#include <vector>

namespace xbase::Private {

// For tests: ends all writing of this process before its n-th write, as a kill or a full disk would.
struct WriteStop {
    enum Kind { Kill, FullDisk };
    static void After(int64_t writes, Kind kind);
    static bool Off();      // answers whether the stop was reached
    static int64_t Count(); // writes since After
};

class File {
public:
    enum class Access { Read, Write };

    // Null when there is no such file. Other failures are thrown.
    static std::shared_ptr<File> Open(const std::string& path, Access access);
    // The same File for everybody in this process who opens this file with this access. Not for files with locks.
    static std::shared_ptr<File> OpenCommon(const std::string& path, Access access);
    static std::shared_ptr<File> Create(const std::string& path); // replaces an old one
    // In memory up to 16 MB, then in a file without a name.
    static std::shared_ptr<File> Temporary(std::string folder);

    ~File();
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    // Answers how many bytes there were; the rest is filled with zeros.
    size_t Read(uint64_t offset, void* to, size_t length) const;
    // The same into several places of equal length.
    void ReadPieces(uint64_t offset, std::span<uint8_t* const> pieces, size_t pieceLength) const;
    void Write(uint64_t offset, const void* from, size_t length);
    [[nodiscard]] uint64_t Size() const;
    void Resize(uint64_t size);
    void Sync();
    // Whether this is still the file that the path leads to.
    [[nodiscard]] bool IsAt(const std::string& path) const;
    [[nodiscard]] bool IsLocal() const; // not in a folder that several machines share

    // The same for all Files that were opened on one file with one access. Nothing for a file in memory.
    using Identity = std::tuple<uint64_t, uint64_t, Access>;
    [[nodiscard]] std::optional<Identity> Identify() const;

    // For FileView. Null: not this file. The length may reach beyond its end. It keeps no lock of this File alive.
    [[nodiscard]] char* Map(size_t length) const;
    void CheckWriteStop(uint64_t offset, size_t length) const;

    // Locks of the open file, not of the process: two Files of one program exclude each other, too.
    enum class Lock { Shared, Exclusive };
    bool TryLock(Lock kind, uint64_t first, uint64_t count = 1);
    void Unlock(uint64_t first, uint64_t count = 1);
    [[nodiscard]] bool IsLocked(uint64_t byte) const; // by somebody else
    int Detach();                                     // gives the open descriptor, with its locks, to the caller

private:
    File() = default;

    int m_descriptor = -1;
    Access m_access = Access::Write;
    std::string m_path;
    std::string m_tempFolder;
    std::vector<char> m_memory; // while there is no descriptor
};

// Also end with WriteStop. False: there was no such file.
bool RenameFile(const std::string& from, const std::string& to);
bool RemoveFile(const std::string& path);
bool FileExists(const std::string& path);
// The path as it stands on disk: exactly, or else in another letter case (old catalogs come with CONFIG.DBF).
std::string NameOnDisk(const std::string& path);

} // namespace xbase::Private
