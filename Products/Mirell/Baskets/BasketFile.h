// BasketFile: a basket on disk: a list of addresses (text/uri-list), one file a line, below a comment with its title.
//
// Other programs can read it, and names that are no UTF-8 or hold a line break survive.
#pragma once

#include "Common/Base/Result.h"

#include <QStringList>

struct BasketFile {
    QString title;
    QStringList paths; // in the form of Common/Platform/FileName.h
};

[[nodiscard]] QByteArray WriteBasket(const BasketFile& basket);
// Fails with the number of the line that is no such thing.
[[nodiscard]] orv::Result<BasketFile> ReadBasket(const QByteArray& text);
