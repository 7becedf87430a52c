#include "Products/Mirell/ViewFilter/CPathBox.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/FieldKeys.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QCompleter>
#include <QDir>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QStackedLayout>
#include <QStringListModel>
#include <QToolButton>

using orv::Str;

namespace {

constexpr int s_mostRemembered = 20;
constexpr int s_longestMenu = 200; // what a screen has room for
constexpr char s_historyName[] = "HistPaths";

// With an icon, as in the field above them and in the history.
class FolderSuggestions : public QStringListModel {
public:
    using QStringListModel::QStringListModel;

    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override
    {
        return role == Qt::DecorationRole ? ThemeIcon(QStringLiteral("folder")) : QStringListModel::data(index, role);
    }
};

} // namespace

CPathBox::CPathBox(IBrowser& browser, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_stack(new QStackedLayout)
    , m_breadcrumb(new CFolderBreadcrumb(this))
    , m_edit(new QComboBox(this))
    , m_suggestions(new FolderSuggestions(this))
{
    setObjectName(QStringLiteral("PathBox"));
    setFixedHeight(Look::ControlHeight);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_breadcrumb->setAccessibleName(Str(123002, "Address"));

    LetType(*m_edit);
    m_edit->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // not to the longest path
    m_edit->setAccessibleName(Str(123002, "Address"));
    m_edit->view()->setIconSize(m_edit->iconSize());
    m_edit->setMaxVisibleItems(s_mostRemembered);
    m_edit->installEventFilter(this); // it has the keyboard, and hands the keys to its field past all filters
    setFocusProxy(m_breadcrumb);
    QStringList history;
    if (!browser.GetOptions()->Get<orv::CBrowserOptions>()->clearHistoryOnExit) // it may have been chosen last
        static_cast<void>(orv::RegKey(orv::RegRoot::User, browser.GetOptions()->GetKeyPath())
                              .GetMultiString(QLatin1String(s_historyName), history));
    for (const QString& path : history)
        m_edit->addItem(ThemeIcon(QStringLiteral("folder")), path); // until somebody looks at them

    QToolButton* refresh
        = IconButton(QStringLiteral("arrow-clockwise"), Str(123003, "Read the folder again"), Look::ControlHeight - 4);
    QToolButton* earlier = IconButton(
        QStringLiteral("chevron-down"), Str(122140, "Folders of before (F4)"), Look::ControlHeight - 4, 10);
    earlier->setFocusPolicy(Qt::NoFocus); // F4
    connect(earlier, &QToolButton::clicked, this, &CPathBox::ShowDropDown);
    connect(m_stack, &QStackedLayout::currentChanged, this, [this, earlier](int index) {
        earlier->setVisible(index == 0); // the field has an arrow of its own
        setFocusProxy(m_stack->currentWidget());
        update();
    });
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(1, 0, 2, 0);
    row->setSpacing(0);
    row->addLayout(m_stack, 1);
    row->addWidget(earlier);
    row->addWidget(refresh);
    m_stack->addWidget(m_breadcrumb);
    m_stack->addWidget(m_edit);

    connect(m_breadcrumb, &CFolderBreadcrumb::FolderChosen, this, &CPathBox::ShowFolder);
    connect(m_breadcrumb, &CFolderBreadcrumb::EditRequested, this, &CPathBox::EditPath);
    connect(m_breadcrumb, &CFolderBreadcrumb::HistoryRequested, this, &CPathBox::ShowDropDown);
    connect(m_breadcrumb, &CFolderBreadcrumb::SubfoldersRequested, this, &CPathBox::ShowSubfolders);
    connect(m_edit, &QComboBox::activated, this, [this](int index) { NavigateTo(m_edit->itemText(index)); });
    connect(refresh, &QToolButton::clicked, this, [this] {
        m_browser.GetFileListController()->Refresh();
        m_browser.GetFileListController()->FocusList();
    });
}

CPathBox::~CPathBox()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

bool CPathBox::event(QEvent* event)
{
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) // hover events stop while a menu is open
        update();
    return QWidget::event(event);
}

