#include "Products/Mirell/Chrome/CNamedKeys.h"

#include "Common/Platform/RegistryStore.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"

#include <QAction>
#include <QEvent>

CNamedKeys::CNamedKeys(CModeFrameWnd& frame, int heading)
    : m_frame(frame)
    , m_heading(heading)
{
    frame.installEventFilter(this);
}

bool CNamedKeys::eventFilter(QObject* /*watched*/, QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        Read();
    return false;
}

// Also when they are the same: commands may have given up keys since, or taken some.
void CNamedKeys::Read()
{
    m_keys = Load();
    Update();
}

void CNamedKeys::Update()
{
    qDeleteAll(std::exchange(m_actions, {}));
    for (const auto& [name, sequence] : m_keys) {
        if (m_frame.Actions().FindUser(sequence))
            continue; // a command keeps its keys: with two users neither would get them
        auto* const action = new QAction(name, this);
        action->setShortcut(sequence);
        action->setAutoRepeat(false);
        connect(action, &QAction::triggered, this, [this, name = name] { Run(name); });
        m_frame.addAction(action);
        m_actions.push_back(action);
    }
}

void CNamedKeys::OfferIn(CORVKeyboardCustomize& page)
{
    Read();
    std::vector<CORVKeyboardCustomize::Other> others;
    for (const QString& name : GetNames()) {
        const auto found = m_keys.find(name);
        others.push_back(
            {name, found == m_keys.end() ? QKeySequence() : found->second, [this, name](const QKeySequence& keys) {
                 orv::CRegistryTransaction told;
                 bool isStored = Save(name, keys);
                 isStored &= told.Commit() == orv::RegResult::Done;
                 Read();
                 return isStored;
             }});
    }
    page.AddOthers(orv::Str(m_heading), others, [](const QKeySequence& keys) { return keys.count() == 1; });
}
