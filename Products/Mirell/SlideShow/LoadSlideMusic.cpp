#include "Products/Mirell/SlideShow/LoadSlideMusic.h"

#include "Common/Platform/KnownFolders.h"

#include <QDir>
#include <QLibrary>

using namespace Qt::StringLiterals;

QStringList ListMusic(const QString& folder)
{
    QStringList files;
    const QStringList kinds{
        u"*.mp3"_s, u"*.ogg"_s, u"*.opus"_s, u"*.flac"_s, u"*.m4a"_s, u"*.aac"_s, u"*.wav"_s, u"*.wma"_s};
    for (const QFileInfo& file : QDir(folder).entryInfoList(kinds, QDir::Files, QDir::Name | QDir::IgnoreCase))
        files.append(file.filePath());
    return files;
}

static QFunctionPointer Resolve(const char* name)
{
    return QLibrary::resolve(orv::GetProgramFolder() + u"/PlugIns/SlideMusic.so"_s, name);
}

std::unique_ptr<ISlideMusic> LoadSlideMusic(const QStringList& files)
{
    if (files.isEmpty())
        return nullptr;
    const auto create = reinterpret_cast<CreateSlideMusic*>(Resolve("orv_create_slide_music"));
    return std::unique_ptr<ISlideMusic>(create ? create(files) : nullptr);
}

std::unique_ptr<ISlideMusic> LoadSlideFilm(const QString& file, const SlideFilmEvents& events)
{
    const auto create = reinterpret_cast<CreateSlideFilm*>(Resolve("orv_create_slide_film"));
    return std::unique_ptr<ISlideMusic>(create ? create(file, events) : nullptr);
}
