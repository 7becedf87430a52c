// CFaceDetectionOverlayTool: the faces over the picture of the View window.
//
// While the face tool is off it only shows them, and the mouse belongs to the picture. With the tool a drag draws a
// face, or moves or resizes one; a click on a name changes it. What isn't the tool's goes on to the picture: wheel,
// right button and double clicks. Every change goes to the controller at the release of the button.
#pragma once

#include "Common/Faces/TestSettings.h"
#include "Common/ThemeLib/List/CLabelEdit.h"
#include "Products/Mirell/FaceTools/CFaceOverlayItem.h"

#include <QPointer>
#include <QWidget>

class CImageViewWnd;

class CFaceDetectionOverlayTool : public QWidget {
    Q_OBJECT
public:
    CFaceDetectionOverlayTool(CImageViewWnd& view, CFaceDetectionController& controller);

    void SetEditable(bool on);
    void EditName(FaceID id);
    void EndEditing(); // a changed name counts

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    using EndKey = CMirellAlphanumericEdit::EndKey;
    struct Drag {
        FaceID id{}; // 0: one that isn't there yet
        FaceHit hit;
        QPointF from; // in parts of the picture
        QRectF before, now;
    };

    // The one that is seen best comes last: it is painted over the others, and hit before them.
    [[nodiscard]] std::vector<CFaceOverlayItem> GetItems() const;
    [[nodiscard]] QRectF ToView(const QRectF& place) const;
    [[nodiscard]] QPointF ToPart(QPointF position) const;
    [[nodiscard]] bool IsAllowed(const QRectF& place) const; // within the picture, and not too small for a face
    void ShowHit(QPointF position);
    void DragTo(QPointF part);
    void FinishName(EndKey key);
    void OnChanged();

    CImageViewWnd& m_view;
    CFaceDetectionController& m_controller;
    bool m_isEditable = false;
    const bool m_fillsFaces = IsTestSettingOn(QStringLiteral("DebugFaceOverlay"));
    FaceHit m_hit, m_pressed; // of the highlighted face
    std::optional<Drag> m_drag;
    QPointer<CLabelEdit> m_edit;
    FaceID m_edited{};
};
