// IBatchHost: whoever waits for a batch run: shows how far it is, answers its questions, and may cancel it.
//
// Called by the run's threads, a question by one at a time. RunBatchWithProgress (Dialogs) has the usual one.
#pragma once

#include <QString>

enum class BatchAnswer { Yes, YesToAll, No, NoToAll };

class IBatchHost {
public:
    virtual void OnProgress(int /*done*/, int /*total*/, const QString& /*path*/) { }          // whole pictures
    virtual void OnStep(const QString& /*path*/, const QString& /*step*/, double /*part*/) { } // of one: 0 to 1
    [[nodiscard]] virtual bool IsCancelled() const { return false; }
    // `what`: the file that it is about; `question`: "This file already exists. Replace it?"
    [[nodiscard]] virtual BatchAnswer Ask(const QString& /*what*/, const QString& /*question*/)
    {
        return BatchAnswer::NoToAll;
    }

protected:
    ~IBatchHost() = default;
};
