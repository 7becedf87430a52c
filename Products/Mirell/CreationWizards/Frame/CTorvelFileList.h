// CTorvelFileList: the pictures that something is made of: those that were selected in the window, then whatever the
// person adds, removes and puts in order. Each is there once.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/SelectItems/CChosenItems.h"

class CTorvelFileList : public CChosenItems {
    Q_OBJECT

public:
    enum class Folders { LeftOut, Entered }; // of the selection
    explicit CTorvelFileList(IBrowser& browser, Folders folders = Folders::LeftOut);
    ~CTorvelFileList() override;

    void Replace(const CDirRefTable& pictures); // all that are there

private:
    void AddFromDialog();

    IBrowser& m_browser;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // reads folders; last: it ends first
};
