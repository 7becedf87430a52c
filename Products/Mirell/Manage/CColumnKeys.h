// CColumnKeys: people may give keys to "sort by this column", for each column that has no command of its own.
#pragma once

#include "Products/Mirell/Chrome/CNamedKeys.h"

#include <set>

class CFileListController;

class CColumnKeys final : public CNamedKeys {
public:
    CColumnKeys(CModeFrameWnd& frame, const CFileListController& list);

private:
    [[nodiscard]] QStringList GetNames() const override;
    [[nodiscard]] Keys Load() const override;
    bool Save(const QString& name, const QKeySequence& keys) override;
    void Run(const QString& name) override;
    [[nodiscard]] std::vector<int> GetFields() const;

    CModeFrameWnd& m_frame;
    const CFileListController& m_list;
    mutable std::set<int> m_commands; // of the window's menus
};
