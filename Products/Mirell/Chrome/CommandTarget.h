// CommandTarget: whatever takes commands - frames, panes, controllers.
//
//     On(Cmd::SelectAll, [this] { SelectAll(); }, [this](CmdUI& ui) { ui.enabled = HasItems(); });
//     On(Cmd::RateNone, Cmd::Rate5, [this](int id) { Rate(id - Cmd::RateNone); });
//
// A frame includes the targets that stand beside it. Those that come first for a while, like the pane that has the
// keyboard, it asks in its own OnCmdMsg.
#pragma once

#include <QString>

#include <functional>
#include <map>
#include <vector>

// What a menu or tool bar shows of a command. Update handlers change what differs from this.
struct CmdUI {
    int id;
    bool isShown = true, enabled = true;
    bool checkable = false, checked = false;
    QString text = {}; // empty: the command's own
};

class CommandTarget {
public:
    virtual ~CommandTarget() = default;

    // Runs the command or, with `ui` given, only tells its state. False: not mine, ask the next one.
    virtual bool OnCmdMsg(int id, CmdUI* ui);

    // Those that some target of this program was told to take a second time; the first one keeps them. Tests look here.
    [[nodiscard]] static const std::vector<int>& GetTakenTwice();

protected:
    using Update = std::function<void(CmdUI&)>;

    void On(int first, int last, std::function<void(int)> run, Update update = {});
    void On(int id, std::function<void()> run, Update update = {});
    void GiveUp(int id) { m_commands.erase(id); } // to take it in another way
    void OnToggle(int id, const std::function<bool()>& isOn, std::function<void(bool)> set, Update more = {});
    // Takes what the other one has taken so far, by asking that one. It must stay as long as commands come.
    void Include(CommandTarget& other);

private:
    struct Entry {
        int last;
        std::function<void(int)> run;
        Update update;
    };
    std::map<int, Entry> m_commands; // by the first number of the range
};
