// IEditSession: all that the View window knows of editing and developing, which happen in the same window.
#pragma once

struct CmdUI;

class IEditSession {
public:
    virtual ~IEditSession() = default;

    // Keys, menus and drops belong to the session then, and the window can't be left by them.
    [[nodiscard]] virtual bool IsEditing() const = 0;
    // Before another picture or another mode comes, and before the window closes. False: the person wants to stay.
    [[nodiscard]] virtual bool ConfirmLeaveItem() = 0;
    // It is asked first. True: it has run the command, or put it off until its tool is at rest.
    virtual bool OnCmdMsg(int id, CmdUI* ui) = 0;
};

// That of a window that only shows pictures.
class CNoEditSession final : public IEditSession {
public:
    [[nodiscard]] bool IsEditing() const override { return false; }
    [[nodiscard]] bool ConfirmLeaveItem() override { return true; }
    bool OnCmdMsg(int /*id*/, CmdUI* /*ui*/) override { return false; }
};
