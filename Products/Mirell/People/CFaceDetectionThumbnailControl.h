// CFaceDetectionThumbnailControl: the faces of one picture with their names, for a pane beside it.
//
// Its owner says what is there, hears what people decide, changes the catalog, and then changes the items. A name ends
// with Enter or Tab; Tab goes on to the next face.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Products/Mirell/People/CFaceListCtrl.h"

class CFaceDetectionThumbnailControl : public QWidget {
    Q_OBJECT

public:
    explicit CFaceDetectionThumbnailControl(std::function<QStringList()> getNames, QWidget* parent = nullptr);

    int AddFaceItem(const orv::CDIBPtr& image, const QString& name, bool isSuggested); // its index
    void SetFaceImage(int index, const orv::CDIBPtr& image);
    void SetFaceLabel(int index, const QString& name, bool isSuggested);
    void SetHotFace(int index); // under the pointer elsewhere; -1: none
    void RemoveAllFaces();
    [[nodiscard]] CFaceListCtrl& List() const { return *m_list; }

Q_SIGNALS:
    void HotFaceChanged(int index); // under the pointer here; -1: none
    void RemoveWanted(int index);
    void SuggestionAnswered(int index, bool isRight);    // also by Enter on the name as it is
    void NameChanged(int index, const QString& newName); // empty: the face has none any more

private:
    void Change(int index, const std::function<void(FaceListItem&)>& change);
    void Show();

    CFaceListCtrl* m_list;
    FaceListItems m_items;
};
