#include "Common/Catalog/Records/CDBFolderRec.h"

QString CDBFolderRootRec::GetDBRootPath() const
{
    const bool remote = ROOT_TYPE.compare(u"Remote", Qt::CaseInsensitive) == 0;
    return ROOT_TYPE + u'\\' + (remote ? NAME.mid(2) : DISC_ID); // a share's name begins with two backslashes
}

std::vector<CDBFolderRootRec> CDBFolderRootList::GetLocalRoots() const
{
    std::vector<CDBFolderRootRec> local;
    for (const CDBFolderRootRec& root : *this) {
        if (root.ROOT_TYPE.compare(u"Local", Qt::CaseInsensitive) == 0)
            local.push_back(root);
    }
    return local;
}

const CDBFolderRootRec* CDBFolderRootList::FindByDBRootPath(const QString& path) const
{
    for (const CDBFolderRootRec& root : *this) {
        if (root.GetDBRootPath().compare(path, Qt::CaseInsensitive) == 0)
            return &root;
    }
    return nullptr;
}
