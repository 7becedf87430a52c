// CProvedCopies: fills a new folder with copies of which it is known that the disk gives them back.
//
//     CProvedCopies copies(folder);
//     copies.Copy(source, place, done) ...         as many as there are
//     for (const QString& place : copies.Prove(done)) ...        these aren't what they should be
//
// Each file is hashed while it is copied. Later the system is made to forget it, and it is read back. That goes on
// beside the copying, so the callbacks come from several threads.
#pragma once

#include "Common/Archives/Checksums.h"
#include "Common/Platform/Files.h"

#include <QStringList>

#include <atomic>
#include <future>
#include <memory>
#include <vector>

class QFile;

class CProvedCopies {
public:
    explicit CProvedCopies(QString folder);
    ~CProvedCopies();
    CProvedCopies(const CProvedCopies&) = delete;
    CProvedCopies& operator=(const CProvedCopies&) = delete;

    orv::Result<> Begin(); // makes the folder, which must be new
    // Not any more when the drive was taken away; another folder may be seen in its place then.
    [[nodiscard]] bool IsThere() const;
    // With its date, rights and attributes. The place is a path below the folder; EEXIST when it is taken.
    orv::Result<> Copy(const QString& source, const QString& place, const orv::BytesDone& done = {});
    orv::Result<> Write(const QString& place, QByteArrayView bytes); // a small file
    // One that somebody else has just written there.
    orv::Result<> Add(const QString& place, const orv::BytesDone& done = {});
    void Remove(const QString& place);

    // Waits until all copies are on the disk and read back. Answers those that differ; they are removed.
    [[nodiscard]] QStringList Prove(const orv::BytesDone& done = {});
    [[nodiscard]] const orv::ChecksumList& GetChecksums() const { return m_sums; }

    void Keep();    // they are complete: what would undo them goes away
    void Discard(); // removes what was made here, and nothing else

    // The same for a program that was killed. False: the folder isn't an unfinished one, or is being filled now.
    static bool DiscardUnfinished(const QString& folder);

private:
    struct Copied {
        QString place;
        QByteArray sum;
        uint64_t size = 0;
    };
    orv::Result<> Note(const QString& place);
    void StartProof(const orv::BytesDone& done);
    void EndProof();

    const QString m_folder;
    std::unique_ptr<QFile> m_journal; // every place before it is made, each followed by a zero byte
    orv::FileInfo m_journalInfo;
    orv::ChecksumList m_sums;
    std::vector<Copied> m_unproved;
    uint64_t m_unprovedBytes = 0;
    std::future<QStringList> m_proof;
    QStringList m_bad;
    std::atomic<bool> m_isStopped = false;
};
