#include "Products/Mirell/SelectItems/CItemPreview.h"

#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/FileList/CFileListControllerBase.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QApplication>
#include <QKeyEvent>

void CItemPreview::Open(const CFileListControllerBase& list, QWidget* over)
{
    if (const DirEntryRefCountPtr entry = list.GetFocusedItem())
        new CItemPreview(entry, *list.GetBrowser().GetOptions(), over);
}

bool CItemPreview::EndAt(QWidget* over)
{
    for (auto* const preview : over->findChildren<CItemPreview*>(Qt::FindDirectChildrenOnly))
        if (preview->isVisible()) {
            preview->End();
            return true;
        }
    return false;
}

CItemPreview::CItemPreview(const DirEntryRefCountPtr& entry, orv::COptions& options, QWidget* over)
    : ImageView(over)
    , m_hadFocus(QApplication::focusWidget())
{
    setAccessibleName(entry->GetDisplayName());
    setFocusPolicy(Qt::StrongFocus);
    setGeometry(over->rect());
    over->installEventFilter(this);
    SetBackground(Qt::black);
    SetColorManager(std::make_shared<orv::CMultiMonitorColorManager>(
        options.Get<orv::CColorMgtOptions>(), orv::CMultiMonitorColorManager::Kind::Preview));
    const auto display = options.Get<orv::CDisplayOptions>();
    SetGamma(display->useGamma ? display->gammaVal.Get() : 1);
    SetUseRawPreview(display->useRAWEmbeddedPreview);
    SetImage(orv::OpenImageShared(entry->GetPath()));
    raise();
    show();
    setFocus();
}

void CItemPreview::End()
{
    hide();
    if (m_hadFocus)
        m_hadFocus->setFocus();
    deleteLater();
}

bool CItemPreview::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride: // no key means anything else meanwhile
        event->accept();
        return true;
    case QEvent::KeyPress:
        m_keyIsDown = true;
        return true;
    case QEvent::KeyRelease: // of the key that was pressed here: the one that opened it may still be down
        if (m_keyIsDown && !static_cast<QKeyEvent*>(event)->isAutoRepeat())
            End();
        return true;
    case QEvent::MouseButtonDblClick:
        End();
        return true;
    case QEvent::MouseButtonRelease:
        if (static_cast<QMouseEvent*>(event)->button() == Qt::RightButton)
            End();
        return true;
    default:
        return ImageView::event(event);
    }
}

bool CItemPreview::eventFilter(QObject* over, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        setGeometry(static_cast<QWidget*>(over)->rect());
    return ImageView::eventFilter(over, event);
}
