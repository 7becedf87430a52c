// CDBTreeTable: what the tables of categories, collections and keywords have in common.
//
// A node names its parent, 0 for none. Children of one parent come in the order in which they were added. Names needn't
// differ; who looks for one gets the first, and letter case doesn't count.
#pragma once

#include "Common/Catalog/Records/ExchangeElements.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"

#include <QStringList>

#include <functional>
#include <ranges>

template<class Rec, auto ID>
class CDBTreeTable : public CDBRecordTable<Rec, ID> {
    using Base = CDBRecordTable<Rec, ID>;

public:
    using typename Base::Records;

    CatalogResult AddRecord(int64_t parentID, Rec& node)
    {
        node.PRNT_ID = parentID;
        CATALOG_TRY(Base::AddRecord(node));
        Changed();
        return CatalogResult::Success;
    }
    CatalogResult AddRecordDirect(Rec& node) { return Base::AddRecord(node); }

    CatalogResult EditRecord(Rec& node)
    {
        CATALOG_TRY(Base::EditRecord(node));
        Changed();
        return CatalogResult::Success;
    }

    [[nodiscard]] bool HasChildren(int64_t id) { return this->HasKey("PRID_TAG", id); }

    CatalogResult GetChildren(int64_t parentID, Records& children)
    {
        return this->VisitRows("PRID_TAG", parentID, [&] { this->AddCurrentTo(children); });
    }

    // The node and all below it, parents first. NotFound leaves the output empty.
    CatalogResult GetTree(int64_t id, Records& tree)
    {
        return WalkTree(id, [&](int64_t) { this->AddCurrentTo(tree); });
    }
    CatalogResult GetSubtreeIDs(int64_t id, CDBIDVector& ids)
    {
        return WalkTree(id, [&](int64_t node) { ids.Add(node); });
    }

    // 0 when there is none.
    CatalogResult FindChildByName(int64_t parentID, const QString& name, int64_t& id)
    {
        id = 0;
        const std::string wanted = UpperUtf8(name);
        return this->VisitRows("PRID_TAG", parentID, [&] {
            if (id == 0 && UpperUtf8(this->template Get<QString>("NAME")) == wanted)
                id = this->CurrentID();
        });
    }

    // The names from the top node down, joined by backslashes.
    CatalogResult GetPath(int64_t id, QString& path)
    {
        path.clear();
        CDBIDSet seen;
        QStringList names;
        while (id != 0 && seen.insert(id).second) {
            CATALOG_TRY(this->SeekID(id));
            if (QString name = this->template Get<QString>("NAME"); name != u"\\" || names.isEmpty())
                names.prepend(std::move(name));
            id = this->template Get<int64_t>("PRNT_ID");
        }
        path = names.join(u'\\');
        return CatalogResult::Success;
    }

    // Deletes the node, all below it and what refers to them.
    CatalogResult DeleteRecordByID(int64_t id) override
    {
        CDBIDVector ids;
        CATALOG_TRY(GetSubtreeIDs(id, ids));
        for (const int64_t node : std::views::reverse(ids.Ids())) { // whoever is stopped in between leaves a whole tree
            CATALOG_TRY(CDBTableBase::DeleteRecordByID(node));
            CATALOG_TRY(DeleteReferences(node));
        }
        Changed();
        return CatalogResult::Success;
    }

    // Success when an asset is linked to the node or one below it, else NoSuchRecord.
    CatalogResult IsTreeUsed(int64_t id)
    {
        CDBIDVector ids;
        CATALOG_TRY(GetSubtreeIDs(id, ids));
        const bool used = std::ranges::any_of(ids, [&](int64_t node) { return Links().HasOwnerLinks(node); });
        return used ? CatalogResult::Success : CatalogResult::NoSuchRecord;
    }

protected:
    using Base::Base;

    [[nodiscard]] virtual CDBAssetLinkTable& Links() const = 0;
    [[nodiscard]] virtual uint32_t UnusedFlag() const = 0; // the MergeFlag that takes nodes without assets, too

