#include "Products/Mirell/Options/DefaultViewer.h"

#include "Common/Platform/FileAssociations.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellCheckboxTreeCtrl.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLabel>
#include <QMimeDatabase>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// It hands the pictures on when people want them in the main window.
const QString s_program = u"MirellGlance"_s;

// Of other kinds than everyday pictures, people often leave some to the program that made them.
constexpr struct {
    int name;
    std::array<const char*, 16> types;
} s_more[] = {{TextId(288031, "Camera files"),
                  {"image/x-adobe-dng", "image/x-canon-cr2", "image/x-canon-cr3", "image/x-canon-crw",
                      "image/x-nikon-nef", "image/x-sony-arw", "image/x-fuji-raf", "image/x-olympus-orf",
                      "image/x-panasonic-rw2", "image/x-pentax-pef"}},
    {TextId(288032, "Drawings and layered pictures"),
        {"image/x-orvc", "image/vnd.adobe.photoshop", "image/svg+xml", "image/vnd.microsoft.icon", "image/jp2"}}};

bool OpensHere(const QString& type)
{
    return OpensByDefault(s_program, type) || OpensByDefault(u"MirellDesk"_s, type);
}

struct FileType : ICheckboxTreeNode { // or a group of them, without a type
    QString name, type;
    bool isTicked = false;

    [[nodiscard]] QString GetNodeName() const override { return name; }
    [[nodiscard]] bool GetCheck() const override { return isTicked; }
    void SetCheck(bool isChecked) override { isTicked = isChecked; }
};

class CFileTypesDialog : public CMirellDialog {
public:
    explicit CFileTypesDialog(QWidget* owner)
        : CMirellDialog(owner, Str(288033, "File types"), 460)
        , m_tree(new CMirellCheckboxTreeCtrl(windowTitle()))
    {
        Body()->addWidget(
            Note(Str(288034, "What is ticked opens with MirellDesk when you click it in the file manager.")));
        m_tree->setProperty(StyleMark::Framed, true);
        m_tree->setMinimumHeight(360);
        Body()->addWidget(m_tree, 1);
        AddGroup(Str(288030, "Pictures"), GetPictureTypes());
        for (const auto& group : s_more) {
            QStringList types;
            for (const char* type : group.types)
                if (type)
                    types << QLatin1StringView(type);
            AddGroup(Str(group.name), types);
        }
        m_tree->expandAll();
        SetAction(Str(288007, "Save"));
    }

    [[nodiscard]] QStringList Types(bool areTicked) const
    {
        QStringList types;
        for (const auto& node : m_nodes)
            if (!node->type.isEmpty() && node->isTicked == areTicked)
                types << node->type;
        return types;
    }

private:
    void AddGroup(const QString& name, const QStringList& types)
    {
        const FileType* const group = AddNode(nullptr, name, {});
        for (const QString& type : types) {
            const QMimeType known = QMimeDatabase().mimeTypeForName(type);
            const QString endings = known.suffixes().mid(0, 4).join(u", "_s);
            AddNode(group, endings.isEmpty() ? type : u"%1 (%2)"_s.arg(DescribeMimeType(known), endings), type);
        }
    }

    const FileType* AddNode(const FileType* parent, const QString& name, const QString& type)
    {
        auto node = std::make_unique<FileType>();
        node->name = name;
        node->type = type;
        node->isTicked = !type.isEmpty() && OpensHere(type);
        m_tree->AddNode(parent, node.get());
        return m_nodes.emplace_back(std::move(node)).get();
    }

    std::vector<std::unique_ptr<FileType>> m_nodes;
    CMirellCheckboxTreeCtrl* m_tree;
};

} // namespace

bool IsDefaultViewer()
{
    return std::ranges::all_of(GetPictureTypes(), OpensHere);
}

void BecomeDefaultViewer(QWidget* owner)
{
    if (!MakeDefaultProgram(s_program, Str(222266, "MirellGlance"), GetPictureTypes()))
        MirellMessageBox(owner, Str(222267, "The desktop's settings couldn't be changed."));
}

void AskForFileTypes(QWidget* owner)
{
    CFileTypesDialog dialog(owner);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const QStringList leaving = dialog.Types(false), ours = dialog.Types(true);
    if (!GiveUpDefaultProgram(s_program, leaving) || !GiveUpDefaultProgram(u"MirellDesk"_s, leaving)
        || (!ours.isEmpty() && !MakeDefaultProgram(s_program, Str(222266, "MirellGlance"), ours)))
        MirellMessageBox(owner, Str(222267, "The desktop's settings couldn't be changed."));
}
