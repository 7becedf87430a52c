#include "Products/Mirell/Batch/Pipeline/CBatchQuestions.h"

#include "Common/Utils/ResourceLibrary.h"

bool CBatchQuestions::Agrees(int textId, int actionId, const QString& path, int refusalId)
{
    const std::lock_guard lock(m_lock);
    if (const auto known = m_forAll.find(textId); known != m_forAll.end())
        return known->second;
    const BatchAnswer answer = m_host.Ask(path,
        {.text = orv::Str(textId),
            .action = orv::Str(actionId),
            .refusal = refusalId ? orv::Str(refusalId) : QString(),
            .isForOneOfMany = m_isForOneOfMany});
    const bool agrees = answer == BatchAnswer::Yes || answer == BatchAnswer::YesToAll;
    if (answer == BatchAnswer::YesToAll || answer == BatchAnswer::NoToAll)
        m_forAll[textId] = agrees;
    return agrees;
}

OverWriteMode CBatchQuestions::AskAboutExisting(const QString& path)
{
    {
        const std::lock_guard lock(m_lock);
        if (m_existingForAll)
            return *m_existingForAll;
        if (const auto answer = m_host.AskAboutExisting(path)) {
            if (answer->isForAll)
                m_existingForAll = answer->mode;
            return answer->mode;
        }
    }
    return Agrees(orv::TextId(32928, "This file already exists."), orv::TextId(122052, "Replace"), path) ? OWM_REPLACE
                                                                                                         : OWM_SKIP;
}

std::optional<bool> CBatchQuestions::GetAnswerForAll(int textId) const
{
    const std::lock_guard lock(m_lock);
    const auto known = m_forAll.find(textId);
    return known == m_forAll.end() ? std::nullopt : std::optional(known->second);
}
