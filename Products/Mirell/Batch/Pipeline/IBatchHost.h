// IBatchHost: whoever waits for a batch run: shows how far it is, answers its questions, and may cancel it.
//
// Called by the run's threads, a question by one at a time. RunBatchWithProgress (Dialogs) has the usual one.
#pragma once

#include "Products/Mirell/Batch/Pipeline/BatchFolder.h"

#include <QString>

#include <optional>

enum class BatchAnswer { Yes, YesToAll, No, NoToAll };

struct ExistingFileAnswer {
    OverWriteMode mode = OWM_SKIP;
    bool isForAll = false;
};

struct BatchQuestion {
    QString text;               // "This file already exists. Replace it?"
    QString action;             // names the button that agrees: "Replace"
    QString refusal = {};       // names the other one; without: "Skip"
    bool isForOneOfMany = true; // else there is nothing that an answer for all could mean
};

class IBatchHost {
public:
    virtual void OnProgress(int /*done*/, int /*total*/, const QString& /*path*/) { }          // whole pictures
    virtual void OnStep(const QString& /*path*/, const QString& /*step*/, double /*part*/) { } // of one: 0 to 1
    virtual void OnNoted() { } // when the session ends now, the next start sees to the rest
    [[nodiscard]] virtual bool IsCancelled() const { return false; }
    // `what`: the file that it is about
    [[nodiscard]] virtual BatchAnswer Ask(const QString& /*what*/, const BatchQuestion& /*question*/)
    {
        return BatchAnswer::NoToAll;
    }
    // For hosts whose window offers a new name too. Nothing: Ask has to do.
    [[nodiscard]] virtual std::optional<ExistingFileAnswer> AskAboutExisting(const QString& /*path*/) { return {}; }

protected:
    ~IBatchHost() = default;
};