void CPathBox::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    const bool isHot = underMouse() && m_stack->currentWidget() == m_breadcrumb; // the field has a border of its own
    const QColor line = ThemeColor(isHot ? "Modes/Manage/PathBox/BorderHot" : "Modes/Manage/PathBox/Border");
    Look::Box(painter, rect(), ThemeColor("Modes/Manage/PathBox/Background"), line);
}

void CPathBox::SetFolder(const DirEntryRefCountPtr& folder)
{
    const bool isPrivate = CPrivateFolderRoot::IsPrivate(*folder);
    m_path = isPrivate ? folder->GetDisplayPath() : folder->GetPath();
    m_breadcrumb->SetFolder(folder);
    m_threads.QuitAll(false); // one has gone elsewhere meanwhile
    if (!isPrivate)
        Remember(m_path, folder->GetIconName());
    ShowPath();
}

void CPathBox::SetCaption(const QString& text)
{
    m_path = text;
    m_breadcrumb->SetFolder({});
    m_edit->setCurrentIndex(-1); // and no icon
    ShowPath();
}

void CPathBox::Remember(const QString& path, const QString& icon)
{
    m_edit->removeItem(m_edit->findText(path, Qt::MatchExactly | Qt::MatchCaseSensitive));
    m_edit->insertItem(0, ThemeIcon(icon), path);
    m_edit->setCurrentIndex(0);
    SaveHistory();
}

// At every change of folder, so not on the window's thread: a busy disk holds even a small write.
void CPathBox::SaveHistory()
{
    QStringList history;
    if (!m_browser.GetOptions()->Get<orv::CBrowserOptions>()->clearHistoryOnExit)
        for (int i = 0; i < m_edit->count() && history.size() < s_mostRemembered; ++i)
            history.append(m_edit->itemText(i));
    m_saving = std::async(std::launch::async,
        [history, key = m_browser.GetOptions()->GetKeyPath(), earlier = std::move(m_saving)]() mutable {
            earlier = {}; // waits for it
            static_cast<void>(
                orv::RegKey(orv::RegRoot::User, key).SetMultiString(QLatin1String(s_historyName), history));
        });
}

void CPathBox::Forget(const CDirRefTable& gone)
{
    const int count = m_edit->count();
    for (int i = count - 1; i >= 0; --i) {
        const bool isTyping = i == m_edit->currentIndex() && m_stack->currentWidget() == m_edit;
        if (!isTyping && std::any_of(gone.begin(), gone.end(), [&](const DirEntryRefCountPtr& entry) {
                return entry->IsFolder() && orv::IsBelowFolder(m_edit->itemText(i), entry->GetPath());
            }))
            m_edit->removeItem(i);
    }
    if (m_edit->count() < count)
        SaveHistory();
}

// Not before somebody looks at them: one may lie on a drive that sleeps.
void CPathBox::CheckHistory()
{
    QStringList paths;
    for (int i = 0; i < m_edit->count(); ++i)
        paths.append(m_edit->itemText(i));
    m_lookThreads.Start(QStringLiteral("Look for earlier folders"),
        [this, port = m_port, paths, data = m_browser.GetDataManager()](auto& quit) {
            for (auto path = paths.begin(); path != paths.end() && !quit.IsQuitRequested(); ++path) {
                const DirEntryRefCountPtr folder
                    = orv::IsFolder(*path) ? data->GetEntryForPath(*path) : DirEntryRefCountPtr();
                port.Post(
                    [this, path = *path, icon = folder && folder->Exists(false) ? folder->GetIconName() : QString()] {
                        const int index = m_edit->findText(path);
                        if (index == m_edit->currentIndex()) // a change would replace what is being typed
                            return;
                        if (!icon.isEmpty())
                            return m_edit->setItemIcon(index, ThemeIcon(icon));
                        m_edit->removeItem(index);
                        SaveHistory();
                    });
            }
        });
}

