// ImageView: shows one picture with a zoom and a place; everything that shows a picture is or holds one.
//
// The page is decoded at the size that is shown, on a thread of the view. Until it is there, a thumbnail stands in.
// All lengths are pixels of the screen: at a zoom of 1 each pixel of the picture has one of its own.
#pragma once

#include "Common/RImage/View/CPageLoader.h"
#include "Common/RImage/View/ViewLensEffect.h"
#include "Common/RImage/View/ViewTones.h"

#include <QBasicTimer>
#include <QImage>
#include <QRegion>
#include <QVariantAnimation>
#include <QWidget>

namespace orv {

enum class Enlarging;
enum class ZoomMode { ActualSize, FitWidth, FitHeight, FitWindow, Locked };

class ImageView : public QWidget {
    Q_OBJECT
public:
    explicit ImageView(QWidget* parent = nullptr);
    ~ImageView() override;

    // Null empties the view. `known`: pixels that somebody has already, complete ones or a thumbnail.
    void SetImage(std::shared_ptr<Image> image, const ViewPage& known = {});
    void SetPreview(const ViewPage& thumbnail); // stands in, unless something better is there by now
    void SetPage(int page);
    void Reload();                        // the file has changed; place, zoom and develop settings stay
    void ReloadFrom(const QString& path); // it has another name
    [[nodiscard]] const ViewPage& GetPage() const { return m_page; }
    [[nodiscard]] const std::shared_ptr<Image>& GetImage() const { return m_image; }
    // What was begun before this window. It counts when SetImage comes with its image.
    void Expect(EarlyPage early) { m_early = std::move(early); }
    [[nodiscard]] bool HasImage() const { return m_image != nullptr; }

    // Turning
    void SetTurn(int degrees); // 0, 90, 180 or 270, clockwise: only on the screen, and until the next image
    [[nodiscard]] int GetTurn() const { return m_turnDegrees; }

    // Zooming
    void SetZoomMode(ZoomMode mode);
    void SetZoomModeForNext(ZoomMode mode) { m_zoomMode = mode; } // right before SetImage
    [[nodiscard]] ZoomMode GetZoomMode() const { return m_zoomMode; }
    void SetFitRules(bool makeSmaller, bool makeLarger); // what fitting may do
    void SetFitMargin(int margin);                       // around a fitted picture, in the widget's units
    void SetAnimateZooming(bool on) { m_animatesZoom = on; }
    // Keeps the picture's point at this place of the widget, or that in the middle. Any fitting ends.
    void SetZoom(double zoom, std::optional<QPointF> fixed = {});
    [[nodiscard]] double GetZoom() const { return m_zoom; }
    void ZoomTo(const QRect& part); // in picture pixels

    // Panning
    [[nodiscard]] bool IsScrollable() const;
    void SetPanSpeed(int speed) { m_panSpeed = std::max(speed, 1); } // times the way of the mouse
    void ScrollBy(QPoint delta);
    bool ScrollByKey(const QKeyEvent& event);        // arrows, with Shift by the whole view; false when nothing scrolls
    [[nodiscard]] QPointF GetScrollFraction() const; // 0 to 1 on each axis; the middle when nothing scrolls
    void SetScrollFraction(QPointF fraction);
    [[nodiscard]] QRectF GetVisiblePart() const; // of the picture, each side 0 to 1

    // Between the widget and the picture's pixels
    [[nodiscard]] QPointF ToPicture(QPointF position) const;
    [[nodiscard]] QRect GetPictureRect() const { return m_place; } // in screen pixels, may reach beyond the view

    // For a magnifier: this point in the middle, as far as the picture's edges allow. `size` in screen pixels.
    [[nodiscard]] QImage DrawPart(QPointF picturePoint, double zoom, QSize size, Enlarging enlarging) const;
    void SetNeedsAllPixels(bool on); // also while the picture is shown small

