#include "Products/Mirell/People/CPeopleFolderTreeDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Faces/TestSettings.h"
#include "Common/ThemeLib/Controls/CMirellCheckboxTreeCtrl.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/People/CPeopleModeDocument.h"
#include "Products/Mirell/People/FaceQueries.h"

#include <QLabel>
#include <QVBoxLayout>

using namespace std::chrono_literals;
using orv::Str;

class CPeopleFolderTreeDlg::Node : public ICheckboxTreeNode {
public:
    Node(const PictureFolder& folder, bool isChosen)
        : folder(folder)
        , isChosen(isChosen)
    {
    }
    QString GetNodeName() const override { return folder.name; }
    bool GetCheck() const override { return isChosen; }
    void SetCheck(bool isChecked) override { isChosen = isChecked; }
    bool StandsForItself() const override { return folder.isListed; } // it has faces of its own

    const PictureFolder folder;
    bool isChosen;
};

CPeopleFolderTreeDlg::CPeopleFolderTreeDlg(CPeopleModeDocument& document)
    : m_document(document)
    , m_tree(new CMirellCheckboxTreeCtrl(Str(29527, "Folders")))
    , m_note(Note(Str(224033, "Folders with faces come here.")))
{
    m_tree->setObjectName(QStringLiteral("PeopleFolders"));
    m_tree->setFrameShape(QFrame::NoFrame);
    m_note->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, 0);
    m_note->setWordWrap(true);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_note);
    column->addWidget(m_tree, 1);

    m_pause.setSingleShot(true);
    m_pause.setInterval(2s);
    connect(&m_pause, &QTimer::timeout, this, &CPeopleFolderTreeDlg::Reload);
    connect(&document, &CPeopleModeDocument::PeopleChanged, this, [this] {
        m_isOutdated = true;
        if (isVisible() && !m_pause.isActive())
            m_pause.start();
    });
    connect(&document, &CPeopleModeDocument::FolderViewTypeChanged, this, &CPeopleFolderTreeDlg::Fill);
    connect(m_tree, &CMirellCheckboxTreeCtrl::ChecksChanged, this, &CPeopleFolderTreeDlg::ShareChoice);
    Fill();
    Reload();
}

CPeopleFolderTreeDlg::~CPeopleFolderTreeDlg()
{
    m_port.Close();
}

void CPeopleFolderTreeDlg::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    if (m_isOutdated) // while somebody was in another mode
        Reload();
}

void CPeopleFolderTreeDlg::Reload()
{
    m_isOutdated = false;
    m_runner.Run([this, port = m_port, &data = m_document.GetDataManager()](const std::stop_token& stop) {
        DelayForTesting(QStringLiteral("PeopleModeApplyTestingDelay"));
        CDatabaseAccess* const database = data.GetDatabase();
        PictureFolders folders;
        if (database
            && ReadPeopleFolders(
                *database, [&] { return stop.stop_requested(); }, folders))
            port.Post([this, stop, folders] {
                if (!stop.stop_requested())
                    TakeFolders(folders);
            });
    });
}

void CPeopleFolderTreeDlg::TakeFolders(PictureFolders folders)
{
    if (folders == m_folders)
        return;
    m_folders = std::move(folders);
    Fill();
    ShareChoice(); // folders without faces drop out
}

void CPeopleFolderTreeDlg::Fill()
{
    const bool isTree = m_document.GetFolderViewType() == PeopleFolderView::Tree;
    m_tree->RemoveAll();
    m_nodes.clear();
    m_tree->setRootIsDecorated(isTree);
    const std::vector<int64_t>& chosen = m_document.GetFolderFilter();
    std::vector<Node*> byFolder;
    for (const PictureFolder& folder : m_folders) {
        if (!isTree && !folder.isListed) {
            byFolder.push_back(nullptr);
            continue;
        }
        Node* const node = m_nodes
                               .emplace_back(std::make_unique<Node>(
                                   folder, folder.isListed && std::ranges::binary_search(chosen, folder.id)))
                               .get();
        const Node* const parent
            = isTree && folder.parent >= 0 ? byFolder[static_cast<size_t>(folder.parent)] : nullptr;
        QTreeWidgetItem* const item = m_tree->AddNode(parent, node, CMirellCheckboxTreeCtrl::Order::ByName);
        item->setIcon(0, ThemeIcon(folder.icon, CheckedIcon::Plain));
        byFolder.push_back(node);
    }
    m_tree->expandAll();
    m_note->setVisible(m_nodes.empty());
}

void CPeopleFolderTreeDlg::ShareChoice()
{
    std::vector<int64_t> chosen;
    for (const auto& node : m_nodes)
        if (node->isChosen && node->folder.isListed)
            chosen.push_back(node->folder.id);
    m_document.SetFolderFilter(std::move(chosen));
}

void CPeopleFolderTreeDlg::ClearChosenFolders()
{
    m_tree->SetCheck(nullptr, false);
}
