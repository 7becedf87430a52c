#include "Products/Mirell/BatchTools/Metadata/CMetadataPreviewModel.h"

#include "Common/Platform/FileName.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/BatchTools/Metadata/CApplyContext.h"

using orv::Str;

CMetadataPreviewModel::CMetadataPreviewModel(const CBatchSetMetadata& settings, CDirRefTable files, QObject* parent)
    : QAbstractTableModel(parent)
    , m_settings(settings)
    , m_files(std::move(files))
{
    m_soon.setSingleShot(true);
    m_soon.setInterval(0);
    connect(&m_soon, &QTimer::timeout, this, &CMetadataPreviewModel::WorkOut);
}

CMetadataPreviewModel::~CMetadataPreviewModel()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

void CMetadataPreviewModel::ShowField(METADATA_TAG tag)
{
    if (m_field != tag) {
        m_field = tag;
        Refresh();
    }
}

void CMetadataPreviewModel::Refresh()
{
    ++m_round;
    m_threads.QuitAll(false);
    m_texts.clear();
    m_wanted.clear();
    if (!m_files.IsEmpty())
        Q_EMIT dataChanged(index(0, 1), index(m_files.GetCount() - 1, 1));
}

int CMetadataPreviewModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : m_files.GetCount();
}

QVariant CMetadataPreviewModel::data(const QModelIndex& index, int role) const
{
    if (role != Qt::DisplayRole && role != Qt::ToolTipRole)
        return {};
    if (index.column() == 0)
        return orv::ToDisplayName(m_files[index.row()]->GetName());
    if (const auto known = m_texts.find(index.row()); known != m_texts.end())
        return known->second;
    m_wanted.insert(index.row());
    if (!m_soon.isActive())
        m_soon.start();
    return {};
}

QVariant CMetadataPreviewModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role != Qt::DisplayRole || orientation != Qt::Horizontal)
        return {};
    return section == 0 ? Str(4212, "File name") : Str(4232, "New value");
}

void CMetadataPreviewModel::WorkOut()
{
    m_threads.Start(QStringLiteral("Preview of metadata"),
        [this, port = m_port, settings = m_settings, files = m_files, tag = m_field, round = m_round,
            rows = std::exchange(m_wanted, {})](orv::CThreadStore::CQuitThread& quit) mutable {
            const auto& item = settings.Find(tag);
            for (const int row : rows) {
                if (quit.IsQuitRequested())
                    return;
                const QString text = CApplyContext(files[row], settings, settings.startNumber + row).GetValueText(item);
                port.Post([this, row, round, text] {
                    if (round != m_round)
                        return;
                    m_texts[row] = text;
                    Q_EMIT dataChanged(index(row, 1), index(row, 1));
                });
            }
        });
}
