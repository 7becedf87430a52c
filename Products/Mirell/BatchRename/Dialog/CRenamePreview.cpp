#include "Products/Mirell/BatchRename/Dialog/CRenamePreview.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/SmallWork.h"

CRenamePreview::CRenamePreview(std::shared_ptr<const CBatchFileRenameController> files, QObject* parent)
    : QAbstractTableModel(parent)
    , m_files(std::move(files))
{
}

CRenamePreview::~CRenamePreview()
{
    m_port.Close();
    LeaveSmallWork(m_threads); // disks and the catalog may not answer
}

void CRenamePreview::SetParams(const CBatchFileRenameParams& params)
{
    m_params = std::make_shared<const CBatchFileRenameParams>(params);
    ++m_version;
    m_wanted.clear();
    if (rowCount() > 0)
        Q_EMIT dataChanged(index(0, 1), index(rowCount() - 1, 1)); // the view asks for those that it shows
}

int CRenamePreview::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : m_files->GetCount();
}

QVariant CRenamePreview::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    return section == 0 ? orv::Str(41111, "Current name") : orv::Str(41112, "New name");
}

QVariant CRenamePreview::data(const QModelIndex& index, int role) const
{
    const int row = index.row();
    if (role == Qt::ForegroundRole && index.column() == 0)
        return QVariant::fromValue(QBrush(Look::Dim()));
    if (role != Qt::DisplayRole)
        return {};
    if (index.column() == 0)
        return orv::ToDisplayName(m_files->GetName(row));
    const auto known = m_known.constFind(row);
    if (known == m_known.cend() || known->version != m_version) {
        m_wanted.push_back(row);
        if (m_wanted.size() == 1)
            QMetaObject::invokeMethod(
                const_cast<CRenamePreview*>(this), &CRenamePreview::StartWorker, Qt::QueuedConnection);
    }
    return known == m_known.cend() ? QString() : known->name;
}

void CRenamePreview::StartWorker()
{
    if (m_isWorking || m_wanted.empty() || !m_params)
        return;
    m_isWorking = true;
    m_threads.Start(QStringLiteral("New names"),
        [this, port = m_port, files = m_files, params = m_params, version = m_version,
            rows = std::exchange(m_wanted, {})](orv::CThreadStore::CQuitThread& quit) {
            Names names;
            for (const int row : rows)
                if (!quit.IsQuitRequested())
                    names.emplace_back(row, orv::ToDisplayName(files->GetNewName(*params, row)));
            port.Post([this, names, version] { Take(names, version); });
        });
}

void CRenamePreview::Take(const Names& names, int version)
{
    m_isWorking = false;
    int first = INT_MAX, last = -1;
    for (const auto& [row, name] : names) {
        m_known[row] = {name, version};
        first = std::min(first, row);
        last = std::max(last, row);
    }
    if (last >= 0)
        Q_EMIT dataChanged(index(first, 1), index(last, 1));
    StartWorker();
}
