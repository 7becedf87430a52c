// Finds the music of a slide show.
#pragma once

#include "Products/Mirell/SlideShow/Music/ISlideMusic.h"

#include <memory>

// The sound files of the folder, in the order of their names.
[[nodiscard]] QStringList ListMusic(const QString& folder);

// Null without files, and where nothing can play them.
[[nodiscard]] std::unique_ptr<ISlideMusic> LoadSlideMusic(const QStringList& files);
[[nodiscard]] std::unique_ptr<ISlideMusic> LoadSlideFilm(const QString& file, const SlideFilmEvents& events);
