// CLazyPane: a docking pane whose content is made by a function when it is first seen.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

#include <functional>

class CLazyPane : public CMirellDockingControlBar {
public:
    CLazyPane(int id, QWidget* frame, std::function<QWidget*()> makeContent)
        : CMirellDockingControlBar(id, frame)
        , m_makeContent(std::move(makeContent))
    {
    }

private:
    void OnFirstShow() override { setWidget(m_makeContent()); }

    const std::function<QWidget*()> m_makeContent;
};
