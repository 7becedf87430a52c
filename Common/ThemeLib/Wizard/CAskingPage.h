// CAskingPage: a page whose wizard answers for it.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"

#include <functional>

class CAskingPage final : public CMirellPropertyPage {
public:
    struct Answers {
        std::function<bool()> isWanted = {}, isComplete = {};
        std::function<void()> onShown = {};
        std::function<bool()> onNext = {};
        bool isLast = false; // everything is done: no way back, and nothing to cancel
    };
    CAskingPage(const QString& step, Answers answers)
        : CMirellPropertyPage(step)
        , m_answers(std::move(answers))
    {
    }

    [[nodiscard]] bool IsWanted() const override { return !m_answers.isWanted || m_answers.isWanted(); }
    [[nodiscard]] bool IsComplete() const override { return !m_answers.isComplete || m_answers.isComplete(); }
    [[nodiscard]] bool CanGoBack() const override { return !m_answers.isLast; }
    [[nodiscard]] bool CanCancel() const override { return !m_answers.isLast; }
    void OnSetActive() override
    {
        if (m_answers.onShown)
            m_answers.onShown();
    }
    bool OnWizardNext() override { return !m_answers.onNext || m_answers.onNext(); }

private:
    const Answers m_answers;
};
