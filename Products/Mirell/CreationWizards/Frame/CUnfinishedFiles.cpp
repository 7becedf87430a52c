#include "Products/Mirell/CreationWizards/Frame/CUnfinishedFiles.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/SyncFolder.h"

using namespace orv;

CUnfinishedFiles::~CUnfinishedFiles()
{
    for (const File& file : m_files)
        (void)DeleteFile(file.unfinished);
}

Result<QString> CUnfinishedFiles::Begin(const QString& target)
{
    // Its name is one that no list shows and that is tidied away after a crash.
    CFileReplacement name(target, CFileReplacement::Links::Replace);
    if (const Result<> opened = name.Open(); !opened)
        return tl::unexpected(opened.error());
    m_files.push_back({FromFileBytes(name.TemporaryPath()), target});
    return m_files.back().unfinished;
}

Result<> CUnfinishedFiles::Finish()
{
    for (const File& file : m_files) // before any former one goes
        if (Result<> safe = SyncFile(file.unfinished); !safe)
            return safe;
    while (!m_files.empty()) {
        const File& file = m_files.front();
        if (FileExists(file.target))
            if (const Result<> aside = PutFileAside(file.target); !aside)
                return aside;
        if (Result<> renamed = RenameFile(file.unfinished, file.target, IfThere::Replace); !renamed)
            return renamed;
        m_files.erase(m_files.begin());
    }
    return {};
}
