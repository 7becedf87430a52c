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

void CCutWatch::EndPaste(const QStringList& paths)
{
    QClipboard* const clipboard = QGuiApplication::clipboard();
    const QMimeData* const data = clipboard->mimeData();
    if (data && GetFilePaths(*data) == paths)
        clipboard->setText({}); // when it's cleared, desktops that remember the files put them there again
}

void CCutWatch::OnClipboardChanged()
{
    // Under Wayland, this is also told whenever a window gets the keyboard.
    if (!m_files || QGuiApplication::clipboard()->mimeData() != m_files)
        EndCutPending();
}

void CCutWatch::EndCutPending()
{
    if (!std::exchange(m_cut, {}).empty())
        Q_EMIT Changed();
}
