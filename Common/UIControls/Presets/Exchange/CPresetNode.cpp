#include "Common/UIControls/Presets/Exchange/CPresetNode.h"

#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/UIControls/Presets/Exchange/EditPresetKeys.h"
#include "Common/Utils/CEITCCXMLParser.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QStringDecoder>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using Kind = CPresetNode::Kind;
using NodePtr = std::unique_ptr<CPresetNode>;

constexpr int s_version = 1;
constexpr qint64 s_largestFile = 512 << 20; // colour tables have megabytes each

// Attributes are written as they stand.
QString ForAttribute(QString text)
{
    return text.replace(u'"', u'_').replace(u'<', u'_').replace(u'>', u'_');
}

NodePtr MakeCategory(
    CORVPresetManager& manager, const QString& name, Kind kind, const std::vector<CORVPreset::PresetTypes>& types)
{
    auto category = std::make_unique<CPresetNode>(name, kind);
    for (const auto type : types) {
        const std::vector<PresetPtr> presets = manager.GetPresets(type);
        const QString typeName = CDevelopPreset::GetKindName(type);
        if (presets.empty())
            continue;
        CPresetNode* parent
            = typeName.isEmpty() ? category.get() : category->Add(std::make_unique<CPresetNode>(typeName));
        for (const PresetPtr& preset : presets)
            parent->Add(std::make_unique<CPresetNode>(
                preset->GetName(), Kind::Plain, static_cast<const CDevelopPreset&>(*preset).GetSettingsText()));
    }
    return category;
}

NodePtr ListEditPresets()
{
    auto node = std::make_unique<CPresetNode>(Str(30993, "Edit presets"), Kind::EditPresets);
    const CRegistryKey filters(RegRoot::User, EditPresetsPath);
    for (const QString& filter : filters.SubKeys()) {
        const CRegistryKey key = filters.SubKey(filter);
        for (const QString& name : key.Values())
            if (!name.isEmpty()) // the last values
                if (const auto value = key.Value(name))
                    node->edits.push_back({filter, name, value->data});
    }
    return node;
}

// ---- Files

void Write(const CPresetNode& node, CXMLNode& element)
{
    element.AddAttribute(u"name"_s, ForAttribute(node.name));
    element.AddAttributeInt(u"type"_s, int(node.kind));
    element.AddChildText(u"params"_s, node.params);
    CXMLNode* children = element.AddChild(u"children"_s);
    int number = 0;
    for (const NodePtr& child : node.children)
        if (child->kind < Kind::EditPresets && child->CountChecked() > 0)
            Write(*child, *children->AddChild(u"child%1"_s.arg(number++)));
}

void Write(const std::vector<CPresetNode::EditPreset>& edits, CXMLNode& element)
{
    int filterNumber = -1, presetNumber = 0;
    CXMLNode* filter = nullptr;
    QString current;
    for (const auto& [filterName, name, data] : edits) {
        if (!filter || filterName != current) {
            filter = element.AddChild(u"filterid%1"_s.arg(++filterNumber));
            filter->AddAttribute(u"name"_s, ForAttribute(current = filterName));
        }
        QString bytes = QString::number(data.size()) + u' ';
        for (const char byte : data)
            bytes += QString::number(uint8_t(byte)) + u' ';
        filter->AddChildText(u"presetid%1"_s.arg(presetNumber++), bytes)->AddAttribute(u"name"_s, ForAttribute(name));
    }
}

bool HoldsSettings(const QString& text)
{
    CDevelopParams params;
    DevelopGroupSelection found;
    return !text.isEmpty() && DeserializeDevelopParams(text, params, &found) && !found.IsEmpty();
}

