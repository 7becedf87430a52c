// One of the lists of a People window, and where its faces come from.
#pragma once

#include "Products/Mirell/People/CFaceListCtrl.h"
#include "Products/Mirell/People/CFaceListSource.h"
#include "Products/Mirell/People/CPeopleFrameWnd.h"

struct CPeopleFrameWnd::ListPlace {
    ListPlace(CFacePictures& pictures, FaceListStyle style, const char* objectName, const char* menu)
        : list(new CFaceListCtrl(&pictures, std::move(style)))
        , source(pictures.Document())
        , menu(QString::fromLatin1(menu))
    {
        list->setObjectName(QString::fromLatin1(objectName));
    }

    CFaceListCtrl* const list; // the window's
    CFaceListSource source;
    const QString menu;
    QTimer loading; // says so when it takes longer than a moment
};
