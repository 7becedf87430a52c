// What the list or the basket shows, as a text that the person's own program for texts opens.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/FileOperations/ExplainWriteError.h"
#include "Products/Mirell/FileOperations/ShellOpenFile.h"
#include "Products/Mirell/FolderContents/Commands.h"
#include "Products/Mirell/FolderContents/ContentsTable.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// A basket's pictures may be from folders that nobody has looked at in this run.
void LoadValues(CDataManager& data, const ContentsTable& table, const std::function<bool()>& goOn)
{
    const CMetadataHandler* const fields = data.GetMetadataHandler();
    if (!fields)
        return;
    constexpr int partSize = 1000;
    ViewDataRequest view;
    view.properties = {table.fields.begin(), table.fields.end()};
    for (int first = 0; first < table.entries.GetCount() && goOn(); first += partSize) {
        CDirRefTable part;
        for (int i = first; i < std::min(first + partSize, table.entries.GetCount()); ++i)
            part.Add(table.entries[i]);
        LoadRecordsInParts(data, part, MakeLoadRequest(*fields, view), {});
        LoadValuesBesideRecords(part, view.properties, {});
    }
}

orv::Result<> WriteFile(const QString& path, const ContentsTable& table, const std::function<bool(int)>& goOn)
{
    orv::CFileReplacement file(path);
    if (auto opened = file.Open(); !opened)
        return opened;
    if (auto written = WriteContents(
            table, [&](QByteArrayView part) { return file.Write(part); }, goOn);
        !written)
        return written;
    return file.Commit();
}

class CFolderContentsFeature final : public IManageFeature {
public:
    explicit CFolderContentsFeature(IManageHost& host)
        : m_host(host)
        , m_frame(*host.GetFrameWnd())
    {
        On(Cmd::FolderContents, [this] { Write(); });
    }

private:
    [[nodiscard]] ContentsTable GetTable() const
    {
        const bool isBasket = m_host.GetActivePane() == FocusPaneId::ImageBasket;
        ContentsTable table{.source = isBasket ? Str(1011, "Picture basket") : m_host.GetViewFilter()->GetDescription(),
            .time = QDateTime::currentDateTime(),
            .entries = m_host.GetEntries(
                isBasket ? EntrySource::ImageBasket : EntrySource::Listing, IBrowserEntries::Which::All),
            .fields = {}};
        for (const FileListColumn& column : m_host.GetFileList().GetColumns())
            table.fields.push_back(column.field);
        return table;
    }

    void Write()
    {
        QString path;
        orv::Result<> written;
        bool isPrivate = false;
        const auto work = [&, table = GetTable()](MP_Callbacks& progress) {
            static const orv::CTemporaryFolder s_folder; // other programs may read it as long as this one runs
            path = s_folder.GetPath() + u"/Folder-Contents.txt"_s;
            const int total = table.entries.GetCount();
            isPrivate = std::ranges::any_of(
                table.entries, [](const auto& entry) { return CPrivateFolderRoot::IsPrivate(*entry); });
            if (isPrivate)
                return false;
            LoadValues(*m_host.GetDataManager(), table, [&] { return !progress.IsCancelled(); });
            progress.SetText(Str(946, "Writing the list…"));
            written = WriteFile(path, table, [&](int done) {
                if (done % 100 == 0)
                    progress.SetPos(done, 2 * total);
                return !progress.IsCancelled();
            });
            return written.has_value();
        };
        const auto result = CMirellMarqueeProgressDialog::Run(
            &m_frame, {.title = Str(944, "Folder contents"), .text = Str(945, "Collecting the files…"), .work = work});
        if (result == ORV_ProgressMarqueeResult::Cancelled)
            return;
        if (isPrivate) {
            MirellMessageBox(&m_frame,
                Str(228501, "What is in the private folder can't be listed: others could read the names."),
                MessageButtons::Ok, MessageIcon::Information);
            return;
        }
        if (!written) {
            MirellMessageBox(
                &m_frame, Str(228500, "The list can't be written.") + u' ' + ExplainWriteError(written.error()));
            return;
        }
        m_frame.Workers().Start(u"Open the list"_s, [path, &frame = m_frame, port = m_frame.Port()](auto&) {
            if (!ShellOpenFile(path))
                port.Post([&frame, path] { MirellMessageBox(&frame, Str(122132, "“%1” can't be opened.").arg(path)); });
        });
    }

    IManageHost& m_host;
    CModeFrameWnd& m_frame;
};

} // namespace

void JoinFolderContents()
{
    AddManageFeature<CFolderContentsFeature>();
}