NodePtr Read(const CXMLNode& element)
{
    auto node = std::make_unique<CPresetNode>();
    int kind = int(Kind::Plain);
    element.GetAttributeText(u"name", node->name);
    element.GetAttributeInt(u"type", kind);
    element.GetChildText(u"params", node->params);
    if (!HoldsSettings(node->params)) // nobody could apply it
        node->params.clear();
    node->kind = kind >= int(Kind::AllSettings) && kind <= int(Kind::Groups) ? Kind(kind) : Kind::Plain;
    if (const CXMLNode* children = element.FindChild(u"children"))
        for (const auto& child : children->GetChildren())
            if (NodePtr below = Read(*child);
                !below->name.isEmpty() && (!below->params.isEmpty() || !below->children.empty()))
                node->Add(std::move(below));
    return node;
}

std::vector<CPresetNode::EditPreset> ReadEdits(const CXMLNode& element)
{
    std::vector<CPresetNode::EditPreset> edits;
    for (const auto& filter : element.GetChildren())
        for (const auto& preset : filter->GetChildren()) {
            CPresetNode::EditPreset edit;
            filter->GetAttributeText(u"name", edit.filter);
            preset->GetAttributeText(u"name", edit.name);
            const QList<QStringView> numbers = QStringView(preset->Text()).split(u' ', Qt::SkipEmptyParts);
            const qsizetype count = std::min<qsizetype>(numbers.value(0).toLongLong(), numbers.size() - 1);
            for (qsizetype i = 1; i <= count; ++i)
                edit.data += char(numbers[i].toInt());
            if (IsFilterName(edit.filter) && !edit.name.isEmpty())
                edits.push_back(std::move(edit));
        }
    return edits;
}

NodePtr MakeBadFile(const QString& name, const QString& why)
{
    auto file = std::make_unique<CPresetNode>(name, Kind::BadFile);
    file->Add(std::make_unique<CPresetNode>(why, Kind::Message));
    return file;
}

// ---- Taking them over

// The first free one of "Warm", "Warm (2)", "Warm (3)" …
QString MakeFreeName(const QString& wanted, const QStringList& taken)
{
    QString name = wanted;
    for (int number = 2; taken.contains(name, Qt::CaseInsensitive); ++number)
        name = u"%1 (%2)"_s.arg(wanted, QString::number(number)); // the name may have a %2
    return name;
}

bool AddDevelopPreset(CORVPresetManager& manager, const CPresetNode& node, const QString& kindName)
{
    const auto type = CDevelopPreset::GetDevelopPresetTypeByName(kindName);
    const QString valid = CORVPreset::MakeValidName(node.name.trimmed().left(CORVPreset::s_longestName - 8));
    const auto preset = std::static_pointer_cast<CDevelopPreset>(
        manager.CreatePreset(MakeFreeName(valid, manager.GetPresetNames(type)), type));
    preset->SetSettingsText(node.params);
    return Succeeded(manager.AddPreset(preset));
}

bool AddEditPreset(const CPresetNode::EditPreset& edit)
{
    const CRegistryKey key = CRegistryKey(RegRoot::User, EditPresetsPath).SubKey(edit.filter);
    const bool wasThere = key.Exists();
    CRegistryTransaction together;
    key.SetValue(MakeFreeName(edit.name, key.Values()), RegType::Binary, edit.data);
    if (!wasThere)
        key.SubKey(OwnPresetsMissing).Create();
    return together.Commit() == RegResult::Done;
}

int Add(CORVPresetManager& manager, const CPresetNode& node, const QString& parentName, QStringList& failed)
{
    int added = 0;
    const auto count = [&](bool isAdded, const QString& name) { isAdded ? void(++added) : void(failed << name); };
    if (node.isChecked && !node.params.isEmpty())
        count(AddDevelopPreset(manager, node, parentName), node.name);
    for (const CPresetNode::EditPreset& edit : node.edits)
        if (node.isChecked)
            count(AddEditPreset(edit), edit.name);
    for (const NodePtr& child : node.children)
        added += Add(manager, *child, node.name, failed);
    return added;
}

} // namespace

int CPresetNode::CountChecked() const
{
    int count = isChecked ? int(edits.size()) + !params.isEmpty() : 0;
    for (const NodePtr& child : children)
        count += child->CountChecked();
    return count;
}

