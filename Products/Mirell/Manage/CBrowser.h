// CBrowser: the window of the Manage mode.
#pragma once

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"

class CBrowser
    : public CModeFrameWnd
    , public IBrowser {
public:
    using CModeFrameWnd::CModeFrameWnd;

    CModeFrameWnd* GetFrameWnd() override { return this; }
    orv::COptions* GetOptions() override { return CModeFrameWnd::GetOptions(); }

private:
    void CreateFrame() override { }
};
