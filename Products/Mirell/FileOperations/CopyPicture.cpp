#include "Products/Mirell/FileOperations/CopyPicture.h"

#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/CPictureMimeData.h"
#include "Common/PImage/ToQImage.h"
#include "Common/PlugIns/CDecoderHandle.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"

#include <QApplication>
#include <QClipboard>
#include <QPointer>

#include <atomic>

using namespace orv;

QImage ReadPictureToCopy(const QString& path, int page, const DecodeParams& params)
{
    const auto image = OpenImageShared(path);
    if (image->SetCurrentPage(page) != PlugInOk || !image->Decode(params))
        return {};
    return ToQImage(ConvertToUsualColours(image->GetDisplayDIB(), image->GetColorProfile()));
}

void PutPictureOnClipboard(const QImage& picture, const DirEntryRefCountPtr& file)
{
    QMimeData* data = file ? MakeFileMimeData(CDirRefTable({file})).release() : new CPictureMimeData;
    data->setImageData(picture);
    QApplication::clipboard()->setMimeData(data);
}

void CopyPicture(
    CModeFrameWnd& frame, CThreadStore& workers, const DirEntryRefCountPtr& entry, int page, const QRect& part)
{
    const auto isCancelled = std::make_shared<std::atomic<bool>>(false);
    QPointer progress = new CMirellStatusBarAnimation(frame.StatusBar(), [isCancelled] { *isCancelled = true; });
    progress->SetProgress(Str(979, "Copying the picture to the clipboard…"));
    workers.Start(QStringLiteral("Copy picture"), [=, &frame, port = frame.Port()](auto&) {
        const QImage picture
            = ReadPictureToCopy(entry->GetPath(), page, {.progress = [=](int, int) { return !*isCancelled; }});
        port.Post([=, &frame, picture = part.isEmpty() ? picture : picture.copy(part)] {
            if (progress)
                progress->End();
            if (*isCancelled)
                return;
            if (picture.isNull())
                MirellMessageBox(&frame, Str(605, "The picture couldn't be copied to the clipboard."));
            else
                PutPictureOnClipboard(picture, part.isEmpty() ? entry : DirEntryRefCountPtr());
        });
    });
}