NodePtr ListPresets(CORVPresetManager& manager)
{
    auto root = std::make_unique<CPresetNode>();
    const auto add = [&](NodePtr node) {
        if (node->CountChecked() > 0)
            root->Add(std::move(node));
    };
    add(MakeCategory(manager, Str(30994, "All settings"), Kind::AllSettings, {CORVPreset::PRESET_DEVELOP_GLOBAL}));
    add(MakeCategory(manager, Str(30995, "Tabs"), Kind::Tabs, CDevelopPreset::GetTabPresetTypes()));
    add(MakeCategory(manager, Str(30996, "Groups"), Kind::Groups, CDevelopPreset::GetGroupPresetTypes()));
    add(ListEditPresets());
    return root;
}

Result<> WritePresetFile(const QString& path, const CPresetNode& presets)
{
    CEITCCXMLParser document(u"Presets"_s);
    document.SetIntParameter(u"major_ver", s_version);
    document.SetIntParameter(u"minor_ver", 1);
    const bool hasDevelop = std::ranges::any_of(presets.children,
        [](const NodePtr& child) { return child->kind < Kind::EditPresets && child->CountChecked() > 0; });
    if (hasDevelop)
        Write(presets, *document.GetRoot()->AddChild(u"develop"_s));
    for (const NodePtr& child : presets.children)
        if (child->isChecked && !child->edits.empty())
            Write(child->edits, *document.GetRoot()->AddChild(u"edit"_s));

    const QString text = document.ToString();
    CFileReplacement file(path);
    auto written = file.Open();
    if (written)
        written = file.Write(QByteArrayView(reinterpret_cast<const char*>(text.utf16()), text.size() * 2));
    return written ? file.Commit() : written;
}

NodePtr ReadPresetFile(const QString& path)
{
    const QString name = GetFileNamePart(path);
    const auto info = GetFileInfo(path);
    const auto bytes = info && info->size <= s_largestFile ? ReadWholeFile(path) : Result<QByteArray>(QByteArray());
    if (!info || !bytes)
        return MakeBadFile(name, Str(26, "This file can't be opened. It may be damaged."));
    // Ours have 16 bits for each character; who looked into one with an editor may have saved it in another way.
    const auto encoding = QStringConverter::encodingForData(*bytes, u'<').value_or(QStringConverter::Utf8);
    CEITCCXMLParser document;
    const QString text = QStringDecoder(encoding)(*bytes);
    const bool isRead = document.Parse(text);
    int major = 0, minor = 0;
    if (!isRead || !document.GetIntParameter(u"major_ver", major) || !document.GetIntParameter(u"minor_ver", minor)
        || major <= 0 || minor <= 0)
        return MakeBadFile(name, Str(31131, "This file isn't a preset file."));
    if (major > s_version)
        return MakeBadFile(name, Str(31130, "This file comes from a newer version of MirellDesk and can't be read."));

    auto file = std::make_unique<CPresetNode>(name);
    if (const CXMLNode* develop = document.GetRoot()->FindChild(u"develop"))
        if (NodePtr tree = Read(*develop); !tree->children.empty()) {
            tree->name = Str(30992, "Develop presets");
            file->Add(std::move(tree));
        }
    if (const CXMLNode* edit = document.GetRoot()->FindChild(u"edit")) {
        auto node = std::make_unique<CPresetNode>(Str(30993, "Edit presets"), Kind::EditPresets);
        node->edits = ReadEdits(*edit);
        if (!node->edits.empty())
            file->Add(std::move(node));
    }
    return file->children.empty() ? MakeBadFile(name, Str(31129, "This file doesn't hold any presets."))
                                  : std::move(file);
}

int AddPresets(CORVPresetManager& manager, const CPresetNode& presets, QStringList& failed)
{
    return Add(manager, presets, {}, failed);
}

} // namespace orv
