#include "Products/Mirell/Controls/CCutWatch.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

CCutWatch::CCutWatch()
    : QObject(qGuiApp)
{
}

CCutWatch& CCutWatch::Get()
{
    static CCutWatch* const s_watch = new CCutWatch;
    return *s_watch;
}

void CCutWatch::PutSelectionOnClipboard(const CDirRefTable& entries, FileTransfer transfer)
{
    const CDirRefTable files = entries.Filter([](const IDirEntry& entry) { return !entry.IsVolumeRoot(); });
    if (files.IsEmpty())
        return;
    QClipboard* const clipboard = QGuiApplication::clipboard();
    connect(clipboard, &QClipboard::dataChanged, this, &CCutWatch::EndCutPending, Qt::UniqueConnection);
    clipboard->setMimeData(MakeFileMimeData(files, transfer).release());
    m_cut.clear();
    if (transfer == FileTransfer::Move)
        for (const DirEntryRefCountPtr& entry : files)
            m_cut.insert(entry->GetUniqueID());
    Q_EMIT Changed();
}

bool CCutWatch::IsCut(const DirEntryRefCountPtr& entry) const
{
    return entry && m_cut.contains(entry->GetUniqueID());
}

std::function<void()> CCutWatch::HandlePaste()
{
    QClipboard* const clipboard = QGuiApplication::clipboard();
    connect(clipboard, &QClipboard::dataChanged, this, &CCutWatch::EndCutPending, Qt::UniqueConnection);
    return [this, clipboard, changes = m_changes] {
        if (changes != m_changes)
            return;
        clipboard->clear();
        EndCutPending();
    };
}

void CCutWatch::EndCutPending()
{
    ++m_changes;
    if (!std::exchange(m_cut, {}).empty())
        Q_EMIT Changed();
}
