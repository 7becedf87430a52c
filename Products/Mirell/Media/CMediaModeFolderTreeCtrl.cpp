#include "Products/Mirell/Media/CMediaModeFolderTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/TreeModel.h"
#include "Products/Mirell/Media/MediaFolders.h"

using namespace Qt::StringLiterals;
using orv::Str;

struct MediaFolderItem : PictureFolder {
    [[nodiscard]] bool IsSame(const MediaFolderItem& other) const
    {
        return id == other.id && (id != 0 || name == other.name);
    }
};

namespace {

PictureFolder AllOfThem()
{
    return {.name = Str(170002, "All folders"), .icon = u"collection"_s, .isListed = true};
}

} // namespace

class CMediaModeFolders : public TreeModel<MediaFolderItem> {
public:
    using TreeModel::TreeModel;

    void SetFolders(const PictureFolders& folders)
    {
        std::vector<std::vector<size_t>> below(folders.size() + 1); // the last: at the top
        for (size_t i = 0; i < folders.size(); ++i)
            below[folders[i].parent < 0 ? folders.size() : static_cast<size_t>(folders[i].parent)].push_back(i);
        Fill(Top(), folders, below, folders.size());
    }
    [[nodiscard]] const PictureFolder& GetFolder(const QModelIndex& index) const { return NodeOf(index).item; }

    QVariant data(const QModelIndex& index, int role) const override
    {
        const PictureFolder& folder = GetFolder(index);
        switch (role) {
        case Qt::DisplayRole:
            return folder.name;
        case Qt::DecorationRole:
            return folder.icon == u"folder" ? FolderIcon() : ThemeIcon(folder.icon, CheckedIcon::Plain);
        case Qt::ForegroundRole: // it only leads to others
            return folder.isListed ? QVariant() : QVariant(ThemeColor("FileListController/LabelText"));
        case TreeKeyRole:
            return folder.id != 0 ? QString::number(folder.id) : folder.name;
        default:
            return {};
        }
    }

private:
    void Fill(Node& node, const PictureFolders& folders, const std::vector<std::vector<size_t>>& below, size_t place)
    {
        std::vector<MediaFolderItem> items;
        if (&node == &Top())
            items.push_back({AllOfThem()});
        const size_t first = items.size();
        std::vector<size_t> inside = below[place];
        if (&node != &Top())
            std::ranges::sort(inside,
                [&](size_t a, size_t b) { return QString::localeAwareCompare(folders[a].name, folders[b].name) < 0; });
        for (const size_t child : inside)
            items.push_back({folders[child]});
        SetChildren(node, items);
        for (size_t i = 0; i < inside.size(); ++i)
            Fill(*node.children[first + i], folders, below, inside[i]);
    }
};

CMediaModeFolderTreeCtrl::CMediaModeFolderTreeCtrl(CDataManager& data, orv::COptions& options, QWidget* parent)
    : CBaseTreeCtrl(parent)
    , m_data(data)
    , m_options(options)
    , m_folders(new CMediaModeFolders(this))
{
    setObjectName(u"MediaFolders"_s);
    setAccessibleName(Str(41487, "Folders"));
    m_folders->SetFolders({});
    setSelectionMode(SingleSelection);
    setModel(m_folders);
    setCurrentIndex(m_folders->index(0, 0));
    connect(this, &CBaseTreeCtrl::SelectionChosen, this,
        [this] { Q_EMIT FolderChosen(m_folders->GetFolder(currentIndex())); });
    Reload();
}

CMediaModeFolderTreeCtrl::~CMediaModeFolderTreeCtrl()
{
    m_port.Close();
}

void CMediaModeFolderTreeCtrl::Reload()
{
    const bool withMissing = m_options.Get<orv::CMediaModeOptions>()->showOrphan;
    m_runner.Run([this, port = m_port, &data = m_data, withMissing](const std::stop_token& stop) {
        CollectionClass<CDBFolderRec> found;
        PictureFolders folders;
        const auto cancelled = [&] { return stop.stop_requested(); };
        if (CDatabaseAccess* const database = data.GetDatabase(); database
            && ReadMediaFolders(*database, withMissing, cancelled, found)
            && MakeFolderTree(*database, found, cancelled, folders))
            port.Post([this, stop, folders] {
                if (!stop.stop_requested())
                    TakeFolders(folders);
            });
    });
}

void CMediaModeFolderTreeCtrl::TakeFolders(const PictureFolders& folders)
{
    const bool isFirst = m_folders->rowCount() == 1;
    m_folders->SetFolders(folders);
    if (isFirst)
        expandAll();
    if (!currentIndex().isValid()) { // the chosen one is gone
        ChooseAll();
        Q_EMIT FolderChosen(AllOfThem());
    }
}

void CMediaModeFolderTreeCtrl::ChooseAll()
{
    setCurrentIndex(m_folders->index(0, 0));
}
