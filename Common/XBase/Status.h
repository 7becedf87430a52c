// The answers of the table engine. Zero and above tell how a call ended; what is negative is an error, which
// also stays in Code4::errorCode and reaches Code4::errorHook.
#pragma once

namespace xbase {

enum Status : int {
    Done = 0,     // also: the exact key was found
    AfterKey = 2, // the key is missing; the row after it is loaded
    EndOfFile = 3,
    BeginOfFile = 4,
    DuplicateKey = 20, // a unique tag has this key already; nothing was stored
    NotLocked = 50,    // somebody else holds the lock
    NotOpened = 70,    // somebody has the table to himself, or the file exists and may not be replaced
    NoTag = 80,        // the table has no tag to seek in

    LockRequired = -50,
    FileFailed = -60, // opening, reading or writing; the hook gets the system's reason
    FileMissing = -64,
    ReadOnlyTable = -120,
    NotADataFile = -200,
    ForeignVariant = -201, // compressed or encrypted by another program
    RecordTooLong = -230,
    IndexDamaged = -310, // missing, or without a readable list of tags
    UnknownTag = -330,
    MemoDamaged = -410,
    BadExpression = -430,
    RelationNotReady = -710,
    NoRecord = -910, // no current record
    ArgumentMissing = -935,
};

} // namespace xbase
