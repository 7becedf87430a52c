#include "Products/Mirell/FileOperations/CopyPicture.h"

#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/CPictureMimeData.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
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

QImage ReadPictureToCopy(Image& image, int page, const DecodeParams& params, bool withAutoLevels)
{
    if (image.SetCurrentPage(page) != PlugInOk || !image.Decode(params))
        return {};
    const CDIBPtr pixels = image.GetDisplayDIB();
    return ToQImage(ConvertToUsualColours(
        withAutoLevels ? IP_AutoLevels(pixels, {}, params.progress) : pixels, image.GetColorProfile()));
}

void PutPictureOnClipboard(const QImage& picture, const DirEntryRefCountPtr& file)
{
    QMimeData* data = file ? MakeFileMimeData(CDirRefTable({file})).release() : new CPictureMimeData;
    data->setImageData(picture);
    QApplication::clipboard()->setMimeData(data);
}

void CopyPicture(CModeFrameWnd& frame, CThreadStore& workers, const SeenPicture& seen)
{
    const bool isAsInFile = seen.part.isEmpty() && !seen.snapshot && !seen.hasAutoLevels;
    const auto isCancelled = std::make_shared<std::atomic<bool>>(false);
    QPointer progress = new CMirellStatusBarAnimation(frame.StatusBar(), [isCancelled] { *isCancelled = true; });
    progress->SetProgress(Str(979, "Copying the picture to the clipboard…"));
    workers.Start(QStringLiteral("Copy picture"), [=, &frame, port = frame.Port()](auto&) {
        const auto image = seen.snapshot ? seen.snapshot->OpenAgain() : OpenImageShared(seen.entry->GetPath());
        const QImage picture = ReadPictureToCopy(
            *image, seen.page, {.progress = [=](int, int) { return !*isCancelled; }}, seen.hasAutoLevels);
        port.Post([=, &frame, picture = seen.part.isEmpty() ? picture : picture.copy(seen.part)] {
            if (progress)
                progress->End();
            if (*isCancelled)
                return;
            if (picture.isNull())
                MirellMessageBox(&frame, Str(605, "The picture couldn't be copied to the clipboard."));
            else
                PutPictureOnClipboard(picture, isAsInFile ? seen.entry : DirEntryRefCountPtr());
        });
    });
}