void CPathBox::ShowDropDown()
{
    if (m_stack->currentWidget() != m_edit)
        EditPath();
    CheckHistory();
    m_edit->showPopup();
}

void CPathBox::ShowSubfolders(
    const DirEntryRefCountPtr& folder, const DirEntryRefCountPtr& current, QPoint globalPosition)
{
    const auto show = [=, this](const CDirRefTable& folders) {
        auto* menu = new QMenu(this);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        for (const DirEntryRefCountPtr& each : folders) {
            QAction* action = menu->addAction(
                each->GetDisplayName().replace(u'&', QStringLiteral("&&")), this, [this, each] { ShowFolder(each); });
            action->setCheckable(true);
            action->setChecked(each == current);
        }
        if (folders.IsEmpty())
            menu->addAction(Str(122141, "No folders inside"))->setEnabled(false);
        menu->popup(globalPosition);
    };
    const bool hiddenToo = m_browser.GetOptions()->Get<orv::CFileListOptions>()->showHiddenFiles;
    m_threads.QuitAll(false);
    m_threads.Start(QStringLiteral("List subfolders"), [port = m_port, folder, hiddenToo, show](auto& quit) {
        CDirRefTable children;
        folder->EnumerateChildren(children, [&](const CDirRefTable&) { return !quit.IsQuitRequested(); });
        CDirRefTable folders = children.Filter(
            [=](const IDirEntry& each) { return each.IsFolder() && (hiddenToo || !each.IsHidden()); });
        folders.SortEntries({});
        while (folders.GetCount() > s_longestMenu)
            folders.RemoveAt(folders.GetCount() - 1);
        if (!quit.IsQuitRequested())
            port.Post([show, folders] { show(folders); });
    });
}

// What has no breadcrumb stands in the field, where it can be replaced by a path.
void CPathBox::ShowPath()
{
    m_edit->setEditText(m_path);
    m_edit->lineEdit()->setCursorPosition(0);
    m_stack->setCurrentIndex(m_breadcrumb->IsEmpty() ? 1 : 0);
}

void CPathBox::EditPath(const QString& typed)
{
    if (!m_edit->completer() || m_edit->completer()->model() != m_suggestions) {
        m_edit->lineEdit()->setCompleter(
            new QCompleter(m_suggestions, this)); // the box would look for them in its list
        connect(m_edit->completer(), qOverload<const QString&>(&QCompleter::activated), this, &CPathBox::NavigateTo);
        m_edit->completer()->setCaseSensitivity(Qt::CaseInsensitive);
        m_edit->completer()->popup()->setProperty(StyleMark::Framed, true);
        m_edit->completer()->popup()->setIconSize(m_edit->iconSize());
        m_edit->completer()->popup()->setFrameShape(QFrame::StyledPanel);
        m_edit->completer()->popup()->installEventFilter(this); // while it is open it has the keys
        connect(m_edit->lineEdit(), &QLineEdit::textEdited, this, &CPathBox::Suggest);
    }
    m_suggestedIn.clear(); // folders come and go
    m_stack->setCurrentIndex(1);
    m_edit->setFocus();
    if (typed.isEmpty())
        m_edit->lineEdit()->selectAll();
    else
        m_edit->setEditText(typed);
}

void CPathBox::Suggest(const QString& typed)
{
    const QString above = typed.left(typed.lastIndexOf(u'/') + 1);
    if (std::exchange(m_suggestedIn, above) == above || !orv::ExpandHome(above).startsWith(u'/'))
        return;
    const bool hiddenToo = m_browser.GetOptions()->Get<orv::CFileListOptions>()->showHiddenFiles;
    m_lookThreads.Start(QStringLiteral("Suggest folders"), [this, port = m_port, above, hiddenToo](auto& quit) {
        QStringList paths;
        for (orv::CFolderReader reader(orv::ExpandHome(above)); reader.Next() && !quit.IsQuitRequested();)
            if ((hiddenToo || !reader.Name().startsWith(u'.')) && reader.Kind() == orv::FileKind::Folder)
                paths.append(above + reader.Name());
        paths.sort(Qt::CaseInsensitive);
        port.Post([this, above, paths] {
            if (above != m_suggestedIn)
                return;
            m_suggestions->setStringList(paths);
            if (m_edit->hasFocus())
                m_edit->completer()->complete();
        });
    });
}

