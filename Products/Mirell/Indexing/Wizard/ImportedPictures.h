// Pictures that came with another catalog are read again, in the background, once the program has started with it.
#pragma once

#include <QString>

class IManageHost;

void ReadImportedPicturesAgain(const QString& catalogPath);          // from the next start on, until it is done
void GoOnReadingImportedPictures(IManageHost& host, QObject* owner); // nothing when nobody has asked for it
