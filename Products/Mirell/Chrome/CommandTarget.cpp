#include "Products/Mirell/Chrome/CommandTarget.h"

namespace {
std::vector<int> s_takenTwice;
}

bool CommandTarget::OnCmdMsg(int id, CmdUI* ui)
{
    auto entry = m_commands.upper_bound(id);
    if (entry == m_commands.begin() || id > (--entry)->second.last)
        return false;
    if (!ui)
        entry->second.run(id);
    else if (entry->second.update)
        entry->second.update(*ui);
    return true;
}

const std::vector<int>& CommandTarget::GetTakenTwice()
{
    return s_takenTwice;
}

void CommandTarget::On(int first, int last, std::function<void(int)> run, Update update)
{
    if (auto before = m_commands.upper_bound(last); before != m_commands.begin() && (--before)->second.last >= first) {
        s_takenTwice.push_back(std::max(first, before->first));
        qCritical("command %d is taken twice", s_takenTwice.back());
        return;
    }
    m_commands[first] = {last, std::move(run), std::move(update)};
}

void CommandTarget::On(int id, std::function<void()> run, Update update)
{
    On(
        id, id, [run = std::move(run)](int) { run(); }, std::move(update));
}

void CommandTarget::OnToggle(int id, const std::function<bool()>& isOn, std::function<void(bool)> set, Update more)
{
    On(
        id, [isOn, set = std::move(set)] { set(!isOn()); },
        [isOn, more = std::move(more)](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = isOn();
            if (more)
                more(ui);
        });
}

void CommandTarget::Include(CommandTarget& other)
{
    for (const auto& [first, entry] : other.m_commands)
        On(
            first, entry.last, [&other](int id) { other.OnCmdMsg(id, nullptr); },
            [&other](CmdUI& ui) { other.OnCmdMsg(ui.id, &ui); });
}
