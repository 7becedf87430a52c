// CFolderHandle: a folder that is held open, so that no other can take its place.
//
// What lies below it is reached level by level and never through a link: for names that strangers have chosen.
#pragma once

#include "Common/Base/Result.h"

#include <QStringList>

namespace orv {

class CFolderHandle {
public:
    static Result<CFolderHandle> Open(const QString& path); // links count: the person chose this one
    ~CFolderHandle();
    CFolderHandle(CFolderHandle&& other) noexcept;
    CFolderHandle& operator=(CFolderHandle&& other) noexcept;

    enum class Missing { Fail, Create };
    // "2024/05"; empty: the folder itself. `created` gets the ways to those that were made, from the top down.
    [[nodiscard]] Result<CFolderHandle> OpenBelow(
        const QString& way, Missing missing, QStringList* created = nullptr) const;

    // For every function that takes a path, while this handle lives; without a name for the folder itself.
    [[nodiscard]] QString GetPath(const QString& name = {}) const;

private:
    explicit CFolderHandle(int descriptor)
        : m_descriptor(descriptor)
    {
    }
    int m_descriptor;
};

} // namespace orv
