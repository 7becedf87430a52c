#include "Products/Mirell/ViewFilter/CQuickSearch.h"

#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/FieldKeys.h"

#include <QKeyEvent>
#include <QMenu>

using orv::Str;
using orv::TextId;

namespace {

constexpr int s_mostRemembered = 10;

} // namespace

CQuickSearch::CQuickSearch(IBrowser& browser, QWidget* parent)
    : QLineEdit(parent)
    , m_browser(browser)
{
    setObjectName(QStringLiteral("QuickSearch"));
    setFixedHeight(Look::ControlHeight);
    setAccessibleName(Str(1561, "Search"));

    connect(addAction(ThemeIcon(QStringLiteral("search")), LeadingPosition), &QAction::triggered, this,
        &CQuickSearch::ShowHistory);
    m_scope = addAction(QIcon(), TrailingPosition);
    connect(m_scope, &QAction::triggered, this, &CQuickSearch::ToggleScope);
    ShowScope();
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, &CQuickSearch::RestoreText);
}

void CQuickSearch::ToggleScope()
{
    auto options = m_browser.GetOptions()->Get<orv::CBrowserOptions>().Lock();
    options->simpleSearchDBOnly = !options->simpleSearchDBOnly;
    ShowScope();
}

void CQuickSearch::ShowScope()
{
    const bool catalogOnly = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->simpleSearchDBOnly;
    m_scope->setIcon(ThemeIcon(catalogOnly ? QStringLiteral("database") : QStringLiteral("folder2-open")));
    setPlaceholderText(
        Str(catalogOnly ? TextId(126020, "Search the catalog") : TextId(126021, "Search what is shown")));
    m_scope->setToolTip(Str(catalogOnly ? TextId(41363, "Searches the whole catalog.")
                                        : TextId(41360, "Searches what is shown and the folders in it.")));
}

void CQuickSearch::RunSearch(const QString& text)
{
    if (text.trimmed().isEmpty())
        return;
    QStringList history = GetHistory();
    erase_if(history, [&](const QString& other) { return other.compare(text, Qt::CaseInsensitive) == 0; });
    history.prepend(text);
    SetHistory(history);
    m_browser.GetViewFilter()->SearchText(text);
    m_browser.GetFileListController()->FocusList();
}

// Another window may have searched meanwhile.
QStringList CQuickSearch::GetHistory() const
{
    const QStringList stored = m_browser.GetOptions()->Get<orv::CBrowserOptions>()->simpleSearchHistory;
    return stored == m_history.mid(0, s_mostRemembered) ? m_history : stored;
}

void CQuickSearch::SetHistory(const QStringList& searches)
{
    m_history = searches;
    orv::COptions changes(m_browser.GetOptions()->GetKeyPath());
    changes.Get<orv::CBrowserOptions>()->simpleSearchHistory = searches.mid(0, s_mostRemembered);
    changes.HandChangesToAll();
}

// The field never claims a search whose results aren't shown.
void CQuickSearch::RestoreText()
{
    setText(m_browser.GetViewFilter()->GetState().search.text);
}

void CQuickSearch::ShowHistory()
{
    QMenu menu;
    const QStringList history = GetHistory();
    for (const QString& search : history)
        menu.addAction(
            QString(search).replace(u'&', QStringLiteral("&&")), this, [this, search] { RunSearch(search); });
    menu.addSeparator();
    QAction* const catalogOnly
        = menu.addAction(Str(126022, "Search the whole catalog"), this, &CQuickSearch::ToggleScope);
    catalogOnly->setCheckable(true);
    catalogOnly->setChecked(m_browser.GetOptions()->Get<orv::CBrowserOptions>()->simpleSearchDBOnly);
    menu.addAction(Str(21301, "Clear search history"), this, [this] { SetHistory({}); })
        ->setEnabled(!history.isEmpty());
    menu.addAction(Str(222234, "Where it looks…"), this, [this] { ShowOptions(m_browser, OptionsPage::QuickSearch); });
    menu.setMinimumWidth(width());
    menu.exec(mapToGlobal(QPoint(0, height() + 2)));
}

bool CQuickSearch::event(QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride && !LeavesField(*static_cast<QKeyEvent*>(event))) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::WindowActivate)
        ShowScope(); // another window may have changed it
    return QLineEdit::event(event);
}

void CQuickSearch::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        RunSearch(text());
        return;
    case Qt::Key_Escape:
        RestoreText();
        m_browser.GetFileListController()->FocusList();
        return;
    case Qt::Key_Down:
    case Qt::Key_F4:
        ShowHistory();
        return;
    default:
        QLineEdit::keyPressEvent(event);
    }
}

void CQuickSearch::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason)
        RestoreText();
}
