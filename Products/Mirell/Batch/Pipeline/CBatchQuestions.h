// CBatchQuestions: asks the same question for each file until the person has answered it for all.
#pragma once

#include "Products/Mirell/Batch/Pipeline/IBatchHost.h"

#include <atomic>
#include <map>
#include <mutex>
#include <optional>

class CBatchQuestions {
public:
    explicit CBatchQuestions(IBatchHost& host)
        : m_host(host)
    {
    }

    void SetForOneOfMany(bool isForOneOfMany) { m_isForOneOfMany = isForOneOfMany; }

    // Any thread. `textId` is both the question and what the answer is remembered by; the others name its buttons.
    [[nodiscard]] bool Agrees(int textId, int actionId, const QString& path, int refusalId = 0);
    [[nodiscard]] OverWriteMode AskAboutExisting(const QString& path);
    [[nodiscard]] std::optional<bool> GetAnswerForAll(int textId) const; // nothing: it is still asked

private:
    IBatchHost& m_host;
    std::atomic<bool> m_isForOneOfMany = true;
    mutable std::mutex m_lock; // guards the answers; held while one thread asks, so that the others wait
    std::map<int, bool> m_forAll;
    std::optional<OverWriteMode> m_existingForAll;
};