    CatalogResult GetMergeOrder(CDBIDVector& ids) override // parents first
    {
        Records tops;
        CATALOG_TRY(GetChildren(0, tops));
        for (const Rec& top : tops)
            CATALOG_TRY(GetSubtreeIDs(top.*ID, ids));
        return CatalogResult::Success;
    }
    CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags) override
    {
        auto& other = static_cast<CDBTreeTable&>(source);
        return flags & UnusedFlag() ? CatalogResult::Success : other.IsTreeUsed(other.CurrentID());
    }
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override
    {
        return FindChildByName(this->Translated(source, "PRNT_ID"), Base::template Of<QString>(source, "NAME"), id);
    }

    virtual CatalogResult DeleteReferences(int64_t id) = 0;
    virtual void Changed() = 0;

    // Below the top only names are exchanged.
    CatalogResult ExportChildrenToXML(int64_t parentID, std::vector<CXMLTreeNode>& elements)
    {
        Records children;
        CATALOG_TRY(GetChildren(parentID, children));
        for (const Rec& child : children) {
            if (parentID == 0 && (child.ATTRIBS & NotExchangedAttribute))
                continue;
            elements.push_back({.Name = child.NAME, .Attributes = parentID == 0 ? child.ATTRIBS : 0});
            CATALOG_TRY(ExportChildrenToXML(child.*ID, elements.back().children));
        }
        return CatalogResult::Success;
    }

    // Without its children. `node` names the parent, and becomes the node that the element stands for.
    CatalogResult ImportElement(const CXMLTreeNode& element, uint32_t flags, Rec& node)
    {
        int64_t id = 0, namesake = 0;
        CATALOG_TRY(FindChildByName(node.PRNT_ID, element.Name, id));
        CATALOG_TRY(FindChildByName(node.PRNT_ID, element.NewName, namesake));
        if (id == 0) {
            node.NAME = element.Name;
            node.ATTRIBS = element.Attributes;
            return AddRecordDirect(node);
        }
        CATALOG_TRY(this->GetRecord(id, node));
        if (flags & MergeFlag::KeepMatches)
            return CatalogResult::Success;
        node.ATTRIBS = element.Attributes;
        if (!element.NewName.isEmpty() && namesake == 0)
            node.NAME = element.NewName;
        return EditRecord(node);
    }

    // The top node of a tree with a root record. A missing one is made like `model`, else NotFound.
    CatalogResult ObtainTop(
        const char* tag, int64_t rootID, const QString& name, const Rec* model, bool& created, int64_t& id)
    {
        const typename Base::Unlocker unlocker(*this);
        if (model)
            CATALOG_TRY(this->LockAppend());
        CatalogResult found = this->SeekIn(tag, PairKey(rootID, 0));
        if (found == CatalogResult::NotFound && model) {
            Rec top = *model;
            top.NAME = name;
            found = this->AppendRecord(top);
            created = true;
        }
        CATALOG_TRY(found);
        id = this->CurrentID();
        return CatalogResult::Success;
    }

    // From the node `id` down along the names; `id` becomes the last one found. Missing ones are made like `model`,
    // else passed over.
    CatalogResult FollowPath(const QStringList& names, const Rec* model, bool& created, int64_t& id)
    {
        for (const QString& name : names) {
            const typename Base::Unlocker unlocker(*this);
            if (model)
                CATALOG_TRY(this->LockAppend());
            int64_t child = 0;
            CATALOG_TRY(FindChildByName(id, name, child));
            if (child == 0 && model) {
                Rec added = *model;
                added.PRNT_ID = id;
                added.NAME = name;
                CATALOG_TRY(this->AppendRecord(added));
                child = added.*ID;
                created = true;
            }
            if (child != 0)
                id = child;
        }
        return CatalogResult::Success;
    }

    // `change` writes the columns of the moved node and, when the tree's root changes, of those below it.
    CatalogResult MoveNodes(int64_t id, int64_t newParentID, bool withSubtree, const std::function<void()>& change)
    {
        CDBIDVector ids;
        CATALOG_TRY(GetSubtreeIDs(id, ids));
        if (ids.Contains(newParentID))
            return CatalogResult::BadArgument; // a node can't lie below itself
        if (newParentID != 0)
            CATALOG_TRY(this->CheckIDExists(newParentID));
        const typename Base::Unlocker unlocker(*this);
        for (const int64_t node : ids) {
            CATALOG_TRY(this->SeekID(node));
            CATALOG_TRY(this->LockRow());
            change();
            if (node == id)
                this->Set("PRNT_ID", newParentID);
            CATALOG_TRY(this->WriteRow());
            if (!withSubtree)
                break;
        }
        Changed();
        return CatalogResult::Success;
    }

private:
    template<class Visit>
    CatalogResult WalkTree(int64_t id, Visit&& visit)
    {
        // A damaged catalog may hold a circle: nobody is visited twice.
        CDBIDSet seen;
        std::vector<int64_t> waiting{id};
        while (!waiting.empty()) {
            const int64_t node = waiting.back();
            waiting.pop_back();
            if (!seen.insert(node).second)
                continue;
            const CatalogResult found = this->SeekID(node);
            if (found == CatalogResult::NotFound && node != id)
                continue; // deleted by somebody else meanwhile
            CATALOG_TRY(found);
            visit(node);
            const size_t first = waiting.size();
            CATALOG_TRY(this->VisitRows("PRID_TAG", node, [&] { waiting.push_back(this->CurrentID()); }));
            std::reverse(waiting.begin() + static_cast<ptrdiff_t>(first), waiting.end());
        }
        return CatalogResult::Success;
    }
};

// The table of a kind of trees: one row for each, found by its name.
template<class Rec, auto ID>
class CDBTreeRootTable : public CDBRecordTable<Rec, ID> {
public:
    CatalogResult FindRecordByName(const QString& name, Rec& root)
    {
        bool found = false;
        CATALOG_TRY(this->VisitAll("ID_ND_TAG", [&] {
            if (!found && this->template Get<QString>("NAME") == name) {
                found = true;
                this->ReadRecord(root);
            }
        }));
        return found ? CatalogResult::Success : CatalogResult::NotFound;
    }

    // `root` becomes the one of its name, which is added when there is none and `create` is set.
    CatalogResult FindOrCreate(Rec& root, bool create)
    {
        const typename CDBRecordTable<Rec, ID>::Unlocker unlocker(*this);
        if (create)
            CATALOG_TRY(this->LockAppend());
        const CatalogResult found = FindRecordByName(QString(root.NAME), root);
        return found == CatalogResult::NotFound && create ? this->AppendRecord(root) : found;
    }

protected:
    using CDBRecordTable<Rec, ID>::CDBRecordTable;
};
