// CPresetNode: presets of Develop and of the filters as the tree in which people choose what to export and to import.
//
// A file (".orvpre") holds that tree. What it brings comes from strangers: names are made valid, and a filter's name
// can only lead to a filter.
#pragma once

#include "Common/Base/Result.h"
#include "Common/ThemeLib/Controls/CMirellCheckboxTreeCtrl.h"

#include <memory>
#include <vector>

namespace orv {

class CORVPresetManager;
class CXMLNode;

class CPresetNode final : public ICheckboxTreeNode {
public:
    enum class Kind { Plain = -1, AllSettings, Tabs, Groups, EditPresets, BadFile, Message }; // stored

    struct EditPreset { // a value of the filter's key
        QString filter, name;
        QByteArray data;
    };

    explicit CPresetNode(QString nodeName = {}, Kind nodeKind = Kind::Plain, QString text = {})
        : name(std::move(nodeName))
        , kind(nodeKind)
        , params(std::move(text))
    {
    }
    CPresetNode* Add(std::unique_ptr<CPresetNode> child) { return children.emplace_back(std::move(child)).get(); }

    [[nodiscard]] QString GetNodeName() const override { return name; }
    [[nodiscard]] bool GetCheck() const override { return isChecked; }
    void SetCheck(bool isOn) override { isChecked = isOn; }
    [[nodiscard]] bool HasFixedState() const override { return kind >= Kind::BadFile; }

    [[nodiscard]] int CountChecked() const; // presets

    QString name;
    Kind kind;
    QString params; // of a develop preset: its settings
    std::vector<std::unique_ptr<CPresetNode>> children = {};
    std::vector<EditPreset> edits = {};
    bool isChecked = true;
};

// Without children: there are none.
[[nodiscard]] std::unique_ptr<CPresetNode> ListPresets(CORVPresetManager& manager);
Result<> WritePresetFile(const QString& path, const CPresetNode& presets); // the checked ones; replaced whole
// A file that can't be read becomes a node that says why.
[[nodiscard]] std::unique_ptr<CPresetNode> ReadPresetFile(const QString& path);
// The checked ones, each under a free name. Answers how many there are now, and names those that couldn't be written.
[[nodiscard]] int AddPresets(CORVPresetManager& manager, const CPresetNode& presets, QStringList& failed);

} // namespace orv
