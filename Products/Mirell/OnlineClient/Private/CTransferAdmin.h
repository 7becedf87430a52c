// CTransferAdmin: moves one file, several blocks at a time, each over a connection of its own.
//
// It lives on the worker that calls Run. A block that fails is tried again, ten times; then the whole transfer fails,
// and what was done stays noted in the job.
#pragma once

#include "Products/Mirell/OnlineClient/Private/CBlockArrayFile.h"
#include "Products/Mirell/OnlineClient/Private/COnlineStorageAccessProtocol.h"
#include "Products/Mirell/OnlineClient/Private/CSocketConnection.h"
#include "Products/Mirell/OnlineClient/Private/TransferPayload.h"

struct TransferEnd {
    TransferState state = TransferState::Failed;
    TransferError error = TransferError::None;
    OnlineProblem problem = OnlineProblem::None;
};

class CTransferAdmin {
public:
    struct Surroundings {
        const OnlineService& service;
        CConnectionPool& connections;
        COLMSession session;
        std::stop_token stop; // of the job
        std::stop_token lost; // the connection: nobody answers
        // Changes the job's record, which others look at.
        std::function<void(const std::function<void(TransferJob&)>&)> update;
        std::function<void(uint64_t bytes)> count;
        std::function<void()> onSilence; // see HttpRequest
    };

    virtual ~CTransferAdmin() = default;
    TransferEnd Run();

protected:
    explicit CTransferAdmin(Surroundings surroundings);

    virtual bool Begin(CSocketConnection& connection) = 0; // the file is open afterwards
    virtual bool MoveBlock(CSocketConnection& connection, size_t block) = 0;
    virtual bool Finish(CSocketConnection& connection) = 0; // when all blocks side by side are done
    virtual void CleanUp(CSocketConnection& /*connection*/) { }

    // Takes the payload of an answer. False: it wasn't the right one, so the request goes again, unless Fail was
    // called.
    using Take = std::function<bool(const TransferPayload& answer)>;
    bool Exchange(CSocketConnection& connection, const TransferPayload& request, const Take& take);
    bool Fail(TransferError error, OnlineProblem problem); // the first one counts. Always false
    bool FailLocally(const orv::Error& error);
    void NoteBegin(); // that the blocks flow now
    void NoteDone(size_t block);

    [[nodiscard]] COnlineStorageAccessProtocol::BlockPlan GetPlan() const
    {
        return {m_file.Length(), m_file.BlockCount()};
    }

    const Surroundings m_surroundings;
    const CSocketHttpEndpoint m_endpoint;
    CBlockArrayFile m_file;
    size_t m_sideBySide = 0; // blocks that may go in any order: the first ones
    int m_workers = 1;
    std::atomic<bool> m_isFinishing = false; // all is sent: who leaves now may have to send it once more
    std::stop_source m_stop;                 // of all workers

private:
    void MoveBlocks(CSocketConnection& connection);

    std::chrono::steady_clock::time_point m_begin;
    std::mutex m_lock; // guards what follows
    std::optional<TransferEnd> m_failure;
};

class CUploadAdmin final : public CTransferAdmin {
public:
    CUploadAdmin(Surroundings surroundings, CUploadJob job);

private:
    bool Begin(CSocketConnection& connection) override;
    bool MoveBlock(CSocketConnection& connection, size_t block) override;
    bool Finish(CSocketConnection& connection) override;

    CUploadJob m_job; // as it was prepared
    std::atomic<bool> m_isComplete = false;
};

class CDownloadAdmin final : public CTransferAdmin {
public:
    CDownloadAdmin(Surroundings surroundings, CDownloadJob job);

private:
    bool Begin(CSocketConnection& connection) override;
    bool MoveBlock(CSocketConnection& connection, size_t block) override;
    bool Finish(CSocketConnection& connection) override;
    void CleanUp(CSocketConnection& connection) override;

    CDownloadJob m_job;
    bool m_hasPackage = false;
};
