#include "Common/ZozuDez/Tools/Selection/SavedSelections.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include <cstring>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr auto Ending = ".bmp"_L1;

tl::unexpected<Error> Failed(const QString& text, const QString& name, int code)
{
    return Failure(text.arg(name, QString::fromLocal8Bit(std::strerror(code))).toStdString(), code);
}

bool IsOfSize(const QString& path, QSize size)
{
    const auto file = OpenFile(path);
    return file && QImageReader(file->get(), "bmp").size() == size;
}

Result<> Discard(const QString& path)
{
    const Result<> trashed = MoveToTrash(path);
    return trashed || trashed.error().code != ENOTSUP ? trashed : DeleteFile(path); // the person has been asked
}

} // namespace

QString GetSavedSelectionFolder(QSize size)
{
    return LocalDataPath(u"Orv Systems/Saved Selections/%1x%2"_s.arg(size.width()).arg(size.height()));
}

QString GetSavedSelectionPath(QSize size, const QString& name)
{
    if (name.isEmpty() || name.contains(u'/') || name.contains(QChar(0)) || name == u"." || name == u"..")
        return {};
    return GetSavedSelectionFolder(size) + u'/' + name + Ending;
}

QStringList ListSavedSelections(QSize size)
{
    QStringList names;
    const QString folder = GetSavedSelectionFolder(size);
    for (CFolderReader reader(folder); reader.Next();)
        if (reader.Name().endsWith(Ending) && IsOfSize(folder + u'/' + reader.Name(), size))
            names << reader.Name().chopped(Ending.size());
    names.sort(Qt::CaseInsensitive);
    return names;
}

Result<> SaveSelection(const QString& name, const CDIBPtr& mask)
{
    const QString path = GetSavedSelectionPath(mask->GetSize(), name);
    if (path.isEmpty())
        return Failure(
            Str(142066, "A selection can't be called “%1”. Choose a name without a slash.").arg(name).toStdString());
    const QString text = Str(142067, "The selection “%1” can't be saved: %2.");
    QBuffer bitmap;
    if (!ToQImage(mask).save(&bitmap, "bmp"))
        return Failed(text, name, ENOMEM);

    CFileReplacement file(path, CFileReplacement::Links::Replace);
    Result<> done = CreateFolders(GetSavedSelectionFolder(mask->GetSize()));
    if (FileExists(path))
        file.BeforeRename([&] { return Discard(path); });
    if (done && (done = file.Open()) && (done = file.Write(bitmap.data())))
        done = file.Commit();
    return done ? done : Result<>(Failed(text, name, done.error().code));
}

Result<> DeleteSavedSelection(QSize size, const QString& name)
{
    const Result<> done = Discard(GetSavedSelectionPath(size, name));
    return done ? done
                : Result<>(Failed(Str(142068, "The selection “%1” can't be deleted: %2."), name, done.error().code));
}

Result<CDIBPtr> LoadSavedSelection(QSize size, const QString& name)
{
    Result<QByteArray> bytes
        = ReadWholeFile(GetSavedSelectionPath(size, name), qint64(size.width() + 3) * size.height() * 4 + 4096);
    if (!bytes)
        return Failed(Str(142069, "The selection “%1” can't be read: %2."), name, bytes.error().code);

    // The reader takes a file that is cut off for a whole one.
    const bool isWhole
        = bytes->size() > 6 && qFromLittleEndian<quint32>(bytes->constData() + 2) <= quint64(bytes->size());
    QBuffer bitmap(&*bytes);
    QImageReader reader(&bitmap, "bmp");
    const QImage image = isWhole && reader.size() == size ? reader.read() : QImage();
    if (const CDIBPtr mask = FromQImage(image.convertToFormat(QImage::Format_Grayscale8)))
        return mask;
    return Failure(Str(142070, "The saved selection “%1” is damaged.").arg(name).toStdString());
}

} // namespace orv
