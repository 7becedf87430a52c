#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CKeysEdit.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"
#include "Products/Mirell/Chrome/SmallWork.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"

#include <QAction>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;
using Request = CDatabaseRequestManager;

namespace {

constexpr int64_t Browsing = CDBAcceleratorInterface::Browsing;

// The catalog's own numbers.
constexpr int FirstFunctionKey = 0x70;
constexpr std::pair<uint16_t, Qt::KeyboardModifier> s_modifiers[]
    = {{0x04, Qt::ShiftModifier}, {0x08, Qt::ControlModifier}, {0x10, Qt::AltModifier}};
constexpr uint16_t IsKey = 0x01; // not a character

std::optional<CatalogTreeItem> FindItem(CDataManager& data, const CDBAccelRec& accelerator)
{
    if (CDBCategoryRec category;
        accelerator.CAT_ID > 0 && data.GetCategoryHelper()->GetCategoryInfo(accelerator.CAT_ID, category))
        return CatalogTreeItem{CatalogKind::Category, accelerator.CAT_ID, category.NAME};
    if (CDBKeywordRec keyword;
        accelerator.KW_ID > 0 && data.GetKeywordHelper()->GetKeywordInfo(accelerator.KW_ID, keyword))
        return CatalogTreeItem{CatalogKind::Keyword, accelerator.KW_ID, keyword.NAME};
    return {};
}

} // namespace

int32_t CCategoryAccelUpdater::ToCatalogKey(const QKeySequence& keys)
{
    if (keys.count() != 1)
        return 0;
    int key = keys[0].key();
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24)
        key = key - Qt::Key_F1 + FirstFunctionKey;
    else if (!(key >= Qt::Key_0 && key <= Qt::Key_9) && !(key >= Qt::Key_A && key <= Qt::Key_Z))
        return 0;
    uint16_t modifiers = IsKey;
    for (const auto& [bit, modifier] : s_modifiers)
        if (keys[0].keyboardModifiers() & modifier)
            modifiers |= bit;
    return PackAccelKey(static_cast<uint8_t>(key), modifiers);
}

QKeySequence CCategoryAccelUpdater::FromCatalogKey(int32_t packed)
{
    int key = packed & 0xFF;
    if (key >= FirstFunctionKey)
        key = key - FirstFunctionKey + Qt::Key_F1;
    Qt::KeyboardModifiers modifiers;
    for (const auto& [bit, modifier] : s_modifiers)
        modifiers.setFlag(modifier, packed >> 16 & bit);
    return QKeyCombination(modifiers, static_cast<Qt::Key>(key));
}

CCategoryAccelUpdater::CCategoryAccelUpdater(IBrowser& browser)
    : m_browser(browser)
{
    browser.GetFrameWnd()->installEventFilter(this);
}

CCategoryAccelUpdater::~CCategoryAccelUpdater()
{
    m_port.Close();
    LeaveSmallWork(m_threads); // another program may hold the catalog for long
}

bool CCategoryAccelUpdater::eventFilter(QObject* /*watched*/, QEvent* event)
{
    if (event->type() == QEvent::WindowActivate)
        Read();
    return false;
}

void CCategoryAccelUpdater::Read()
{
    m_threads.Start(u"Category keys"_s, [this, port = m_port, &data = *m_browser.GetDataManager()](auto& quit) {
        const CReadWhileWanted reading(quit.GetStopToken());
        const CCatalogAnswers answers;
        std::unordered_map<int32_t, CDBAccelRec> records;
        if (!data.GetDatabase()
            || data.GetDatabase()->Insist(Request::GetAcceleratorsByTableTypeID, Browsing, records)
                != CatalogResult::Done)
            return;
        std::vector<Accelerator> accelerators;
        for (const auto& [key, record] : records)
            if (const auto item = FindItem(data, record))
                accelerators.push_back({*item, FromCatalogKey(key)});
        if (answers.AreComplete()) // else some would lose their keys
            port.Post([this, accelerators] { Take(accelerators); });
    });
}

void CCategoryAccelUpdater::Take(const std::vector<Accelerator>& accelerators)
{
    qDeleteAll(std::exchange(m_actions, {}));
    for (const auto& [item, keys] : accelerators) {
        if (m_browser.GetFrameWnd()->Actions().FindUser(keys))
            continue; // a command keeps its keys: with two users neither would get them
        auto* action = new QAction(item.name, this);
        action->setObjectName(CBaseCategoryTree::KeyOf(item));
        action->setShortcut(keys);
        action->setAutoRepeat(false); // a held key would give and take in turn
        connect(action, &QAction::triggered, this, [this, item = item] { Toggle(item); });
        m_browser.GetFrameWnd()->addAction(action);
        m_actions.push_back(action);
    }
    m_browser.Notify(nullptr); // the catalog pane shows them
}

QKeySequence CCategoryAccelUpdater::GetKeys(const CatalogTreeItem& item) const
{
    return GetKeys(*m_browser.GetFrameWnd(), item);
}

