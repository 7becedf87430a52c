#include "Products/Mirell/Controls/CCutWatch.h"

#include <QClipboard>
#include <QGuiApplication>

CCutWatch::CCutWatch()
    : QObject(qGuiApp)
{
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, &CCutWatch::OnClipboardChanged);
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
    ++m_changes;
    m_files = MakeFileMimeData(files, transfer).release();
    QGuiApplication::clipboard()->setMimeData(m_files);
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
    return [this, changes = m_changes] {
        if (changes != m_changes)
            return;
        QGuiApplication::clipboard()->clear();
        EndCutPending();
    };
}

void CCutWatch::OnClipboardChanged()
{
    // Under Wayland, this is also told whenever a window gets the keyboard.
    if (!m_files || QGuiApplication::clipboard()->mimeData() != m_files)
        EndCutPending();
}

void CCutWatch::EndCutPending()
{
    ++m_changes;
    if (!std::exchange(m_cut, {}).empty())
        Q_EMIT Changed();
}
