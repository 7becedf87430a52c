// CNamePlanner: settles the new names of a batch, so that each is allowed, free and a picture's companions can follow.
//
// Whatever keeps its name keeps it from the others. Files of one folder and one name, such as a RAW file and its JPEG,
// stay a pair. Asks the disk.
#pragma once

#include "Common/Catalog/Model/RelatedFiles.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/Batch/Pipeline/IBatchHost.h"
#include "Products/Mirell/BatchRename/Names/CBatchFileRenameParams.h"
#include "Products/Mirell/BatchRename/Run/RenamePlan.h"

#include <QHash>
#include <QSet>

class CNamePlanner {
public:
    struct File {
        DirEntryRefCountPtr entry;
        int number = 0;  // of its pair
        QString newName; // as the rules make it
    };
    CNamePlanner(std::vector<File> files, const CBatchFileRenameParams& params, IBatchHost& host);

    // False when the person has cancelled.
    [[nodiscard]] bool Plan();
    [[nodiscard]] RenameMoves GetMoves() const;
    [[nodiscard]] const std::vector<BatchLogLine>& GetLog() const { return m_log; } // one for each file

private:
    // Of files that are there. On a card, each spelling leads to them.
    class CPaths {
    public:
        void Insert(const QString& path) { m_byKey.insert(path.toCaseFolded(), path); }
        void Remove(const QString& path) { m_byKey.remove(path.toCaseFolded(), path); }
        [[nodiscard]] bool Contains(const QString& path) const;

    private:
        QMultiHash<QString, QString> m_byKey;
    };
    struct Item : File {
        QString path, wanted; // whole paths
        std::vector<RelatedFile> related;
        size_t unit = 0;
    };
    struct Unit { // gets one number when its names are taken
        std::vector<size_t> items;
        bool stays = false, isNumbered = false;
        int suffix = 0, width = 1;
    };

    void FindRelated();
    void MakeUnits();
    [[nodiscard]] bool Accept(Item& item); // else its line is in the log
    [[nodiscard]] bool AgreesToExtension(const Item& item);
    [[nodiscard]] bool Settle(size_t unit); // false: cancelled
    void KeepName(size_t unit, int reason);

    [[nodiscard]] QString GetTarget(const Item& item, const Unit& unit) const;
    [[nodiscard]] std::vector<RenameStep> GetSteps(const Unit& unit) const; // of its files and their companions
    enum class Fit { Free, Taken, TooLong };
    [[nodiscard]] Fit Try(size_t unit);
    [[nodiscard]] bool IsTaken(const RenameStep& step, size_t unit);
    [[nodiscard]] bool WouldMixCompanions(size_t unit, const std::vector<RenameStep>& steps);
    void ReadFolder(const QString& folder);
    BatchLogLine& Line(const Item& item) { return m_log[size_t(&item - m_items.data())]; }

    std::vector<Item> m_items;
    std::vector<Unit> m_units;
    std::vector<BatchLogLine> m_log;
    CBatchFileRenameParams::ResolveType m_extensions, m_conflicts; // standing answers
    IBatchHost& m_host;

    QHash<QString, bool> m_isWritable; // folders

    // Names in any letter case: pictures travel to disks that don't tell them apart.
    CPaths m_leaving; // what may give its name to others
    QSet<QString> m_readFolders;
    QSet<QString> m_taken;                 // paths that stay
    QHash<QString, size_t> m_claimed;      // paths that a unit gets
    QHash<QString, size_t> m_sidecarNames; // that would be its pictures' if there were such files
    QHash<QString, int> m_nextSuffix;      // by the wanted path
    std::vector<size_t> m_open;            // units without a settled name, the last one is next
};
