#include "Products/Mirell/CatalogPanes/KeywordFiles.h"

#include "Common/Catalog/Model/KeywordList.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/ExplainWriteError.h"
#include "Products/Mirell/Shell/IBrowser.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr qint64 LargestList = 64 << 20;

} // namespace

void ExportKeywords(IBrowser& browser)
{
    QWidget* const owner = browser.GetFrameWnd();
    const QString path = orv::BrowseForNewFile(owner,
        {.title = Str(32625, "Export keywords"),
            .kinds = Str(228200, "Text files (*.txt)"),
            .folder = orv::GetKnownFolder(orv::KnownFolder::Documents),
            .name = Str(32627, "Keywords") + u".txt"_s,
            .extension = u"txt"_s});
    if (path.isEmpty())
        return;
    orv::Result<> written;
    const auto work = [&](MP_Callbacks&) {
        const auto list = ExportKeywordList(*browser.GetDataManager());
        written = list ? orv::ReplaceFile(path, *list) : orv::Result<>(tl::unexpected(list.error()));
        return true;
    };
    CMirellMarqueeProgressDialog::Run(
        owner, {.title = Str(32625, "Export keywords"), .work = work, .canCancel = false});
    if (!written)
        MirellMessageBox(owner,
            Str(228201, "The keywords couldn't be written to “%1”.").arg(orv::ToDisplayName(path)) + u' '
                + ExplainWriteError(written.error()));
}

void ImportKeywords(IBrowser& browser)
{
    QWidget* const owner = browser.GetFrameWnd();
    const QString path = orv::BrowseForFile(owner,
        {.title = Str(32626, "Import keywords"),
            .kinds = Str(228200, "Text files (*.txt)"),
            .folder = orv::GetKnownFolder(orv::KnownFolder::Documents)});
    if (path.isEmpty())
        return;
    QString problem;
    const auto work = [&](MP_Callbacks& progress) {
        const auto info = orv::GetFileInfo(path);
        const auto text = info && info->size <= LargestList ? orv::ReadWholeFile(path) : orv::Result<QByteArray>();
        const std::vector<KeywordLine> lines = text ? ParseKeywordList(*text) : std::vector<KeywordLine>();
        if (lines.empty()) {
            problem = Str(228202, "“%1” has no keywords that can be read.").arg(orv::ToDisplayName(path));
            return false;
        }
        const auto goOn = [&](int done) {
            progress.SetPos(done, static_cast<qint64>(lines.size()));
            return !progress.IsCancelled();
        };
        if (const auto added = ImportKeywordList(*browser.GetDataManager(), lines, goOn); !added)
            problem = Str(228203, "Not all keywords were added.") + u' ' + ExplainWriteError(added.error());
        return problem.isEmpty();
    };
    CMirellMarqueeProgressDialog::Run(
        owner, {.title = Str(32626, "Import keywords"), .text = Str(32754, "Importing keywords…"), .work = work});
    browser.NotifyCategoriesRefresh();
    if (!problem.isEmpty())
        MirellMessageBox(owner, problem);
}
