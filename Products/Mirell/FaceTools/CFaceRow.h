// CFaceRow: one face in the Faces pane: its picture, a field for its name, and what else can be done with it.
#pragma once

#include "Common/ThemeLib/CMirellEdit.h"
#include "Products/Mirell/FaceTools/CFaceDetectionController.h"

class QToolButton;

class CFaceRow : public QWidget {
    Q_OBJECT
public:
    CFaceRow(CFaceDetectionController& controller, FaceID id, QWidget* parent);

    [[nodiscard]] FaceID Id() const { return m_id; }
    void Show(const ShownFace& face); // what is being typed stays
    void EditName();
    void EndEditing(); // a changed name counts

Q_SIGNALS:
    void NextWanted(); // by Tab
    void Left();       // by Escape

protected:
    void paintEvent(QPaintEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void OnEditEnded(CMirellAlphanumericEdit::EndKey key);

    CFaceDetectionController& m_controller;
    const FaceID m_id;
    QImage m_picture;
    CMirellAlphanumericEdit* m_name;
    QToolButton *m_confirm, *m_remove;
    QString m_shown; // the name as it was before anything was typed
    bool m_isSuggested = false, m_isInPicture = true;
};
