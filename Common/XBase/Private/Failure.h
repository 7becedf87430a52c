// How calls end inside the engine when they can't go on.
//
// Whatever fails below, at any depth of a tree or an expression, the whole call of the public class fails and the
// change under way is taken back. So these are thrown, and Table::Answer turns them into the call's status; they
// never leave the library.
#pragma once

#include <string>
#include <utility>

namespace xbase::Private {

struct Failure {
    int status;       // one of Status.h
    std::string what; // what was tried, for the log
    int systemError = 0;

    Failure(int failedStatus, std::string tried, int error = 0)
        : status(failedStatus)
        , what(std::move(tried))
        , systemError(error)
    {
    }
};

// Somebody changed the table while it was read; the call starts over.
struct TableMoved { };

} // namespace xbase::Private
