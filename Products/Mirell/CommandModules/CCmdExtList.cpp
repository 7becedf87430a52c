#include "Products/Mirell/CommandModules/CCmdExtList.h"

#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/ModuleTables.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/CommandModules/CModuleServices.h"
#include "Products/Mirell/CommandModules/ModuleItems.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QPointer>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// Modules whose first command had its number before there was a range for all others.
constexpr struct {
    QLatin1String file;
    int commandId;
} s_known[] = {
    {"CX_Archive.apl"_L1, 2070},
    {"CX_Email.apl"_L1, 2071},
    {"CX_Bravik.apl"_L1, 2072},
    {"CX_Ftpuploader.apl"_L1, 21803},
    {"CX_BravikMobile.apl"_L1, 2066},
    {"CX_Fendock.apl"_L1, 2074},
    {"CX_Flickr.apl"_L1, 22653},
    {"CX_SmugMug.apl"_L1, 22654},
    {"CX_Zenfolio.apl"_L1, 22655},
};

CommandMenu MenuOf(uint32_t flags)
{
    if (flags & ORV_C_SEND)
        return CommandMenu::Send;
    if (flags & ORV_C_TOOL || !(flags & ~ORV_C_NEEDS_NO_FILES))
        return CommandMenu::Tools;
    if (flags & (ORV_C_ACQUIRE | ORV_C_SCAN))
        return CommandMenu::Acquire;
    if (flags & ORV_C_EDIT)
        return CommandMenu::Edit;
    if (flags & ORV_C_PRINT)
        return CommandMenu::Print;
    return flags & ORV_C_OTHER_TOOL ? CommandMenu::Tools : CommandMenu::None;
}

std::shared_ptr<CommandModule> LoadModule(const QString& path, const orv::PlugInModule& found)
{
    static std::map<QString, std::shared_ptr<CommandModule>> s_loaded;
    std::shared_ptr<CommandModule>& module = s_loaded[path];
    if (module)
        return module;
    module = std::make_shared<CommandModule>();
    module->fileName = found.fileName;
    module->name = found.description.name;
    module->table = static_cast<const orv_sharing*>(LoadModuleTable(found, ORV_SHARING));
    if (module->table && module->table->size < sizeof(orv_sharing))
        module->table = nullptr; // of another version
    return module;
}

int TextOfError(int result)
{
    switch (result) {
    case ORV_E_STATE:
        return orv::TextId(6744, "The picture isn't open.");
    case ORV_E_ARGUMENT:
        return orv::TextId(6745, "The picture can't be opened this way.");
    case ORV_E_MISSING:
        return orv::TextId(6746, "This format doesn't support that.");
    case ORV_E_SPACE:
    case ORV_E_IO:
        return orv::TextId(6747, "The file can't be written.");
    default:
        return orv::TextId(268101, "The plug-in couldn't finish its work.");
    }
}

} // namespace

bool CCmdExtInfo::IsOfferedFor(const CDirRefTable& items) const
{
    return !items.IsEmpty() || Command().flags & ORV_C_NEEDS_NO_FILES;
}

void CCmdExtInfo::Invoke(IBrowser& browser, const CDirRefTable& items, std::function<void(uint32_t)> then) const
{
    CModeFrameWnd& frame = *browser.GetFrameWnd();
    const auto stop = std::make_shared<std::stop_source>();
    QPointer progress = new CMirellStatusBarAnimation(frame.StatusBar(), [stop] { stop->request_stop(); });
    const QString name = QString::fromUtf8(Command().name).remove(u'&').remove(u"…"_s);
    progress->AskBeforeClosing(name);
    progress->SetProgress(name);

    auto services = std::make_shared<CModuleServices>(browser, frame.Port(), stop);
    services->OnStep = [port = frame.Port(), progress, name](int done, int total) {
        port.Post([=] {
            if (progress)
                progress->SetProgress(name, done, total);
        });
    };
    frame.Workers().Start(u"Plug-in command"_s,
        [module = module, index = index, port = frame.Port(), &frame, items, services, stop, progress, then](
            auto& quit) {
            const std::stop_callback atEnd(quit.GetStopToken(), [stop] { stop->request_stop(); });
            const CModuleItems records(items, CModuleItems::Files::Real);
            int answer = ORV_E_CANCELLED;
            uint32_t result = 0;
            if (const std::lock_guard guard(module->lock); !stop->stop_requested())
                answer = module->table->invoke(index, records.Records().data(), uint32_t(records.Records().size()),
                    &services->GetTable(), &result);
            port.Post([=, &frame] {
                if (progress)
                    progress->End();
                if (answer != ORV_OK && answer != ORV_E_CANCELLED)
                    MirellMessageBox(&frame, Str(TextOfError(answer)), MessageButtons::Ok, MessageIcon::Warning);
                if (then)
                    then(answer == ORV_OK ? result & (ORV_R_FILES_CHANGED | ORV_R_FILES_ADDED) : 0);
            });
        });
}

void CCmdExtList::Build()
{
    Build(orv::GetProgramFolder() + u"/PlugIns"_s);
}

void CCmdExtList::Build(const QString& folder)
{
    m_commands.clear();
    const bool isUsual = folder == orv::GetProgramFolder() + u"/PlugIns"_s;
    const auto own = isUsual ? nullptr : std::make_unique<orv::PlugInManager>(QStringList{folder});
    const orv::PlugInSettings settings = orv::PlugInSettings::Load();
    for (const orv::PlugInModule& found : (own ? *own : orv::PlugInManager::GetInstance()).GetModules()) {
        if (!(found.description.kinds & ORV_SHARING) || !settings.IsEnabled(found.fileName))
            continue;
        const std::shared_ptr<CommandModule> module = LoadModule(found.path, found);
        const auto* const known = std::ranges::find_if(
            s_known, [&](const auto& each) { return found.fileName.compare(each.file, Qt::CaseInsensitive) == 0; });
        for (uint32_t index = 0; module->table && index < module->table->count; ++index)
            m_commands.push_back(
                {module, index, known != std::end(s_known) ? known->commandId : FirstId + int(m_commands.size()),
                    MenuOf(module->table->commands[index].flags)});
    }
}

const CCmdExtInfo* CCmdExtList::FindCmdExt(int commandId) const
{
    const auto found = std::ranges::find(m_commands, commandId, &CCmdExtInfo::commandId);
    return found == m_commands.end() ? nullptr : &*found;
}

const CCmdExtInfo* CCmdExtList::Find(const QString& fileName, uint32_t index) const
{
    const auto found = std::ranges::find_if(m_commands, [&](const CCmdExtInfo& command) {
        return command.index == index && command.module->fileName.compare(fileName, Qt::CaseInsensitive) == 0;
    });
    return found == m_commands.end() ? nullptr : &*found;
}

bool CCmdExtList::IsCmdExtListed(const QString& fileName, uint32_t index) const
{
    return Find(fileName, index) != nullptr;
}

bool CCmdExtList::InvokeByFileName(const QString& fileName, IBrowser& browser, const CDirRefTable& items) const
{
    const CCmdExtInfo* const command = Find(fileName, 0);
    if (command)
        command->Invoke(browser, items);
    return command != nullptr;
}
