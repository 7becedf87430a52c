// COptionsWatch: calls back whenever the settings of a window were changed.
//
//     COptionsWatch m_optionsWatch{m_browser, [this] { ApplyOptions(); }};
#pragma once

#include "Products/Mirell/Shell/IBrowser.h"

class COptionsWatch final : private orv::Observer {
public:
    COptionsWatch(IBrowser& browser, std::function<void()> changed)
        : m_browser(browser)
        , m_changed(std::move(changed))
    {
        m_browser.Attach(this);
    }
    ~COptionsWatch() { m_browser.Detach(this); }
    COptionsWatch(const COptionsWatch&) = delete;
    COptionsWatch& operator=(const COptionsWatch&) = delete;

private:
    void Update(orv::Observable* /*subject*/, const orv::UpdateType* notification) override
    {
        if (notification && notification->code == orv::Notification::OptionsUpdated)
            m_changed();
    }

    IBrowser& m_browser;
    std::function<void()> m_changed;
};
