#include "Products/Mirell/PictureView/COpenPicturesDlg.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/ImageDescription.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QDir>
#include <QGridLayout>
#include <QLabel>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize PreviewSize(260, 200), DialogSize(1040, 560);

} // namespace

COpenPicturesDlg::COpenPicturesDlg(QWidget* owner, COptions& options, const QString& folder)
    : QFileDialog(owner, Str(1035, "Open pictures"), QDir::homePath()) // no disk that may be gone
    , m_options(options)
{
    const auto stored = options.Get<CFileOperationOptions>();
    setOption(QFileDialog::DontUseNativeDialog);
    setFileMode(QFileDialog::ExistingFiles);
    const QStringList kinds = PlugInManager::GetInstance().BuildOpenFilter();
    setNameFilters(kinds);
    selectNameFilter(kinds.value(stored->openDefFilter, kinds.value(0)));
    const auto canShow = [&](const QString& path) {
        return !path.isEmpty() && AwaitDisk(owner, windowTitle(), path) && IsFolder(path);
    };
    const QString last = stored->openFolder;
    setDirectory(canShow(last) ? ToDisplayName(last) : canShow(folder) ? ToDisplayName(folder) : QDir::homePath());

    ArrangeFileDialog(*this, DialogSize);
    auto* const rows = qobject_cast<QGridLayout*>(layout());
    rows->addWidget(MakePreview(), 0, rows->columnCount(), rows->rowCount(), 1);
    connect(this, &QFileDialog::currentChanged, this, [this](const QString& path) {
        m_marked = FromTypedPath(path);
        ShowMarked();
    });
}

QWidget* COpenPicturesDlg::MakePreview()
{
    auto* const column = new QWidget;
    auto* const rows = new QVBoxLayout(column);
    rows->setContentsMargins(8, 0, 0, 0);
    m_wantsPreview = new QCheckBox(Str(229200, "Show a preview"));
    m_wantsPreview->setChecked(m_options.Get<CFileOperationOptions>()->showOpenPreview);
    connect(m_wantsPreview, &QCheckBox::toggled, this, &COpenPicturesDlg::ShowMarked);
    m_view = new ImageView;
    m_view->setFixedSize(PreviewSize);
    m_view->setFocusPolicy(Qt::NoFocus);
    m_view->setAccessibleName(Str(229201, "Preview"));
    const auto display = m_options.Get<CDisplayOptions>();
    m_view->SetGamma(display->useGamma ? display->gammaVal.Get() : 1);
    m_view->SetUseRawPreview(true);
    m_view->SetColorManager(std::make_shared<CMultiMonitorColorManager>(
        m_options.Get<CColorMgtOptions>(), CMultiMonitorColorManager::Kind::Preview));
    connect(m_view, &ImageView::PageChanged, this, &COpenPicturesDlg::Describe);
    m_facts = Note({});
    m_facts->setFixedWidth(PreviewSize.width());
    rows->addWidget(m_wantsPreview);
    rows->addWidget(m_view);
    rows->addWidget(m_facts);
    rows->addStretch();
    return column;
}

void COpenPicturesDlg::ShowMarked()
{
    const bool isWanted = m_wantsPreview->isChecked();
    m_view->setVisible(isWanted);
    m_facts->setVisible(isWanted);
    const auto info = isWanted ? GetFileInfo(m_marked) : Result<FileInfo>(Failure("not wanted"));
    m_view->SetImage(info && info->kind == FileKind::File ? OpenImageShared(m_marked) : nullptr);
    Describe();
}

void COpenPicturesDlg::Describe()
{
    const ViewPage& page = m_view->GetPage();
    if (!m_view->HasImage() || (page.nativeSize.isEmpty() && !page.isComplete))
        return m_facts->clear();
    const QString format = FormatIdToText(page.formatId);
    m_facts->setText(page.nativeSize.isEmpty() ? Str(229202, "This file can't be shown as a picture.")
                                               : Str(229203, "%1 × %2, %3 bit, %4")
                                                     .arg(page.nativeSize.width())
                                                     .arg(page.nativeSize.height())
                                                     .arg(page.bitsPerPixel)
                                                     .arg(format));
}

void COpenPicturesDlg::accept()
{
    QFileDialog::accept();
    if (result() != Accepted) // a folder was opened, or a name is wrong
        return;
    const auto stored = m_options.Get<CFileOperationOptions>();
    stored->showOpenPreview = m_wantsPreview->isChecked();
    stored->openDefFilter = std::max(0, int(nameFilters().indexOf(selectedNameFilter())));
    if (const QStringList paths = GetPaths(); !paths.isEmpty())
        stored->openFolder = GetParentPath(paths.front());
    stored->Save();
}

QStringList COpenPicturesDlg::GetPaths() const
{
    QStringList paths;
    for (const QString& chosen : selectedFiles())
        paths << FromTypedPath(chosen);
    return paths;
}
