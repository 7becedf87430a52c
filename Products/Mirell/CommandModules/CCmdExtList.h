// CCmdExtList: the commands that plug-in modules add to the windows.
//
// A module is loaded when somebody asks for the list and there is one of this kind; then it stays. Each command has a
// number under which menus and tool bars know it. User-interface thread only.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Codecs/orv_sharing.h"

#include <functional>
#include <mutex>

class IBrowser;

struct CommandModule {
    QString fileName, name;
    const orv_sharing* table = nullptr;
    std::mutex lock; // held during a call into it
};

// The menu that a command stands in. The numbers are those of the modules' interface.
enum class CommandMenu { None = 0, Tools = 1, Edit = 2, Print = 4, Acquire = 5, Send = 6 };

struct CCmdExtInfo {
    std::shared_ptr<CommandModule> module;
    uint32_t index = 0; // in the module's table
    int commandId = 0;
    CommandMenu menu = CommandMenu::None;

    [[nodiscard]] const orv_command& Command() const { return module->table->commands[index]; }
    [[nodiscard]] bool IsOfferedFor(const CDirRefTable& items) const;

    // Runs on a worker of the window, with its progress in the status bar. A failure is told; `then` gets what the
    // module did: orv_invoke_flags.
    void Invoke(IBrowser& browser, const CDirRefTable& items, std::function<void(uint32_t)> then = {}) const;
};

class CCmdExtList {
public:
    static constexpr int FirstId = 2548, LastId = 2600;

    void Build();                      // from the modules that the program has
    void Build(const QString& folder); // or from those in this one

    [[nodiscard]] const std::vector<CCmdExtInfo>& GetAll() const { return m_commands; }
    [[nodiscard]] const CCmdExtInfo* FindCmdExt(int commandId) const; // null: there is none
    // Names of files, without regard to case.
    [[nodiscard]] bool IsCmdExtListed(const QString& fileName, uint32_t index) const;
    bool InvokeByFileName(const QString& fileName, IBrowser& browser, const CDirRefTable& items) const; // its first one

private:
    [[nodiscard]] const CCmdExtInfo* Find(const QString& fileName, uint32_t index) const;

    std::vector<CCmdExtInfo> m_commands;
};
