// CPeopleModePersonHeader: above the faces of a person: the way back, the person's picture, and the name, which can be
// changed there.
#pragma once

#include "Products/Mirell/People/CFacePictures.h"

#include <QWidget>

class CMirellAlphanumericEdit;
class QLabel;

class CPeopleModePersonHeader : public QWidget {
    Q_OBJECT

public:
    CPeopleModePersonHeader(CPeopleModeDocument& document, CFacePictures& pictures);

    void ShowHeaderPerson(PersonID personID);

Q_SIGNALS:
    void BackWanted();
    void NameTyped(const QString& name);

private:
    void Update();

    CPeopleModeDocument& m_document;
    CFacePictures& m_pictures;
    PersonID m_personID{};
    QLabel* m_picture;
    CMirellAlphanumericEdit* m_name;
};
