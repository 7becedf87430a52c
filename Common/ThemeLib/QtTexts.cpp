#include "Common/ThemeLib/QtTexts.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QCoreApplication>
#include <QTranslator>

#include <string_view>

using orv::TextId;

namespace {

struct QtText {
    std::string_view theirs;
    int ours;
};

constexpr QtText s_texts[] = {
    {"Select All", TextId(288052, "Select all")},
    {"Date Modified", TextId(288053, "Date modified")},
    {"New Folder", TextId(18105, "New folder")}, // what it is called on the disk
    {"Create New Folder", TextId(18105, "New folder")},
    {"Parent Directory", TextId(18400, "Parent folder")},
    {"List View", TextId(288057, "List")},
    {"Detail View", TextId(21042, "Details")},
    {"%1\nDirectory not found.\nPlease verify the correct directory name was given.",
        TextId(288054, "There is no folder “%1”.")},
    {"%1\nFile not found.\nPlease verify the correct file name was given.", TextId(288055, "There is no file “%1”.")},
    {"%1 already exists.\nDo you want to replace it?", TextId(288056, "“%1” is there already. Replace it?")},
};

class CQtTexts : public QTranslator {
public:
    using QTranslator::QTranslator;

    QString translate(const char* /*context*/, const char* text, const char* /*hint*/, int /*count*/) const override
    {
        for (const QtText& row : s_texts)
            if (row.theirs == text)
                return orv::Str(row.ours);
        return {};
    }
    bool isEmpty() const override { return false; }
};

} // namespace

void UseOwnTextsForQt()
{
    QCoreApplication::installTranslator(new CQtTexts(QCoreApplication::instance()));
}