QKeySequence CCategoryAccelUpdater::GetKeys(const QWidget& frame, const CatalogTreeItem& item)
{
    const QString name = CBaseCategoryTree::KeyOf(item);
    for (const QAction* action : frame.actions())
        if (action->objectName() == name)
            return action->shortcut();
    return {};
}

void CCategoryAccelUpdater::OfferIn(CORVKeyboardCustomize& page)
{
    using Others = std::vector<CORVKeyboardCustomize::Other>;
    const auto offer = [this, page = QPointer(&page)](int heading, const CatalogBranches& all) {
        QHash<QString, QKeySequence> keys;
        for (const QAction* action : m_actions)
            keys[action->objectName()] = action->shortcut();
        Others others;
        const std::function<void(const CatalogBranches&, const QString&)> collect
            = [&](const CatalogBranches& branches, const QString& way) {
                  for (const auto& [item, below] : branches) {
                      others.push_back({way + item.name, keys.value(CBaseCategoryTree::KeyOf(item)),
                          [this, item = item](const QKeySequence& now) {
                              SetKeys(item, now);
                              return true; // Write says when the catalog doesn't take them
                          }});
                      collect(below, way + item.name + u" › "_s);
                  }
              };
        collect(all, {});
        if (page)
            page->AddOthers(
                Str(heading), others, [](const QKeySequence& pressed) { return ToCatalogKey(pressed) != 0; });
    };
    m_threads.Start(u"Category keys"_s, [offer, port = m_port, &data = *m_browser.GetDataManager()](auto&) {
        port.Post([offer, categories = ReadBranches(data, CatalogKind::Category),
                      keywords = ReadBranches(data, CatalogKind::Keyword)] {
            offer(TextId(18217, "Categories"), categories);
            offer(TextId(18079, "Keywords"), keywords);
        });
    });
}

void CCategoryAccelUpdater::AskForKeys(const CatalogTreeItem& item)
{
    CMirellDialog dialog(m_browser.GetFrameWnd(), Str(124024, "Keys for “%1”").arg(item.name), 420);
    auto* pressed = new CKeysEdit(GetKeys(item));
    pressed->setAccessibleName(Str(119006, "New keys"));
    pressed->setClearButtonEnabled(true);
    const QString help = Str(124025, "They give the selected pictures “%1”").arg(item.name);
    QLabel* note = Note(help);
    dialog.Body()->addWidget(pressed);
    dialog.Body()->addWidget(note);
    QPushButton* assign = dialog.SetAction(Str(119001, "Assign"));
    connect(pressed, &QKeySequenceEdit::keySequenceChanged, &dialog, [&](const QKeySequence& keys) {
        const QAction* user = keys == GetKeys(item) ? nullptr : m_browser.GetFrameWnd()->Actions().FindUser(keys);
        assign->setEnabled(!user && (keys.isEmpty() || ToCatalogKey(keys) != 0));
        note->setText(user ? Str(119008, "These keys belong to “%1” now.").arg(user->text().remove(u'&')) : help);
    });
    if (dialog.exec() == QDialog::Accepted)
        SetKeys(item, pressed->keySequence());
}

void CCategoryAccelUpdater::SetKeys(const CatalogTreeItem& item, const QKeySequence& keys)
{
    if (const QKeySequence old = GetKeys(item); !old.isEmpty())
        m_changes.try_emplace(ToCatalogKey(old)); // unless another one gets it
    if (!keys.isEmpty())
        m_changes[ToCatalogKey(keys)] = item;
    m_port.Post([this] { Write(); });
}

// All changes of one dialog at once: two items may have swapped their keys.
void CCategoryAccelUpdater::Write()
{
    std::vector<CDBAccelRec> records;
    for (const auto& [key, item] : std::exchange(m_changes, {}))
        records.push_back({.ACCELKEY = key,
            .CAT_ID = item.kind == CatalogKind::Category ? item.id : 0,
            .KW_ID = item.kind == CatalogKind::Keyword ? item.id : 0,
            .TS = {}});
    if (records.empty())
        return;
    m_threads.Start(
        u"Category keys"_s, [this, port = m_port, records, &data = *m_browser.GetDataManager()](auto&) mutable {
            const auto* database = data.GetDatabase();
            const bool done = database && database->Do(Request::UpdateAcceleratorsByTableTypeID, Browsing, records);
            port.Post([this, done] {
                Read();
                if (!done)
                    MirellMessageBox(m_browser.GetFrameWnd(), Str(124005, "The catalog didn't take the change."));
            });
        });
}

void CCategoryAccelUpdater::Toggle(const CatalogTreeItem& item)
{
    ChangeAssignment(m_browser, item, m_browser.GetEntries(EntrySource::ItemSelection), Assignment::Toggle,
        [frame = m_browser.GetFrameWnd(),
            given = item.kind == CatalogKind::Category ? Cmd::CategoryGiven : Cmd::KeywordGiven] {
            frame->OnCmdMsg(given, nullptr); // it may go on to the next picture
        });
}
