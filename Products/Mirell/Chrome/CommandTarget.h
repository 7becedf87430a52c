// CommandTarget: whatever takes commands by number - frames, panes, controllers.
//
//     On(2037, [this] { SelectAll(); }, [this](CmdUI& ui) { ui.enabled = HasItems(); });
//     On(34000, 34999, [this](int id) { LoadWorkspace(NameOf(id)); });
//
// A frame asks its panes too: it overrides OnCmdMsg and asks the active one first.
#pragma once

#include <QString>

#include <functional>
#include <map>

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
    virtual bool OnCmdMsg(int id, CmdUI* ui)
    {
        auto entry = m_commands.upper_bound(id);
        if (entry == m_commands.begin() || id > (--entry)->second.last)
            return false;
        if (ui) {
            if (entry->second.update)
                entry->second.update(*ui);
        } else {
            entry->second.run(id);
        }
        return true;
    }

protected:
    using Update = std::function<void(CmdUI&)>;

    // Ranges must not overlap.
    void On(int first, int last, std::function<void(int)> run, Update update = {})
    {
        m_commands[first] = {last, std::move(run), std::move(update)};
    }
    void On(int id, std::function<void()> run, Update update = {})
    {
        On(
            id, id, [run = std::move(run)](int) { run(); }, std::move(update));
    }

private:
    struct Entry {
        int last;
        std::function<void(int)> run;
        Update update;
    };
    std::map<int, Entry> m_commands; // by the first number of the range
};
