// CLayerView: shows a layered document, or one plain picture, with a zoom and a place.
//
// The pixels are drawn on a thread of the view (CViewFrames); nobody has to tell it that the document has changed.
// "Image" places are pixels of the picture from its top left, "view" places are those of this widget. At a zoom of 1
// each pixel of the picture has one of the screen. It takes no input: CEditDIBView does.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QBasicTimer>
#include <QTransform>
#include <QVariantAnimation>
#include <QWidget>

#include <memory>
#include <optional>

namespace orv {

class CEMMultiLayerManager;
class CMultiMonitorColorManager;
class CViewFrames;
enum class ZoomMode; // Common/RImage/View/ImageView.h
struct DocumentState;

class CLayerView : public QWidget {
    Q_OBJECT

public:
    explicit CLayerView(QWidget* parent = nullptr);
    ~CLayerView() override;

    // What is shown
    void SetDocument(std::shared_ptr<CEMMultiLayerManager> document);
    [[nodiscard]] const std::shared_ptr<CEMMultiLayerManager>& GetDocument() const { return m_pDocument; }
    void SetShowPreviews(bool show); // off: the layers without the open filter
    // In the place of the document, until it is taken away by an empty one. Nobody writes into it afterwards.
    // It may be reduced: `size` is what it stands for.
    void SetImage(const CDIBPtr& image, QSize size = {});
    void SetImagePart(const CDIBPtr& pixels, const QRect& covers); // sharper ones for a part, until the next SetImage
    [[nodiscard]] const CDIBPtr& GetImage() const { return m_image; }
    [[nodiscard]] QSize GetImageSize() const { return m_imageSize; } // 0 x 0 while there is nothing
    [[nodiscard]] QRect GetImageRect() const { return {{}, m_imageSize}; }
    // For pickers. Without a document both are the image.
    [[nodiscard]] CDIBPtr GetBottomLayerImage() const;
    [[nodiscard]] CDIBPtr GetCurrentPixelLayerImage() const; // the selected layer, or the next below that has pixels

    // What has been drawn
    [[nodiscard]] QColor GetColourAt(QPoint pixel) const; // before it gets the screen's colours; invalid: not in sight
    [[nodiscard]] const QImage& GetOverview() const;      // all of it in small, in the screen's colours
    [[nodiscard]] CDIBPtr GetOverviewPixels() const;      // in its own, for a histogram
    [[nodiscard]] bool IsSharp() const;                   // nothing that is in sight remains to be drawn
    void FinishDrawing();                                 // waits for that, and for the overview: for tests

    // Zooming
    void SetZoomMode(ZoomMode mode);
    [[nodiscard]] ZoomMode GetZoomMode() const { return m_zoomMode; }
    void SetFitRules(bool makeSmaller, bool makeLarger); // what fitting may do
    void SetFitMargin(int margin);                       // around a fitted picture
    void SetAnimateZooming(bool on) { m_animatesZoom = on; }
    // These keep the picture's point at that place of the view, or the one in the middle. Any fitting ends.
    void SetZoom(double zoom, std::optional<QPointF> fixed = {});
    void StepZoom(int direction, std::optional<QPointF> fixed = {});
    void ZoomTo(const QRect& part);
    [[nodiscard]] double GetZoom() const { return m_zoom; }

    // Panning
    [[nodiscard]] bool IsViewSmallerThanImage() const;
    void ScrollBy(QPointF delta);             // in the view's units
    bool ScrollByKey(const QKeyEvent& event); // arrows, with Shift by the whole view; false when nothing scrolls
    void CentreOnImagePoint(QPointF point);
    void KeepViewPosition(const QTransform& geometry); // the picture's points have just moved so
    [[nodiscard]] QRect GetVisibleImageRect() const;

    // Between image and view
    [[nodiscard]] QTransform GetViewTransform() const;
    [[nodiscard]] double GetViewScale() const { return GetViewTransform().m11(); } // the zoom in the view's units
    [[nodiscard]] QPointF ImageToViewPoint(QPointF point) const { return GetViewTransform().map(point); }
    [[nodiscard]] QRectF ImageToViewRect(const QRectF& rect) const { return GetViewTransform().mapRect(rect); }
    [[nodiscard]] QPointF ViewToImagePoint(QPointF point) const { return GetViewTransform().inverted().map(point); }
    [[nodiscard]] QRectF ViewToImageRect(const QRectF& rect) const;
    void InvalidateImageRect(const QRectF& rect, int viewMargin = 0); // for what is painted over the picture

    // Display
    void SetBackground(const QColor& colour);    // invalid: the theme's
    void SetBackgroundImage(const QImage& tile); // null: the colour
    void SetGamma(double gamma);
    void SetExposureWarning(bool on);
    void SetGreyscaleDisplay(bool on);
    // Without one: as for an sRGB screen. Call it again when the options of colours or of proofing have changed.
    void SetColorManager(std::shared_ptr<CMultiMonitorColorManager> colours);
    void SetColorProfile(const QByteArray& profile); // the picture's; empty: that of the options
    void TakeDisplayOf(const CLayerView& other);     // all of these
    [[nodiscard]] QColor ToScreenColour(const QColor& colour) const;

Q_SIGNALS:
    void GeometryChanged(); // zoom, place or the picture's size
    void OverviewChanged(); // once the hand rests
    void FrameShown();      // new pixels are on their way to the screen

protected:
    virtual void PaintOverlays(QPainter& /*painter*/, const QRect& /*area*/) { } // in the view's units
    // What has been drawn, without overlays, through the painter's own transform.
    void PaintPicture(QPainter& painter, const QRect& area) const;

    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    struct Display;

    [[nodiscard]] QSize ClientSize() const;  // in screen pixels, as are the places
    [[nodiscard]] QRectF DrawnPlace() const; // on its way to m_place
    [[nodiscard]] bool IsGliding() const { return m_glide.state() == QAbstractAnimation::Running; }
    [[nodiscard]] QPointF CentrePoint() const;
    [[nodiscard]] double ComputeFitZoom() const;
    void PlacePoint(QPointF imagePoint, QPointF at);
    void Place(QPointF scroll);
    void Refit(QPointF centre);
    void GlideFrom(const QRectF& before);

    void OnContentChanged();
    void OnDisplayChanged();
    void OrderFrame();

    std::shared_ptr<CEMMultiLayerManager> m_pDocument;
    CDIBPtr m_image;
    std::unique_ptr<DocumentState> m_pImageDocument; // the image as the renderer takes it
    bool m_showsPreviews = true;
    QSize m_imageSize{0, 0};

    double m_zoom = 1;
    ZoomMode m_zoomMode;
    bool m_mayShrink = true, m_mayEnlarge = false, m_animatesZoom = false;
    int m_fitMargin = 24;
    QRect m_place;                            // of the whole picture
    QSize m_placedIn;                         // the client size that it was placed in
    std::optional<QPointF> m_centreBeforeNew; // while a change of the picture's size may still be explained
    QVariantAnimation m_glide;

    std::unique_ptr<Display> m_pDisplay;
    QBasicTimer m_order; // gathers the changes of one turn of the event loop
    QRect m_beingPainted;
    std::unique_ptr<CViewFrames> m_pFrames; // last: its thread ends first
};

} // namespace orv