    // Display
    void SetBackground(const QColor& colour);    // invalid: the theme's
    void SetBackgroundImage(const QImage& tile); // null: the colour
    void SetGamma(double gamma);
    void SetExposureWarning(bool on, const ExposureLimits& limits = {});
    void SetEnlarging(Enlarging enlarging); // without: smooth up to 300 %, then squares
    void SetColorManager(std::shared_ptr<CMultiMonitorColorManager> colours); // without one: as for an sRGB screen
    [[nodiscard]] std::shared_ptr<CColorManager> GetColorManager() const;     // of the screen that shows the view
    void SetSharpening(bool on);
    void SetDithering(bool on);  // matters on a screen of 16 bits alone
    void SetLens(LensKind kind); // shows the picture through a quick effect; GetPage stays as it is
    [[nodiscard]] LensKind GetLens() const { return m_lens.GetKind(); }
    void SetUseRawPreview(bool on);
    void SetAnimating(bool on);

    // The size in which neighbours are best read ahead.
    [[nodiscard]] QSize GetFitBox(QSize nativeSize) const;
    [[nodiscard]] bool WantsAllPixels() const; // of the next picture: then no box serves

Q_SIGNALS:
    void PageChanged();          // other facts or pixels: GetPage
    void GeometryChanged();      // zoom or place
    void Scrolled(QPoint delta); // by hand, as far as was wanted; the picture may have moved less
    void Clicked(QPointF position);

protected:
    void StartPanning(QPointF position); // until the button is released
    void EndPanning() { m_isPanning = false; }
    [[nodiscard]] bool IsPanning() const { return m_isPanning; }
    [[nodiscard]] virtual Qt::CursorShape GetPointer(QPointF position) const;

    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void changeEvent(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    [[nodiscard]] QSize ClientSize() const; // in screen pixels
    [[nodiscard]] QSize FitRoom() const;
    [[nodiscard]] double ComputeFitZoom(QSize nativeSize) const;
    void Place(QPointF scroll); // after every change of size, zoom or picture
    void Refit();
    void LoadAnew(std::shared_ptr<Image> image);
    void OrderPixels();
    void TakePage(const ViewPage& page);

    void GlideFrom(const QRect& before); // to the place that the picture has now

    // ImageViewPainting.cpp
    void Draw(const QRect& area);
    void DrawPages(const QRect& place, Enlarging enlarging, QImage& target, const QRect& area) const;
    [[nodiscard]] Enlarging ChooseEnlarging() const;
    [[nodiscard]] bool HasLensResult() const { return m_lens.GetResult().HasPixels(); }
    [[nodiscard]] bool IsGliding() const { return m_glide.state() == QAbstractAnimation::Running; }
    void MoveDrawing(QPoint delta);
    void Redraw(const QRect& area = {});

    std::shared_ptr<Image> m_image;
    ViewPage m_page;
    ViewPage m_substitute; // shown where the page has no pixels yet
    QSize m_ordered;       // the box of the last order; empty: all pixels
    bool m_hasOrdered = false;
    int m_turnDegrees = 0;
    bool m_needsAllPixels = false;

    double m_zoom = 1;
    ZoomMode m_zoomMode = ZoomMode::FitWindow;
    bool m_mayShrink = true, m_mayEnlarge = false;
    int m_fitMargin = 0;
    QRect m_place;                  // of the whole picture
    QPointF m_keptScroll{0.5, 0.5}; // from one picture to the next
    bool m_animatesZoom = false;
    QVariantAnimation m_glide; // where the picture is drawn while it is on its way to that place

    QColor m_background;
    QImage m_backgroundTile;
    ViewTones m_tones;
    std::optional<Enlarging> m_enlarging;
    std::shared_ptr<CMultiMonitorColorManager> m_colours;
    bool m_sharpens = true, m_useRawPreview = true, m_animates = true, m_dithers = true;

    QImage m_drawing; // what stands on the screen
    QRegion m_stale;  // parts of it to draw anew
    QBasicTimer m_resized;
    bool m_isDrawingSlow = false; // the whole view takes longer than a frame
    bool m_isHurried = false;     // while the zoom changes on: rougher, but in time
    QBasicTimer m_refine;         // runs since the last change of the zoom

    QPointF m_pressed, m_lastMove;
    bool m_isPanning = false, m_hasMoved = false;
    int m_panSpeed = 1;

    UiPort m_port{this};
    ViewLensEffect m_lens{m_port, [this] { Redraw(); }};
    EarlyPage m_early;
    std::unique_ptr<CPageLoader> m_retired; // was replaced by an early one; nobody waits until it has stopped
    std::unique_ptr<CPageLoader> m_loader;  // last: its thread ends first
};

} // namespace orv
