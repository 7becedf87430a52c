#include "Products/Mirell/Actions/Panel/CActionKeys.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/ActionOptions.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"
#include "Products/Mirell/Shell/Services.h"

#include <QAction>
#include <QEvent>

CActionKeys::CActionKeys(CModeFrameWnd& frame, std::function<void(const ActionPtr&)> play)
    : m_frame(frame)
    , m_play(std::move(play))
{
    frame.installEventFilter(this);
}

bool CActionKeys::eventFilter(QObject* /*watched*/, QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        Read();
    return false;
}

void CActionKeys::Read()
{
    std::map<QString, QKeySequence> keys = ActionOptions::LoadKeys();
    if (keys == m_keys)
        return;
    m_keys = std::move(keys);
    Update();
}

void CActionKeys::Update()
{
    qDeleteAll(std::exchange(m_actions, {}));
    for (const auto& [name, sequence] : m_keys) {
        if (m_frame.Actions().FindUser(sequence))
            continue; // a command keeps its keys: with two users neither would get them
        auto* const action = new QAction(name, this);
        action->setShortcut(sequence);
        action->setAutoRepeat(false);
        connect(action, &QAction::triggered, this, [this, name = name] {
            const CActionScriptManager* const actions = Service<CActionScriptManager>();
            if (const ActionPtr found = actions ? actions->FindByName(name) : nullptr; found && found->CanPlay())
                m_play(found);
        });
        m_frame.addAction(action);
        m_actions.push_back(action);
    }
}

void CActionKeys::OfferIn(CORVKeyboardCustomize& page)
{
    const CActionScriptManager* const actions = Service<CActionScriptManager>();
    if (!actions)
        return;
    Read();
    std::vector<CORVKeyboardCustomize::Other> others;
    for (const ActionPtr& action : actions->GetActions()) {
        const auto found = m_keys.find(action->GetName());
        others.push_back({action->GetName(), found == m_keys.end() ? QKeySequence() : found->second,
            [this, name = action->GetName()](const QKeySequence& keys) {
                ActionOptions::SaveKeys(name, keys);
                Read();
            }});
    }
    page.AddOthers(orv::Str(32568, "Actions"), others, [](const QKeySequence& keys) { return keys.count() == 1; });
}
