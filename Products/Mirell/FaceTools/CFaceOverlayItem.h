// CFaceOverlayItem: one face on the picture: a frame with the name below it, and what of it is under the pointer.
#pragma once

#include "Products/Mirell/FaceTools/CFaceDetectionController.h"

class QPainter;

struct FaceHit {
    enum class Part { None, Name, Remove, Confirm, Deny, Frame };
    Part part = Part::None;
    Qt::Edges edges = {}; // of the frame that a drag moves: one, two at a corner, all of them inside
    bool operator==(const FaceHit&) const = default;
};

class CFaceOverlayItem {
public:
    // The name stays within the view as long as something of the face is in it.
    CFaceOverlayItem(const ShownFace& face, const QRectF& frame, bool isEditable, const QRectF& view = {});

    [[nodiscard]] FaceID Id() const { return m_face.id; }
    [[nodiscard]] bool IsSuggested() const { return m_face.isSuggested; }
    [[nodiscard]] const QRectF& Frame() const { return m_frame; } // in the view, as all that follows
    [[nodiscard]] QRect NameRect() const { return m_name.toAlignedRect(); }
    [[nodiscard]] FaceHit HitTest(QPointF position, bool isHighlighted = false) const; // which shows its buttons
    [[nodiscard]] static Qt::CursorShape GetPointer(const FaceHit& hit);
    void Paint(QPainter& painter, bool isHighlighted, const FaceHit& hit) const;

private:
    [[nodiscard]] QString GetLabel() const;
    [[nodiscard]] QRectF RemoveRect() const;
    [[nodiscard]] QRectF ConfirmRect() const;
    [[nodiscard]] QRectF DenyRect() const;

    ShownFace m_face;
    QRectF m_frame, m_name;
    bool m_isEditable;
};
