#include "Products/Mirell/Options/DefaultViewer.h"

#include "Common/Platform/FileAssociations.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// It hands the pictures on when people want them in the main window.
const QString s_program = u"MirellGlance"_s;

const QStringList& PictureTypes()
{
    static const QStringList types{u"image/jpeg"_s, u"image/png"_s, u"image/tiff"_s, u"image/gif"_s, u"image/bmp"_s,
        u"image/webp"_s, u"image/heif"_s};
    return types;
}

} // namespace

bool IsDefaultViewer()
{
    return std::ranges::all_of(PictureTypes(),
        [](const QString& type) { return OpensByDefault(s_program, type) || OpensByDefault(u"MirellDesk"_s, type); });
}

void BecomeDefaultViewer(QWidget* owner)
{
    if (!MakeDefaultProgram(s_program, Str(222266, "MirellDesk Viewer"), PictureTypes()))
        MirellMessageBox(owner, Str(222267, "The desktop's settings couldn't be changed."));
}
