#include "Common/Catalog/Browse/ThumbnailMaker.h"

#include "Common/Platform/Files.h"

#include <QImageReader>

QImage MakeThumbnail(const IDirEntry& entry, QSize box, const std::stop_token& quit)
{
    if (!entry.IsImage() || quit.stop_requested())
        return {};
    const auto file = orv::OpenFile(entry.GetPath());
    if (!file)
        return {};

    QImageReader reader(file->get());
    reader.setAutoTransform(true);
    const QSize size = reader.size();
    const bool turned = reader.transformation() & QImageIOHandler::TransformationRotate90;
    const QSize space = turned ? box.transposed() : box;
    if (size.isValid() && (size.width() > space.width() || size.height() > space.height()))
        reader.setScaledSize(size.scaled(space, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return reader.read();
}