// As in a shell: the folder is completed, and those in it are offered.
void CPathBox::TakeSuggestion()
{
    QCompleter* const completer = m_edit->completer();
    const QModelIndex chosen = completer->popup()->currentIndex();
    const QString path = (chosen.isValid() ? chosen.data().toString() : completer->currentCompletion()) + u'/';
    completer->popup()->hide();
    m_edit->setEditText(path);
    completer->setCompletionPrefix(path);
    Suggest(path);
}

bool CPathBox::eventFilter(QObject* object, QEvent* event)
{
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    const auto* const keyEvent = isKey ? static_cast<QKeyEvent*>(event) : nullptr;
    const int key = event->type() == QEvent::KeyPress ? keyEvent->key() : 0;
    if (key == Qt::Key_Return || key == Qt::Key_Enter) {
        if (object != m_edit)
            static_cast<QWidget*>(object)->hide();
        NavigateTo(m_edit->currentText());
        return true;
    }
    if (object != m_edit) { // the suggestions
        if (key == Qt::Key_Tab)
            TakeSuggestion();
        return key == Qt::Key_Tab;
    }
    if (event->type() == QEvent::ShortcutOverride) {
        if (!LeavesField(*keyEvent))
            event->accept();
    } else if (key == Qt::Key_Escape) {
        ShowPath();
        m_browser.GetFileListController()->FocusList();
        return true;
    } else if (key == Qt::Key_F4) {
        ShowDropDown();
        return true;
    } else if (event->type() == QEvent::FocusOut && !m_edit->view()->isVisible()
        && static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason) {
        ShowPath();
    }
    return QWidget::eventFilter(object, event);
}

void CPathBox::NavigateTo(const QString& typed)
{
    m_suggestedIn.clear();
    if (typed == m_path && !m_path.startsWith(u'/')) // a caption that nobody changed
        return m_browser.GetFileListController()->FocusList();
    const auto read = [this](const QString& text) {
        QString path = orv::ExpandHome(text);
        if (path.startsWith(u"file://"))
            path = FromUrl(QUrl(path));
        else if (!path.isEmpty() && !path.startsWith(u'/') && !m_breadcrumb->IsEmpty())
            path = m_path + u'/' + path;
        return QDir::cleanPath(path);
    };
    m_threads.QuitAll(false);
    m_threads.Start(QStringLiteral("Look for a folder"),
        [this, port = m_port, exact = read(typed), trimmed = read(typed.trimmed())](auto& quit) {
            const auto canOpen = [this](const QString& path) {
                return path.startsWith(u'/') // a sleeping drive may take a while
                    && (orv::IsFolder(path) || m_browser.GetDataManager()->GetEntryForPath(path)->GetFolder());
            };
            const QString& path = canOpen(exact) ? exact : trimmed; // names may end with a blank
            port.Post([this, path, isFolder = canOpen(path), stop = quit.GetStopToken()] {
                if (stop.stop_requested())
                    return;
                if (isFolder) {
                    ShowFolder(m_browser.GetDataManager()->GetEntryForPath(path));
                    return;
                }
                MirellMessageBox(this, Str(18161, "The folder “%1” can't be opened.").arg(path));
                EditPath(path); // to be corrected
            });
        });
}

void CPathBox::ShowFolder(const DirEntryRefCountPtr& folder)
{
    CDirRefTable folders;
    folders.Add(folder);
    m_browser.OnFoldersSelected(folders);
    m_browser.GetFileListController()->FocusList();
}
