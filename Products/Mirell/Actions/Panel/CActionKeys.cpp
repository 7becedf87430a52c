#include "Products/Mirell/Actions/Panel/CActionKeys.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/ActionOptions.h"
#include "Products/Mirell/Shell/Services.h"

CActionKeys::CActionKeys(CModeFrameWnd& frame, std::function<void(const ActionPtr&)> play)
    : CNamedKeys(frame, orv::TextId(32568, "Actions"))
    , m_play(std::move(play))
{
}

QStringList CActionKeys::GetNames() const
{
    QStringList names;
    if (const CActionScriptManager* const actions = Service<CActionScriptManager>())
        for (const ActionPtr& action : actions->GetActions())
            names << action->GetName();
    return names;
}

CNamedKeys::Keys CActionKeys::Load() const
{
    return ActionOptions::LoadKeys();
}

bool CActionKeys::Save(const QString& name, const QKeySequence& keys)
{
    return ActionOptions::SaveKeys(name, keys);
}

void CActionKeys::Run(const QString& name)
{
    const CActionScriptManager* const actions = Service<CActionScriptManager>();
    if (const ActionPtr found = actions ? actions->FindByName(name) : nullptr; found && found->CanPlay())
        m_play(found);
}
