// CCompanions: the related files of one picture that gets another path.
//
// They are at the new place before the picture is, and leave the old one after it: a program that is killed leaves a
// sidecar twice, never a picture without it. One that another picture needs too stays where it is.
#pragma once

#include "Common/Catalog/Model/RelatedFiles.h"

#include <functional>

class CCompanions {
public:
    struct Companion : RelatedFile {
        QString target;
        bool isPlaced = false; // by us
    };
    enum class Going { Copied, Moved };
    CCompanions(const std::vector<RelatedFile>& related, const QString& picture, const QString& target, Going going);
    ~CCompanions(); // takes back what was placed, unless the picture arrived

    // What would belong to another picture, too: a file there that has one of their names and says something else, or a
    // sidecar that a camera file would take over. Empty: nothing.
    [[nodiscard]] QString FindOfAnotherPicture() const;

    // `discard` gets what an earlier picture of the name left behind: it would describe this one wrongly.
    orv::Result<> GoAhead(const std::function<orv::Result<>(const QString& path)>& discard);
    void OnPictureArrived() { m_hasArrived = true; }
    orv::Result<> LeaveOldPlace(const Companion& file) const;

    [[nodiscard]] const std::vector<Companion>& GetFiles() const { return m_files; }
    [[nodiscard]] bool Leaves(const Companion& file) const { return m_going == Going::Moved && !file.isShared; }

private:
    QString m_target;
    Going m_going;
    std::vector<Companion> m_files;
    bool m_hasArrived = false;
};

// On some volumes a name that differs only in letter case is the same file.
[[nodiscard]] bool IsOtherSpelling(const QString& path, const QString& other);
