// The jobs of the transfer manager: one file that goes up or comes down.
#pragma once

#include "Products/Mirell/OnlineClient/BlockStateArray.h"
#include "Products/Mirell/OnlineClient/OnlineProblem.h"

#include <functional>
#include <stop_token>

enum class TransferState : int {
    None = -1,
    Failed = 0,
    Completed = 1,
    Waiting = 2,      // for its turn
    Active = 3,       // being prepared
    Transferring = 4, // its blocks are on their way
    Cancelled = 5,    // also when it was paused: `blocks` has what is done
};

enum class TransferError : int {
    None = 0,
    Cancelled = 1,
    NoConnection = 2, // the network state hears of it
    BlockFailed = 5,  // ten times
    NotStarted = 6,   // the callback or the service said no, or the file can't be used
    Refused = 7,      // by the service: its rules, or a full account
    RefusedOtherwise = 8,
};

struct TransferJob {
    // Whoever adds the job fills these.
    int jobId = 0;          // of its entry in the queue that people see
    QString localPath;      // what is sent; where the package comes. Never a file of the user: it is written in place
    QString onlinePath;     // of the program, see OnlineText.h
    BlockStateArray blocks; // done ones of an earlier attempt

    // The transfer manager fills these.
    uint64_t key = 0; // for cancelling; 0 = none
    TransferState state = TransferState::None;
    TransferError error = TransferError::None;
    OnlineProblem problem = OnlineProblem::None; // for DescribeOnlineProblem
    uint64_t fileSize = 0, bytesDone = 0;
    int elapsedSeconds = 0;
    QString queuedAt; // local time, fourteen digits
};

struct CUploadJob : TransferJob {
    // Called on a worker, without a lock: first with the state Active, to prepare what is sent (it may change
    // localPath, onlinePath and metadata, and take its time; at most two do at once; with the state Completed, nothing
    // is left to be sent). False: the job fails. Then once more, when the job has ended. It must be there, and may add
    // jobs.
    std::function<bool(CUploadJob&)> callback;
    QString modified; // time of the file: FormatFileTimeAsOnlineTime
    QString metadata; // a document for the service, may be empty

    // Answers of the service.
    uint32_t uploadId = 0;
    QString profile; // of the account after this upload
    int parentFolderId = -1;
};

struct CDownloadJob : TransferJob {
    std::function<bool(CDownloadJob&)> callback; // as for uploads
    QString packagePath;                         // on the service. Keep it with the blocks of a paused job
};
